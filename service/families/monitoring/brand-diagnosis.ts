import type { monitorReport } from './monitor-report.ts'

type Summary = ReturnType<typeof monitorReport>['summary']

/** Scores what the answers say about a brand: each dimension from 0 to 100, and all together. */
export function diagnose(summary: Summary, computedAt: string) {
  const { totalQuestions, mentionedCount, mentionRate, competitorCount } = summary
  const share = (count: number, of: number) => Math.round((count / Math.max(1, of)) * 100)
  const top3 = share(summary.top3Count, mentionedCount)
  const negative = share(summary.negativeCount, mentionedCount)
  const own = share(summary.ownCitationTotal, totalQuestions)
  const contact = share(summary.contactExposureCount, mentionedCount)
  const dimensions = [
    { key: 'mentionRate', score: mentionRate, detail: `${mentionedCount} 条回答提到了品牌` },
    { key: 'top3Ranking', score: top3, detail: `提到品牌的回答中，${top3}% 把它列在前三` },
    {
      key: 'competitorVoice',
      score: Math.max(0, 100 - competitorCount * 12),
      detail: `回答里还出现了 ${competitorCount} 个其他品牌`,
    },
    { key: 'sentiment', score: 100 - negative, detail: `负面表述占 ${negative}%` },
    {
      key: 'citationOwnership',
      score: Math.min(100, own),
      detail: `引用官网 ${summary.ownCitationTotal} 次`,
    },
    {
      key: 'contactExposure',
      score: contact,
      detail: `${summary.contactExposureCount} 条回答带有联系方式`,
    },
  ]
  const findings = [
    mentionRate >= 60
      ? { level: 'good', text: '多数引擎已经认识这个品牌。' }
      : { level: 'bad', text: '不少回答没有提到品牌，可以围绕这些问题补充内容。' },
    own > 30
      ? { level: 'good', text: '官网内容正在被引擎引用。' }
      : { level: 'info', text: '引擎很少引用官网，建议把常见问题写成独立页面。' },
  ]
  const total = dimensions.reduce((sum, { score }) => sum + score, 0)
  return { score: Math.round(total / dimensions.length), dimensions, findings, computedAt }
}
