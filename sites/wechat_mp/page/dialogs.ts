import { make, openDialog, part } from '../../kit/page/widgets.ts'

interface DialogParts {
  title: string
  body: string
  footer: string
  /** Attributes of the element that holds it all. */
  root?: string
  wrapperClass?: string
}

const CLOSE_SIGN = `<button type="button" aria-label="关闭" data-cancel
  class="weui-desktop-icon-btn weui-desktop-dialog__close-btn">×</button>`

export const CANCEL =
  '<button type="button" class="weui-desktop-btn weui-desktop-btn_default" data-cancel>取消</button>'

export function mainButton(label: string): string {
  return `<button type="button" class="weui-desktop-btn weui-desktop-btn_primary primary">${label}</button>`
}

/** Shows a dialog in the platform's frame. `remove()` on the answer closes it. */
export function showDialog(parts: DialogParts): HTMLElement {
  const { title, body, footer, root = '', wrapperClass = '' } = parts
  return openDialog(`<div ${root}>
    <div class="weui-desktop-dialog__wrp ${wrapperClass}">
      <div class="weui-desktop-dialog">
        <div class="weui-desktop-dialog__hd"><h3 class="weui-desktop-dialog__title">${title}</h3>${CLOSE_SIGN}</div>
        <div class="weui-desktop-dialog__bd">${body}</div>
        <div class="weui-desktop-dialog__ft">${footer}</div>
      </div>
    </div>
  </div>`)
}

/** Its main button closes the dialog and goes on. */
export function onConfirmed(dialog: HTMLElement, next: () => unknown): void {
  part(dialog, '.primary').addEventListener('click', () => {
    dialog.remove()
    next()
  })
}

/**
 * Adds an item to the dialog's `.previews`, at the end unless it is new. The main button works once one
 * of them is chosen.
 */
export function offerPicture(
  dialog: HTMLElement,
  markup: string,
  choose: () => unknown,
  { isNew = false } = {},
): void {
  const item = make(markup)
  item.addEventListener('click', () => {
    dialog.querySelector('.selected')?.classList.remove('selected')
    item.classList.add('selected')
    part<HTMLButtonElement>(dialog, '.primary').disabled = false
    choose()
  })
  part(dialog, '.previews')[isNew ? 'prepend' : 'append'](item)
}
