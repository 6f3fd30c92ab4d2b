/*
 * Connects three entries of the editor to dialogs through one helper. A link goes to the callback,
 * while the other two answers change the settings object and the label on the page.
 */
import { element } from '../../kit/page/page-kit.ts'
import { CANCEL, mainButton, onConfirmed, showDialog } from './dialogs.ts'

/**
 * The editor passes its own form, which is changed in place, so saving and publishing see the new
 * values.
 */
interface Settings {
  original: boolean
  collection: string
}

const LINK = '<input class="wide" placeholder="输入链接地址">'
const ORIGINAL = '<p>声明后，其他公众号转载时会注明出处。</p>'
const COLLECTION = '<input class="wide" placeholder="创建或选择合集">'

/** What an author may set besides the article. Each has a dialog of its own. */
export function addSettings(settings: Settings, link: (address: string) => void): void {
  const ask = (entry: string, title: string, body: string, confirmed: (text: string) => void) =>
    element(entry).addEventListener('click', () => {
      const dialog = showDialog({ title, body, footer: mainButton('确定') + CANCEL })
      // `onConfirmed` removes the dialog before this runs, but the detached element still holds
      // its input. The dialog for original work has no input, so it yields an empty string, which
      // its handler ignores.
      onConfirmed(dialog, () => confirmed(dialog.querySelector('input')?.value ?? ''))
    })

  ask('#js_editor_insertlink', '编辑超链接', LINK, link)
  ask('.js_original_apply', '原创', ORIGINAL, () => {
    settings.original = true
    element('.js_original_apply').textContent = '已声明'
  })
  ask('.js_article_tags', '合集', COLLECTION, (name) => {
    settings.collection = name
    element('.js_article_tags').textContent = name
  })
}
