/** What Sohu wants declared about how an article came about, in the order of its form. */
export const SOHU_DECLARATION_LABELS = {
  none: '无需声明',
  fiction: '含有虚构演绎内容',
  ai: '含有AI生成内容',
  marketing: '含有营销信息',
  reprint: '内容为转载',
  opinion: '内容为个人观点',
} as const
export type SohuDeclaration = keyof typeof SOHU_DECLARATION_LABELS

export function isSohuDeclaration(value: unknown): value is SohuDeclaration {
  return typeof value === 'string' && Object.hasOwn(SOHU_DECLARATION_LABELS, value)
}

/** Days after publication on which a post is looked up again. */
export const RECHECK_DAYS = [7, 15, 30] as const

/** Longest texts that Douyin takes, in characters. */
export const DOUYIN_TITLE_MAX = 30
export const DOUYIN_DESCRIPTION_MAX = 1000
export const DOUYIN_MUSIC_KEYWORD_MAX = 40

/** Douyin's open platform, and the sandbox in which an application is reviewed before approval. */
export const DOUYIN_OPEN_API_BASE = 'https://open.douyin.com'
export const DOUYIN_REVIEW_API_BASE = 'https://douyin-review.localhost'
