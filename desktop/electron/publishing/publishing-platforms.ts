import type { PlatformKey } from '#bridge/platforms.ts'

export interface PublishingPlatform {
  /** What the codes of the platform's own failures begin with. */
  errorPrefix: string
  /** Its name in messages about an article's content. */
  name: string
  /** In UTF-16 units. */
  titleLimit: number
  /** A longer title is cut instead of refused. */
  truncateTitle?: boolean
}

export const PUBLISHING_PLATFORMS = {
  zhihu: { errorPrefix: 'ZH', name: '知乎', titleLimit: 100 },
  sohu: { errorPrefix: 'SH', name: '搜狐', titleLimit: 72 },
  netease: { errorPrefix: 'NE', name: '网易号', titleLimit: 160 },
  xiaohongshu: { errorPrefix: 'XHS', name: '小红书', titleLimit: 40 },
  ctrip: { errorPrefix: 'CTRIP', name: '携程', titleLimit: 20, truncateTitle: true },
  toutiao: { errorPrefix: 'TT', name: '今日头条', titleLimit: 30 },
  baijiahao: { errorPrefix: 'BJH', name: '百家号', titleLimit: 64 },
  dayu: { errorPrefix: 'DY', name: '大鱼号', titleLimit: 50 },
  wechat_mp: { errorPrefix: 'WX', name: '微信公众号', titleLimit: 64 },
  bilibili: { errorPrefix: 'BL', name: '哔哩哔哩专栏', titleLimit: 80 },
  csdn: { errorPrefix: 'CSDN', name: 'CSDN', titleLimit: 100 },
  douyin: { errorPrefix: 'DYC', name: '抖音图文', titleLimit: 20 },
} as const satisfies Record<PlatformKey, PublishingPlatform>

/** Whether a task's failure proves that the login of its account is lost. */
export function shouldExpirePlatformAccount(
  platformKey: PlatformKey,
  code: string | undefined,
): boolean {
  const { errorPrefix } = PUBLISHING_PLATFORMS[platformKey]
  return code === 'CREDENTIAL_MISSING' || code === `${errorPrefix}_LOGIN_REQUIRED`
}
