import type { PlatformModule } from '../platforms/kit/platform-module.ts'
import { zhihu } from '../platforms/zhihu/zhihu.ts'

/** The platforms that the client publishes to. */
export const PLATFORMS: readonly PlatformModule[] = [zhihu]
