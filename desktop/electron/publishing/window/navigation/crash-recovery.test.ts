import { expect, test, vi } from 'vitest'
import { startSites } from '../../../../../sites/server.ts'
import { prepareWindows } from '../../../accounts/window-testing.ts'
import { EDITOR, openAt, packScripts, shown, smallSite } from '../testing.ts'
import type { PublishingWindow } from '../window-contract.ts'

const site = smallSite()
prepareWindows(() => startSites([site]))

/** Answers as the guard of a page whose `intent` is in its title. */
const GUARD = `function (name) {
  if (name !== 'intent') return { ready: true }
  return document.title ? { nonce: document.title } : null
}`

async function openDraft({
  intent = '',
  isPersonAtDraft = true,
  automatic = false,
  guardsReloadedEditor = true,
} = {}) {
  site.pages.set(EDITOR, `<title>${intent}</title>`)
  const context = { automatic, isPersonAtDraft: () => isPersonAtDraft }
  /** What the run hears when it is asked, as before any other way out of the editor. */
  const heard: object[] = []
  const beforeNavigate = async () => {
    heard.push(
      await browser.command('guard', { allowConfirm: false }),
      await browser.command('intent'),
      await browser.command('guard', { allowConfirm: true }),
      await browser.command('inspect'),
    )
    return true
  }
  const browser: PublishingWindow = await openAt(EDITOR, {
    commandFunction: GUARD,
    pageScripts: packScripts('zhihu', {}, context),
    beforeNavigate,
    guardsReloadedEditor,
  })
  return { browser, heard }
}

const press = ({ window }: PublishingWindow) =>
  window.webContents.emit('input-event', {}, { type: 'mouseUp' })

const crash = ({ window }: PublishingWindow) => window.webContents.forcefullyCrashRenderer()

test('a page that crashes under a person comes back, and the run hears of it', async () => {
  const { browser, heard } = await openDraft()
  await browser.command('intent')
  crash(browser)
  await vi.waitUntil(() => site.timesAsked(EDITOR) > 1)
  await expect.poll(() => browser.command('inspect')).toEqual({ ready: true })
  await shown(browser, EDITOR)
  expect(site.timesAsked(EDITOR)).toBe(2)
  // Unless its guard counts as closed and unpassed, the run lets nobody publish in the new document.
  const loading = { ready: false, loading: true }
  expect(heard).toEqual([{ installed: true }, {}, loading, loading])
})

test.each([
  ['a click has passed', { intent: 'nonce' }, () => {}],
  ['something was pressed since the page was last asked', {}, press],
  ['the run publishes by itself', { automatic: true }, () => {}],
  ['its guard would not come back', { guardsReloadedEditor: false }, () => {}],
  ['it was nobody’s turn', { isPersonAtDraft: false }, () => {}],
])('it stays away when %s, until the window is the user’s', async (_why, options, happens) => {
  const { browser } = await openDraft(options)
  await browser.command('intent')
  happens(browser)
  crash(browser)
  await vi.waitUntil(() => browser.window.webContents.isCrashed())
  const code: unknown = expect.stringMatching(/^ZH_EDITOR_/u)
  await expect(browser.command('inspect')).rejects.toMatchObject({ code })
  expect(site.timesAsked(EDITOR)).toBe(1)
  await browser.retain('失败')
  await shown(browser, EDITOR)
  expect(site.timesAsked(EDITOR)).toBe(2)
})
