import { generateKeyPairSync } from 'node:crypto'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { PLACEHOLDER_KEYS, readVendor } from './vendor.ts'

const PUBLIC = { type: 'spki', format: 'pem' } as const
const OWN = generateKeyPairSync('ed25519')
const KEY_ID = 'monitor-20261018'
const VENDOR = {
  origin: 'https://app.vendor.cn',
  mediaHost: 'media.vendor.cn',
  maintainer: 'Vendor <desktop@vendor.cn>',
  keys: Object.fromEntries(
    Object.keys(PLACEHOLDER_KEYS).map((id) => [id, OWN.publicKey.export(PUBLIC)]),
  ),
}
const withKey = (key: unknown) => ({ keys: { ...VENDOR.keys, [KEY_ID]: key } })

function read(changes: object) {
  const folder = mkdtempSync(join(tmpdir(), 'vyr-vendor-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  writeFileSync(join(folder, 'vendor.json'), JSON.stringify({ ...VENDOR, ...changes }))
  return readVendor(join(folder, 'vendor.json'))
}

test("a vendor's own service and keys are taken", () => {
  expect(read({})).toEqual(VENDOR)
})

test.each([
  ['the placeholder of the service', { origin: 'https://vyr.example' }, '"origin"'],
  ['a service without TLS', { origin: 'http://app.vendor.cn' }, '"origin"'],
  ['a service with a path', { origin: 'https://app.vendor.cn/' }, '"origin"'],
  ['the placeholder of the media host', { mediaHost: 'media.vyr.example' }, '"mediaHost"'],
  ['a missing key', withKey(undefined), KEY_ID],
  ['a key from the sources', withKey(PLACEHOLDER_KEYS[KEY_ID]), 'public-keys.ts'],
  ['a private key', withKey(OWN.privateKey.export({ type: 'pkcs8', format: 'pem' })), KEY_ID],
  [
    'a key of another kind',
    withKey(generateKeyPairSync('x25519').publicKey.export(PUBLIC)),
    KEY_ID,
  ],
  ['a malformed signer', { trustedSigners: ['none'] }, 'WINDOWS_SIGNER_REQUIRED'],
])('%s is refused', (_what, changes, reason) => {
  expect(() => read(changes)).toThrow(reason)
})
