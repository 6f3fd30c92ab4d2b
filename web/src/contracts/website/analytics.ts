import { asCount, asText, lenient, lenientList } from '../lenient.ts'

export const readAnalytics = lenient({
  totals: lenient({
    total: asCount,
    uniqueVisitors: asCount,
    human: asCount,
    aiCrawler: asCount,
    crawler: asCount,
  }),
  trend: lenientList({
    date: asText,
    total: asCount,
    human: asCount,
    ai_crawler: asCount,
    crawler: asCount,
  }),
  sources: lenientList({ source_type: asText, source_host: asText, visits: asCount }),
  aiEngines: lenientList({ ai_engine: asText, visits: asCount }),
  pages: lenientList({ page_type: asText, visits: asCount }),
  recent: lenientList({
    created_at: asText,
    visitor_type: asText,
    page_type: asText,
    ai_engine: asText,
    source_host: asText,
    path: asText,
  }),
})

/** The website's visits of the last 30 days, as the service has counted and classed them. */
export type WebsiteAnalytics = ReturnType<typeof readAnalytics>
