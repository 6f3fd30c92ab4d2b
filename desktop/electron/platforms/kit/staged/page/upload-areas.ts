/** Where a page takes images: the picker that is open, and the area for the cover. */
import { innermost, outermost } from '../../../../page/elements.ts'
import { allVisible } from '../../../../page/visibility.ts'
import { isLoaded, sourceOf } from '../../page/images.ts'
import { SHOWN, wordsOf } from '../../page/page-basics.ts'

const OVERLAYS =
  '[class*=modal],[class*=Modal],[class*=popover],[class*=Popover],[class*=drawer],[class*=Drawer]'
const ABOUT_IMAGES = /图片|封面|本地上传|裁剪/u
const AREAS = 'section,fieldset,div,[class*=cover],[id*=cover]'

export function findPickers(body: Element | undefined, dialogs = '[role=dialog]'): HTMLElement[] {
  const overlays = allVisible(document, `${dialogs},${OVERLAYS}`, SHOWN).filter(
    (overlay) => !overlay.contains(body ?? null) && ABOUT_IMAGES.test(wordsOf(overlay)),
  )
  const proper = overlays.filter((overlay) => overlay.matches(dialogs))
  return proper.length > 0 ? innermost(proper) : outermost(overlays)
}

/** Whether an element is neither around one of the editor's fields nor in a picker. */
export function standsApart(area: Element, fields: Element[], pickers: Element[]): boolean {
  return (
    !fields.some((field) => area.contains(field)) &&
    !pickers.some((picker) => picker.contains(area))
  )
}

/** For a page whose own cover area isn't there under its known name. */
export function guessCoverAreas(fields: Element[], pickers: Element[]): HTMLElement[] {
  const areas = allVisible(document, AREAS, SHOWN).filter((area) => {
    const text = wordsOf(area)
    return (
      text.includes('封面') &&
      text.length <= 2000 &&
      standsApart(area, fields, pickers) &&
      area.querySelector('img,input[type=file],button,[role=button]')
    )
  })
  return outermost(areas)
}

/**
 * `current` is true for exactly one uploaded picture, which is the expected one if any is; `uploaded` also for
 * several.
 */
export function readCoverAreas(
  areas: Element[],
  keyOf: (image: HTMLImageElement) => string,
  coverKey: string | undefined,
) {
  const shown = areas
    .flatMap((area) => allVisible<HTMLImageElement>(area, 'img', SHOWN))
    .filter((image) => !/logo|avatar|icon/iu.test(image.getAttribute('src') ?? ''))
    .map((image) => (isLoaded(image) ? keyOf(image) : ''))
  const keys = [...new Set(shown.filter(Boolean))]
  const uploaded = shown.length > 0 && shown.every(Boolean)
  const current = uploaded && keys.length === 1 && (!coverKey || keys[0] === coverKey)
  return { known: areas.length === 1, ambiguous: areas.length > 1, keys, current, uploaded }
}

/** The address of an image that has come from a server, rather than from this computer. */
export function uploadedAddress(source: string): URL | undefined {
  if (!source || !URL.canParse(source, location.href)) return undefined
  const url = new URL(source, location.href)
  return url.protocol === 'https:' && !url.username && !url.password ? url : undefined
}

export function pathKey(image: HTMLImageElement): string {
  const url = uploadedAddress(sourceOf(image))
  return url ? url.origin + url.pathname : ''
}
