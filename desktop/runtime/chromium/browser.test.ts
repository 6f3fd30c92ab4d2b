import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { findTestBrowser } from '../../../tools/browsers.mjs'
import { Browser } from './browser.ts'

const profile = mkdtempSync(join(tmpdir(), 'vyr-profile-'))
const browser = new Browser({
  program: findTestBrowser(),
  profile,
  switches: ['--headless=new', ...(process.getuid?.() === 0 ? ['--no-sandbox'] : [])],
})

afterAll(async () => {
  await browser.close()
  rmSync(profile, { recursive: true, force: true, maxRetries: 5 })
})

test('a command is answered, and a refused one names itself', async () => {
  const { product } = await browser.root.send('Browser.getVersion')
  expect(product).toMatch(/Chrom/u)
  await expect(browser.root.send('Target.closeTarget', { targetId: 'none' })).rejects.toThrow(
    /^Target\.closeTarget: /u,
  )
})

test('a call to a page that goes away fails instead of waiting for ever', async () => {
  const { targetId } = await browser.root.send('Target.createTarget', { url: 'about:blank' })
  const { sessionId } = await browser.root.send('Target.attachToTarget', {
    targetId,
    flatten: true,
  })
  const hung = browser.session(sessionId).send('Runtime.evaluate', { expression: 'for (;;);' })
  // Together: the call may fail before the closing is answered.
  await Promise.all([
    expect(hung).rejects.toThrow('the page has gone'),
    browser.root.send('Target.closeTarget', { targetId }),
  ])
})
