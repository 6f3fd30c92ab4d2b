import { Editor } from '@tiptap/core'
import StarterKit from '@tiptap/starter-kit'
import {
  editorData,
  hasVariant,
  openEditor,
  publishesOrAsks,
  saveDraft,
} from '../../kit/page/editor-kit.ts'
import { saveWhileWriting } from '../../kit/page/left-draft.ts'
import { element } from '../../kit/page/page-kit.ts'
import { make, offerChoices, part, showToast } from '../../kit/page/widgets.ts'
import { Figure, freshImages } from './figure.ts'
import { openImageLibrary } from './image-library.ts'
import './editor.css'

const AUTOSAVE_MS = 400
const AI_DECLARATION = '包含 AI 辅助创作'
const DECLARATIONS = ['无声明', '包含剧透', '包含医疗建议', '虚构创作', AI_DECLARATION]

const PAGE = `<main>
  <div class="brand">知乎 · 写文章</div>
  <div class="toolbar">
    <button data-format="bold">加粗</button>
    <button data-format="heading">小标题</button>
    <button data-format="list">列表</button>
    <button aria-label="图片">图片</button>
  </div>
  <textarea rows="1" maxlength="100" placeholder="请输入标题（最多 100 个字）"></textarea>
  <div id="body"></div>
  <div class="field">
    <label>创作声明</label>
    <div class="select">
      <button id="Popover6-toggle" class="wide" role="combobox" aria-expanded="false"></button>
      <div class="menu" role="listbox" hidden></div>
    </div>
  </div>
  <div class="action-bar">
    <span id="saved" class="muted"></span><button id="publish" class="primary">发布</button>
  </div>
</main>`

let writing = editorData().draft
let autosave: number | undefined
let saving = Promise.resolve()

openEditor(() => {
  writing = editorData().draft
  document.body.append(make(PAGE))
  const editor = createBody()
  const title = element<HTMLTextAreaElement>('textarea')
  title.value = writing.title
  title.addEventListener('input', () => edit({ title: title.value }))
  addToolbar(editor)
  addDeclaration()
  if (hasVariant('restores-deleted-text')) restoreDeletedText(editor)
  if (hasVariant('writing-assistant') && !writing.id) showAssistant()
  if (hasVariant('redesigned')) redesign(title)
  saveWhileWriting(() => writing)
  publishesOrAsks(element('#publish'), {
    read() {
      clearTimeout(autosave)
      return writing
    },
    append: (text) => editor.commands.insertContentAt(editor.state.doc.content.size, text),
    published(url) {
      if (hasVariant('stays-in-editor')) showToast('已提交')
      else location.assign(url)
    },
  })
})

function createBody(): Editor {
  return new Editor({
    element: element('#body'),
    content: writing.body,
    extensions: [StarterKit.configure({ link: { autolink: false, openOnClick: false } }), Figure],
    enablePasteRules: false,
    onUpdate: ({ editor }) => edit({ body: editor.isEmpty ? '' : editor.getHTML() }),
  })
}

function edit(change: Partial<typeof writing>): void {
  Object.assign(writing, change)
  clearTimeout(autosave)
  // One after the other, or two first saves would make two drafts.
  autosave = setTimeout(() => {
    saving = saving.then(save)
  }, AUTOSAVE_MS)
}

async function save(): Promise<void> {
  try {
    writing.id = await saveDraft(writing)
    history.replaceState(null, '', `/p/${writing.id}/edit`)
    element('#saved').textContent = '草稿已保存'
  } catch {
    element('#saved').textContent = '草稿保存失败'
  }
}

function addToolbar(editor: Editor): void {
  const focused = () => editor.chain().focus()
  const formats = {
    bold: () => focused().toggleBold().run(),
    heading: () => focused().toggleHeading({ level: 2 }).run(),
    list: () => focused().toggleBulletList().run(),
  }
  for (const [name, apply] of Object.entries(formats)) {
    element(`[data-format=${name}]`).addEventListener('click', apply)
  }
  element('[aria-label=图片]').addEventListener('click', () => {
    openImageLibrary((addresses) => {
      for (const address of addresses) freshImages.add(address)
      editor.commands.insertContent(addresses.map((src) => ({ type: 'figure', attrs: { src } })))
    })
  })
}

function addDeclaration(): void {
  const toggle = element('[role=combobox]')
  const list = element('[role=listbox]')
  const expand = (expanded: boolean) => {
    toggle.ariaExpanded = String(expanded)
    list.hidden = !expanded
  }
  toggle.textContent = writing.declaredAI ? AI_DECLARATION : '无声明'
  toggle.addEventListener('click', () => expand(toggle.ariaExpanded !== 'true'))
  offerChoices(list, '<div role="option"></div>', DECLARATIONS, (text) => {
    expand(false)
    edit({ declaredAI: text === AI_DECLARATION })
    setTimeout(() => (toggle.textContent = text))
  })
}

/** The text leaves the screen, and the editor's model brings it back. */
function restoreDeletedText(editor: Editor): void {
  const remember = ({ key }: KeyboardEvent) => {
    if (key !== 'Backspace') return
    const before = editor.getJSON()
    setTimeout(() => editor.commands.setContent(before), 30)
  }
  element('#body').addEventListener('keydown', remember, true)
}

/** A release after which nothing is called as before, with a guide that tells of it. */
function redesign(title: HTMLTextAreaElement): void {
  title.placeholder = '起个名字吧'
  element('#publish').textContent = '完成创作'
  if (writing.id) return
  const guide =
    make(`<div class="whats-new-guide" style="position: fixed; inset: 0; background: #fffe">
    <p>编辑器焕新了</p><button>开始使用</button>
  </div>`)
  part(guide, 'button').addEventListener('click', () => guide.remove())
  document.body.append(guide)
}

function showAssistant(): void {
  const panel = make(`<aside class="assistant">
    <b>创作助手</b><button aria-label="关闭创作助手">×</button>
    <p class="muted">帮你检查错别字，推荐话题。</p>
  </aside>`)
  part(panel, 'button').addEventListener('click', () => panel.remove())
  document.body.append(panel)
}
