/** Which image the cover's preview shows, and which ones its picker offers. */
import { WECHAT_MP } from '../../../core/settings/platforms.ts'
import { all, only } from '../../../page/elements.ts'
import { attributeText } from '../../../page/page-text.ts'
import { backgroundAddress, isLoaded } from '../../kit/page/images.ts'
import { documentMarks, wordsOf } from '../../kit/page/page-basics.ts'
import { wechatMpImageKey } from '../wechat-mp-addresses.ts'
import { contentImages } from './wechat-mp-fields.ts'
import { DIALOG, HEADING, PUBLICATION_SUBJECT, shown } from './wechat-mp-page.ts'

const PREVIEW = '#js_cover_area .js_cover_preview_new'
const BODY_ITEM = '.weui-desktop-dialog_img-picker li.appmsg_content_img_item'
const ITEMS = `[class*="img-picker__item"],${BODY_ITEM}`
const CONTROL_WORDS =
  /从正文选择|从图片库选择|AI配图|拖拽或选择封面|添加图片|上传图片|本地上传|上传文件|确定|取消|确认|下一步|完成/u
const AVATAR_SIGNS = [WECHAT_MP.avatarFragment, '/headimg_', 'avatar', '头像']
const LARGE_PIXELS = 80

type Probes = WeakMap<Element, { address: string; probe: HTMLImageElement }>

/** Empty unless exactly one preview shows exactly one of the platform's images. */
export function coverPreviewKey(): string {
  const keys = backgroundsOf(only(shown(PREVIEW))).map(wechatMpImageKey)
  return only([...new Set(keys.filter(Boolean))]) ?? ''
}

/** Without a key any picture will do: a person has chosen it. */
export function coverPreviewReady(key: string | undefined): boolean {
  if (key) return coverPreviewKey() === key
  return backgroundsOf(all(document, PREVIEW)[0]).length > 0
}

/** The likeliest first. With a key, only those that show that image, loaded. */
export function coverItems(key: string, { fromBody }: { fromBody: boolean }): HTMLElement[] {
  const showsExpected = (item: HTMLElement) =>
    isInPicker(item) && (showsImage(item, key) || (fromBody && showsBackground(item, key)))
  return shown(ITEMS)
    .filter((item) => !item.closest('#js_editor') && (!key || showsExpected(item)))
    .map((item) => ({ item, score: scoreOf(item) }))
    .filter(({ score }) => score > 0)
    .toSorted((one, other) => other.score - one.score)
    .map(({ item }) => item)
}

export function subjectOf(dialog: Element): string {
  return wordsOf(dialog.querySelector(HEADING))
}

function backgroundsOf(element: HTMLElement | undefined): string[] {
  if (!element) return []
  const styles = `${getComputedStyle(element).backgroundImage} ${attributeText(element, ['style'])}`
  return [...styles.matchAll(/url\(\s*["']?([^"')]+)/gu)].map(([, address = '']) => address.trim())
}

function isInPicker(item: Element): boolean {
  const dialog = item.closest(DIALOG)
  return dialog !== null && !PUBLICATION_SUBJECT.test(subjectOf(dialog))
}

function showsImage(item: Element, key: string): boolean {
  return contentImages(item).some((image) => image.loaded && image.key === key)
}

/** Nothing tells whether a background has loaded, so an image of our own asks for the same address. */
function showsBackground(item: Element, key: string): boolean {
  const picture = only(shown('span.appmsg_content_img.cover', item))
  const address = picture && item.matches(BODY_ITEM) ? backgroundAddress(picture) : ''
  if (wechatMpImageKey(address) !== key) return false
  const marks = documentMarks<{ __vyrWechatMpCoverPreviewLoads: Probes }>()
  const probes = (marks.__vyrWechatMpCoverPreviewLoads ??= new WeakMap())
  const known = probes.get(item)
  if (known?.address === address) return isLoaded(known.probe)
  probes.set(item, { address, probe: Object.assign(new Image(), { src: address }) })
  return false
}

/** Zero for what is no picture to choose. */
function scoreOf(item: HTMLElement): number {
  const parts = [item, ...all(item, 'img,[style*="background-image"]')]
  const source = parts
    .map((part) => attributeText(part, ['src', 'style']))
    .join(' ')
    .toLowerCase()
  const text = wordsOf(item)
  const described = `${source} ${text.toLowerCase()}`
  if (CONTROL_WORDS.test(text) || AVATAR_SIGNS.some((sign) => described.includes(sign))) return 0
  if (!/https?:\/\/|data:image|url\(/u.test(source)) return 0
  const { width, height } = item.getBoundingClientRect()
  return (
    100 +
    (/mmbiz|mmecoa|wx_fmt|cdn|image/u.test(source) ? 80 : 0) +
    (/cover|封面/u.test(described) ? 30 : 0) +
    (Math.min(width, height) >= LARGE_PIXELS ? 20 : 0)
  )
}
