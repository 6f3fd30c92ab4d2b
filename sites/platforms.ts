import type { PlatformKey } from '#bridge/platforms.ts'
import { baijiahao } from './baijiahao/baijiahao.ts'
import { bilibili } from './bilibili/bilibili.ts'
import { csdn } from './csdn/csdn.ts'
import { ctrip } from './ctrip/ctrip.ts'
import { dayu } from './dayu/dayu.ts'
import { douyin } from './douyin/douyin.ts'
import { netease } from './netease/netease.ts'
import type { PlatformModel } from './platform-model.ts'
import { sohu } from './sohu/sohu.ts'
import { toutiao } from './toutiao/toutiao.ts'
import type { Site } from './server.ts'
import { wechatMp } from './wechat_mp/wechat-mp.ts'
import { xiaohongshu } from './xiaohongshu/xiaohongshu.ts'
import { zhihu } from './zhihu/zhihu.ts'

/** The stand-ins of the content platforms. */
export const PLATFORM_SITES: Record<PlatformKey, (model: PlatformModel) => Site> = {
  zhihu,
  sohu,
  netease,
  xiaohongshu,
  ctrip,
  toutiao,
  baijiahao,
  dayu,
  wechat_mp: wechatMp,
  bilibili,
  csdn,
  douyin,
}
