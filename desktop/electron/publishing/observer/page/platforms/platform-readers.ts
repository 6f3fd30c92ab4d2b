import type { PlatformKey } from '#bridge/platforms.ts'
import type { PlatformReader } from '../platform-reader.ts'
import { baijiahaoReader } from './baijiahao-reader.ts'
import { bilibiliReader } from './bilibili-reader.ts'
import { ctripReader } from './ctrip-reader.ts'
import { dayuReader } from './dayu-reader.ts'
import { douyinReader } from './douyin-reader.ts'
import { neteaseReader } from './netease-reader.ts'
import { sohuReader } from './sohu-reader.ts'
import { toutiaoReader } from './toutiao-reader.ts'
import { wechatReader } from './wechat-reader.ts'

const COMMON_RULES_ONLY: PlatformReader = {}

const READERS: Readonly<Record<string, PlatformReader>> = {
  zhihu: COMMON_RULES_ONLY,
  sohu: sohuReader,
  netease: neteaseReader,
  xiaohongshu: COMMON_RULES_ONLY,
  ctrip: ctripReader,
  toutiao: toutiaoReader,
  baijiahao: baijiahaoReader,
  dayu: dayuReader,
  wechat_mp: wechatReader,
  bilibili: bilibiliReader,
  csdn: COMMON_RULES_ONLY,
  douyin: douyinReader,
} satisfies Record<PlatformKey, PlatformReader>

export function readerOf(platformKey = ''): PlatformReader {
  return READERS[platformKey] ?? COMMON_RULES_ONLY
}
