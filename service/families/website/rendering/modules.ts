import type { Section } from '../site-design.ts'
import { markup, type Markup } from './markup.ts'
import { block, brandName, heading, pageAddress, pageKey, picture, type Site } from './site.ts'

/** One module of a designed page. */
export function renderModule(site: Site, section: Section, id: string, isHome: boolean): Markup {
  const { kind, title, body, items } = section
  const image = picture(site.content.images[section.imageId ?? ''], title)
  const entries =
    items.length > 0 &&
    markup`<div class="items">${items.map((item, index) => entry(site, kind, item, index))}</div>`
  if (kind === 'hero') {
    return markup`${hero(site, section, id, isHome)}${entries && block('cards', `${id}-items`, entries)}`
  }
  const media = image && markup`<div class="media">${image}</div>`
  const facts = kind === 'contact' && contactFacts(site)
  const look = image ? `${kind} has-image` : kind
  return block(look, id, markup`${heading(title, body)}${media}${facts}${entries}`)
}

export function contactFacts({ owner: { brand } }: Site): Markup {
  const facts = [
    ['电话', brand.contactPhone],
    ['微信', brand.contactWechat],
    ['网站', brand.contactWebsite],
    ['地址', brand.contactAddress],
  ].filter(([, value]) => value)
  const rows = facts.map(([name, value]) => markup`<div><dt>${name}</dt><dd>${value}</dd></div>`)
  const code = picture(brand.wechatQrCodeUrl, '微信二维码')
  return markup`<div class="site-contacts"><dl>${rows}</dl>${code && markup`<div class="site-wechat-code">${code}</div>`}</div>`
}

function hero(site: Site, section: Section, id: string, isHome: boolean): Markup {
  const { title, body, imageId = '', ctaLabel = '了解服务与联系', ctaTarget } = section
  const image = picture(site.content.images[imageId], title)
  const name = brandName(site.owner)
  const target = ctaTarget ? pageAddress(site, pageKey(ctaTarget)) : '#contact'
  return markup`
    <section class="hero ${isHome ? 'is-home' : 'is-inner'} ${image && 'has-image'}" id="${id}">
      <div class="wrap">
        <div class="copy">
          <p class="eyebrow">${[name, site.owner.brand.industry].filter(Boolean).join(' · ')}</p>
          <h1>${title}</h1>
          ${body && markup`<p class="lead">${body}</p>`}
          ${ctaTarget !== 'none' && markup`<a class="button" href="${target}">${ctaLabel}</a>`}
        </div>
        <div class="media">${image || markup`<div class="art"></div>`}</div>
      </div>
    </section>`
}

function entry(site: Site, kind: string, item: Section['items'][number], index: number): Markup {
  const image = picture(site.content.images[item.imageId ?? ''], item.title)
  if (kind === 'faq') {
    return markup`<details ${index === 0 && 'open'}><summary>${item.title}</summary><p>${item.text}</p>${image}</details>`
  }
  return markup`<article class="item">${image}<div><h3>${item.title}</h3><p>${item.text}</p></div></article>`
}
