import type { AdapterRun } from '../kit/adapter-run.ts'
import type { StagedShape } from '../kit/staged/staged-platform.ts'
import type { WechatMpSpec } from './wechat-mp-commands.ts'
import type { WechatMpWindow } from './wechat-mp-window.ts'

export interface WechatMpShape extends StagedShape {
  key: 'wechat_mp'
  spec: WechatMpSpec
  browser: WechatMpWindow
}

export type WechatMpRun = AdapterRun<WechatMpShape>
