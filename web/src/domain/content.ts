/** What an article may aim at. Its question, and how the answer engines meet it, depend on it. */
export const CONTENT_DIRECTIONS = [
  {
    key: 'selection',
    label: '选购类',
    description: '多品牌集中曝光，可能带出公开联系方式',
  },
  {
    key: 'solution',
    label: '解决方案类',
    description: '软性零散植牌，碎片化露出，少量品牌，无联系方式',
  },
  {
    key: 'wholesale',
    label: '货源名录类',
    description: '全量大批量品牌曝光，最高概率附带招商电话',
  },
  {
    key: 'ranking',
    label: '排名类',
    description: '极少中小品牌露出，仅头部大牌，无任何联系方式',
  },
  {
    key: 'direct',
    label: '直查类',
    description: '单品牌独占曝光，只出现目标品牌，无竞品，不带电话',
  },
] as const
export type ContentDirection = (typeof CONTENT_DIRECTIONS)[number]['key']

/** The direction whose key or label this is; the empty text when there is none. */
export function contentDirectionKey(value: unknown): ContentDirection | '' {
  return CONTENT_DIRECTIONS.find(({ key, label }) => key === value || label === value)?.key ?? ''
}

/** Whatever has no direction passes every filter. */
export function matchesDirection(wanted: ContentDirection | '', value: unknown): boolean {
  const direction = contentDirectionKey(value)
  return wanted !== '' && (direction === '' || direction === wanted)
}

/** How many articles one order may ask for. */
export const ARTICLE_COUNT_OPTIONS = [1, 2, 3, 5, 10, 20] as const
