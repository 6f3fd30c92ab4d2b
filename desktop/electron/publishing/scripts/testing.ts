import type { PlatformKey } from '#bridge/platforms.ts'
import { PUBLISHING_PAGE_CONTRACTS } from './page-scripts.ts'
import { BUILTIN_PUBLISHING_WORKFLOWS } from './publishing-workflow.ts'

/** A valid pack of the platform's current contract, as the service's stand-in publishes it. */
export function samplePack(platformKey: PlatformKey, sequence = 1, changes: object = {}) {
  return {
    platformKey,
    contract: PUBLISHING_PAGE_CONTRACTS[platformKey],
    sequence,
    content: {
      sourceRevision: 'a'.repeat(40),
      createdAt: '2026-10-13T08:00:00.000Z',
      functions: { command: `function () { return ${sequence} }` },
      workflow: BUILTIN_PUBLISHING_WORKFLOWS[platformKey],
      ...changes,
    },
  }
}
