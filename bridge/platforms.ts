import { oneOf } from './shapes.ts'

/** The content platforms, in the order of the bridge and of script packs. Displays have their own. */
export const PLATFORM_KEYS = [
  'zhihu',
  'sohu',
  'netease',
  'xiaohongshu',
  'ctrip',
  'toutiao',
  'baijiahao',
  'dayu',
  'wechat_mp',
  'bilibili',
  'csdn',
  'douyin',
] as const
export type PlatformKey = (typeof PLATFORM_KEYS)[number]
export const isPlatformKey = oneOf(PLATFORM_KEYS)

/** The AI answer engines, always in this order. */
export const ENGINE_KEYS = ['deepseek', 'doubao', 'qwen', 'ernie', 'yuanbao'] as const
export type EngineKey = (typeof ENGINE_KEYS)[number]
