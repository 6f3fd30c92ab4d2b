import { app } from 'electron'
import { ZHIHU_EDITOR } from '../../desktop/electron/accounts/login-rules/platform-editors.ts'
import { ZHIHU } from '../../desktop/electron/core/settings/platforms.ts'
import runtimeState from '../../desktop/electron/publishing/observer/page/runtime-state.page.ts?page'
import { LOOKS } from '../../desktop/electron/publishing/window/command-traits.ts'
import { createPublishingWindow } from '../../desktop/electron/publishing/window/publishing-window.ts'

/** Built apart and loaded into the running client. */

const TURNS = 300

const PAGE_FUNCTIONS = {
  'reads the whole page': runtimeState,
  'does nothing': 'function () { return { ready: true } }',
}

/** Medians, in microseconds. */
export interface CommandCost {
  what: string
  client: number
  bare: number
}

export async function measureCommands(): Promise<CommandCost[]> {
  await app.whenReady()
  const costs: CommandCost[] = []
  for (const [what, text] of Object.entries(PAGE_FUNCTIONS)) {
    costs.push({ what, ...(await measure(text)) })
  }
  return costs
}

/** A window without a task runs no runtime check. */
async function measure(commandFunction: string): Promise<{ client: number; bare: number }> {
  const platform = { platformKey: 'zhihu', name: '知乎', errorPrefix: 'ZH' } as const
  const browser = await createPublishingWindow(
    { cookies: [] },
    { ...platform, commandFunction, commands: { check: LOOKS }, commandHosts: [ZHIHU.columnHost] },
  )
  try {
    await browser.load(ZHIHU_EDITOR)
    const page = browser.window.webContents
    const input = { platformKey: 'zhihu', title: '标题' }
    const code = `(${commandFunction})('check', ${JSON.stringify(input)})`
    const client: number[] = []
    const bare: number[] = []
    // In turns, so that whatever else the machine does weighs on both.
    for (let turn = 0; turn < TURNS; turn++) {
      bare.push(await timeOf(() => page.executeJavaScriptInIsolatedWorld(1001, [{ code }])))
      client.push(await timeOf(() => browser.command('check', input)))
    }
    return { client: median(client), bare: median(bare) }
  } finally {
    await browser.dispose()
  }
}

async function timeOf(work: () => Promise<unknown>): Promise<number> {
  const begun = performance.now()
  await work()
  return (performance.now() - begun) * 1000
}

function median(values: number[]): number {
  return values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)] ?? NaN
}
