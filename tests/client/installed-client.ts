import { join } from 'node:path'
import { layOutClient } from '../../packaging/shipped-folder.ts'
import { PLACEHOLDER_KEYS, type Vendor } from '../../packaging/vendor.ts'
import type { DemoService } from '../../service/app.ts'

export const VENDOR_HOST = 'app.vendor.cn'

const RELEASE = {
  revision: 'a'.repeat(40),
  version: '0.1.0',
  createdAt: '2026-01-01T00:00:00.000Z',
}

/** Lays a client out as its installers do, trusting this service's keys, and returns its folder. */
export async function installClient(root: string, { store }: DemoService): Promise<string> {
  const folder = join(root, 'app.asar')
  const keys: Vendor['keys'] = {}
  for (const id of Object.keys(PLACEHOLDER_KEYS)) keys[id] = await store.signer.publicKey(id)
  layOutClient(folder, RELEASE, {
    origin: `https://${VENDOR_HOST}`,
    mediaHost: 'media.vendor.cn',
    maintainer: 'Vendor <desktop@vendor.cn>',
    keys,
  })
  return folder
}
