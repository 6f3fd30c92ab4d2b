import type { PlatformKey } from '#bridge/platforms.ts'
import type { ExecuteOptions } from '../../publishing/adapter-contract.ts'
import { builtinPageScripts } from '../../publishing/scripts/page-scripts.ts'
import { BUILTIN_PUBLISHING_WORKFLOWS } from '../../publishing/scripts/publishing-workflow.ts'

type Answer = object | ((input: Record<string, unknown>) => object)

/**
 * What an adapter needs for a run on a page that answers as told, for the turns that no site takes.
 * `log` has all that may lead to a publication, and the window's end.
 */
export function scriptedRun(
  platformKey: PlatformKey,
  answers: Record<string, Answer>,
  ofWindow: object = {},
) {
  const log: string[] = []
  const note = (event: string) => async () => void log.push(event)
  const ignore = async () => {}
  const webContents = {
    getZoomFactor: () => 1,
    isDestroyed: () => false,
    debugger: { isAttached: () => true, sendCommand: ignore },
  }
  const browser = {
    window: {
      webContents,
      isDestroyed: () => false,
      isMinimized: () => false,
      getContentSize: () => [1200, 900],
      setTitle: () => {},
    },
    callUser: () => {},
    stopCalling: () => {},
    awaitStir: ignore,
    leaveUnguarded: ignore,
    async command(name: string, input: Record<string, unknown> = {}) {
      if (name === 'guard' && input.allowConfirm) log.push('open')
      const answer = answers[name] ?? (name === 'guard' ? { installed: true } : { ready: false })
      return typeof answer === 'function' ? (answer(input) as object) : answer
    },
    clickCommand: note('click'),
    prepareNativeInput: async () => true,
    refreshSubmittedResult: async () => false,
    loadEditor: ignore,
    fetchLostParts: ignore,
    url: () => 'about:blank',
    diagnostic: () => ({}),
    collectDiagnostic: ignore,
    collectFailureBundle: ignore,
    retainedOpen: () => log.includes('hand over'),
    retain: note('hand over'),
    dispose: note('dispose'),
    ...ofWindow,
  }
  const request = {
    task: { platformKey, declareAI: false },
    article: { title: '净水器怎么选', content: '<p>正文</p>', contentHash: 'hash' },
    pageScripts: builtinPageScripts(platformKey),
    signal: new AbortController().signal,
    automatic: true,
    beforeSubmit: note('boundary'),
    isOthersReceipt: async () => false,
    onStage: ignore,
    onObservation: ignore,
    onWindowReady: ignore,
  } as unknown as ExecuteOptions<never>
  const options = {
    apiBase: 'https://service.example',
    fetch,
    pollMs: 1,
    openWindow: async () => browser as never,
  }
  return { log, request, options }
}

/** The scripts of a pack that waits only a second for the editor. */
export function impatientScripts(platformKey: PlatformKey): ExecuteOptions['pageScripts'] {
  const plan = BUILTIN_PUBLISHING_WORKFLOWS[platformKey]
  const workflow = { ...plan, waits: { ...plan.waits, editorReady: 1000 } }
  return { ...builtinPageScripts(platformKey), source: 'pack', sha256: '', proof: '', workflow }
}
