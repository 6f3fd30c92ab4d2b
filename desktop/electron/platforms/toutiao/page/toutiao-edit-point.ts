/** Finds a point of a field at which a click reaches the field and nothing else. */
import { scrollToCentre, type Box } from '../../../page/hit-test.ts'
import {
  HIT_TAGS,
  MISS_KINDS,
  type Field,
  type Layout,
  type MissKind,
  type ObscuredDiagnostic,
  type ToutiaoCommands,
} from '../toutiao-commands.ts'
import { isPositive } from './toutiao-barrier.ts'

const MAX_INSET = 8
const MAX_NUMBER = 9999

const FRAMES = 'iframe,object,embed'
const CONTROLS = 'button,[role="button"],input,textarea,select,a[href],video,audio'
const READ_ONLY = '[contenteditable="false"]'
export const ANY_EDITABLE = '[contenteditable="true"],[contenteditable="plaintext-only"]'

interface Point {
  x: number
  y: number
}

interface Miss {
  hit: Element | null
  kind: MissKind
}

export function findEditPoint(
  element: HTMLElement,
  field: Field,
  layout: Layout,
): ToutiaoCommands['edit-target']['answer'] {
  const outside = { ready: false, reason: 'outside-window' } as const
  const { zoom, viewport } = layout
  if (![zoom, viewport?.width, viewport?.height].every(isPositive)) return outside
  scrollToCentre(element)
  const area = areaInView(element, layout)
  if (area.width <= 0 || area.height <= 0) return outside

  const misses: Miss[] = []
  for (const point of candidatePoints(area, zoom)) {
    const hit = document.elementFromPoint(point.x, point.y)
    const kind = missAt(element, hit)
    if (!kind) {
      return { ready: true, hitTest: true, action: 'edit', step: field, target: boxAround(point) }
    }
    misses.push({ hit, kind })
  }
  return { ready: false, reason: 'obscured', diagnostic: describe(element, misses, layout) }
}

/** A native click lands on a whole pixel of the window; a point beside it might lie under an overlay. */
export function onWindowPixel({ x, y }: Point, zoom: number): Point {
  return { x: Math.round(x * zoom) / zoom, y: Math.round(y * zoom) / zoom }
}

/** The host clicks the centre of a box. */
export function boxAround({ x, y }: Point): Box {
  return { x: x - 0.5, y: y - 0.5, width: 1, height: 1 }
}

function areaInView(element: Element, { viewport }: Layout): DOMRect {
  const box = element.getBoundingClientRect()
  const [left, top] = [Math.max(box.left, 0), Math.max(box.top, 0)]
  const right = Math.min(box.right, viewport.width, innerWidth || Infinity)
  const bottom = Math.min(box.bottom, viewport.height, innerHeight || Infinity)
  return new DOMRect(left, top, right - left, bottom - top)
}

/** The centre, the middle of each edge, then the corners. */
function candidatePoints(area: DOMRect, zoom: number): Point[] {
  const insetX = Math.min(MAX_INSET, area.width / 4)
  const insetY = Math.min(MAX_INSET, area.height / 4)
  const [left, centre, right] = [area.left + insetX, area.x + area.width / 2, area.right - insetX]
  const [top, middle, bottom] = [area.top + insetY, area.y + area.height / 2, area.bottom - insetY]
  const points = [
    { x: centre, y: middle },
    { x: left, y: middle },
    { x: right, y: middle },
    { x: centre, y: top },
    { x: centre, y: bottom },
    { x: left, y: top },
    { x: right, y: top },
    { x: left, y: bottom },
    { x: right, y: bottom },
  ]
    .map((point) => onWindowPixel(point, zoom))
    .filter(({ x, y }) => x > area.left && x < area.right && y > area.top && y < area.bottom)
  return [...new Map(points.map((point) => [`${point.x} ${point.y}`, point])).values()]
}

function missAt(field: Element, hit: Element | null): MissKind | undefined {
  if (!hit) return 'noHit'
  if (!field.contains(hit)) return hit.contains(field) ? 'ancestor' : 'outside'
  const control = hit.closest([FRAMES, CONTROLS, READ_ONLY, ANY_EDITABLE].join())
  if (!control || control.contains(field)) return undefined
  if (control.matches(FRAMES)) return 'frame'
  if (control.matches(CONTROLS)) return 'control'
  return control.matches(READ_ONLY) ? 'readOnly' : 'nestedEditable'
}

function describe(field: Element, misses: Miss[], { zoom, viewport }: Layout): ObscuredDiagnostic {
  const count = (kind: MissKind) => misses.filter((miss) => miss.kind === kind).length
  const { left, top, width, height } = field.getBoundingClientRect()
  return {
    targetTag: tagOf(field),
    hitTags: misses.map(({ hit }) => tagOf(hit)),
    ancestorCount: count('ancestor'),
    hitSummary: Object.fromEntries(MISS_KINDS.map((kind) => [kind, count(kind)])),
    pointerEventsNone: getComputedStyle(field).pointerEvents === 'none',
    geometry: {
      field: [left, top, width, height].map(bounded),
      host: [viewport.width, viewport.height].map(bounded),
      document: [innerWidth, innerHeight].map(bounded),
      scroll: [scrollX, scrollY].map(bounded),
      zoomPercent: bounded(zoom * 100),
    },
  }
}

function tagOf(element: Element | null): string {
  if (!element) return 'NONE'
  return HIT_TAGS.includes(element.tagName) ? element.tagName : 'OTHER'
}

function bounded(value: number): number | null {
  if (!Number.isFinite(value)) return null
  return Math.max(-MAX_NUMBER, Math.min(MAX_NUMBER, Math.round(value)))
}
