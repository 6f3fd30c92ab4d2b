import { expect, test } from 'vitest'
import { createDemoService } from '../../app.ts'
import { DEMO_IDS } from '../../seed/accounts.ts'
import { call, signIn } from '../../testing.ts'

const PATH = '/api/settings/platform-brand'

test("an agent's brand shows to everybody below it, and to strangers at its own domain", async () => {
  const service = createDemoService()
  const { token } = await signIn(service, 'agent')
  const brand = { title: '华东内容平台', name: '华东数字', brandMark: '华东', logoUrl: '' }
  const saved = await call(service, 'PUT', PATH, { token, body: brand })
  expect(saved.body).toMatchObject({ ...brand, source: 'agent', version: '1' })

  const nameFor = async (path: string, caller?: { token: string }) =>
    (await call(service, 'GET', path, caller)).body.name
  expect(await nameFor(PATH, await signIn(service, 'user'))).toBe('华东数字')
  expect(await nameFor(PATH, await signIn(service, 'platform'))).toBe('VYR系统')

  service.store.platformBrands.get(DEMO_IDS.agent)!.loginDomain = 'login.brand.example'
  expect(await nameFor(PATH)).toBe('VYR系统')
  expect(await nameFor(`https://login.brand.example${PATH}`)).toBe('华东数字')
})
