/*
 * Decides what comes between the editor's button and the publication options, according to the
 * variants that are on. The prompts have a fixed order and appear one at a time; when none
 * applies, `proceed` opens the options. Some prompts lead straight on, while others end the
 * attempt and leave the author in the editor. Agreement to a use statement is kept in a module
 * variable, so it lasts until the page is loaded again.
 */
import { WECHAT_USE_STATEMENT } from '../../../desktop/electron/core/settings/wechat-statement.ts'
import { hasVariant } from '../../kit/page/editor-kit.ts'
import { onTrusted } from '../../kit/page/page-kit.ts'
import { openDialog, part } from '../../kit/page/widgets.ts'
import { CANCEL, mainButton, onConfirmed, showDialog } from './dialogs.ts'

const SOURCE_NOTICE =
  '若你发表的内容涉及国内外时事、公共政策、社会事件或内容由AI生成等，需对创作来源进行声明。如无需声明，可直接发表。'

interface Asking {
  hasSource: boolean
  declareSource: () => void
  /** Opens the options of the publication. */
  proceed: () => void
}

/**
 * Both use statements share it, so agreeing to one also settles the other.
 */
let agreed = false

/**
 * What the platform may ask between the editor's button and the options. After a declaration or an
 * agreement the author is back in the editor, and has to click its button again.
 */
export function askBeforePublishing(asking: Asking): void {
  const { hasSource, declareSource, proceed } = asking
  // The first match wins. With admin-scan and keyword-prompt both on, only the scan appears,
  // because it calls `proceed` itself and doesn't come back to this chain.
  if (hasVariant('source-prompt') && !hasSource) {
    // Skipping runs the chain again as if a source were set, so the later prompts still get their
    // turn: with keyword-prompt also on, that one follows. Only a copy is changed, so the next
    // click in the editor asks for the source again.
    showSourcePrompt(declareSource, () => askBeforePublishing({ ...asking, hasSource: true }))
  } else if (hasVariant('use-statement') && !agreed) showUseStatement()
  else if (hasVariant('older-use-statement') && !agreed) showOlderStatement()
  else if (hasVariant('admin-scan')) showAdministratorScan(proceed)
  else if (hasVariant('keyword-prompt')) showKeywordPrompt(proceed)
  else proceed()
}

function showSourcePrompt(declare: () => void, skip: () => void): void {
  const dialog = showDialog({
    title: '创作来源声明提醒',
    body: SOURCE_NOTICE,
    footer: `${mainButton('去声明')}<button data-cancel>无需声明并发表</button>`,
  })
  onConfirmed(dialog, declare)
  // The close sign in the header has `data-cancel` too. Without the footer in the selector, `part`
  // could pick that one, and closing the dialog would count as skipping.
  onTrusted(part(dialog, '.weui-desktop-dialog__ft [data-cancel]'), 'click', skip)
}

function showUseStatement(): void {
  const paragraphs = WECHAT_USE_STATEMENT.map((text) => `<p>${text}</p>`).join('')
  const dialog = showDialog({
    title: '功能使用声明',
    body: `<div class="publish_dialog__hint">${paragraphs}</div>`,
    footer: mainButton('同意以上声明') + CANCEL,
  })
  // It closes without going on. The next click on the editor's button finds `agreed` set and gets
  // past this step.
  onTrusted(part(dialog, '.primary'), 'click', () => {
    agreed = true
    dialog.remove()
  })
}

/** In the dialogs that the site had before, and in words of its own. */
function showOlderStatement(): void {
  // Calls `openDialog` directly, because `showDialog` would wrap it in the newer frame. Its
  // buttons are links without the `primary` class, so `onConfirmed` wouldn't find them.
  const dialog = openDialog(`<div class="dialog_wrp"><div class="dialog">
    <div class="dialog_hd"><h3>声明</h3></div>
    <div class="dialog_bd">
      <div class="publish_dialog__hint">使用发表功能前，请阅读并同意：发表的内容由你负责，平台可依规则处理。</div>
    </div>
    <div class="dialog_ft">
      <a class="btn btn_primary" href="javascript:;">同意以上声明</a>
      <a class="btn btn_default" href="javascript:;" data-cancel>取消</a>
    </div>
  </div></div>`)
  onTrusted(part(dialog, '.btn_primary'), 'click', () => {
    agreed = true
    dialog.remove()
  })
}

/** A button stands for the administrator's phone. */
function showAdministratorScan(proceed: () => void): void {
  const dialog = showDialog({
    title: '微信验证',
    body: '<div class="safe_check"><p class="qrcode_scan code">二维码</p><p>请管理员用微信扫码</p></div>',
    footer: mainButton('手机已扫码并确认') + CANCEL,
  })
  // Goes straight on, unlike the statements, and remembers nothing, so the next attempt asks
  // again.
  onTrusted(part(dialog, '.primary'), 'click', () => {
    dialog.remove()
    proceed()
  })
}

function showKeywordPrompt(proceed: () => void): void {
  const dialog = showDialog({
    title: '关键词提示',
    body: '内容可能涉及不当使用国家机关或其工作人员的名义，请核对后再保存。',
    footer: mainButton('继续保存') + CANCEL,
  })
  // A plain listener is enough here, while the scan and the statements go through `onTrusted`.
  onConfirmed(dialog, proceed)
}
