/** One document and one address, from the source editor over the layout to the final form. */
import type { Writing } from '../../kit/editor-contract.ts'
import { editorData, hasVariant, openEditor } from '../../kit/page/editor-kit.ts'
import { onTrusted } from '../../kit/page/page-kit.ts'
import { make, part, showToast } from '../../kit/page/widgets.ts'
import { downloadCard, generateCards } from './card-generation.ts'
import { showFinalForm } from './final-form.ts'
import { showLayout } from './layout.ts'
import { showSourceEditor } from './source-editor.ts'
import './editor.css'

const view = make('<main></main>')

function startNote(): void {
  const { draft } = editorData()
  const addresses = draft.fields?.addresses as string[] | undefined
  if (addresses) return void restoreForm(draft, addresses)
  showSourceEditor(view, (source) =>
    showLayout(view, source, (article) =>
      generateCards(article).then(
        (cards) => showFinalForm(view, cards),
        () => showToast('图片生成失败，请稍后再试'),
      ),
    ),
  )
}

/** The final form of a document that was left, as its draft holds it. */
async function restoreForm(draft: Writing, addresses: string[]): Promise<void> {
  showFinalForm(view, await Promise.all(addresses.map(downloadCard)), draft)
}

openEditor(() => {
  document.body.append(make('<div class="brand">小红书 · 写长文</div>'), view)
  if (hasVariant('phone-required')) {
    view.before(make('<p>你还未绑定手机号，绑定手机号后才可发布笔记</p>'))
  }
  if (!hasVariant('start-page')) return startNote()
  view.append(make('<p><button class="primary">新的创作</button></p>'))
  onTrusted(part(view, 'button'), 'click', startNote)
})
