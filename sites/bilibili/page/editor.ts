/*
 * Builds the column editor in the browser: title, Tiptap body, cover, topic, AI declaration and
 * publish button. The markup has to be in the document first, because each later step looks its
 * elements up there. The title is mirrored in an object and the cover in a module variable, while
 * the body and the declaration are read from the editor and the checkbox. One read function
 * gathers them all for both draft saving and publishing.
 */
import { Editor } from '@tiptap/core'
import StarterKit from '@tiptap/starter-kit'
import {
  editorData,
  hasVariant,
  openEditor,
  publishesOnClick,
  uploadImage,
} from '../../kit/page/editor-kit.ts'
import { saveWhileWriting } from '../../kit/page/left-draft.ts'
import {
  addTroubles,
  restoredBody,
  showAlert,
  stallsBefore,
} from '../../kit/page/editor-troubles.ts'
import { element, onTrusted } from '../../kit/page/page-kit.ts'
import { chooseFileOnce, make, onFileChosen, openDialog, part } from '../../kit/page/widgets.ts'
import { EnhancedImage, insertImage } from './enhanced-image.ts'
import './editor.css'

const PAGE = `<main>
  <div class="brand">哔哩哔哩 · 专栏投稿</div>
  <div class="x-toolbar toolbar"><eva3-toolbar-image></eva3-toolbar-image></div>
  <textarea rows="1" placeholder="请输入标题（建议30字以内）"></textarea>
  <div id="body"></div>
  <div class="publish-settings">
    <div class="form-item field">
      <span class="form-item-label">自定义封面</span>
      <span><input class="vui_switch-input" type="checkbox"></span>
      <label class="select-cover" hidden><span>＋ 选择一张</span><input type="file" accept=".png,.jpg" hidden></label>
    </div>
    <div class="form-item field">
      <span class="form-item-label">话题</span><button class="vui_button topic-button">添加话题</button>
    </div>
    <div class="form-item field">
      <span class="form-item-label">创作声明</span><label><input id="ai" type="checkbox"> 内容由AI生成</label>
    </div>
  </div>
  <div class="action-bar"><button id="publish" class="primary">发布</button></div>
</main>`

const IMAGE_ENTRY =
  '<div style="padding: 4px 12px; border-radius: 6px; background: #f4f5f7; cursor: pointer">图片</div>'

/**
 * Undefined until a cover is uploaded or restored from the draft. Only showCover writes it, so the
 * value and the picture on the page change together.
 */
let cover: string | undefined

openEditor(() => {
  // Here the notice replaces the whole editor: nothing below runs, so there is no publish button
  // to find.
  if (hasVariant('membership-required')) {
    document.body.append(make('<p>完成转正答题后才能发布专栏</p>'))
    return
  }
  document.body.append(make(PAGE))
  const title = element<HTMLTextAreaElement>('textarea')
  const { draft } = editorData()
  // A separate object that read spreads into its result. The input listener keeps it in step with
  // the field.
  const writing = { title: draft.title }
  title.value = writing.title
  title.addEventListener('input', () => (writing.title = title.value))
  const editor = new Editor({
    element: element('#body'),
    content: restoredBody(),
    extensions: [
      StarterKit.configure({ link: { autolink: false, openOnClick: false } }),
      EnhancedImage,
    ],
    editorProps: { attributes: { class: 'eva3-editor' } },
    enablePasteRules: false,
  })
  addImageEntry(editor)
  addCover()
  element<HTMLInputElement>('#ai').checked = draft.declaredAI ?? false
  // A restored cover takes the same path as a fresh upload, which also turns on the switch and
  // reveals the area that the markup hides.
  if (draft.fields?.cover) showCover(String(draft.fields.cover))
  element('.topic-button').addEventListener('click', openTopics)
  addTroubles(element('#publish'))
  stallsBefore(element('eva3-toolbar-image'))
  stallsBefore(element('#publish'))
  if (hasVariant('daily-quota')) showAlert('已达到当日投稿上限，只能保存草稿')
  // Gathers the state anew on each call, so saving and publishing both see the latest edits. An
  // empty editor would still give a paragraph tag from getHTML, hence the isEmpty check.
  const read = () => ({
    ...writing,
    body: editor.isEmpty ? '' : editor.getHTML(),
    declaredAI: element<HTMLInputElement>('#ai').checked,
    fields: { cover },
  })
  saveWhileWriting(read)
  publishesOnClick(element('#publish'), {
    read,
    // The document's content size is the position behind its last block, so the text lands at the
    // end wherever the caret stands.
    append: (text) => editor.commands.insertContentAt(editor.state.doc.content.size, text),
    published: showAcceptance,
  })
})

function addImageEntry(editor: Editor): void {
  const entry = element('eva3-toolbar-image')
  // The visible button lives in a shadow root, where a plain document query can't find it. Clicks
  // on it still reach the host element, which is why the listeners sit there.
  entry.attachShadow({ mode: 'open' }).append(make(IMAGE_ENTRY))
  // So the caret stays in the body.
  entry.addEventListener('mousedown', (event) => event.preventDefault())
  onTrusted(entry, 'click', () =>
    chooseFileOnce(document.body, (file) => insertImage(editor, file)),
  )
}

function addCover(): void {
  const area = element('.select-cover')
  const toggle = element<HTMLInputElement>('.vui_switch-input')
  // The area follows the switch 100 ms late, so anything that turns the switch on must wait for
  // the file label. The state is read when the timer fires, so after two quick changes the last
  // one counts.
  toggle.addEventListener('change', () => setTimeout(() => (area.hidden = !toggle.checked), 100))
  onFileChosen(part(area, 'input'), (file) => {
    const blob = URL.createObjectURL(file)
    // The crop views only display the local file. Confirming uploads the file whole.
    const dialog = openDialog(`<div class="vui_dialog--content floating">
      <h2 class="vui_dialog--header">选择封面的截取位置</h2>
      <div class="image-dialog">
        <div class="vui_image-crop--s1"><img src="${blob}"></div>
        <div class="vui_image-crop--s2"><img src="${blob}"></div>
        <div class="crop-preivew" style="background-image: url(${blob})"></div>
      </div>
      <footer><button data-cancel>取消</button> <button class="primary">确定</button></footer>
    </div>`)
    onTrusted(part(dialog, '.primary'), 'click', async () => {
      // Turns a plain http address into https; an https one doesn't contain "http:" and stays as
      // it is. Without an address the dialog remains open with a message, so confirming can be
      // tried again.
      const address = (await uploadImage(file))?.replace('http:', 'https:')
      if (!address) return dialog.append('上传失败')
      dialog.remove()
      showCover(address)
    })
  })
}

function showCover(address: string): void {
  cover = address
  element<HTMLInputElement>('.vui_switch-input').checked = true
  // Setting checked from a script fires no change event, so the area has to be revealed here as
  // well.
  element('.select-cover').hidden = false
  element('.select-cover span').replaceChildren(make(`<img src="${address}">`))
}

function openTopics(): void {
  openDialog(`<div class="vui_dialog--content floating">
    <h2 class="vui_dialog--header">添加话题</h2>
    <input class="wide" placeholder="搜索话题"><p class="muted">暂无推荐话题</p>
    <footer><button data-cancel>取消</button></footer>
  </div>`)
}

function showAcceptance(): void {
  const dialog = openDialog(`<div class="vui_dialog--content floating">
    <p>你的专栏已提交成功</p><button class="primary">点击查看</button>
  </div>`)
  // Acceptance alone doesn't leave the editor. Only this button leads to the manager, on the same
  // host.
  onTrusted(part(dialog, 'button'), 'click', () => location.assign('/platform/upload-manager/opus'))
}
