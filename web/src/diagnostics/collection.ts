import { asObject, numberOr, textOr } from '../contracts/readers.ts'
import { callFacet, desktopBridge } from '../session/bridge.ts'
import { siteOrigin } from '../session/page-address.ts'
import { clientToken, getSessionToken } from '../session/session-store.ts'
import { diagnosticPath } from './diagnostic-path.ts'
import { redactDiagnosticText } from './redaction.ts'
import { diagnosticsGeneration, rendererErrors } from './renderer-errors.ts'

const MAX_LOG = 320_000

/** What an error log holds beside the user's own words. */
export interface DiagnosticsCollection {
  logContent: string
  latestErrorSummary: string
  clientInfo: Record<string, unknown>
  /** Compare it before and after uploading: the collection belongs to this login only. */
  generation: number
  rendererCheckpoint: number
  /** Only when the host's log is part of the collection. */
  nativeCheckpoint?: number
}

export async function collectDiagnostics(): Promise<DiagnosticsCollection> {
  const generation = diagnosticsGeneration()
  const page = rendererErrors.snapshot()
  const host = await collectFromHost()
  if (generation !== diagnosticsGeneration()) throw new Error('登录账号已变化，请重新收集')
  const { checkpoint, latestErrorSummary, logContent, clientInfo } = host
  const sections = [
    section('主进程与客户端日志', textOr(logContent, '')),
    section('页面错误日志', page.logContent),
  ]
  const log = sections.filter((text) => text !== '').join('\n\n')
  const nativeCheckpoint = numberOr(checkpoint, undefined)
  return {
    logContent: redactDiagnosticText(
      log || '当前没有捕获到异常堆栈，已附带客户端环境与用户问题描述。',
    ).slice(0, MAX_LOG),
    latestErrorSummary: textOr(latestErrorSummary, page.latestErrorSummary),
    clientInfo: { ...asObject(clientInfo), ...describePage() },
    generation,
    rendererCheckpoint: page.checkpoint,
    ...(nativeCheckpoint !== undefined && { nativeCheckpoint }),
  }
}

/** After a successful upload: what was sent needn't be sent again. */
export function acknowledgeDiagnostics(collection: DiagnosticsCollection): void {
  const { generation, rendererCheckpoint, nativeCheckpoint } = collection
  if (generation !== diagnosticsGeneration()) return
  rendererErrors.clearThrough(rendererCheckpoint)
  const token = getSessionToken()
  if (nativeCheckpoint === undefined || !token) return
  desktopBridge()
    ?.diagnostics.acknowledge(token, nativeCheckpoint)
    .catch(() => {})
}

/** Nothing outside the desktop, or for a role that publishes nothing there. */
async function collectFromHost(): Promise<Record<string, unknown>> {
  const token = clientToken()
  const diagnostics = desktopBridge()?.diagnostics
  return token && diagnostics ? asObject(await callFacet(diagnostics.collect(token))) : {}
}

function section(heading: string, log: string): string {
  return log && `===== ${heading} =====\n${log}`
}

function describePage() {
  return {
    url: siteOrigin() + diagnosticPath(location.href),
    userAgent: redactDiagnosticText(navigator.userAgent).slice(0, 1000),
    language: navigator.language,
    online: navigator.onLine,
    viewport: `${window.innerWidth}x${window.innerHeight}`,
    collectedAt: new Date().toISOString(),
  }
}
