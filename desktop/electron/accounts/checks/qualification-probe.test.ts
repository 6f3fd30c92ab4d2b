import { expect, test, vi } from 'vitest'
import type { PlatformKey } from '#bridge/platforms.ts'
import { runQualificationProbe, type EditorWindow } from './qualification-probe.ts'

/** Probes an account whose editor shows these pages, the last one for ever. */
async function probe(
  platformKey: PlatformKey,
  pages: unknown[],
  { signal, timeoutMs }: { signal?: AbortSignal; timeoutMs?: number } = {},
) {
  const window = {
    load: vi.fn<EditorWindow['load']>(async () => {}),
    command: async () => (pages.length > 1 ? pages.shift() : pages[0]),
    dispose: vi.fn<EditorWindow['dispose']>().mockRejectedValue(new Error('closed already')),
  }
  const openWindow = vi.fn<() => Promise<EditorWindow>>(async () => window)
  const editor = { address: 'https://editor.example/', openWindow }
  const onOpened = vi.fn<() => void>()
  const result = await runQualificationProbe(
    {
      editors: { sohu: editor, netease: editor, dayu: editor, csdn: editor },
      timeoutMs,
      pollMs: 1,
    },
    { accountId: '', platformKey, cookies: [], signal, onOpened },
  )
  expect(onOpened).toHaveBeenCalledTimes(openWindow.mock.calls.length)
  expect(window.dispose).toHaveBeenCalledTimes(openWindow.mock.calls.length)
  return { result, opened: openWindow.mock.calls.length > 0 }
}

test.each<[PlatformKey, unknown[], string]>([
  ['sohu', [{ ready: true, blocker: 'real-name-required' }], 'SH_REALNAME_REQUIRED'],
  ['sohu', [{ blocker: 'account-review-rejected' }], 'SH_ACCOUNT_REVIEW_REQUIRED'],
  ['netease', [null, {}, { enrollmentRequired: true }], 'NE_ACCOUNT_SETUP_REQUIRED'],
  ['dayu', [{ admissionPending: true }], 'DY_ADMISSION_REQUIRED'],
  ['csdn', [{ realNameRequired: true }], 'CSDN_REALNAME_REQUIRED'],
])('%s shows %j: %s', async (platform, pages, code) => {
  const { result } = await probe(platform, pages)
  expect(result).toEqual({ outcome: 'blocked', code, observedAt: expect.any(String) })
})

test.each<[PlatformKey, unknown[], string]>([
  ['csdn', [{ ready: false }, { ready: true }], 'clear'],
  ['sohu', [{ blocker: 'unsupported-content-type' }, { ready: true }], 'clear'],
  ['netease', [{ ready: false, login: true }, { ready: true }], 'inconclusive'],
  ['dayu', [{ verification: true }, { ready: true }], 'inconclusive'],
])('%s shows %j: %s', async (platform, pages, outcome) => {
  expect((await probe(platform, pages)).result).toEqual({ outcome })
})

test('an editor that never appears tells nothing', async () => {
  const { result } = await probe('dayu', [{ ready: false }], { timeoutMs: 20 })
  expect(result).toEqual({ outcome: 'inconclusive' })
})

test('no window opens for another platform, or for a caller who has given up', async () => {
  expect(await probe('toutiao', [])).toEqual({ result: { outcome: 'unsupported' }, opened: false })
  expect(await probe('csdn', [], { signal: AbortSignal.abort() })).toEqual({
    result: { outcome: 'inconclusive' },
    opened: false,
  })
})
