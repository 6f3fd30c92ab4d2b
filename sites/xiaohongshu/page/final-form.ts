import { EDITOR_PATHS, type Writing } from '../../kit/editor-contract.ts'
import { challengeDialog } from '../../kit/page/challenge-dialog.ts'
import { changesBeforeClick, hasVariant, keepDraft } from '../../kit/page/editor-kit.ts'
import { onTrusted } from '../../kit/page/page-kit.ts'
import { make, openDialog, part, showToast } from '../../kit/page/widgets.ts'
import { CaptionEditor } from './caption-editor.ts'
import type { Card } from './card-generation.ts'
import { ADDRESSES, AI_BINDS, CHALLENGED, PERMIT_PATH, type NoteRequest } from './note-contract.ts'
import { publishButton } from './publish-button.ts'
import { send } from './requests.ts'

const AI_DECLARATION = '笔记含AI合成内容'
const DECLARATIONS = ['虚构演绎，仅供娱乐', AI_DECLARATION, '内容包含营销广告']
const UPLOADS_BEGIN_MS = 500
const EACH_CARD_UPLOADS_MS = 150
const CARDS_OF_ROW = 6
const CARD_SIZE = { width: 1080, height: 1440 }

const PAGE = `<div id="creator-publish-dom"><div class="publish-page-container"><div class="publish-page">
  <div class="publish-page-content-media"><div class="img-list">
    <div class="img-upload-area"><div class="img-preview-area"><div class="flex-list"></div></div></div>
  </div></div>
  <div class="publish-page-content-base">
    <p><input class="wide" placeholder="填写标题会有更多赞哦" value="这篇长文值得一读"></p>
    <div id="caption"></div>
  </div>
  <div class="publish-page-content-content-extra field">
    <span>内容声明</span>
    <div class="declaration-wrapper d-select-wrapper select"><div class="d-select">
      <div class="d-select-description"></div><div class="d-select-placeholder">添加内容类型声明</div>
    </div></div>
  </div>
  <div class="action-bar"></div>
</div></div></div>`

const GUIDE = `<div class="feature-guide feature-guide--with-arrow" role="dialog" aria-live="polite">
  <div class="feature-guide__title">图片可以编辑啦，快来试试吧</div>
  <div class="feature-guide__desc">支持裁剪图片大小、选择模版或滤镜、添加贴纸和文字</div>
  <button type="button" class="feature-guide__btn" data-cancel>我知道了</button>
</div>`

const COVERS_ALL = 'position: fixed; inset: 0; max-width: none; transform: none'
/** Later than a dialog that the same click brings up. */
const MENU_OPENS_MS = 60

export function showFinalForm(view: HTMLElement, cards: Card[], kept?: Writing): void {
  view.replaceChildren(make(PAGE))
  showGallery(part(view, '.img-list'), cards)
  const titleField = part<HTMLInputElement>(view, 'input')
  const caption = new CaptionEditor(part(view, '#caption'))
  const declaresAI = addDeclaration(part(view, '.declaration-wrapper'))
  const button = publishButton()
  if (kept) {
    titleField.value = kept.title
    caption.append(kept.body)
  }
  let title = titleField.value
  let isPublished = false
  const published = () => (isPublished = true)

  titleField.addEventListener('input', () => (title = titleField.value))
  part(view, '.action-bar').append(button)
  button.addEventListener('publish', () => {
    navigator.sendBeacon('/witness/publish-click')
    const note = toRequest(cards, title, caption.read(), declaresAI())
    void publish(view, note, published)
    if (hasVariant('posts-twice')) void publish(view, note, published)
  })
  keepDraft(() => {
    const addresses = cards.map(({ address }) => address)
    return isPublished ? undefined : { title, body: caption.read().text, fields: { addresses } }
  })
  changesBeforeClick(button, (text) => caption.append(text))

  if (hasVariant('caption-prefilled')) caption.append('今天也要好好生活')
  if (hasVariant('image-guide')) openDialog(GUIDE)
  if (hasVariant('filled-template')) view.append(make('<template><p>模板</p></template>'))
  if (hasVariant('publish-covered'))
    view.append(make('<div class="covering">网络较慢，请稍候</div>'))
  if (hasVariant('scrolled')) {
    view.style.padding = '900px 0'
    titleField.scrollIntoView({ block: 'center' })
  }
}

function showGallery(list: HTMLElement, cards: Card[]): void {
  const gallery = part(list, '.flex-list')
  for (const [index, { shown }] of cards.entries()) {
    const card = `<div class="img-container">
      <span class="img-idx">${index + 1}</span><div class="format-img"><img src="${shown}"></div>
      <div class="mask uploading"></div>
    </div>`
    const anchored = index === 0 ? `<div class="feature-guide-anchor">${card}</div>` : card
    gallery.append(make(`<div class="pr">${anchored}</div>`))
  }
  setTimeout(() => {
    void uploadCards([...gallery.querySelectorAll('.mask')])
  }, UPLOADS_BEGIN_MS)

  if (cards.length <= CARDS_OF_ROW) return
  list.append(
    make('<div class="img-list-footer"><span class="footer-btn">展开所有图片</span></div>'),
  )
  gallery.classList.add('collapsed')
  const toggle = part(list, '.footer-btn')
  onTrusted(toggle, 'click', () => {
    toggle.textContent = gallery.classList.toggle('collapsed') ? '展开所有图片' : '收起图片'
  })
}

/** One after the other, each with a permit of its own. */
async function uploadCards(masks: Element[]): Promise<void> {
  if (hasVariant('card-failed')) masks.pop()?.classList.replace('uploading', 'failed')
  for (const mask of masks) {
    await send('GET', PERMIT_PATH)
    await new Promise((resolve) => setTimeout(resolve, EACH_CARD_UPLOADS_MS))
    mask.remove()
  }
}

/** Answers whether AI content is declared. */
function addDeclaration(wrapper: HTMLElement): () => boolean {
  let declaration = ''
  onTrusted(part(wrapper, '.d-select'), 'click', () => {
    const menu = make('<div class="declaration-drop-down menu"></div>')
    for (const text of DECLARATIONS) {
      const option = make(`<div role="option">${text}</div>`)
      onTrusted(option, 'click', () => {
        part(wrapper, '.d-select-description').textContent = declaration = text
        part(wrapper, '.d-select-placeholder').hidden = true
        menu.remove()
      })
      menu.append(option)
    }
    wrapper.querySelector('.declaration-drop-down')?.remove()
    if (hasVariant('late-guide')) openDialog(GUIDE).style.cssText = COVERS_ALL
    setTimeout(() => wrapper.append(menu), MENU_OPENS_MS)
  })
  return () => declaration === AI_DECLARATION
}

function toRequest(
  cards: Card[],
  title: string,
  { text, topics }: { text: string; topics: string[] },
  declaresAI: boolean,
): NoteRequest {
  const imageFileIds = cards.map(({ fileId }) => fileId)
  return {
    common: {
      title,
      desc: hasVariant('crlf-description') ? text.replaceAll('\n', '\r\n') : text,
      hash_tag: topics.map((name) => ({ name })),
      capa_trace_info: { contextJson: JSON.stringify({ longTextToImage: { imageFileIds } }) },
      business_binds: declaresAI ? AI_BINDS : '{}',
    },
    image_info: { images: imageFileIds.map((fileId) => ({ file_id: fileId, ...CARD_SIZE })) },
  }
}

async function publish(view: HTMLElement, note: NoteRequest, published: () => void): Promise<void> {
  try {
    const { result } = (await send('POST', ADDRESSES.publication, note)) as { result: number }
    if (result === CHALLENGED) {
      await challengeDialog(EDITOR_PATHS.challengePassed)
      return await publish(view, note, published)
    }
    published()
    if (hasVariant('leaves-at-once')) {
      location.assign('/publish/success')
    } else {
      history.pushState(null, '', '/publish/success')
      view.replaceChildren(
        make('<div><h1>发布成功</h1><a href="/new/note-manager">笔记管理</a></div>'),
      )
    }
  } catch {
    showToast('网络异常，请稍后再试')
  }
}
