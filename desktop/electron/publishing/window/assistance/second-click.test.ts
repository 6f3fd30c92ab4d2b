import { expect, test } from 'vitest'
import { clicks, type Script } from '../../../assist/testing.ts'
import { prepareAssistedWindows } from './testing.ts'

const openAssisted = prepareAssistedWindows()

const RUN = { nonce: 'n' }
const LABEL = '完成创作'
const REBUILD = `$('#new').replaceWith($('#new').cloneNode(true))`

/** A finished draft whose publish button stands in a dialog and stays there after a click. */
async function openDialog(scripts: Record<string, Script> = {}) {
  const draft = await openAssisted(`<div role="dialog"><button id="new">${LABEL}</button></div>`, {
    'locate-submit': clicks(LABEL),
    ...scripts,
  })
  const { browser, dictate, poll } = draft
  await dictate({ guard: { installed: true }, check: { ready: true, matches: true } })
  // Without `ready`, so that the answers never count as stalled.
  await dictate({ 'submit-target': { reason: 'missing' } })
  await browser.command('guard', { ...RUN, allowConfirm: true })
  const search = () => poll(12, 'submit-target', RUN)
  return {
    ...draft,
    search,
    publish: async () => {
      expect(await search()).toMatchObject({ ready: true })
      expect(await browser.clickCommand('submit-target', RUN)).toMatchObject({ clicked: true })
      await expect.poll(() => browser.command('check')).toMatchObject({ matches: true })
    },
  }
}

test('a publish button that the page builds anew gets no second click, from anybody', async () => {
  const { browser, service, run, dictate, publish, search, expectClicks } = await openDialog({
    'dismiss-modal': clicks(LABEL),
  })
  await publish()
  expect(service.stages()).toEqual(['locate-submit'])
  await run(`${REBUILD}; $('#new').removeAttribute('data-vyr-ai-submit-clicked')`)
  expect(await search()).not.toMatchObject({ ready: true })
  expect(await browser.aiDismissModal()).toBe(false)

  const target = await run(`$('#new').getBoundingClientRect().toJSON()`)
  await dictate({ 'submit-target': { ready: true, hitTest: true, action: 'submit', target } })
  expect(await browser.command('submit-target', RUN)).toEqual({ ready: false })
  await expectClicks([LABEL])
})

test('a control that was named for publishing is not clicked to clear a dialog away', async () => {
  const { browser, search } = await openDialog({ 'dismiss-modal': clicks(LABEL) })
  expect(await search()).toMatchObject({ ready: true })
  expect(await browser.aiDismissModal()).toBe(false)
})

test('a control that was clicked to clear a dialog away is never the publish control', async () => {
  const { browser, service, search } = await openDialog({ 'dismiss-modal': clicks(LABEL) })
  expect(await browser.aiDismissModal()).toBe(true)
  expect(await search()).not.toMatchObject({ ready: true })
  expect(service.stages()).toEqual(['dismiss-modal', 'locate-submit'])
})

test('a declaration in the publish dialog is chosen without confirming the dialog', async () => {
  const { run, poll, search, expectClicks } = await openDialog({
    'locate-submit': clicks('确定'),
    'locate-declaration': clicks('声明'),
  })
  await run(`$('#new').innerText = '确定'; $('#new').insertAdjacentHTML('afterend',
    '<button>声明</button><label><input type="checkbox">内容由AI生成</label>')`)
  expect(await search()).toMatchObject({ ready: true })
  await poll(8, 'ai', { write: true })
  expect(await run(`$('input').checked`)).toBe(true)
  await expectClicks(['声明'])
})
