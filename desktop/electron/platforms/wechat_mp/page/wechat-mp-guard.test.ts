import { expect, onTestFinished, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import enterManualMode from '../../../publishing/window/page/enter-manual-mode.page.ts'
import { WECHAT_USE_STATEMENT } from '../../../core/settings/wechat-statement.ts'
import { clicksOn, element, showMarkup } from '../../kit/page/testing.ts'
import { FINAL_STEP, isWechatMpFinalSubmission } from '../wechat-mp-intent.ts'
import { GUARD_COMMANDS } from './wechat-mp-guard.ts'
import { settleOptions } from './wechat-mp-options.ts'
import { confirmationTarget } from './wechat-mp-statement.ts'

const nonce = 'run'
const ARTICLE = { title: '标题', text: '正文', html: '<p>正文</p>', images: [], declareAI: false }

const field = (label: string, classes = '', state = '') => `
  <div class="${classes} publish_container weui-desktop-form__control-group">
    <label class="weui-desktop-form__label">${label}</label>
    <div class="weui-desktop-form__controls"><div class="mass-send__timer-wrp">
      <label class="weui-desktop-switch weui-desktop-switch_loading">
        <input type="checkbox" class="weui-desktop-switch__input" ${state}>
      </label>
    </div></div>
  </div>`

const dialog = (root: string, body: string, action: string) => `
  <div class="${root}" data-transfer="true" v-transfer-dom="#vue_app">
    <div class="weui-desktop-dialog__wrp"><div class="weui-desktop-dialog">
      <div class="weui-desktop-dialog__hd"><h3 class="weui-desktop-dialog__title">发表</h3></div>
      <div class="weui-desktop-dialog__bd">${body}</div>
      <div class="weui-desktop-dialog__ft"><div class="mass-send__footer">
        <button id="go" type="button" class="weui-desktop-btn weui-desktop-btn_primary">${action}</button>
        <button type="button" class="weui-desktop-btn weui-desktop-btn_default">取消</button>
      </div></div>
    </div></div>
  </div>`

const options = ({ notify = '', schedule = '', more = '' } = {}) =>
  dialog(
    'new_mass_send_dialog',
    `<div class="mass-send"><div class="mass-send__form"><form>
      <div class="mass-send__td">${field('群发通知', 'mass_send__notify', notify)}</div>
      ${notify && `<div class="mass-send__td-setting group_setting">${field('分组通知')}</div>`}
      <div class="mass-send__td-setting">${field('定时发表', '', schedule)}</div>${more}
    </form></div></div>`,
    '发表',
  )

const DOUBLE_CHECK = dialog(
  'double_check_dialog',
  `<div class="double_check_container"><p class="weui-desktop-msg">未开启群发通知</p>
    <p class="weui-desktop-detail publish_container publish_no_notify">
      <span>内容发表后将展示在服务号主页</span><a class="js_check_detail">查看详情</a>
    </p></div>`,
  '继续发表',
)

const STATEMENT = `<div role="dialog"><button id="go">同意以上声明</button><button>取消</button>
  <p class="publish_dialog__hint">${WECHAT_USE_STATEMENT.join('<br>')}</p></div>`

/** An editor whose own publish button has just been clicked. */
function afterFirstStep() {
  showMarkup(`<textarea id="title">标题</textarea><div contenteditable="true"><p>正文</p></div>
    <p id="js_send"><button>发表</button></p><div id="layer"></div>`)
  onTestFinished(() => void vi.restoreAllMocks())
  const permit = (allowedStep: string, automatic = false) =>
    GUARD_COMMANDS.guard({ ...ARTICLE, nonce, allowConfirm: true, allowedStep, automatic })
  const passes = (step: string, selector = '#go') => {
    permit(step)
    const clicks = clicksOn(selector)
    element(selector).click()
    return clicks.count === 1
  }
  expect(passes('primary', '#js_send button')).toBe(true)
  return {
    permit,
    passes,
    show: (markup: string) => void (element('#layer').innerHTML = markup),
    settle: () => settleOptions({ nonce, write: true }),
  }
}

test('the options pass only after two reads of one dialog with everything off, and the end after them', () => {
  const { show, settle, passes } = afterFirstStep()
  show(DOUBLE_CHECK)
  expect(passes(FINAL_STEP)).toBe(false)
  show(options())
  expect([settle().ready, passes('publish-options')]).toEqual([false, false])
  show(options())
  expect([settle().ready, settle().ready, passes('publish-options')]).toEqual([false, true, true])
  expect(isWechatMpFinalSubmission(GUARD_COMMANDS.intent(), nonce)).toBe(false)

  show(DOUBLE_CHECK.replace('未开启', '已开启'))
  expect(passes(FINAL_STEP)).toBe(false)
  show(DOUBLE_CHECK)
  expect([passes(FINAL_STEP), passes(FINAL_STEP)]).toEqual([true, false])
  expect(isWechatMpFinalSubmission(GUARD_COMMANDS.intent(), nonce)).toBe(true)
})

test('options that a person has left are switched off anew when they come back', async () => {
  const { show, settle, permit } = afterFirstStep()
  const isPublished = (selector: string) => {
    const clicks = clicksOn(selector)
    element(selector).click()
    return clicks.count === 1
  }
  permit('')
  for (const _visit of [1, 2]) {
    show(options({ notify: 'checked' }))
    expect([settle(), isPublished('#go')]).toMatchObject([{ changed: true }, false])
    const cancel = element('#go + button')
    cancel.addEventListener('click', () => show(''))
    await userEvent.click(cancel)
    expect(isPublished('#js_send button')).toBe(true)
  }
  show(options())
  expect([settle().ready, settle().ready, isPublished('#go')]).toEqual([false, true, true])
})

test('a notification that comes back on after the reads blocks the click, and is switched only once', () => {
  const { show, settle, passes } = afterFirstStep()
  show(options())
  expect([settle().ready, settle().ready]).toEqual([false, true])
  const notifying = document.createElement('div')
  notifying.innerHTML = options({ notify: 'checked' })
  element('form').replaceWith(notifying.querySelector('form') as Element)
  expect(passes('publish-options')).toBe(false)

  element('form').addEventListener('click', (event) => event.preventDefault())
  const now = vi.spyOn(Date, 'now').mockReturnValue(0)
  expect([settle(), settle()]).toMatchObject([{ changed: true }, { changing: true }])
  const notice = () => (passes('publish-options') ? '' : element('aside').textContent)
  expect(notice()).toContain('正在关闭群发通知')
  now.mockReturnValue(5001)
  expect(settle().error?.code).toBe('NOTIFICATION_NOT_DISABLED')
  // Nobody but a person switches it off now.
  expect(notice()).toContain('请关闭“群发通知”')
})

test.each([
  ['a schedule', options({ schedule: 'checked' })],
  ['a switch that contradicts itself', options({ schedule: 'aria-checked="true"' })],
  ['an unknown setting', options({ more: '<input type="radio">' })],
  ['a third button', options().replace('取消</button>', '取消</button><a>更多</a>')],
])('options with %s are never sent', (_oddity, markup) => {
  const { show, settle, passes } = afterFirstStep()
  show(markup)
  const refused = { error: { code: 'PUBLICATION_OPTIONS_UNSUPPORTED' } }
  expect([settle(), settle(), passes('publish-options')]).toMatchObject([refused, refused, false])
})

test('in a window that is left to its person, options that notify all followers are held back', () => {
  const { show, permit } = afterFirstStep()
  const now = vi.spyOn(Date, 'now').mockReturnValue(0)
  const passes = () => {
    const clicks = clicksOn('#go')
    element('#go').click()
    return clicks.count === 1
  }
  permit('')
  enterManualMode({ mayBeSent: false })
  show(options({ notify: 'checked' }))
  expect([passes(), element('aside').textContent]).toEqual([
    false,
    expect.stringContaining('通知全部粉丝'),
  ])
  show(options())
  expect(passes()).toBe(true)
  // From then on it would be a second post, which is told by itself.
  show(options({ notify: 'checked' }))
  now.mockReturnValue(10_000)
  expect([passes(), element('aside').textContent]).toEqual([
    false,
    expect.stringContaining('会重复发布'),
  ])
  now.mockReturnValue(20_000)
  expect(passes()).toBe(true)
})

test('an article that changes under the options is reported, part by part', () => {
  const { show, settle } = afterFirstStep()
  show(options())
  element('[contenteditable] p').append('！')
  expect(settle().error?.message).toContain('编辑区=1/1；标题=一致；正文=不符；分段=不符（1/1）')
})

test('an unattended run agrees only by its own real click, and then takes the first step again', async () => {
  const { show, settle, permit } = afterFirstStep()
  const isOffered = () => GUARD_COMMANDS['submit-target']({ nonce, probe: true }).ready
  show(STATEMENT)
  expect(settle()).toEqual({ known: true, ready: false, promptType: 'wechat-declaration' })
  const clicks = clicksOn('#go')
  permit('primary', true)
  await userEvent.click(element('#go'))
  vi.spyOn(Date, 'now').mockReturnValue(0)
  confirmationTarget({ nonce })
  element('#go').click()
  expect(clicks.count).toBe(0)
  await userEvent.dblClick(element('#go'))
  expect(clicks.count).toBe(1)

  show('')
  expect(isOffered()).toBe(false)
  expect(confirmationTarget({ nonce, probe: true })).toEqual({ ready: false, resumed: true })
  expect(isOffered()).toBe(true)
})

test('a person agrees to a statement in other words, and the run goes on from there', async () => {
  const { show, permit, passes } = afterFirstStep()
  permit('primary', true)
  show(STATEMENT.replace('。', '！'))
  expect(confirmationTarget({ nonce })).toMatchObject({ ready: false, asksPerson: true })
  await userEvent.click(element('#go'))
  show('')
  expect(confirmationTarget({ nonce, probe: true })).toEqual({ ready: false, resumed: true })
  expect(passes('primary', '#js_send button')).toBe(true)
})

test('a statement with one more button is none', () => {
  const { show, settle } = afterFirstStep()
  show(STATEMENT.replace('<p', '<button>开通</button><p'))
  expect(confirmationTarget({ nonce })).toEqual({ ready: false, resumed: false })
  expect(settle().error?.code).toBe('PUBLICATION_OPTIONS_UNSUPPORTED')
})

test.each([
  [{ requireCover: true }, 'cover'],
  [{ declareAI: true }, 'ai'],
])('no step is offered while the page lacks what %j asks for', (demand, reason) => {
  afterFirstStep()
  GUARD_COMMANDS.guard({ ...ARTICLE, ...demand, nonce, allowConfirm: true })
  expect(GUARD_COMMANDS['submit-target']({ nonce })).toEqual({ ready: false, reason })
})
