import { oneOf } from '#bridge/shapes.ts'
import { parseInertHtml } from '../../../features/previews/preview-images.ts'

/** The section at which a page opens: the one with this id, or that shows most of these texts. */
export type OpeningPlace = { id: string } | { texts: string[] }

const LINK_ATTRIBUTES = ['href', 'xlink:href']
const isSiteScheme = oneOf(['http:', 'https:', 'mailto:', 'tel:'])
const ANIMATIONS = 'set, animate, animateMotion, animateTransform'
const TEXT_BLOCKS = 'h1, h2, h3, h4, p, summary'

/** A page in which only the links within the page lead anywhere. */
export function previewDocument(html: string, openAt?: OpeningPlace): string {
  const page = parseInertHtml(html)
  rewriteLinks(page, () => undefined)
  // No script can scroll a sandboxed frame, but a style can say where it starts.
  const section = openAt && findSection(page, openAt)
  section?.setAttribute(
    'style',
    `${section.getAttribute('style') ?? ''};scroll-initial-target:nearest`,
  )
  return serialise(page)
}

/** A published page with its links to other sites. Nothing for what is no page of a site. */
export function publicDocument(html: string): string | undefined {
  const page = parseInertHtml(html)
  const isConsole = page.querySelector(
    'script[src*="/src/main"], script[src*="/@vite/client"], script[src*="/@react-refresh"]',
  )
  if (isConsole || !html.trim().startsWith('<')) return undefined
  rewriteLinks(page, (target) => target)
  keepToSites(page)
  return serialise(page)
}

/** In the desktop client, a click on any other address would lead the console itself there. */
function keepToSites(page: Document): void {
  for (const element of page.querySelectorAll('a, area, form, button, input')) {
    for (const name of [...LINK_ATTRIBUTES, 'action', 'formaction']) {
      const target = element.getAttribute(name)
      if (target !== null && !leadsToSite(target, page.baseURI)) element.removeAttribute(name)
    }
  }
  // What these hold has not been read here. A frame may show it, and open nothing.
  for (const frame of page.querySelectorAll('iframe')) frame.setAttribute('sandbox', '')
  for (const unread of page.querySelectorAll('template, object, embed')) unread.remove()
}

function leadsToSite(target: string, base: string): boolean {
  if (target.startsWith('about:srcdoc#')) return true
  return URL.canParse(target, base) && isSiteScheme(new URL(target, base).protocol)
}

function rewriteLinks(page: Document, outward: (target: string) => string | undefined): void {
  // An animation can give a link its target, or another one, once the page is shown.
  for (const animation of page.querySelectorAll(ANIMATIONS)) animation.remove()
  for (const element of page.querySelectorAll('*')) {
    for (const name of LINK_ATTRIBUTES) {
      const target = element.getAttribute(name)
      if (target === null) continue
      // In an inline frame "#x" alone would lead to the console's own address.
      const kept = target.startsWith('#') ? `about:srcdoc${target}` : outward(target)
      if (kept === undefined) element.removeAttribute(name)
      else element.setAttribute(name, kept)
    }
  }
}

function findSection(page: Document, place: OpeningPlace): Element | null | undefined {
  if ('id' in place) return page.getElementById(place.id)
  // The title alone would lose the section while it is empty, or the same as another's.
  const wanted = place.texts.map((text) => text.trim()).filter(Boolean)
  const candidates = Array.from(page.querySelectorAll('section'), (section) => {
    const shown = Array.from(section.querySelectorAll(TEXT_BLOCKS), (block) =>
      block.textContent.trim(),
    )
    return { section, matches: wanted.filter((text) => shown.includes(text)).length }
  })
  const [best] = candidates.toSorted((one, other) => other.matches - one.matches)
  return best?.matches ? best.section : undefined
}

function serialise(page: Document): string {
  return `<!doctype html>${page.documentElement.outerHTML}`
}
