import { call } from '../call.ts'

interface DesktopUpdateChange {
  enabled: boolean
  title: string
  notes: string
  releaseId: string
  /** Whatever the service sent as the policy’s version. */
  expectedVersion: unknown
}

/** Where the AI help may be asked when a page has changed. Targets are platforms and engines. */
export interface AiAssistPolicy {
  enabled: boolean
  disabledTargets: readonly string[]
  probeEnabled: boolean
  probeDisabledTargets: readonly string[]
}

/** How the service itself works. */
export const settings = {
  desktopUpdateSettings: () => call('GET', '/settings/desktop-update'),
  saveDesktopUpdateSettings: (change: DesktopUpdateChange) =>
    call('PUT', '/settings/desktop-update', { body: change }),

  aiAssistStatus: (signal?: AbortSignal) => call('GET', '/settings/desktop-ai-assist', { signal }),
  saveAiAssistPolicy: (policy: AiAssistPolicy) =>
    call('PUT', '/settings/desktop-ai-assist', { body: policy }),

  llm: () => call('GET', '/settings/llm'),
  saveLlm: (change: object) => call('PUT', '/settings/llm', { body: change }),

  oss: () => call('GET', '/settings/oss'),
  saveOss: (change: object) => call('PUT', '/settings/oss', { body: change }),
  testOss: () => call('POST', '/settings/oss/test'),
  setupOss: () => call('POST', '/settings/oss/setup'),
}
