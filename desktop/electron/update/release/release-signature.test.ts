/*
 * Signs a real release with the demo service's key, then checks that it verifies unchanged and is
 * refused after alterations to the record, signature, keys or channel. The last test covers the
 * looser check of the feed, which looks at the shape and channel of a release but not at its
 * signature.
 */
import { beforeAll, expect, test } from 'vitest'
import { createDemoService } from '../../../../service/app.ts'
import {
  publishRelease,
  RELEASE_KEY_ID,
} from '../../../../service/families/desktop/desktop-updates.ts'
import { resolveDesktopReleaseChannel } from './release-channels.ts'
import { readUpdateFeed } from './release-feed.ts'
import { verifyDesktopRelease, type SignedRelease } from './release-signature.ts'

const deb = resolveDesktopReleaseChannel('linux-x64-deb')
let keys: Record<string, string>
let release: SignedRelease

beforeAll(async () => {
  const { store } = createDemoService()
  keys = { [RELEASE_KEY_ID]: await store.signer.publicKey(RELEASE_KEY_ID) }
  const installer = new Uint8Array(9)
  const revision = 'ab'.repeat(20)
  release = await publishRelease(store, 'linux-x64-deb', {
    installer,
    version: '1.2.3-rc.1',
    revision,
  })
})

/**
 * Lays changes over the release and its signature without signing again, so a changed signed
 * member no longer matches the signature.
 */
const verify = (changes: object, signature: object = {}) =>
  verifyDesktopRelease(
    { ...release, ...changes, signature: { ...release.signature, ...signature } },
    keys,
    deb,
  )
const feed = (changes: object) => ({
  schema: 1,
  enabled: true,
  title: '',
  notes: '',
  configVersion: 1,
  release: { ...release, ...changes },
})

// The signed bytes are rebuilt from the known members, so an extra one neither breaks the
// signature nor survives into the result.
test('a signed release is answered with nothing but its known members', () => {
  expect(verify({ more: true })).toEqual(release)
})

// The rows hold functions because the table is built before `beforeAll` has filled `release` and
// `keys`.
test.each<[string, () => unknown]>([
  ['another key', () => verifyDesktopRelease(release, { other: keys[RELEASE_KEY_ID]! }, deb)],
  ['a key inherited by the table', () => verify({}, { keyId: 'constructor' })],
  ['a member more in the signature', () => verify({}, { more: 1 })],
  ['another algorithm', () => verify({}, { algorithm: 'rsa' })],
  ['no padding', () => verify({}, { value: release.signature.value.slice(0, -2) })],
  ['white space', () => verify({}, { value: `${release.signature.value}\n` })],
  [
    'a second spelling of the same bytes',
    // The last character before the padding carries four spare bits.
    () =>
      verify({}, { value: release.signature.value.replace(/.==$/u, (end) => nextCharacter(end)) }),
  ],
  ['a changed version', () => verify({ version: '1.2.4' })],
  ['a version of two numbers', () => verify({ version: '1.2' })],
  ['another channel', () => verifyDesktopRelease(release, keys, resolveDesktopReleaseChannel())],
])('a release is refused for %s', (_what, check) => {
  expect(check).toThrow('DESKTOP_RELEASE_SIGNATURE_INVALID')
})

/**
 * 64 bytes take 86 characters and `==`, and the last character carries only two bits of data: it
 * is `A`, `Q`, `g` or `w`. Its successor, such as `B` for `A`, decodes to the same bytes and
 * passes the pattern, so only encoding again and comparing exposes it.
 */
function nextCharacter(end: string): string {
  return `${String.fromCharCode(end.charCodeAt(0) + 1)}==`
}

test('the feed knows only releases of its channel', () => {
  // The feed accepts a version of two numbers, since the strict version pattern applies only when
  // the signature is verified.
  expect(readUpdateFeed(feed({ version: '1.2' }), deb)).toMatchObject({
    release: { version: '1.2' },
  })
  const none = { ...feed({}), enabled: false, release: undefined }
  expect(readUpdateFeed(none, deb)).toMatchObject({ enabled: false, release: null })
  // Apart from null, each document is one change away from an accepted one. The size, for
  // instance, is a single byte over the limit, and the changed revision no longer equals the `id`.
  for (const document of [
    null,
    { ...none, enabled: true },
    { ...none, title: 'x'.repeat(101) },
    { ...none, configVersion: 0.5 },
    feed({ url: `/downloads/VYR-Desktop-Setup-${release.id}.exe` }),
    feed({ url: `/downloads/VYR-Desktop-${'cd'.repeat(20)}.deb` }),
    feed({ url: `https://elsewhere.example${release.url}` }),
    feed({ revision: 'cd'.repeat(20) }),
    feed({ bytes: 500 * 1024 * 1024 + 1 }),
    feed({ publishedAt: 'soon' }),
  ]) {
    expect(() => readUpdateFeed(document, deb)).toThrow('DESKTOP_UPDATE_FAILED')
  }
})
