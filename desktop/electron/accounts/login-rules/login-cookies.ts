import { XIAOHONGSHU } from '../../core/settings/platforms.ts'

/**
 * What the platforms call the cookies of a login. Whoever looks for one takes its name from here, so that
 * one that a platform renames is changed in one place.
 */

export const ZHIHU_LOGIN = 'z_c0'
export const CTRIP_LOGIN = 'cticket'

export const DOUYIN_SESSION = 'sessionid'
/** Any of them is a login. Toutiao shares them. */
export const DOUYIN_LOGIN: readonly string[] = [DOUYIN_SESSION, 'sessionid_ss', 'sid_guard']
/** Any of them is a login. */
export const NETEASE_LOGIN: readonly string[] = ['NTES_SESS', 'NTES_PASSPORT']
/** Visitors without a login get cookies too, but not these two. */
export const CSDN_LOGIN: readonly string[] = ['UserToken', 'UserInfo']

export const BAIJIAHAO_SESSION = 'BDUSS'
/** With one of these a window signs in again by itself. */
export const BAIJIAHAO_LASTING_LOGIN: readonly string[] = [BAIJIAHAO_SESSION, 'BDUSS_BFESS']
export const BAIJIAHAO_LOGIN: readonly string[] = [...BAIJIAHAO_LASTING_LOGIN, 'STOKEN', 'PTOKEN']

/** It holds the account's number. */
export const BILIBILI_ACCOUNT = 'DedeUserID'
/** Both together are a login. */
export const BILIBILI_LOGIN: readonly string[] = ['SESSDATA', BILIBILI_ACCOUNT]

/** It holds the account's number. */
export const WECHAT_MP_ACCOUNT = 'bizuin'
export const WECHAT_MP_LOGIN: readonly string[] = [WECHAT_MP_ACCOUNT, 'slave_user', 'slave_sid']

/** It holds the account's number. */
export const XIAOHONGSHU_ACCOUNT = `x-user-id-${XIAOHONGSHU.creatorHost}`
/** Each of these sets is a login. */
export const XIAOHONGSHU_LOGINS: readonly (readonly string[])[] = [
  ['web_session'],
  [`access-token-${XIAOHONGSHU.creatorHost}`],
  ['galaxy_creator_session_id', XIAOHONGSHU_ACCOUNT],
]

/** It holds the account that the user has chosen, as JSON. */
export const SOHU_ACCOUNT = 'mpCreatorId'
const SOHU_TOKEN = 'mpToken'
/** Any of them may be a login. */
export const SOHU_LOGIN: readonly string[] = ['ppinf', 'umab_access_token', SOHU_TOKEN]
/** What changes with the login and its account, and with nothing else. */
export const SOHU_CREDENTIALS: readonly string[] = [...SOHU_LOGIN, 'pprdig', SOHU_ACCOUNT]
/** Sohu wants them repeated as headers. */
export const SOHU_HEADERS: readonly string[] = [SOHU_TOKEN, 'mp-cv']
