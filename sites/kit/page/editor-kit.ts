import {
  EDITOR_PATHS,
  type EditorData,
  type PublishAnswer,
  type SentWriting,
} from '../editor-contract.ts'
import { challengeDialog } from './challenge-dialog.ts'
import { returnDraft } from './left-draft.ts'
import { countPublishClicks, onTrusted, pageData, post, renderLate } from './page-kit.ts'
import { CLOSE_SIGN, openDialog, part, showToast } from './widgets.ts'
import './editor-kit.css'

const KEPT_DRAFT = 'draft'
const SENTENCE_OF_THE_PAGE = '（页面自行加入的一句话）'

export interface Publishing {
  /** From the editor's own model, never from what the page shows. */
  read: () => SentWriting
  /** Adds text to the body, and shows it before it returns. */
  append: (text: string) => void
  published: (url: string) => void
  /** Where the platform has a request of its own for it. */
  path?: string
  /** The platform's rules, to which its question links. They stand at an address like a post's. */
  rules?: string
}

export function editorData(): EditorData {
  const data = pageData() as EditorData
  const kept = data.keepsDraft ? sessionStorage.getItem(KEPT_DRAFT) : null
  return kept === null ? data : { ...data, draft: JSON.parse(kept) as SentWriting }
}

/** Leaves to the next document what this one holds. */
export function keepDraft(read: () => SentWriting | undefined): void {
  if (!editorData().keepsDraft) return
  addEventListener('pagehide', () => {
    sessionStorage.setItem(KEPT_DRAFT, JSON.stringify(read() ?? { title: '', body: '' }))
  })
}

export function hasVariant(variant: string): boolean {
  return editorData().variants.includes(variant)
}

/** Renders late, and behind a challenge where the platform demands one. */
export function openEditor(render: () => void): void {
  renderLate(() => {
    const open = () => {
      render()
      returnDraft(render)
    }
    if (editorData().challenged) void challenge().then(open)
    else open()
  })
}

/** Answers the address that the platform gave the image, or undefined if it wasn't taken. */
export async function uploadImage(file: File): Promise<string | undefined> {
  const form = new FormData()
  form.set('image', file)
  return post(EDITOR_PATHS.image, form).then(String, () => undefined)
}

/** Answers the draft's id. */
export async function saveDraft(writing: SentWriting): Promise<string> {
  return String(await post(EDITOR_PATHS.draft, writing))
}

/** Makes this the button that publishes. Nothing holds back a second click: it posts again. */
export function publishesOnClick(button: HTMLElement, publishing: Publishing): void {
  let isPublished = false
  const published = (url: string): void => {
    isPublished = true
    publishing.published(url)
  }
  countPublishClicks(button)
  onTrusted(button, 'click', () => publish({ ...publishing, published }))
  keepDraft(() => (isPublished ? undefined : publishing.read()))
  changesBeforeClick(button, publishing.append)
}

/** Where the platform is switched so, the page adds a sentence as the mouse goes down on the button. */
export function changesBeforeClick(button: HTMLElement, append: Publishing['append']): void {
  if (!editorData().changesBeforeClick) return
  button.addEventListener('mousedown', () => append(SENTENCE_OF_THE_PAGE), { once: true })
}

/** The same, but under the variant "confirm-dialog" the button only asks whether to publish. */
export function publishesOrAsks(button: HTMLElement, publishing: Publishing): void {
  if (!hasVariant('confirm-dialog')) return publishesOnClick(button, publishing)
  const rules = publishing.rules
    ? `<p>发布成功后将进入审核，请先阅读<a href="${publishing.rules}" target="_blank">《内容发布规范》</a></p>`
    : ''
  onTrusted(button, 'click', () => {
    const dialog = openDialog(`<div role="dialog">${CLOSE_SIGN}
      <h2>现在发布这篇内容？</h2><p>今日已成功发布2篇，还可发布3篇</p>${rules}
      <footer><button data-cancel>取消</button><button class="primary">确认发布</button></footer>
    </div>`)
    publishesOnClick(part(dialog, '.primary'), publishing)
    part(dialog, '.primary').addEventListener('click', () => dialog.remove())
  })
}

async function publish(publishing: Publishing): Promise<void> {
  try {
    const answer = (await post(
      publishing.path ?? EDITOR_PATHS.publish,
      publishing.read(),
    )) as PublishAnswer
    if (answer.outcome === 'published') publishing.published(answer.url)
    else if (answer.outcome === 'refused') showToast(answer.message, 'alert')
    else if (answer.outcome === 'duplicate') showFirst(answer.title, answer.url)
    else await challenge().then(() => publish(publishing))
  } catch {
    showToast('网络异常，请稍后再试')
  }
}

function showFirst(title: string, url: string): void {
  const dialog = openDialog(`<div role="dialog">${CLOSE_SIGN}
    <h2>文章已发布</h2><p></p><footer><a href="${url}">查看文章</a></footer>
  </div>`)
  part(dialog, 'p').textContent = `《${title}》已发布`
}

function challenge(): Promise<void> {
  return challengeDialog(EDITOR_PATHS.challengePassed)
}
