import { editorData, hasVariant, publishesOrAsks } from '../../kit/page/editor-kit.ts'
import { imagesIn, saveWhileWriting, textOf } from '../../kit/page/left-draft.ts'
import { element } from '../../kit/page/page-kit.ts'
import { make, openDialog, showSuccess } from '../../kit/page/widgets.ts'
import { AI_DECLARATION, bindFields, FIELDS } from './article-fields.ts'
import { openBodyPanel } from './image-panels.ts'
import { LIST_PATH } from './paths.ts'
import { RichText } from './rich-text.ts'

const PAGE = `<div>
  <div class="toolbar ql-toolbar">
    <button class="ql-bold" value="bold">加粗</button>
    <button class="ql-italic" value="italic">斜体</button>
    <button class="ql-image">图片</button>
  </div>
  <p class="publish-title"><input class="wide" maxlength="72" placeholder="请输入标题（5-72字）"></p>
  <div id="editor"></div>
  ${FIELDS}
  <div class="item-btn-wrapper"><ul class="button-list action-bar">
    <li class="publish-report-btn" report-attr='{"code":"content-button-timeout"}'>定时发布</li>
    <li class="publish-report-btn active" report-attr='{"code":"content-button-commit"}'>发布</li>
  </ul></div>
</div>`

const FEATURE_ALERT = `<div class="new-feature-alert floating">
  <h2>话题功能上线啦</h2><p>为文章选择话题，获得更多推荐。</p>
  <button class="new-feature-alert-submit primary" data-cancel>我知道了</button>
</div>`

const REAL_NAME_DIALOG = `<div class="el-dialog" role="dialog">
  <h2 class="el-dialog__title">提示</h2>
  <p>实名认证可解锁发布文章、视频和更多权益</p>
  <footer><button class="primary">去认证</button></footer>
</div>`

const REAL_NAME_FOOTER =
  '<li class="rest-number">未实名暂无法发布文章<span class="link">去实名认证</span></li>'

export function showEditor(view: HTMLElement): void {
  const { draft } = editorData()
  view.append(make(PAGE))
  const body = new RichText(element('#editor'), textOf(draft.body))
  imagesIn(draft.body).forEach((address) => body.insertImage(address))
  const fields = bindFields(() => body.images)
  const titleField = element<HTMLInputElement>('.publish-title input')
  let { title } = draft

  titleField.value = title
  titleField.addEventListener('input', () => (title = titleField.value))
  for (const button of element('.ql-toolbar').querySelectorAll('button')) {
    button.addEventListener('mousedown', (event) => event.preventDefault())
    button.addEventListener('click', () => {
      if (button.value) body.toggle(button.value)
      else openBodyPanel((address) => body.insertImage(address))
    })
  }
  if (hasVariant('feature-alert')) openDialog(FEATURE_ALERT)
  if (hasVariant('real-name-dialog')) openDialog(REAL_NAME_DIALOG)

  const publishButton = element('.publish-report-btn.active')
  if (hasVariant('real-name-footer')) {
    publishButton.classList.add('disable-button')
    element('.button-list').prepend(make(REAL_NAME_FOOTER))
    return
  }
  const read = () => ({
    title,
    body: body.html,
    declaredAI: fields.declaration === AI_DECLARATION,
    fields,
  })
  saveWhileWriting(read)
  publishesOrAsks(publishButton, {
    read,
    append: (text) => body.append(text),
    rules: 'https://www.sohu.com/a/500000001_100000001',
    published(url) {
      if (hasVariant('result-link')) showSuccess(title, url)
      else location.assign(LIST_PATH)
    },
  })
}
