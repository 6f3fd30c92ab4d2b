/** The final form's guide to image editing, which may lie over the declaration. */
import { all, innermost, only } from '../../../../../page/elements.ts'
import { allShown } from '../../../shared/page/shown.ts'
import { controlText, isEnabled, SHOWN } from './declaration-control.ts'

const GUIDE = '.feature-guide--with-arrow[role="dialog"][aria-live="polite"]'
const TITLES = ['图片可以编辑啦，快来试试吧']
const DESCRIPTIONS = [
  '支持裁剪图片大小、选择模版或滤镜、添加贴纸和文字',
  '你可以通过AI修改图片、裁剪图片大小、选择模版或滤镜、添加贴纸和文字',
]

export interface ImageGuide {
  node: HTMLElement
  button: HTMLElement
  /** The form, its media section and the card that the guide points at. */
  surroundings: readonly Element[]
}

/** "unknown" is any guide but exactly this one: its button might agree to something. */
export function findImageGuide(): ImageGuide | 'unknown' | undefined {
  const [node, another] = allShown(document, '.feature-guide', SHOWN)
  if (!node) return undefined
  const surroundings = findSurroundings()
  const button = shownIn(node, 'button.feature-guide__btn[type="button"]')
  const isKnown =
    !another &&
    node.matches(GUIDE) &&
    saysOnce(node, TITLES) &&
    saysOnce(node, DESCRIPTIONS) &&
    all(node, 'button.feature-guide__btn').length === 1
  return isKnown &&
    surroundings &&
    button &&
    controlText(button) === '我知道了' &&
    isEnabled(button)
    ? { node, button, surroundings }
    : 'unknown'
}

export function isSameGuide(guide: ImageGuide, recorded: ImageGuide | undefined): boolean {
  return (
    guide.node === recorded?.node &&
    guide.surroundings.every((part, index) => part === recorded.surroundings[index])
  )
}

function findSurroundings(): Element[] | undefined {
  const root = shownIn(document, '#creator-publish-dom .publish-page-container .publish-page')
  const media = shownIn(root, '.publish-page-content-media')
  const anchor = shownIn(
    media,
    '.img-list .img-upload-area .img-preview-area .flex-list .pr .feature-guide-anchor',
  )
  return root && media && anchor && shownIn(anchor, '.img-container') && [root, media, anchor]
}

function saysOnce(guide: HTMLElement, texts: readonly string[]): boolean {
  const parts = allShown(guide, '*', SHOWN).filter((part) => texts.includes(controlText(part)))
  return innermost(parts).length === 1
}

function shownIn(scope: ParentNode | undefined, selector: string): HTMLElement | undefined {
  return scope && only(allShown(scope, selector, SHOWN))
}
