import {
  editorData,
  hasVariant,
  openEditor,
  publishesOrAsks,
  uploadImage,
} from '../../kit/page/editor-kit.ts'
import { saveWhileWriting } from '../../kit/page/left-draft.ts'
import { element, renderLate } from '../../kit/page/page-kit.ts'
import { make, onFilesChosen, part, showSuccess } from '../../kit/page/widgets.ts'
import { addDate, addDeclaration, addPlace, FIELDS } from './note-fields.ts'
import { typedText } from '../../kit/page/typed-text.ts'
import './composer.css'

const PAGE = `<main>
  <div class="brand">携程内容中心 · 图文</div>
  <div class="previews">
    <label class="upload ant-upload">添加图片<input type="file" accept="image/*" multiple hidden></label>
  </div>
  <div id="title"></div>
  <div id="body"></div>
  ${FIELDS}
  <button id="publish" class="primary">发布</button>
</main>`

openEditor(() => {
  if (!hasVariant('entry-button')) return compose()
  const entry = make('<button class="primary">发布图文</button>')
  entry.addEventListener('click', () => {
    entry.remove()
    renderLate(compose)
  })
  document.body.append(entry)
})

function compose(): void {
  const { draft } = editorData()
  document.body.append(make(PAGE))
  const title = typedText(element('#title'), draft.title, '填写标题，最多 20 个字')
  const body = typedText(element('#body'), draft.body, '分享你的见闻')
  const gallery = addGallery(draft.fields?.gallery as string[] | undefined)
  const place = addPlace()
  const date = addDate()
  const declaresAI = addDeclaration()
  const read = () => ({
    title: title.text,
    body: body.text,
    declaredAI: declaresAI(),
    fields: { gallery: gallery(), place: place(), date: date() },
  })
  saveWhileWriting(read)
  publishesOrAsks(element('#publish'), {
    read,
    append: (text) => body.append(text),
    rules: 'https://you.ctrip.com/travels/rules/500000001.html',
    published(url) {
      if (hasVariant('success-panel')) showSuccess(title.text, url)
      else location.assign('/publish/contentManagement')
    },
  })
}

/** Answers the addresses of the images that were uploaded, in the order in which they were added. */
function addGallery(left: string[] = []): () => string[] {
  const entries = new Set<{ address?: string }>()

  async function add(uploaded: Promise<string | undefined>): Promise<void> {
    const entry: { address?: string } = {}
    const item = make(`<div class="ant-upload-list-item ant-upload-list-item-uploading">
      <span>上传中</span><button aria-label="删除">×</button>
    </div>`)
    entries.add(entry)
    part(item, 'button').addEventListener('click', () => {
      entries.delete(entry)
      item.remove()
    })
    element('.ant-upload').before(item)
    entry.address = await uploaded
    item.className = `ant-upload-list-item ant-upload-list-item-${entry.address ? 'done' : 'error'}`
    part(item, 'span').replaceWith(
      entry.address ? make(`<img src="${entry.address}">`) : '上传失败',
    )
  }

  onFilesChosen(element('.ant-upload input'), (files) => files.map(uploadImage).map(add))
  for (const address of left) void add(Promise.resolve(address))
  return () => [...entries].flatMap(({ address }) => address ?? [])
}
