import { LAYOUT_CONTROL_COMMANDS } from '../../../publishing/scripts/page-function-slots.ts'
import layoutControls from './page/controls/layout-controls.page.ts?page'
import sourcePreviews from './page/previews/source-previews.page.ts?page'
import layoutReader from './page/reader/layout-reader.page.ts?page'

/** The page function of each command of the warm-up and the layout. */
export const LAYOUT_ISOLATED_COMMANDS: Readonly<Record<string, string>> = {
  'source-previews-begin': sourcePreviews,
  'source-previews-state': sourcePreviews,
  'layout-read': layoutReader,
  ...Object.fromEntries(LAYOUT_CONTROL_COMMANDS.map((name) => [name, layoutControls])),
}
