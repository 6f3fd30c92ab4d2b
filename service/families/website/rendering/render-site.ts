import type { SiteContent, SiteOwner } from '../site-content.ts'
import { placementsOf, type SiteDesign, type SitePage } from '../site-design.ts'
import { markup, Markup, richText, safeAddress } from './markup.ts'
import { contactFacts, renderModule } from './modules.ts'
import { block, brandName, pageAddress, pageKey, picture, type Site } from './site.ts'
import { renderSource } from './sources.ts'
import { styleSheet } from './style-sheet.ts'

/**
 * One page as a whole document without scripts, for previews and visitors alike; nothing when the
 * site has no such page. A page of the design may be named by its key or by its bare slug.
 */
export function renderSite(
  owner: SiteOwner,
  content: SiteContent,
  design: SiteDesign | undefined,
  key: string,
): string | undefined {
  const site = { owner, content, design: design ?? basicDesign(owner) }
  const page = site.design.pages.find(({ slug }) => key === slug || key === pageKey(slug))
  const shown = page ? { title: page.title, main: designedPage(site, page) } : textPage(site, key)
  if (!shown) return undefined

  return markup`<!doctype html>
<html lang="zh-CN">
  <head>
    <meta charset="utf-8">
    <meta name="viewport" content="width=device-width, initial-scale=1">
    <meta name="description" content="${owner.brand.description}">
    <title>${shown.title} - ${brandName(owner)}</title>
    <style>${new Markup(styleSheet(site.design))}</style>
  </head>
  <body>${header(site, page)}<main>${shown.main}</main>${footer(site)}</body>
</html>`.text
}

/** The site of an account that has never generated a design. */
function basicDesign(owner: SiteOwner): SiteDesign {
  const welcome = { title: brandName(owner), body: owner.brand.description ?? '', items: [] }
  return {
    style: 'services',
    palette: 'slate',
    typography: 'sans',
    spacing: 'compact',
    pages: [{ slug: 'home', title: '首页', sections: [{ kind: 'hero', ...welcome }] }],
  }
}

function designedPage(site: Site, { slug, sections }: SitePage): Markup {
  const placed = (zone: string) =>
    placementsOf(site.design)
      .filter(({ page, placement }) => page === slug && placement === zone)
      .map(({ source }) => renderSource(site, source))
  const contactAt = sections.findIndex(({ kind }) => kind === 'contact')
  const modules = sections.map((section, index) =>
    renderModule(site, section, index === contactAt ? 'contact' : `m${index + 1}`, slug === 'home'),
  )
  // A page that closes with its contact module keeps that as its last word.
  const end = sections.at(-1)?.kind === 'contact' ? sections.length - 1 : sections.length
  const top = sections[0]?.kind === 'hero' ? 1 : 0
  const middle = Math.max(top, Math.ceil(end / 2))
  return markup`${[
    modules.slice(0, top),
    placed('after-hero'),
    modules.slice(top, middle),
    placed('middle'),
    modules.slice(middle, end),
    placed('end'),
    modules.slice(end),
  ]}`
}

function textPage({ content }: Site, key: string) {
  const product = content.products.find((one) => key === `products/${one.key}`)
  const shown = product
    ? { ...product, title: product.name }
    : content.articles.find(({ id }) => key === `articles/${id}`)
  if (!shown) return undefined
  const text = markup`<div class="prose"><h1>${shown.title}</h1>${picture(product?.url)}${richText(shown.html)}</div>`
  return { title: shown.title, main: block('reading', 'text', text) }
}

function header(site: Site, current: SitePage | undefined): Markup {
  const { logoUrl, companyName, contactPhone } = site.owner.brand
  const name = brandName(site.owner)
  const logo = logoUrl
    ? markup`<img class="site-brand-logo" src="${safeAddress(logoUrl)}" alt="">`
    : markup`<i>${Array.from(name)[0]}</i>`
  const links = site.design.pages.map(
    (page) =>
      markup`<a href="${pageAddress(site, pageKey(page.slug))}" aria-current="${page === current ? 'page' : 'false'}">${page.title}</a>`,
  )
  const products = site.content.products.map(
    (product) =>
      markup`<a href="${pageAddress(site, `products/${product.key}`)}">${product.name}</a>`,
  )
  const menu =
    products.length > 0 &&
    markup`<div class="menu" tabindex="0">产品服务<div>${products}</div></div>`
  return markup`
    <div class="topline"><div class="wrap"><span>${companyName || name}</span><span>${contactPhone && `咨询电话 ${contactPhone}`}</span></div></div>
    <header><div class="wrap">
      <a class="site-brand" href="${pageAddress(site, 'home')}">${logo}${name}</a>
      <nav>${links.slice(0, 1)}${menu}${links.slice(1)}</nav>
      <a class="button" href="#contact">${contactPhone || '联系我们'}</a>
    </div></header>`
}

/** "#contact" leads to the first element of that name: a contact module, else this. */
function footer(site: Site): Markup {
  const { brand, filingNumber } = site.owner
  const name = brandName(site.owner)
  const links = site.content.links.map(
    (link) =>
      markup`<a href="${safeAddress(link.url)}" target="_blank" rel="noopener noreferrer">${link.name}</a>`,
  )
  return markup`
    <footer><a name="contact"></a><div class="wrap">
      <div class="about"><b>${name}</b><p>${brand.description}</p></div>
      ${contactFacts(site)}
      ${links.length > 0 && markup`<p class="links"><span>友情链接</span>${links}</p>`}
      <p class="legal"><span>© ${brand.companyName || name}</span><span>${filingNumber}</span></p>
    </div></footer>`
}
