import { hasVariant } from '../../kit/page/editor-kit.ts'
import { onTrusted } from '../../kit/page/page-kit.ts'
import { make, part } from '../../kit/page/widgets.ts'
import {
  COVERLESS_TEMPLATE,
  DECORATED_TEMPLATE,
  drawCards,
  paginate,
  PLAIN_TEMPLATE,
  type Layout,
} from './layout-cards.ts'
import { TEMPLATES_PATH, type CardArticle, type CardNode } from './note-contract.ts'
import { send } from './requests.ts'
import type { Source } from './source-editor.ts'

const LAYOUT_TAKES_MS = 700
const REPAGINATES_AFTER_MS = 150
const LINES_OF_CARD = 16
const COVER_TEXTS = { 作者: '示例作者', 字数和时长: '阅读需 2 分钟', 摘要: '一篇值得收藏的长文' }

const PAGE = `<div class="edit-page edit-page-new">
  <div class="edit-page-center">
    <div class="edit-left"><div class="editor-wrapper"></div></div>
    <div class="setting-container"><div class="setting-container-new setting-panel">
      <div class="header-bar"><div class="tabs">
        <div class="tab active">选择模板</div><div class="tab">封面设置</div>
      </div></div>
      <div class="tab-panel"></div>
    </div></div>
  </div>
  <div class="footer-new action-bar"><button type="button" class="custom-button submit primary">下一步</button></div>
</div>`

export async function showLayout(
  view: HTMLElement,
  { title, nodes }: Source,
  next: (article: CardArticle) => unknown,
): Promise<void> {
  view.replaceChildren(make('<p class="muted">正在排版</p>'))
  await send('GET', TEMPLATES_PATH)
  await new Promise((resolve) => setTimeout(resolve, LAYOUT_TAKES_MS))
  view.replaceChildren(make(PAGE))

  const layout: Layout = {
    title,
    template: firstTemplate(),
    hasCoverImage: true,
    coverTexts: { ...COVER_TEXTS },
    cards: paginate(nodes, LINES_OF_CARD),
  }
  const draw = () => part(view, '.editor-wrapper').replaceChildren(...drawCards(layout))
  const remount = () => {
    part(view, '.editor-wrapper').replaceWith(make('<div class="editor-wrapper"></div>'))
    draw()
  }
  const coverChanged = () => {
    draw()
    if (!hasVariant('repaginates') || Object.values(layout.coverTexts).some(Boolean)) return
    setTimeout(() => {
      layout.cards = paginate(nodes, LINES_OF_CARD / 2)
      draw()
    }, REPAGINATES_AFTER_MS)
  }

  const panels = [() => templateList(layout, remount), () => coverSettings(layout, coverChanged)]
  const tabs = [...view.querySelectorAll<HTMLElement>('.tab')]
  const openTab = (chosen: number) => {
    for (const [index, tab] of tabs.entries()) tab.classList.toggle('active', index === chosen)
    part(view, '.tab-panel').replaceChildren(panels[chosen]?.() ?? '')
  }
  for (const [index, tab] of tabs.entries()) onTrusted(tab, 'click', () => openTab(index))
  onTrusted(part(view, '.submit'), 'click', () => next(toArticle(layout)))
  if (hasVariant('next-covered')) view.append(make('<div class="covering">网络较慢，请稍候</div>'))
  openTab(0)
  draw()
}

function firstTemplate(): string {
  if (hasVariant('inline-title')) return COVERLESS_TEMPLATE
  return hasVariant('other-template') ? DECORATED_TEMPLATE : PLAIN_TEMPLATE
}

function templateList(layout: Layout, changed: () => void): HTMLElement {
  const list = make('<div class="template-list"></div>')
  for (const name of [DECORATED_TEMPLATE, PLAIN_TEMPLATE, COVERLESS_TEMPLATE]) {
    const card = make(`<div class="template-card"><div class="template-title">${name}</div></div>`)
    card.classList.toggle('selected', name === layout.template)
    onTrusted(card, 'click', () => {
      for (const other of list.children) other.classList.toggle('selected', other === card)
      layout.template = name
      changed()
    })
    list.append(card)
  }
  return list
}

function coverSettings(layout: Layout, changed: () => void): HTMLElement {
  const settings = make('<div class="cover-setting cover-setting-new"></div>')
  for (const hasImage of [true, false]) {
    const choice = make(`<div class="cover-item">
      <div class="cover-image-new"></div><div class="cover-name">${hasImage ? '有图' : '无图'}封面</div>
    </div>`)
    const picture = part(choice, '.cover-image-new')
    picture.classList.toggle('activated', hasImage === layout.hasCoverImage)
    onTrusted(picture, 'click', () => {
      settings.querySelector('.activated')?.classList.remove('activated')
      picture.classList.add('activated')
      layout.hasCoverImage = hasImage
      changed()
    })
    settings.append(choice)
  }
  for (const [label, text] of Object.entries(COVER_TEXTS)) {
    const row = make(`<div class="input-item"><div class="label">${label}</div><div class="value">
      <div class="d-switch"><span></span><input type="checkbox" value="true" hidden></div>
    </div></div>`)
    const simulator = part(row, 'span')
    const showState = () => {
      const isOn = layout.coverTexts[label] !== ''
      simulator.className = `d-switch-simulator ${isOn ? 'checked' : 'unchecked'}`
      part<HTMLInputElement>(row, 'input').checked = isOn
    }
    onTrusted(part(row, '.d-switch'), 'click', () => {
      layout.coverTexts[label] = layout.coverTexts[label] ? '' : text
      showState()
      changed()
    })
    showState()
    settings.append(row)
  }
  return settings
}

function toArticle({ title, hasCoverImage, coverTexts, cards }: Layout): CardArticle {
  const cover = {
    titleText: title,
    authorText: coverTexts['作者'],
    readingStats: coverTexts['字数和时长'],
    summeryText: coverTexts['摘要'],
    imgPath: '',
    coverImages: [],
    styleType: hasCoverImage ? 1 : 2,
  }
  return {
    config: { cover, themeId: 7 },
    cards: cards.map((nodes) => ({ type: 'doc', content: nodes.map(withoutLinks) })),
  }
}

/** A picture has no links, so the platform isn't told of them. */
function withoutLinks(node: CardNode): CardNode {
  if (node.type === 'image') return node
  const content = node.content.map((piece) => {
    if (piece.type !== 'text' || !piece.marks) return piece
    return { ...piece, marks: piece.marks.filter(({ type }) => type !== 'link') }
  })
  return { ...node, content }
}
