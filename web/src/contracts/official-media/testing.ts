/*
 * Sample data that fits together: the quote answers the request for article a1 and medium m1 in
 * the news category, so an id or category changed in one of them must change in the other.
 */
import type { QuoteRequest } from './quote.ts'

/** The smallest replies that pass. */

const TIMES = { createdAt: '2025-03-01T08:00:00Z', updatedAt: '2025-03-01T08:00:00Z' }

export const MEDIUM = {
  ...TIMES,
  id: 'm1',
  category: 'news',
  name: '湖畔晚报',
  platform: '',
  area: '',
  amount: '12.50',
  cost: 12.5,
  enabled: true,
  version: 1,
  remark: '',
  caseLink: '',
  entranceLink: '',
}

export const QUOTE_REQUEST: QuoteRequest = { category: 'news', contentId: 'a1', mediaIds: ['m1'] }

/**
 * The only medium costs 12.50, so the total has to be the same amount, here written as 12.5.
 */
export const QUOTE = {
  ...TIMES,
  id: 'q1',
  category: 'news',
  article: { ...TIMES, id: 'a1', title: '标题', content: '', type: '', status: '' },
  media: [MEDIUM],
  total: '12.5',
  expiresAt: '2025-03-01T09:00:00Z',
  mode: 'manual',
}

export const ITEM = {
  ...TIMES,
  id: 'i1',
  orderId: 'o1',
  userId: 'u1',
  category: 'news',
  mediaId: 'm1',
  mediaName: '湖畔晚报',
  title: '标题',
  amount: '12.50',
  price: 12.5,
  status: 0,
  state: 'pending_review',
  statusLabel: '',
  version: 1,
  mode: 'manual',
  providerState: 'not_sent',
  resultSource: 'none',
  xwyOrderNum: '',
  publishedUrl: '',
  reason: '',
  publishedAt: '',
}
