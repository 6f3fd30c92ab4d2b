import { join } from 'node:path'
import { isPageFunction } from '../../packs/page-pack-codec.ts'
import type { PackBinding } from '../../packs/page-pack.ts'
import {
  pageScriptBinding,
  PUBLISHING_PAGE_CONTRACTS,
  type PublishingScripts,
} from '../../publishing/scripts/page-scripts.ts'
import {
  PublishingPackStore,
  type PublishingPackStoreOptions,
} from '../../publishing/scripts/publishing-pack-store.ts'
import type { Check } from './package-smoke.ts'

type Options = Pick<PublishingPackStoreOptions, 'apiBase' | 'fetch' | 'keys'> & { userData: string }

/**
 * Verifies that this build accepts the packs that the service offers, and that a task would find
 * its pack again after a restart. Answers every platform's binding.
 */
export async function publishingPackSmoke(
  check: Check,
  { userData, apiBase, fetch, keys }: Options,
): Promise<PackBinding[]> {
  const options = { root: join(userData, 'publishing-pack-smoke'), apiBase, fetch, keys }
  const store = new PublishingPackStore(options)
  const restarted = new PublishingPackStore(options)
  try {
    check(store.enabled, 'packaged production verification key enables hot updates')
    check(
      await store.refresh(),
      'production manifest and all compatible packages verify and download',
    )
    const bindings: PackBinding[] = []
    for (const platformKey of Object.keys(PUBLISHING_PAGE_CONTRACTS)) {
      const scripts = await store.resolveForTask(platformKey, { waitMs: 0 })
      check(
        scripts.source === 'pack' &&
          scripts.sequence > 0 &&
          isPageFunction(scripts.functions.command),
        `${platformKey} resolves a signed production package`,
      )
      const binding = pageScriptBinding(scripts)
      const restored = await restarted.restore(binding)
      check(
        restored.source === 'pack' &&
          restored.sha256 === scripts.sha256 &&
          restored.sequence === scripts.sequence,
        `${platformKey} restores the exact signed task package`,
      )
      bindings.push(binding)
      if (platformKey === 'toutiao') checkToutiaoPlan(check, scripts)
    }
    return bindings
  } finally {
    store.dispose()
    restarted.dispose()
    await Promise.allSettled([store.pending, restarted.pending])
  }
}

function checkToutiaoPlan(check: Check, { workflow }: PublishingScripts): void {
  check(
    workflow?.schema === 1 && workflow.steps.length === 4 && workflow.waits.imageUpload >= 1000,
    'Toutiao declaration and wait limits load from the signed package',
  )
}
