import { editorData, hasVariant, publishesOrAsks, uploadImage } from '../../kit/page/editor-kit.ts'
import { imagesIn, saveWhileWriting, textOf } from '../../kit/page/left-draft.ts'
import { element } from '../../kit/page/page-kit.ts'
import {
  make,
  offerChoices,
  onFilesChosen,
  part,
  showLate,
  showSuccess,
  showToast,
} from '../../kit/page/widgets.ts'
import { insertImage, richText, toHtml } from './rich-text.tsx'

const AI_DECLARATION = '内容由AI生成'
const DECLARATIONS = [
  AI_DECLARATION,
  '个人原创，仅供参考',
  '取材网络，谨慎辨别',
  '虚构演绎，仅供娱乐',
]

const PAGE = `<div>
  <div class="toolbar">
    <button id="image"><img src="/images/icon_image.svg" alt="图片"></button>
    <button id="publish" class="primary">发布</button>
  </div>
  <textarea rows="1" placeholder="请输入标题 (5~64个字)"></textarea>
  <div id="body"></div>
  <fieldset>
    <legend>封面</legend>
    <label><input type="radio" name="cover" value="自动"> 自动</label>
    <label><input type="radio" name="cover" value="无图"> 无图</label>
  </fieldset>
  <div class="field ne-easy-form-field">
    <label for="easy-form-creativeStatement">创作声明</label>
    <button class="custom-switcher" role="switch" value="false"></button>
    <div class="select" hidden>
      <div class="ne-input-container"><span class="ne-input-mask-content">请选择</span></div>
      <div class="menu ne-select-menu" role="listbox" hidden></div>
    </div>
  </div>
</div>`

export function showEditor(view: HTMLElement): void {
  const { draft } = editorData()
  view.append(make(PAGE))
  const body = richText(element('#body'), textOf(draft.body))
  imagesIn(draft.body).forEach((address) => insertImage(body, address))
  const declaresAI = addDeclaration()
  const titleField = element<HTMLTextAreaElement>('textarea')
  let { title } = draft
  let cover = String(draft.fields?.cover ?? '')

  titleField.value = title
  titleField.addEventListener('input', () => (title = titleField.value))
  for (const radio of element('fieldset').querySelectorAll('input')) {
    radio.checked = radio.value === cover
  }
  element('fieldset').addEventListener('change', ({ target }) => {
    cover = (target as HTMLInputElement).value
  })
  element('#image').addEventListener('click', () => {
    openPictureAdder((address) => insertImage(body, address))
  })
  const read = () => ({
    title,
    body: toHtml(body.state.getCurrentContent()),
    declaredAI: declaresAI(),
    fields: { cover },
  })
  saveWhileWriting(read)
  publishesOrAsks(element('#publish'), {
    read,
    append: (text) => body.append(text),
    rules: 'https://www.163.com/dy/article/RULES00000000001.html',
    published(url) {
      if (hasVariant('result-link')) showSuccess(title, url)
      else location.assign('/subscribe_v4/index.html#/content-manage')
    },
  })
}

function openPictureAdder(insert: (address: string) => void): void {
  if (document.querySelector('.picture-adder')) return
  const dialog = make(`<div role="dialog" class="ne-modal picture-adder">
    <h2>添加图片</h2>
    <label class="upload">本地上传<input type="file" accept="image/*" hidden></label>
    <div class="previews picture-container"></div>
    <footer class="ne-modal-footer">
      <button>取消</button><button class="primary" disabled>确定</button>
    </footer>
  </div>`)
  const confirm = part<HTMLButtonElement>(dialog, '.primary')
  const addresses: string[] = []
  onFilesChosen(part(dialog, 'input'), async ([file]) => {
    const address = file && (await uploadImage(file))
    if (!address) return showToast('图片上传失败')
    addresses.push(address)
    part(dialog, '.picture-container').append(make(`<img src="${address}">`))
    Object.assign(confirm, { textContent: `确定(${addresses.length})`, disabled: false })
  })
  for (const button of dialog.querySelectorAll('button')) {
    button.addEventListener('click', () => dialog.remove())
  }
  confirm.addEventListener('click', () => addresses.forEach(insert))
  showLate(dialog)
}

/** Answers whether AI content is declared: the switch is on, and that statement chosen. */
function addDeclaration(): () => boolean {
  const switcher = element<HTMLButtonElement>('.custom-switcher')
  const menu = element('.ne-select-menu')
  let declares = false
  let declaration = ''
  switcher.addEventListener('click', () => {
    declares = !declares
    switcher.value = String(declares)
    element('.ne-easy-form-field .select').hidden = !declares
  })
  element('.ne-input-container').addEventListener('click', () => (menu.hidden = !menu.hidden))
  offerChoices(menu, '<div role="option"></div>', DECLARATIONS, (text) => {
    declaration = text
    element('.ne-input-mask-content').textContent = text
    menu.hidden = true
  })
  return () => declares && declaration === AI_DECLARATION
}
