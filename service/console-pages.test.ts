import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { createDemoService } from './app.ts'
import { withConsolePages } from './console-pages.ts'

const folder = mkdtempSync(join(tmpdir(), 'vyr-pages-'))
writeFileSync(join(folder, 'index.html'), 'the console')
writeFileSync(join(folder, 'main.js'), 'its script')
afterAll(() => rmSync(folder, { recursive: true }))
const service = withConsolePages(createDemoService(), folder)

test.each([
  ['a share link opens the console', '/share/monitor/a%2Fb', 'the console'],
  ['its files are served', '/main.js', 'its script'],
  ['no path leads out of its folder', `/${'..%2F'.repeat(9)}etc/passwd`, 'the console'],
  ['the service keeps its own paths', '/api/auth/me', '"error"'],
])('%s', async (_behaviour, path, text) => {
  const response = await service.fetch(new Request(`http://127.0.0.1${path}`))
  expect(await response.text()).toContain(text)
})
