import type { WebContents } from 'electron'
import type { EngineKey } from '#bridge/platforms.ts'
import { isRecord } from '#bridge/shapes.ts'
import { within } from '../../core/time-limit.ts'
import { collectDiagnosticBundle } from '../../diagnostics/bundles/bundle-capture.ts'
import type { PackBinding } from '../../packs/page-pack.ts'
import { isEnginePage } from '../catalogue/engine-catalogue.ts'
import { evaluateExpression } from '../window/page-evaluation.ts'
import type { MonitorScene } from './monitor-scene.ts'
import monitorPageSnapshot from './page/page-snapshot.page.ts?page'
import { safeMonitorDiagnostic } from './safe-diagnostic.ts'

/** A failing run must not be held up by its own diagnostics. */
const CAPTURE_LIMIT_MS = 3500

export interface SceneOptions {
  engine: EngineKey
  scripts: PackBinding
  /** Undefined once the window has closed. */
  page: () => WebContents | undefined
  detail: Record<string, unknown>
  /** Whose work failed. */
  binding: object
}

/** Never fails: what can't be captured is named as an omission. */
export async function captureMonitorFailure({
  engine,
  scripts,
  page,
  detail,
  binding,
}: SceneOptions): Promise<MonitorScene> {
  const contents = page()
  const url = contents?.getURL() ?? ''
  let snapshot = omitted('window-unavailable')
  if (contents && isEnginePage(engine, url)) {
    snapshot = await within(
      CAPTURE_LIMIT_MS,
      new AbortController().signal,
      takeSnapshot(contents, url),
    )
      .then((taken) => (page()?.getURL() === url ? taken : omitted('document-changed')))
      .catch(() => omitted('snapshot-unavailable'))
  }
  const monitor = safeMonitorDiagnostic({
    ...detail,
    ...binding,
    engine,
    url,
    monitorScripts: scripts,
  })
  const bundle = collectDiagnosticBundle({
    platformKey: engine,
    pageScripts: monitor?.monitorScripts,
    monitor,
    snapshot: () => snapshot,
  })
  return {
    ...monitor,
    sceneDocumentCount: snapshot.documents.length,
    pageBundlePending: bundle.catch(() => null),
  }
}

interface Snapshot {
  documents: unknown[]
  [member: string]: unknown
}

/** In a world of its own, where the page's scripts can't change what is copied. */
async function takeSnapshot(contents: WebContents, url: string): Promise<Snapshot> {
  const frame = await findMainFrame(contents, url)
  if (!frame) return omitted('document-changed')
  const { executionContextId } = (await contents.debugger.sendCommand('Page.createIsolatedWorld', {
    frameId: frame.id,
    worldName: 'vyr-monitor-diagnostic',
  })) as { executionContextId: number }
  const expression = `location.href === ${JSON.stringify(url)} ? (${monitorPageSnapshot})() : undefined`
  const { value } = await evaluateExpression(contents, expression, executionContextId)
  if (!isRecord(value) || !Array.isArray(value.documents)) return omitted('snapshot-unavailable')
  const after = await findMainFrame(contents, url)
  const isSame = after?.id === frame.id && after?.loaderId === frame.loaderId
  return isSame ? { ...value, documents: value.documents } : omitted('document-changed')
}

interface Frame {
  id?: string
  loaderId?: string
  url: string
  urlFragment?: string
}

async function findMainFrame(contents: WebContents, url: string): Promise<Frame | undefined> {
  const { frameTree } = (await contents.debugger.sendCommand('Page.getFrameTree')) as {
    frameTree: { frame: Frame }
  }
  const { frame } = frameTree
  return frame.id && frame.loaderId && frame.url + (frame.urlFragment ?? '') === url
    ? frame
    : undefined
}

function omitted(omission: string): Snapshot {
  return { schema: 1, documents: [], scripts: [], omissions: [omission] }
}
