import { execFileSync } from 'node:child_process'
import { findClientBrowser } from '../../tools/browsers.mjs'

let chrome: string | undefined

/** What stands in `process.versions` beside Node's own. */
export const versions = {
  /** The Electron whose interface and behaviour this runtime follows. */
  electron: '45.8.2',
  get chrome(): string {
    chrome ??= /\d+(?:\.\d+)+/u.exec(
      execFileSync(findClientBrowser(), ['--version'], {
        encoding: 'utf8',
        stdio: ['ignore', 'pipe', 'ignore'],
      }),
    )?.[0]
    return chrome ?? '0.0.0.0'
  },
}
