import type { LoadedImage } from '../../publishing/content/prepared-content.ts'
import type { AdapterRun } from '../kit/adapter-run.ts'
import type { NoteContent } from './content/douyin-content.ts'
import type { LoadedVideo } from './content/douyin-video-media.ts'
import type { DouyinSpec } from './douyin-commands.ts'
import type { DouyinWindow } from './douyin-window.ts'

export type DouyinContent = NoteContent<LoadedImage> | LoadedVideo

export interface DouyinShape {
  key: 'douyin'
  content: DouyinContent
  spec: DouyinSpec
  browser: DouyinWindow
}

export type DouyinRun = AdapterRun<DouyinShape>
