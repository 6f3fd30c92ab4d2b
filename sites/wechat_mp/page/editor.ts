/*
 * Builds the article editor and keeps its state in one `form` object that starts from the draft.
 * The title field, the cover, the source dialog and the settings write into `form`, while the body
 * lives in the rich-text editor; `read` joins the two for saving and for publishing. The send
 * button checks the cover, passes through the prompts and opens the publication options. After
 * publishing, the browser moves on to a back-office page.
 */
import type { Writing } from '../../kit/editor-contract.ts'
import { editorData, hasVariant, openEditor, type Publishing } from '../../kit/page/editor-kit.ts'
import { saveWhileWriting } from '../../kit/page/left-draft.ts'
import { addTroubles } from '../../kit/page/editor-troubles.ts'
import { element, onTrusted } from '../../kit/page/page-kit.ts'
import { make, showToast } from '../../kit/page/widgets.ts'
import { addCover } from './cover.ts'
import { askForSource, MADE_BY_AI } from './creation-source.ts'
import { backOfficePath, HISTORY_PAGE, HOME_PAGE } from './paths.ts'
import { askBeforePublishing } from './prompts.ts'
import { openPublication, type SendOptions } from './publication.ts'
import { imagesOf, richText } from './rich-text.ts'
import { addSettings } from './settings.ts'
import './editor.css'

const PAGE = `<main id="vue_app">
  <div class="brand">公众号 · 写新图文</div>
  <ul id="js_media_list" class="toolbar">
    <li id="js_editor_insertimage">图片</li><li id="js_editor_insertlink">超链接</li>
  </ul>
  <textarea id="title" rows="1" maxlength="64" placeholder="请在这里输入标题"></textarea>
  <div id="js_editor"></div>
  <div class="field">
    <span>封面</span>
    <div id="js_cover_area" class="select"><div class="select-cover"><span>拖拽或选择封面</span></div></div>
  </div>
  <div id="js_claim_source_area" class="field">
    <span>创作来源</span><span class="js_claim_source_desc setting">未添加</span>
  </div>
  <div class="field"><span>原创</span><span class="js_original_apply setting">未声明</span></div>
  <div class="field"><span>合集</span><span class="js_article_tags setting">未添加</span></div>
  <div class="action-bar"><span id="js_send"><button type="button" class="primary">发表</button></span></div>
</main>`

openEditor(() => {
  // Has to come first, since the code below finds its elements in the document by selector.
  document.body.append(make(PAGE))
  const { draft } = editorData()
  // The order decides: fields of the draft override the defaults, so a saved source wins over the
  // one derived from `declaredAI`. The title is set last, so no field can replace it.
  const form = {
    cover: '',
    source: draft.declaredAI ? MADE_BY_AI : '',
    original: false,
    collection: '',
    ...draft.fields,
    title: draft.title,
  }
  const title = element<HTMLTextAreaElement>('#title')
  title.value = form.title
  title.addEventListener('input', () => (form.title = title.value))
  const editor = richText(draft.body)
  addCover(
    () => imagesOf(editor),
    (address) => (form.cover = address),
    form.cover,
  )
  // The markup shows the words for an unset value, so what the draft already holds has to be
  // written over them.
  if (form.source) element('.js_claim_source_desc').textContent = form.source
  if (form.original) element('.js_original_apply').textContent = '已声明'
  if (form.collection) element('.js_article_tags').textContent = form.collection
  const declareSource = () => askForSource((source) => (form.source = source))
  element('.js_claim_source_desc').addEventListener('click', declareSource)
  // The address becomes both the text and the target of the link.
  addSettings(form, (href) =>
    editor.commands.insertContent({
      type: 'text',
      text: href,
      marks: [{ type: 'link', attrs: { href } }],
    }),
  )

  const read = (): Writing => {
    // The title has its own place in a Writing, so it is taken out of the fields.
    const { title: written, ...fields } = form
    // An empty Tiptap document still gives `<p></p>` as HTML, so emptiness is tested separately
    // and saved as an empty string.
    return {
      title: written,
      body: editor.isEmpty ? '' : editor.getHTML(),
      declaredAI: form.source === MADE_BY_AI,
      fields,
    }
  }
  saveWhileWriting(read)
  // The options are fixed when this is called, but the form and the body are read only at
  // `read()`. The options join the saved fields, so an untouched dialog adds notified true,
  // grouped false and scheduled false.
  const publishingWith = (options: SendOptions): Publishing => ({
    read(): Writing {
      const writing = read()
      return { ...writing, fields: { ...writing.fields, ...options } }
    },
    // The size of the document's content is its last position, so the text lands at the end
    // wherever the caret is.
    append: (text) => editor.commands.insertContentAt(editor.state.doc.content.size, text),
    published: leaveEditor,
  })
  addTroubles(element('#js_send button'))
  onTrusted(element('#js_send button'), 'click', () => {
    // Checked before any prompt. The site's own objection to a post without a cover uses the same
    // words.
    if (!form.cover) return showToast('必须插入一张封面图片')
    askBeforePublishing({
      hasSource: form.source !== '',
      declareSource,
      proceed: () => openPublication(publishingWith),
    })
  })
})

function leaveEditor(): void {
  // The next page needs the same number: the back office answers with an error when the token
  // differs from the login's number.
  const loginNumber = new URLSearchParams(location.search).get('token') ?? ''
  const page = hasVariant('lands-on-history') ? HISTORY_PAGE : HOME_PAGE
  location.assign(backOfficePath(page, loginNumber))
}
