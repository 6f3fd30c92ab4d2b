import { baijiahao } from '../platforms/baijiahao/baijiahao.ts'
import { bilibili } from '../platforms/bilibili/bilibili.ts'
import { csdn } from '../platforms/csdn/csdn.ts'
import { ctrip } from '../platforms/ctrip/ctrip.ts'
import { dayu } from '../platforms/dayu/dayu.ts'
import { douyin } from '../platforms/douyin/douyin.ts'
import type { PlatformModule } from '../platforms/kit/platform-module.ts'
import { netease } from '../platforms/netease/netease.ts'
import { sohu } from '../platforms/sohu/sohu.ts'
import { toutiao } from '../platforms/toutiao/toutiao.ts'
import { wechatMp } from '../platforms/wechat_mp/wechat-mp.ts'
import { xiaohongshu } from '../platforms/xiaohongshu/xiaohongshu.ts'
import { zhihu } from '../platforms/zhihu/zhihu.ts'

/** The platforms that the client publishes to. */
export const PLATFORMS: readonly PlatformModule[] = [
  zhihu,
  csdn,
  ctrip,
  netease,
  sohu,
  baijiahao,
  bilibili,
  dayu,
  wechatMp,
  toutiao,
  douyin,
  xiaohongshu,
]
