import { expect } from 'vitest'
import { startSites } from '../../../../../sites/server.ts'
import { prepareWindows } from '../../../accounts/window-testing.ts'
import { scriptedService, type Script } from '../../../assist/testing.ts'
import type { RuntimeContext } from '../../adapter-contract.ts'
import { EDITOR, inPage, openAt, scriptedState, smallSite, type TestOptions } from '../testing.ts'

/** The platform's commands answer what a test has dictated; of all else they find nothing. */
const DICTATED = `function (name) {
  return JSON.parse(document.body.dataset.answers ?? '{}')[name] ?? { ready: false }
}`

const CLICK_LOG = `<script>
  clicked = []
  $ = (selector) => document.querySelector(selector)
  addEventListener('click', ({ target }) => target.localName === 'button' && clicked.push(target.innerText))
</script>`

type AssistedOptions = TestOptions & { context?: RuntimeContext; address?: string }

/** Answers the function that opens a real window with the real assistance and a scripted service. */
export function prepareAssistedWindows() {
  const site = smallSite()
  prepareWindows(() => startSites([site]))

  return async (
    markup: string,
    scripts: Record<string, Script>,
    { context, address = EDITOR, ...options }: AssistedOptions = {},
  ) => {
    site.pages.set(address, `<!doctype html><body>${markup}${CLICK_LOG}`)
    const service = scriptedService(scripts)
    const task = { taskId: 'task', title: '净水器怎么选', automatic: true, ...service, ...context }
    const pageScripts = scriptedState(options.platformKey ?? 'zhihu', task)
    const browser = await openAt(address, { commandFunction: DICTATED, pageScripts, ...options })
    const run = (code: string) => inPage(browser, code)
    const answers = {}
    return {
      browser,
      service,
      site,
      run,
      expectClicks: (labels: string[]) => expect.poll(() => run('clicked')).toEqual(labels),
      dictate: (more: Record<string, object>) =>
        run(
          `document.body.dataset.answers = ${JSON.stringify(JSON.stringify(Object.assign(answers, more)))}`,
        ),
      /** Answers the last answer. */
      poll: async (times: number, name: string, input?: object) => {
        for (let turn = 1; turn < times; turn++) await browser.command(name, input)
        return browser.command(name, input)
      },
    }
  }
}
