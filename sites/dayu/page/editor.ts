import { editorData, hasVariant, openEditor, publishesOnClick } from '../../kit/page/editor-kit.ts'
import { saveWhileWriting } from '../../kit/page/left-draft.ts'
import { addTroubles, restoredBody } from '../../kit/page/editor-troubles.ts'
import { FrameEditor } from '../../kit/page/frame-editor.ts'
import { element, onTrusted } from '../../kit/page/page-kit.ts'
import { CLOSE_SIGN, make, openDialog, part } from '../../kit/page/widgets.ts'
import { chooseCoverFromBody, uploadCover, uploadMaterial } from './image-dialogs.ts'
import './editor.css'

const TILE = 'article-write-article-cover-cover-item'

const PAGE = `<main>
  <div class="brand">大鱼号 · 写文章</div>
  <input class="wide" maxlength="50" placeholder="请输入标题">
  <div id="editor">
    <div class="toolbar"><div class="edui-for-pic"><div class="edui-button-body">图片</div></div></div>
  </div>
  <div class="field">
    <span>展示</span>
    <div class="article-write-article-cover_normal-option"><i class="w-radio"></i> <span>单封面</span></div>
  </div>
  <section id="covers" class="field"><span></span></section>
  <div class="field"><span>信息来源</span><label><input type="checkbox"> AI生成</label></div>
  <div class="action-bar"><button id="publish" class="primary">发布</button></div>
</main>`

const writing = { title: '' }
let covers: string[] = []

openEditor(() => {
  if (hasVariant('admission-pending')) {
    document.body.append(make('<p>你的入驻资料正在审核中，写文章功能暂未开通</p>'))
    return
  }
  document.body.append(make(PAGE))
  const title = element<HTMLInputElement>('[maxlength]')
  const { draft } = editorData()
  title.value = writing.title = draft.title
  covers = (draft.fields?.covers as string[] | undefined) ?? []
  title.addEventListener('input', () => (writing.title = title.value))
  const body = new FrameEditor(element('#editor'), { html: restoredBody() })
  element('.edui-button-body').addEventListener('click', () =>
    uploadMaterial((address) => body.replaceSelection(make(`<img src="${address}">`))),
  )
  element('.w-radio').addEventListener('click', () => setTimeout(showCoverTiles, 100, body), {
    once: true,
  })
  element<HTMLInputElement>('[type=checkbox]').checked = draft.declaredAI ?? false
  if (covers.length > 0) showCoverTiles(body)
  saveWhileWriting(() => read(body))
  addTroubles(element('#publish'))
  // It is the press that opens the preview, not the click.
  onTrusted(element('#publish'), 'mousedown', () => showPreview(body))
})

function showCoverTiles(body: FrameEditor): void {
  element('.w-radio').classList.add('w-radio_checked')
  for (const slot of hasVariant('two-covers') ? [0, 1] : [0]) {
    const tile = make(`<div class="${TILE}"><span>设置封面</span></div>`)
    const putCover = (address: string) => {
      covers[slot] = address
      tile.replaceChildren(make(`<img src="${address}">`))
    }
    part(tile, 'span').addEventListener('click', () => uploadCover(putCover))
    if (!hasVariant('cover-by-upload')) {
      tile.append(make(`<div class="${TILE}_choose"><button>从正文中选择</button></div>`))
      part(tile, 'button').addEventListener('click', () =>
        chooseCoverFromBody(body.imageAddresses(), putCover),
      )
    }
    if (covers[slot]) putCover(covers[slot])
    element('#covers').append(tile)
  }
}

function read(body: FrameEditor) {
  return {
    ...writing,
    body: body.html(),
    declaredAI: element<HTMLInputElement>('[type=checkbox]').checked,
    fields: { cover: covers[0], covers },
  }
}

function showPreview(body: FrameEditor): void {
  const preview = openDialog(`<div class="widgets-pop floating">${CLOSE_SIGN}
    <h2>手机预览</h2>
    <p class="muted">请确认排版无误。</p>
    <footer class="article-write-preview_btn">
      <button data-cancel>返回修改</button> <button class="primary">确认发表</button>
    </footer>
  </div>`)
  publishesOnClick(part(preview, '.primary'), {
    read: () => read(body),
    append: (text) => body.append(text),
    published: () => location.assign('/dashboard/contents'),
  })
}
