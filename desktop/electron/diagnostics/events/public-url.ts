import { isPlatformKey, type PlatformKey } from '#bridge/platforms.ts'
import { isText } from '#bridge/shapes.ts'
import { parseSecureAddress } from '../../core/outside-address.ts'
import * as platforms from '../../core/settings/platforms.ts'

type PublicAddress = (url: URL) => string | undefined

/** Where readers find a platform's articles. */
const PUBLIC_ARTICLES: Readonly<Record<PlatformKey, PublicAddress>> = {
  zhihu: at(platforms.ZHIHU.columnHost, /^\/p\/\d{1,30}\/?$/u),
  sohu: at(platforms.SOHU.articleHost, /^\/a\/\d{1,30}_\d{1,30}\/?$/u),
  netease: at(platforms.NETEASE.articleHost, /^\/dy\/article\/[A-Za-z0-9]{16}\.html$/u),
  xiaohongshu: at(
    platforms.XIAOHONGSHU.noteHost,
    /^\/(?:explore|discovery\/item)\/[0-9a-f]{24}\/?$/iu,
  ),
  ctrip: noAddressTells,
  toutiao: at(platforms.TOUTIAO.articleHost, /^\/article\/\d{1,30}\/?$/u),
  baijiahao: noAddressTells,
  dayu: noAddressTells,
  wechat_mp: wechatArticle,
  bilibili: at(platforms.BILIBILI.articleHost, /^\/(?:read\/cv|opus\/)\d{1,30}\/?$/u),
  csdn: at(platforms.CSDN.articleHost, /^\/[^/]+\/article\/details\/\d+\/?$/u),
  douyin: at(platforms.DOUYIN.workHost, /^\/(?:note|video)\/\d{10,30}\/?$/u),
}

/** An article's address without anything that belongs to a reader, or undefined for any other page. */
export function diagnosticPublicUrl(platformKey: string, raw: unknown): string | undefined {
  const url = isText(raw, 1, 8192) ? parseSecureAddress(raw) : undefined
  return url && isPlatformKey(platformKey) ? PUBLIC_ARTICLES[platformKey](url) : undefined
}

function at(host: string, path: RegExp): PublicAddress {
  return ({ hostname, origin, pathname }) =>
    hostname === host && path.test(pathname) ? origin + pathname : undefined
}

function noAddressTells(): undefined {}

/** A WeChat article as its long address names it. */
export interface WechatArticle {
  biz: string
  mid: string
  idx: string
  sn: string
}

const WECHAT_PARAMETERS = {
  __biz: /^[\w+/=-]{8,}$/u,
  mid: /^\d{1,30}$/u,
  idx: /^\d{1,6}$/u,
  sn: /^[0-9a-fA-F]{16,64}$/u,
}

/** The long address of a WeChat article, if there can be one. */
export function wechatArticleUrl({ biz, mid, idx, sn }: WechatArticle): string | undefined {
  const query = new URLSearchParams({ __biz: biz, mid, idx, sn }).toString()
  return diagnosticPublicUrl('wechat_mp', `https://${platforms.WECHAT_MP.creatorHost}/s?${query}`)
}

/** What a long address names; a short one names nothing. */
export function parseWechatArticle(publicUrl: string): WechatArticle | undefined {
  const { pathname, searchParams } = new URL(publicUrl)
  if (pathname !== '/s') return undefined
  const named = (name: string): string => searchParams.get(name) ?? ''
  return { biz: named('__biz'), mid: named('mid'), idx: named('idx'), sn: named('sn') }
}

function wechatArticle({ hostname, origin, pathname, searchParams }: URL): string | undefined {
  if (hostname !== platforms.WECHAT_MP.creatorHost) return undefined
  if (/^\/s\/[\w-]{8,}$/u.test(pathname)) return origin + pathname
  // Previews and temporary links open only for the author, or only for a while.
  const temporary = searchParams.has('preview') || searchParams.has('is_temp_url')
  if (pathname !== '/s' || temporary) return undefined
  const named: Record<string, string> = {}
  for (const [name, form] of Object.entries(WECHAT_PARAMETERS)) {
    const [value, ...repeated] = searchParams.getAll(name)
    if (value === undefined || repeated.length > 0 || !form.test(value)) return undefined
    named[name] = value
  }
  const query = Object.entries(named).map(([name, value]) => `${name}=${encodeURIComponent(value)}`)
  return `${origin}/s?${query.join('&')}`
}
