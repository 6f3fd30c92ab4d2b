import { expect, test } from 'vitest'
import { BAIJIAHAO_EDITOR } from '../../accounts/login-rules/platform-editors.ts'
import { BaijiahaoStartupRecovery, type FailedRequest } from './baijiahao-startup-recovery.ts'

const SCRIPT = 'https://pic.rmb.bdstatic.com/store/v2/ab/fe-cms/cd/js/main.ef.js'

async function blankEditor() {
  const loads = { count: 0 }
  const recovery: BaijiahaoStartupRecovery = new BaijiahaoStartupRecovery({
    signal: new AbortController().signal,
    async loadEditor() {
      loads.count += 1
      recovery.navigated(BAIJIAHAO_EDITOR, false)
    },
    inspect: async () => ({ ready: false, editorPresent: false }),
    currentUrl: () => BAIJIAHAO_EDITOR,
    isOwnRequest: ({ webContentsId }) => webContentsId === 1,
  })
  await recovery.loadEditor()
  const loseScript = (change: Partial<FailedRequest> = {}) =>
    recovery.observeError({
      id: loads.count,
      url: SCRIPT,
      method: 'GET',
      resourceType: 'script',
      error: 'net::ERR_CONNECTION_RESET',
      webContentsId: 1,
      ...change,
    })
  return { recovery, loads, loseScript }
}

test('a lost main script is answered with one reload, and a second loss fails', async () => {
  const { recovery, loads, loseScript } = await blankEditor()
  loseScript()
  const answers = await Promise.all([recovery.inspect(), recovery.inspect()])
  expect(answers).toMatchObject([{ startupReloaded: true }, { startupReloaded: true }])
  loseScript()
  await expect(recovery.inspect()).rejects.toMatchObject({
    code: 'BJH_STARTUP_SCRIPT_NETWORK_FAILED',
  })
  expect(loads.count).toBe(2)
})

test.each<[string, Partial<FailedRequest>, ((recovery: BaijiahaoStartupRecovery) => unknown)?]>([
  ['another error', { error: 'net::ERR_EMPTY_RESPONSE' }],
  ['another script', { url: `${SCRIPT}?v=1` }],
  ['another host', { url: SCRIPT.replace('.bdstatic', '.notbdstatic') }],
  ['another page', { webContentsId: 2 }],
  ['a page that was written to', {}, (recovery) => recovery.runAction(async () => {})],
  ['a page that has moved', {}, (recovery) => recovery.navigated(BAIJIAHAO_EDITOR, true)],
])('there is no reload for %s', async (_case, change, before) => {
  const { recovery, loads, loseScript } = await blankEditor()
  await before?.(recovery)
  loseScript(change)
  await recovery.inspect()
  expect(loads.count).toBe(1)
})
