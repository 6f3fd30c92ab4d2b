import { csdn } from '../platforms/csdn/csdn.ts'
import { ctrip } from '../platforms/ctrip/ctrip.ts'
import type { PlatformModule } from '../platforms/kit/platform-module.ts'
import { netease } from '../platforms/netease/netease.ts'
import { zhihu } from '../platforms/zhihu/zhihu.ts'

/** The platforms that the client publishes to. */
export const PLATFORMS: readonly PlatformModule[] = [zhihu, csdn, ctrip, netease]
