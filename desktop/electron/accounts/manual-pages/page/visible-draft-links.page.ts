const MAX_LINKS = 64 // a page must not decide how much it tells us

/** 草稿, 我的草稿箱, 草稿（12） and the like, and nothing longer. */
const DRAFT_LINK = /^(?:我的)?草稿箱?(?:\d+|[(（]\d+[)）])?$/u

/** The addresses of the links to drafts that a person could click. Changes nothing. */
export default function visibleDraftLinks(): string[] {
  return [...document.querySelectorAll<HTMLAnchorElement>('a[href]')]
    .filter((link) => DRAFT_LINK.test((link.textContent ?? '').replace(/\s/gu, '')))
    .filter(isVisible)
    .slice(0, MAX_LINKS)
    .map((link) => link.href)
}

function isVisible(element: Element): boolean {
  const { width, height } = element.getBoundingClientRect()
  const { visibility, display } = getComputedStyle(element)
  return width > 0 && height > 0 && visibility !== 'hidden' && display !== 'none'
}
