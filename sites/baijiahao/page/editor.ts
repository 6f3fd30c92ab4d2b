import { registerPlainText } from '@lexical/plain-text'
import { $createParagraphNode, $createTextNode, $getRoot, createEditor } from 'lexical'
import { editorData, hasVariant, openEditor, publishesOnClick } from '../../kit/page/editor-kit.ts'
import { saveWhileWriting } from '../../kit/page/left-draft.ts'
import { addTroubles, restoredBody } from '../../kit/page/editor-troubles.ts'
import { FrameEditor } from '../../kit/page/frame-editor.ts'
import { element, onTrusted } from '../../kit/page/page-kit.ts'
import { CLOSE_SIGN, make, openDialog, part } from '../../kit/page/widgets.ts'
import { chooseCover, uploadPicture } from './image-dialogs.ts'
import './editor.css'

const CAPTION_HINT = '请点击输入图片描述（最多18字）'
const DECORATIONS = '.bjh-image-helper,.bjh-image-caption'

const PAGE = `<main>
  <div class="brand">百家号 · 发布图文</div>
  <div id="ueditor">
    <div class="edui-editor-toolbarbox toolbar"><div class="edui-for-insertimage">图片</div></div>
    <div data-testid="news-title-input"><div contenteditable="true"></div></div>
  </div>
  <div id="bjhNewsCover" class="field">
    <span>封面</span>
    <div class="cheetah-form-item-control">
      <label><input type="radio" name="cover"> <span>单图</span></label>
      <label><input type="radio" name="cover" checked> <span>三图</span></label>
      <button>选择封面</button>
    </div>
  </div>
  <div class="field"><span>创作声明</span><label><input type="checkbox"> 采用AI生成内容</label></div>
  <div class="aiHelper-box field"><span>AI 助手</span><input placeholder="输入关键词，一键生成标题"></div>
  <div class="field"><div contenteditable="true"><p>输入关键词，一键生成</p></div></div>
  <div class="action-bar"><button id="publish" class="primary">发布</button></div>
</main>`

const SUBMITTED = `<main>
  <div class="brand">百家号</div>
  <p>提交成功，正在审核中</p>
  <a href="/builder/rc/content">查看发布状态</a>
</main>`

let cover: string | undefined
let captions = 0

if ('hasMainScript' in window) openEditor(showEditor)

function showEditor(): void {
  document.body.append(make(PAGE))
  const readTitle = createTitle()
  const body = new FrameEditor(element('#ueditor'), {
    html: restoredBody(),
    bodyClass: 'view news-editor-pc',
    style: `${DECORATIONS} { color: #8f959e; font-size: 13px }`,
  })
  const read = () => ({
    title: readTitle(),
    body: body.html(),
    declaredAI: element<HTMLInputElement>('[type=checkbox]').checked,
    fields: { cover },
  })
  const { declaredAI = false, fields } = editorData().draft
  element<HTMLInputElement>('[type=checkbox]').checked = declaredAI
  if (fields?.cover) showCover(String(fields.cover))
  saveWhileWriting(read)
  const imageEntry = element('.edui-for-insertimage')
  // So the caret stays in the body.
  imageEntry.addEventListener('mousedown', (event) => event.preventDefault())
  onTrusted(imageEntry, 'click', () => uploadPicture((address) => insertImage(body, address)))
  onTrusted(element('#bjhNewsCover button'), 'click', () =>
    chooseCover(body.imageAddresses(), showCover),
  )
  addTroubles(element('#publish'))
  if (hasVariant('promotion')) showPromotion()

  onTrusted(element('#publish'), 'click', () => {
    const dialog = openDialog(`<div class="cheetah-modal" role="dialog">${CLOSE_SIGN}
      <h2 class="cheetah-modal-title">发布确认</h2>
      <footer><button data-cancel>取消</button><button class="primary">确认发布</button></footer>
    </div>`)
    publishesOnClick(part(dialog, '.primary'), {
      read: () => ({ ...read(), body: body.html(DECORATIONS) }),
      append: (text) => body.append(text),
      published: () => document.body.replaceChildren(make(SUBMITTED)),
    })
  })
}

function createTitle(): () => string {
  const title = createEditor({ onError: reportError })
  title.setRootElement(element('[data-testid=news-title-input] > div'))
  registerPlainText(title)
  title.update(() => {
    $getRoot().append($createParagraphNode().append($createTextNode(editorData().draft.title)))
  })
  return () => title.read(() => $getRoot().getTextContent())
}

function insertImage(body: FrameEditor, address: string): void {
  captions += 1
  body.insertBlocks(
    make(
      `<p class="bjh-image-container" data-bjh-caption-id="${captions}"><img data-bjh-type="IMG" src="${address}"><span
        class="bjh-image-helper bjh-clear-at-out-put" contenteditable="false">编辑 搜图</span></p>`,
    ),
    make(
      `<p class="bjh-image-caption ue_t" data-bjh-caption-for="${captions}"
        data-bjh-caption-text="${CAPTION_HINT}">${CAPTION_HINT}</p>`,
    ),
  )
}

function showCover(address: string): void {
  cover = address
  document.querySelector('#bjhNewsCover img')?.remove()
  element('.cheetah-form-item-control').append(make(`<img src="${address}">`))
}

function showPromotion(): void {
  openDialog(`<div class="cheetah-modal-root"><div class="cheetah-modal" role="dialog">
    <h2>新功能：AI创作搭子</h2>
    <footer><button type="button" aria-label="关闭" data-cancel>×</button><button>立即体验</button></footer>
  </div></div>`)
}
