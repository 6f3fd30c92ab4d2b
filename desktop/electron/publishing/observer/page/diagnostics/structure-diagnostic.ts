import { all, isLeaf, only, readableDocument } from '../../../../page/elements.ts'
import { attributeText, shownText } from '../../../../page/page-text.ts'
import { isVisible } from '../../../../page/visibility.ts'
import type { PageStructureDiagnostic, StructureObservation } from '../../observer-contract.ts'
import { SHOWN, USER_CONTENT } from '../lists/list-records.ts'

const MAX_COUNT = 256 // a page must not decide how much it tells us
const MAX_FRAMES = 16

const EDITABLE = '[contenteditable], [role="textbox"]'
const FIELDS = `input:not([type="hidden" i]), textarea, ${EDITABLE}`
const TITLE_HINTS = ['placeholder', 'data-placeholder', 'aria-label', 'aria-placeholder']
const BUTTONS = 'button, [role="button"], .edui-for-insertimage'
const DIALOGS = '[role="dialog"], .ant-modal, .el-dialog'
const GUIDES = '.content-list-guide, .widgets-guide, .contents-publish_guide'
const MANAGEMENT_CARDS = [
  '.article-content',
  '.c-m-c-container',
  '.opus-card',
  '.publish_hover_content',
  '.client_pages_content_v2_components_articleItem',
  '.article-card-bone',
  '.contents-publish-content_list_item',
  '.src-main-page-ContentManage-Card-index-module-card',
  'article[class*="creator-work-card"]',
].join(', ')

const PENDING_BADGE = /^(?:审核中|待审核|待发布|已提交审核|处理中)$/u
const PUBLISHED_BADGE = /^(?:已发布|已发表|发布成功|阅读)$/u
const IMAGE_MARKER = /VYR配图[\da-f]{16,64}_\d+/gu

/** Counts what an editor's page is made of. No text of the page enters the answer. */
export function structureDiagnostic(): PageStructureDiagnostic {
  const page = new PageScan()
  const fields = page.scan(FIELDS)
  const titles = fields.filter(isTitleLike)
  const bodyLike = fields.filter((field) => !isTitleLike(field) && isBodyLike(field))
  const bodies = bodyLike.filter((field) => !field.parentElement?.closest(EDITABLE))
  const [visibleTitles, visibleBodies] = [page.visible(titles), page.visible(bodies)]
  const body = only(visibleBodies)

  const fileInputs = page.scan('input[type="file"]')
  const imageButtons = page.scan(BUTTONS).filter(isImageButton)
  const images = body ? page.scan<HTMLImageElement>('img', [body]) : []
  const badges = page
    .visible(page.scan('span, div, p'))
    .filter((badge) => isLeaf(badge) && !badge.closest(USER_CONTENT))
    .map(shownText)

  const counts = {
    titleCandidates: count(titles),
    visibleTitles: count(visibleTitles),
    bodyCandidates: count(bodies),
    visibleBodies: count(visibleBodies),
    readOnlyBodies: count(visibleBodies.filter(isReadOnly)),
    frameCount: count(page.frames),
    unreadableFrames: page.unreadableFrames,
    fileInputs: count(fileInputs),
    visibleFileInputs: count(page.visible(fileInputs)),
    imageButtons: count(imageButtons),
    visibleImageButtons: count(page.visible(imageButtons)),
    imageCount: count(images),
    pendingImages: count(images.filter((image) => !image.complete || image.naturalWidth <= 0)),
    markerCount: count(body?.textContent.match(IMAGE_MARKER) ?? []),
    dialogCount: count(page.visible(page.scan(DIALOGS))),
    managementCards: count(page.visible(page.scan(MANAGEMENT_CARDS))),
    pendingBadges: count(badges.filter((badge) => PENDING_BADGE.test(badge))),
    publishedBadges: count(badges.filter((badge) => PUBLISHED_BADGE.test(badge))),
    guideDialogs: count(page.visible(page.scan(GUIDES))),
  }
  return {
    schema: 1,
    observation: judge(counts),
    readyState: document.readyState,
    ...counts,
    titleHint: titles.length > 0,
    bodyHint: bodies.length > 0,
    lexicalEditor: fields.some((field) => field.matches('[data-lexical-editor]')),
    proseMirrorEditor: fields.some((field) => field.matches('.ProseMirror, .tiptap')),
    evaEditor: fields.some((field) => field.matches('.eva3-editor')),
    iframeEditor: bodyLike.some((field) => field.ownerDocument !== document),
    scanTruncated: page.isTruncated,
  }
}

/** Bounded searches through the top document and its own frames. */
class PageScan {
  readonly frames = all<HTMLIFrameElement>(document, 'iframe')
  isTruncated = this.frames.length > MAX_FRAMES
  unreadableFrames = 0
  /** Each document, and whether it shows. */
  private readonly documents = new Map([[document, true]])

  constructor() {
    for (const frame of this.frames.slice(0, MAX_FRAMES)) {
      const inner = readableDocument(frame)
      if (inner) this.documents.set(inner, isShown(frame))
      else this.unreadableFrames += 1
    }
  }

  scan<Found extends Element = HTMLElement>(
    selector: string,
    roots: ParentNode[] = [...this.documents.keys()],
  ): Found[] {
    return roots.flatMap((root) => {
      const found = all<Found>(root, selector)
      this.isTruncated ||= found.length > MAX_COUNT
      return found.slice(0, MAX_COUNT)
    })
  }

  visible(elements: HTMLElement[]): HTMLElement[] {
    return elements.filter((found) => this.documents.get(found.ownerDocument) && isShown(found))
  }
}

function judge(
  counts: Pick<
    PageStructureDiagnostic,
    'titleCandidates' | 'bodyCandidates' | 'visibleTitles' | 'visibleBodies' | 'readOnlyBodies'
  >,
): StructureObservation {
  const { titleCandidates, bodyCandidates, visibleTitles, visibleBodies } = counts
  if (document.readyState === 'loading') return 'page-loading'
  if (visibleTitles > 1 || visibleBodies > 1) return 'fields-ambiguous'
  if (visibleTitles + visibleBodies === 0) {
    return titleCandidates + bodyCandidates > 0 ? 'fields-hidden' : 'both-missing'
  }
  if (visibleTitles === 0) return 'title-missing'
  if (visibleBodies === 0) return 'body-missing'
  return counts.readOnlyBodies > 0 ? 'body-readonly' : 'fields-present'
}

function isShown(element: Element): boolean {
  return isVisible(element, { ...SHOWN, opacity: true, inherited: true })
}

function isTitleLike(field: Element): boolean {
  return /标题|title/iu.test(attributeText(field, [...TITLE_HINTS, 'id', 'class']))
}

function isBodyLike(field: Element): boolean {
  if (field.matches(EDITABLE)) return true
  const hints = attributeText(field, ['placeholder', 'id', 'class'])
  return field.matches('textarea') && /正文|内容|content|body|editor/iu.test(hints)
}

function isReadOnly(field: Element): boolean {
  if ('readOnly' in field && field.readOnly === true) return true
  return field.matches('[contenteditable="false"], [aria-readonly="true"]')
}

function isImageButton(button: Element): boolean {
  return /图片|插图|image/iu.test(attributeText(button, ['aria-label', 'title', 'class']))
}

function count(items: readonly unknown[]): number {
  return Math.min(items.length, MAX_COUNT)
}
