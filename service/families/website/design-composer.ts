import type { BrandProfile } from '../brand/brand-profile.ts'
import type { Knowledge } from '../brand/knowledge.ts'
import type { AlbumImage } from '../media/album.ts'
import { STYLE_DEFAULTS } from './site-design.ts'
import type { Palette, Section, SiteDesign, SitePage, Style } from './site-design.ts'

export interface DesignOrder {
  style: Style
  palette?: Palette
  pageCount: number
  brand: BrandProfile
  knowledge: Knowledge[]
  images: AlbumImage[]
}

/** Which pages a site gets first; its menu has an order of its own. */
const PAGES_BY_NEED = ['home', 'services', 'about', 'contact', 'cases', 'faq']

// Where the brand's knowledge says nothing, these stand in. They claim no facts.
const OFFERS = [
  { title: '需求沟通', text: '先了解您的使用场景和预算，再谈适合的做法。' },
  { title: '方案与报价', text: '把内容、时间和费用写清楚，方便您比较和决定。' },
  { title: '交付与跟进', text: '交付之后保持联系，有问题随时可以找到我们。' },
]
const STEPS = [
  { title: '联系咨询', text: '通过电话或微信，告诉我们您的需求。' },
  { title: '确认方案', text: '结合实际情况给出建议和报价。' },
  { title: '安排交付', text: '约定时间，按确认的方案完成。' },
  { title: '持续服务', text: '使用中的问题，随时与我们联系。' },
]
const QUESTIONS = [
  { title: '怎样获得报价？', text: '通过页面上的联系方式说明需求，我们会尽快回复。' },
  { title: '可以先了解再决定吗？', text: '可以。欢迎先咨询，确认方案合适后再做决定。' },
]

/** A design as a model would write it, from the brand's own words and pictures. */
export function composeDesign(order: DesignOrder): SiteDesign {
  const { style, pageCount } = order
  const { palette, typography } = STYLE_DEFAULTS[style]
  const wanted = PAGES_BY_NEED.slice(0, pageCount)
  const pages = composePages(order).filter(({ slug }) => wanted.includes(slug))
  return { style, palette: order.palette ?? palette, typography, spacing: 'airy', pages }
}

function composePages(order: DesignOrder): SitePage[] {
  const { brandName, companyName, description } = order.brand
  const name = brandName || companyName || '我们'
  const [claim = '', ...more] = (
    description || '把每一件事认真做好，欢迎了解我们的产品与服务。'
  ).split('，')
  const { hero, list, text, gallery, plain } = moduleWriters(order)
  const steps = { ...plain('steps', '四步，把事情办妥'), items: STEPS }
  const contact = plain('contact', '聊聊您的需求', '留一个电话，或加微信发来问题，我们会尽快回复。')
  const faq = list('faq', '常见问题', ['faq'], QUESTIONS)

  const pages: [slug: string, title: string, ...Section[]][] = [
    [
      'home',
      '首页',
      hero(claim.slice(0, 120), more.join('，').slice(0, 1800)),
      list('cards', `为什么选择${name.slice(0, 60)}`, ['product', 'advantage', 'service'], OFFERS),
      text(
        'case',
        '从一次沟通开始',
        '每位客户的情况都不一样。告诉我们您想解决什么，我们从这里做起。',
      ),
      steps,
      contact,
    ],
    [
      'services',
      '服务介绍',
      hero('从咨询到售后，一站办好', '我们提供什么、服务到哪里，都写在这一页。'),
      list('cards', '我们提供的服务', ['service', 'service_area', 'scenario', 'product'], OFFERS),
      faq,
    ],
    [
      'cases',
      '客户案例',
      hero('做过的事，是最好的介绍', ''),
      list('cards', '案例', ['case', 'data'], OFFERS),
    ],
    [
      'about',
      '关于我们',
      hero(`认识${name.slice(0, 60)}`, companyName ?? ''),
      text('company', '我们是谁', description?.slice(0, 1800) || '欢迎来电或到访，当面了解我们。'),
      text('endorsement', '我们的承诺', '把话说清楚，把事做到位。'),
      ...gallery('工作现场'),
    ],
    ['faq', '常见问题', hero('您可能想问', '没有找到答案？欢迎直接联系我们。'), faq],
    ['contact', '联系我们', hero('期待与您联系', '电话、微信或到访，选您方便的方式。'), contact],
  ]
  return pages.map(([slug, title, ...sections]) => ({ slug, title, sections }))
}

function moduleWriters({ knowledge, images }: DesignOrder) {
  const unused = [...images]
  /** An image that isn't on the site yet, if possible from the albums that go with the knowledge. */
  const image = (source?: Knowledge) => {
    const fitting = unused.findIndex((one) =>
      source?.albumCategoryIds.includes(one.categoryId ?? ''),
    )
    const [taken] = unused.splice(Math.max(0, fitting), 1)
    return taken && { imageId: taken.id }
  }
  const plain = (kind: Section['kind'], title: string, body = ''): Section => ({
    kind,
    title: title.slice(0, 120),
    body: body.slice(0, 1800),
    items: [],
  })

  return {
    plain,
    hero: (title: string, body: string): Section => ({ ...plain('hero', title, body), ...image() }),
    text: (category: string, title: string, body: string): Section => {
      const source = knowledge.find((item) => item.category === category)
      return {
        ...plain('text', source?.title ?? title, source?.content ?? body),
        ...image(source),
        sourceIds: source ? [source.id] : [],
      }
    },
    list: (
      kind: 'cards' | 'faq',
      title: string,
      categories: string[],
      others: Section['items'],
    ) => {
      const sources = knowledge.filter(({ category }) => categories.includes(category)).slice(0, 3)
      const known = sources.map((source) => ({
        title: source.title.slice(0, 120),
        text: source.content.split('\n')[0]!.slice(0, 900),
      }))
      const items = [...known, ...others]
        .slice(0, 3)
        .map((item, index) => ({ ...item, ...(kind === 'cards' && image(sources[index])) }))
      return { ...plain(kind, title), items, sourceIds: sources.map(({ id }) => id) }
    },
    gallery: (title: string): Section[] => {
      const items = unused
        .splice(-3)
        .map(({ id, name }) => ({ title: name.slice(0, 120), text: '', imageId: id }))
      return items.length > 0 ? [{ ...plain('gallery', title), items }] : []
    },
  }
}
