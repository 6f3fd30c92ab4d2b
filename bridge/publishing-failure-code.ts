/** What the code of a publishing failure tells, whoever reads it. */
import { PLATFORM_KEYS, type PlatformKey } from './platforms.ts'

/** What the codes of a platform's own failures begin with, before an underscore. */
export const FAILURE_PREFIXES: Readonly<Record<PlatformKey, string>> = {
  zhihu: 'ZH',
  sohu: 'SH',
  netease: 'NE',
  xiaohongshu: 'XHS',
  ctrip: 'CTRIP',
  toutiao: 'TT',
  baijiahao: 'BJH',
  dayu: 'DY',
  wechat_mp: 'WX',
  bilibili: 'BL',
  csdn: 'CSDN',
  douyin: 'DYC',
}

const PREFIX_OWNERS = new Map<string | undefined, PlatformKey>([
  ...PLATFORM_KEYS.map((key) => [FAILURE_PREFIXES[key], key] as const),
  // Understood beside SH, which is what the host writes.
  ['SOHU', 'sohu'],
])

/** The platform whose own failure it is. */
export function platformOfCode(code: string): PlatformKey | undefined {
  return PREFIX_OWNERS.get(/^([A-Z]+)_/u.exec(code)?.[1])
}

/**
 * Some codes tell of no failure: the platform has the post, and either reviews it still or has published
 * it, and only its public page is to be found.
 */
export function pendingKind(code: string): 'review' | 'result-link' | undefined {
  if (code.endsWith('_REVIEW_PENDING')) return 'review'
  return code.endsWith('_RESULT_LINK_PENDING') ? 'result-link' : undefined
}
