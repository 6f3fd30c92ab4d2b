import type { SiteContent, SiteOwner } from '../site-content.ts'
import type { SiteDesign } from '../site-design.ts'
import { markup, safeAddress, type Markup } from './markup.ts'

/** All that a page is drawn from. */
export interface Site {
  owner: SiteOwner
  content: SiteContent
  design: SiteDesign
}

export function brandName({ brand }: SiteOwner): string {
  return brand.brandName || brand.companyName || '您的品牌'
}

/** "home", "pages/about", "products/KEY" and "articles/ID" name the pages of a site. */
export function pageKey(slug: string): string {
  return slug === 'home' ? slug : `pages/${slug}`
}

export function pageAddress({ owner }: Site, key: string): string {
  return key === 'home' ? `/site/${owner.id}` : `/site/${owner.id}/${encodeURI(key)}`
}

/** Always an `img`: the console's previews can't show pictures that only a style names. */
export function picture(url: string | undefined, alt = ''): Markup | false {
  const src = safeAddress(url ?? '')
  return src !== '' && markup`<img src="${src}" alt="${alt}">`
}

export function heading(title: string, body = ''): Markup {
  return markup`<div class="head"><h2>${title}</h2>${body && markup`<p>${body}</p>`}</div>`
}

export function block(look: string, id: string, content: Markup): Markup {
  return markup`<section class="block ${look}" id="${id}"><div class="wrap">${content}</div></section>`
}
