/*
 * Runs the Markdown editor page: a click-to-edit title, the source beside its live preview, image
 * upload, draft saving and the way to the publish dialog. One draft object is shared by all of
 * them: the title field and the source write into it, and saving and publishing read from it. The
 * page markup has to be added before the parts that look up its elements.
 */
import {
  editorData,
  hasVariant,
  keepDraft,
  openEditor,
  saveDraft,
  uploadImage,
} from '../../kit/page/editor-kit.ts'
import { saveWhileWriting } from '../../kit/page/left-draft.ts'
import { element } from '../../kit/page/page-kit.ts'
import {
  make,
  onFilesChosen,
  openDialog,
  part,
  showSuccess,
  showToast,
} from '../../kit/page/widgets.ts'
import { renderMarkdown } from '../markdown.ts'
import { MarkdownSource } from './markdown-source.ts'
import { openPublishDialog } from './publish-dialog.ts'
import './editor.css'

const UNTITLED = '【无标题】'
const WELCOME = `@[TOC](这里写自定义目录标题)

# 欢迎使用Markdown编辑器

你好！ 这是你第一次使用 **Markdown编辑器** 所展示的欢迎页。左边书写，右边预览。`

const PAGE = `<main>
  <div class="article-bar">
    <span class="brand">CSDN</span>
    <div class="article-bar__input-box">
      <div class="article-bar__title-display"></div>
      <input class="article-bar__title" maxlength="100" placeholder="请输入文章标题" hidden>
    </div>
    <button class="btn-save">保存草稿</button>
    <button class="btn-publish primary">发布文章</button>
  </div>
  <div class="toolbar"><button id="image">图片</button></div>
  <div class="panes">
    <pre class="editor__inner" contenteditable="true" spellcheck="false"></pre>
    <div class="preview"></div>
  </div>
</main>`

const TEMPLATE_DIALOG = `<div role="dialog" aria-label="插入模版">
  <h2>选择模版</h2>
  <p>学习计划 · 问题记录 · 系列文章</p>
  <footer><button class="modal__close-button">关闭</button></footer>
</div>`

const REAL_NAME_DIALOG = `<div role="dialog" class="el-dialog">
  <h2>温馨提示</h2>
  <p>请先完成实名认证</p>
</div>`

let { draft } = editorData()
let isPublished = false
let takesImage = false

// The callback reads the variables when called, so it follows the later reassignment of draft and
// yields nothing once the article is published.
keepDraft(() => (isPublished ? undefined : draft))

openEditor(() => {
  draft = editorData().draft
  document.body.append(make(PAGE))
  addTitle()
  // The constructor already calls this callback once. That fills the preview and puts the welcome
  // text into a draft without a body, so the preview element must exist by now, and the callback
  // can't use source itself.
  const source = new MarkdownSource(element('pre'), draft.body || WELCOME, (markdown) => {
    draft.body = markdown
    element('.preview').innerHTML = renderMarkdown(markdown)
  })
  saveWhileWriting(() => draft)
  element('#image').addEventListener('click', () => openImageDialog(source))
  element('.btn-save').addEventListener('click', () => void save())
  element('.btn-publish').addEventListener('click', () => {
    openPublishDialog({
      read: () => draft,
      // An empty span at the end of the text inserts there without replacing anything.
      append: (text) => source.replace([source.text.length, source.text.length], text),
      published(url) {
        isPublished = true
        if (hasVariant('opens-article')) location.assign(url)
        else showSuccess(draft.title, url, 'success-modal-btn')
      },
    })
  })
  if (hasVariant('real-name-required')) document.body.append(make(REAL_NAME_DIALOG))
  if (hasVariant('template-dialog')) showClosable(make(TEMPLATE_DIALOG))
})

/** The title is only a text until it is clicked. */
function addTitle(): void {
  const display = element('.article-bar__title-display')
  const input = element<HTMLInputElement>('.article-bar__title')
  const setEditing = (editing: boolean) => {
    display.textContent = draft.title || UNTITLED
    display.hidden = editing
    input.hidden = !editing
  }
  input.value = draft.title || UNTITLED
  setEditing(false)
  display.addEventListener('click', () => {
    setEditing(true)
    input.focus()
    input.select()
  })
  input.addEventListener('input', () => (draft.title = input.value))
  input.addEventListener('blur', () => setEditing(false))
}

function openImageDialog(source: MarkdownSource): void {
  // Allows one image dialog at a time. Every way of closing it has to reset the flag, or the
  // button would stay dead.
  if (takesImage) return
  takesImage = true
  const closed = () => (takesImage = false)
  const markup = `<div role="dialog" aria-label="图片上传">
    <h2>图片上传</h2>
    <label class="upload">选择图片<input type="file" accept="image/*" hidden></label>
    <footer><button data-cancel>取消</button></footer>
  </div>`
  const dialog = openDialog(markup, closed)
  // Remembers where the caret last stood in the source, as the dialog takes the focus away. With a
  // span of [3, 5], the image replaces those two characters.
  const place = source.selection()
  onFilesChosen(part(dialog, 'input'), async ([file]) => {
    const address = file && (await uploadImage(file))
    // Reached without a file as well as after a failed upload. The dialog stays open, so another
    // file can be chosen.
    if (!address) return showToast('图片上传失败')
    dialog.remove()
    closed()
    source.replace(place, `![在这里插入图片描述](${address})`)
  })
}

function showClosable(dialog: HTMLElement): void {
  part(dialog, '.modal__close-button').addEventListener('click', () => dialog.remove())
  document.body.append(dialog)
}

async function save(): Promise<void> {
  try {
    // Keeping the id means that the next save passes it along. If saving throws, the assignment
    // never happens and the old id remains.
    draft.id = await saveDraft(draft)
    showToast('已成功保存至草稿箱')
  } catch {
    showToast('草稿保存失败')
  }
}
