import { verify } from 'node:crypto'
import { expect, test } from 'vitest'
import { createDemoService } from '../../app.ts'
import { call } from '../../testing.ts'
import { publishRelease, RELEASE_KEY_ID, type Release } from './desktop-updates.ts'

test('a release is offered on its channel, signed, and downloaded from any byte on', async () => {
  const service = createDemoService()
  const installer = new TextEncoder().encode('!<arch>\n an installer')
  const revision = 'ab'.repeat(20)
  await publishRelease(service.store, 'linux-x64-deb', { installer, version: '0.2.0', revision })
  service.store.updatePolicy.enabled = true

  const feed = '/api/desktop/updates/latest'
  expect((await call(service, 'GET', feed)).body).toMatchObject({ enabled: false, release: null })
  const { body } = await call(service, 'GET', `${feed}?platform=linux-x64&artifact=deb&check=1`)
  expect(body).toMatchObject({ schema: 1, enabled: true, release: { version: '0.2.0' } })

  const { signature, ...release } = body.release as Release
  const signed =
    `{"schema":1,"kind":"vyr-desktop-deb","appId":"com.trenlo.vyr.desktop",` +
    `"platform":"linux-x64","algorithm":"ed25519","keyId":"${RELEASE_KEY_ID}",` +
    `"release":${JSON.stringify(release)}}`
  const key = await service.store.signer.publicKey(RELEASE_KEY_ID)
  expect(key).toHaveLength(113)
  const value = Buffer.from(signature.value, 'base64')
  expect(verify(null, Buffer.from(signed), key, value)).toBe(true)

  const rest = await service.fetch(release.url, { headers: { range: 'bytes=9-' } })
  expect(rest.status).toBe(206)
  expect(rest.headers.get('content-range')).toBe(`bytes 9-20/${installer.length}`)
  expect(await rest.text()).toBe('an installer')
})
