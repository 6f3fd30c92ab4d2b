/** The page commands of all stages, as one window answers them. */
import type { PublishingWindow } from '../../publishing/window/window-contract.ts'
import type { SourceCommands } from './source/source-commands.ts'

type XiaohongshuCommands = SourceCommands

/** The window as the stages drive it, without what the platform's own window adds. */
export type XiaohongshuHost = PublishingWindow<XiaohongshuCommands>
