/*
 * Shows the two dialogs that finish publishing: the first collects the send options, the second
 * asks for confirmation. The options live in a plain object, and `render` copies them to the
 * switches, never the other way round. Confirming the first dialog turns the options into a
 * Publishing through the caller's function, and the second dialog passes that to
 * `publishesOnClick`. Each switch carries the name of its option, which ties the markup to the
 * state.
 */
import { hasVariant, publishesOnClick, type Publishing } from '../../kit/page/editor-kit.ts'
import { onTrusted } from '../../kit/page/page-kit.ts'
import { make, part } from '../../kit/page/widgets.ts'
import { CANCEL, mainButton, showDialog } from './dialogs.ts'

/**
 * A switch changes only this long after its click, so whoever reads it at once still sees the old
 * state.
 */
const SWITCH_DELAY_MS = 400

export interface SendOptions {
  /** Every follower gets a message. */
  notified: boolean
  /**
   * True only while `notified` is true; the click handler below keeps it so.
   */
  grouped: boolean
  scheduled: boolean
}

/**
 * Built while the module loads. That works because `field` is a function declaration and so exists
 * before its place in the text is reached.
 */
const OPTIONS = `<div class="mass-send"><div class="mass-send__form"><form>
  <div class="mass-send__td">${field('群发通知', 'notified', 'mass_send__notify publish_container')}</div>
  <div class="mass-send__td-setting">${field('定时发表', 'scheduled', 'publish_container')}</div>
</form></div></div>`

const GROUP_ROW = `<div class="mass-send__td-setting group_setting">
  ${field('分组通知', 'grouped', '')}
  <div class="mass-send__group-setting" hidden>
    <div class="weui-desktop-form__control-group"><select><option>全部标签</option></select></div>
  </div>
</div>`

/** The two dialogs that end in a post. Followers are notified unless that is switched off. */
export function openPublication(publishingWith: (options: SendOptions) => Publishing): void {
  const dialog = showDialog({
    root: 'class="new_mass_send_dialog" data-transfer="true" v-transfer-dom="#vue_app"',
    title: '发表',
    body: OPTIONS,
    footer: `<div class="mass-send__footer">${mainButton('发表')}${CANCEL}</div>`,
  })
  const options: SendOptions = { notified: true, grouped: false, scheduled: false }
  // A single row, moved in and out of the dialog, so its click handler survives while the row is
  // out.
  const groupRow = make(GROUP_ROW)

  function render(): void {
    // When the row is already there, `after` just puts it back in the same place, so repeated
    // calls add no second row.
    if (options.notified) part(dialog, '.mass-send__td').after(groupRow)
    else groupRow.remove()
    // Searches the row and not the dialog, since the row may have just been taken out.
    part(groupRow, '.mass-send__group-setting').hidden = !options.grouped
    for (const input of dialog.querySelectorAll('input')) input.checked = options[nameOf(input)]
  }

  // Must run before the loop below: it puts the group row into the dialog, and the loop reaches
  // only inputs that are there.
  render()
  // A disabled checkbox gets no clicks, so with this variant `notified` stays true.
  part<HTMLInputElement>(dialog, '[name=notified]').disabled = hasVariant('notification-locked')
  for (const input of dialog.querySelectorAll('input')) {
    input.addEventListener('click', (event) => {
      // Stops the browser from toggling the box itself; the visible state then changes only
      // through `render`.
      event.preventDefault()
      setTimeout(() => {
        options[nameOf(input)] = !options[nameOf(input)]
        // Switching notification off takes grouping with it: notified and grouped both true become
        // both false. Switching notification on again leaves grouping off.
        options.grouped &&= options.notified
        render()
      }, SWITCH_DELAY_MS)
    })
  }
  onTrusted(part(dialog, '.primary'), 'click', () => {
    dialog.remove()
    // Hands over a copy, so a switch still waiting for its delay can't change the options of a
    // publication under way.
    openDoubleCheck(options.notified, publishingWith({ ...options }))
  })
}

function openDoubleCheck(notified: boolean, publishing: Publishing): void {
  const dialog = showDialog({
    root: 'class="double_check_dialog" data-transfer="true"',
    title: '发表',
    body: `<div class="double_check_container">${notified ? WITH_NOTIFICATION : withoutNotification()}</div>`,
    footer: mainButton('继续发表') + CANCEL,
  })
  publishesOnClick(part(dialog, '.primary'), publishing)
  onTrusted(part(dialog, '.primary'), 'click', () => dialog.remove())
}

const WITH_NOTIFICATION = `<div class="weui-desktop-msg">已开启群发通知</div>
  <div class="weui-desktop-detail publish_container"><span>内容将推送给关注你的用户。</span></div>`

/**
 * A function, unlike the constant above, so the variant is asked when the dialog opens and not
 * when the module loads.
 */
function withoutNotification(): string {
  const description = hasVariant('service-account')
    ? '内容发表后将展示在服务号主页'
    : '内容将展示在公众号主页，若允许平台推荐，内容有可能被推荐至看一看或其他推荐场景。'
  return `<div class="weui-desktop-msg">未开启群发通知</div>
    <div class="weui-desktop-detail publish_container publish_no_notify">
      <span>${description}</span> <a class="js_check_detail">查看详情</a>
    </div>`
}

/**
 * `name` ends up as the input's name, from which `nameOf` gets the option to change.
 */
function field(label: string, name: keyof SendOptions, classes: string): string {
  return `<div class="${classes} weui-desktop-form__control-group field">
    <label class="weui-desktop-form__label">${label}</label>
    <div class="weui-desktop-form__controls"><div class="mass-send__timer-wrp">
      <label class="weui-desktop-switch weui-desktop-switch_loading">
        <input type="checkbox" class="weui-desktop-switch__input" name="${name}">
      </label>
    </div></div>
  </div>`
}

/**
 * The cast holds because the inputs in this dialog come from `field`, which accepts only keys of
 * SendOptions.
 */
function nameOf(input: HTMLInputElement): keyof SendOptions {
  return input.name as keyof SendOptions
}
