import { clientToken } from '../session/session-store.ts'
import { diagnosticPath } from './diagnostic-path.ts'
import { isExpectedFailure } from './expected-failure.ts'
import { sendReport } from './host-reports.ts'
import { diagnosticsGeneration, recordRendererError } from './renderer-errors.ts'

const STALLED_AFTER_MS = 30_000

/**
 * The fetch that every request of the console goes through. It answers exactly like the platform's,
 * and records server errors, network failures and a client's requests that stay unanswered.
 */
export const observedApiFetch: typeof fetch = async (input, init) => {
  const { method, path, signal } = describeRequest(input, init)
  const generation = diagnosticsGeneration()
  const token = clientToken()
  const startedAt = performance.now()

  const record = (source: string, details: object, stack?: string) => {
    if (generation !== diagnosticsGeneration()) return
    recordRendererError(source, JSON.stringify({ method, path, ...details }), stack)
  }
  const stall = setTimeout(() => {
    if (!token || token !== clientToken() || generation !== diagnosticsGeneration()) return
    if (signal?.aborted) return
    const elapsedMs = Math.round(performance.now() - startedAt)
    record('api.stalled', { elapsedMs })
    sendReport({
      kind: 'renderer',
      source: 'api-stalled',
      code: 'REQUEST_STALLED',
      method,
      path,
      elapsedMs,
      stalledMs: elapsedMs,
      thresholdMs: STALLED_AFTER_MS,
      observation: true,
    })
  }, STALLED_AFTER_MS)

  try {
    const response = await fetch(input, init)
    if (response.status >= 500) record('api.response', { status: response.status })
    return response
  } catch (error) {
    if (!isExpectedFailure(error)) {
      const { message, stack } = error instanceof Error ? error : new Error()
      record('api.network', { message: message || 'Network request failed' }, stack)
    }
    throw error
  } finally {
    clearTimeout(stall)
  }
}

function describeRequest(input: RequestInfo | URL, init: RequestInit = {}) {
  const request = input instanceof Request ? input : undefined
  const method = init.method ?? request?.method ?? 'GET'
  return {
    method: method
      .toUpperCase()
      .replace(/[^A-Z]/gu, '')
      .slice(0, 10),
    path: diagnosticPath(request?.url ?? String(input)),
    signal: init.signal ?? request?.signal,
  }
}
