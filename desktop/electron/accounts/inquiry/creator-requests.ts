import type { PlatformKey } from '#bridge/platforms.ts'
import {
  BAIJIAHAO,
  BILIBILI,
  CSDN,
  CTRIP,
  DAYU,
  DOUYIN,
  NETEASE,
  SOHU,
  TOUTIAO,
  WECHAT_MP,
  XIAOHONGSHU,
  ZHIHU,
} from '../../core/settings/platforms.ts'

/** A request that only reads, whatever its method. */
export interface CreatorRequest {
  url: string
  method?: 'POST'
  headers?: Record<string, string>
  body?: string
}

export const ACCEPT_JSON = { Accept: 'application/json, text/plain, */*' }

/** Where each platform tells who is signed in. */
export const CREATOR_REQUESTS = {
  zhihu: { url: `https://${ZHIHU.creatorHost}/api/v4/me` },
  sohu: { url: `https://${SOHU.creatorHost}/mpbp/bp/account/listV2` },
  netease: { url: `https://${NETEASE.creatorHost}/wemedia/navinfo.do` },
  xiaohongshu: { url: `https://${XIAOHONGSHU.creatorHost}/api/galaxy/user/info` },
  ctrip: {
    url: `https://${CTRIP.mobileHost}/restapi/soa2/20725/json/getUserInfo`,
    method: 'POST',
    headers: {
      'Content-Type': 'application/json',
      cookieOrigin: `https://${CTRIP.creatorHost}`,
    },
    body: JSON.stringify({
      head: {
        cid: '',
        ctok: '',
        cver: '1.0',
        lang: '01',
        sid: '8888',
        syscode: '09',
        auth: '',
        xsid: '',
        extension: [
          { name: 'tecode', value: 'pc' },
          { name: 'amp-product-type', value: 'content' },
        ],
      },
    }),
  },
  toutiao: { url: `https://${TOUTIAO.creatorHost}/mp/agw/media/get_media_info` },
  baijiahao: { url: `https://${BAIJIAHAO.creatorHost}/builder/app/appinfo` },
  dayu: {
    url: `https://${DAYU.creatorHost}/dashboard/index`,
    headers: { Accept: 'text/html' },
  },
  bilibili: { url: `https://${BILIBILI.apiHost}/x/web-interface/nav` },
  csdn: { url: `https://${CSDN.profileApiHost}/blog-console-api/v1/user/info` },
  douyin: { url: `https://${DOUYIN.creatorHost}/web/api/media/user/info/` },
} satisfies Record<Exclude<PlatformKey, 'wechat_mp'>, CreatorRequest>

/**
 * WeChat's home page tells it, but opens only with the number that every page of a signed-in session
 * carries in its address. Undefined when the given address has none.
 */
export function wechatHomeRequest(address: string, accept: string): CreatorRequest | undefined {
  const token = wechatToken(address)
  if (token === undefined) return undefined
  const home = `https://${WECHAT_MP.creatorHost}/cgi-bin/home`
  return { url: `${home}?t=home/index&lang=zh_CN&token=${token}`, headers: { Accept: accept } }
}

export function wechatToken(address: string): string | undefined {
  const token = URL.canParse(address) ? new URL(address).searchParams.get('token') : null
  return token !== null && /^\d{1,20}$/u.test(token) ? token : undefined
}
