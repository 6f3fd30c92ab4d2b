/*
 * Lists the templates, palettes and other options that a design can have, and looks them up by
 * their stored values. The lookups take plain strings and may find nothing, so the swatch
 * functions put a fixed palette in place of an unknown one. A template refers to its palette and
 * typography by value, which ties the lists together.
 */
import type { WebsiteDesign } from './design.ts'

/**
 * Each `defaultPalette` has to match a palette below. The lookup takes any string, so a misspelt
 * one would compile and quietly show the ocean colours.
 */
export const DESIGN_TEMPLATES = [
  {
    style: 'portfolio',
    name: '品牌画册',
    badge: '设计 / 空间 / 视觉形象',
    summary: '全宽大图叠字首屏、高低错落画廊与衬线杂志留白，突出品牌审美与实景质感。',
    recommendedPages: 4,
    defaultPalette: 'forest',
    defaultTypography: 'serif',
  },
  {
    style: 'services',
    name: '专业服务',
    badge: '咨询 / 企服 / 本地机构',
    summary: '柔底圆角双栏首屏、悬浮服务卡片与清晰办理步骤，强化信任建立与预约转化。',
    recommendedPages: 4,
    defaultPalette: 'ocean',
    defaultTypography: 'sans',
  },
  {
    style: 'academy',
    name: '教育书院',
    badge: '语培 / 国际课程 / 教研培训',
    summary: '学术眉线顶栏、画框式双栏首屏、顶色条课程矩阵与徽章式学习路径。',
    recommendedPages: 4,
    defaultPalette: 'ocean',
    defaultTypography: 'serif',
  },
  {
    style: 'corporate',
    name: '企业商务',
    badge: '科技 / 制造 / 集团门户',
    summary: '深色主题门户顶栏、竖向强调标尺章节头与利落商务网格，展现专业规模与实力。',
    recommendedPages: 5,
    defaultPalette: 'ink',
    defaultTypography: 'sans',
  },
  {
    style: 'minimal',
    name: '现代极简',
    badge: '工作室 / 独立顾问 / 轻品牌',
    summary: '纯白通透底色、细分割线边界与居中首屏大留白，聚焦核心主张与清爽阅读。',
    recommendedPages: 3,
    defaultPalette: 'slate',
    defaultTypography: 'sans',
  },
] as const

/** The colours of the sites themselves, the same in both themes of the console. */
export const DESIGN_PALETTES = [
  { palette: 'forest', name: '森林绿', accent: '#273a30', soft: '#efede6' },
  { palette: 'ocean', name: '海洋蓝', accent: '#165b69', soft: '#eaf2f3' },
  { palette: 'ink', name: '商务墨蓝', accent: '#202c38', soft: '#edf0f3' },
  { palette: 'sand', name: '暖砂金', accent: '#695439', soft: '#f1ebe2' },
  { palette: 'crimson', name: '学院绛红', accent: '#7a232f', soft: '#f5ecee' },
  { palette: 'slate', name: '现代岩灰', accent: '#334155', soft: '#f1f5f9' },
] as const
export type Swatch = (typeof DESIGN_PALETTES)[number]
/**
 * Taken by position: putting another palette into the first two places would change the fallbacks
 * of the swatch functions.
 */
const [FOREST, OCEAN] = DESIGN_PALETTES

export const TYPOGRAPHIES = [
  { value: 'serif', label: '衬线格调', longLabel: '衬线体 · 书卷格调' },
  { value: 'sans', label: '现代无衬线', longLabel: '无衬线 · 现代利落' },
]

export const SPACINGS = [
  { value: 'airy', label: '舒展留白' },
  { value: 'compact', label: '紧凑高密' },
]

export const SECTION_KIND_LABELS = new Map([
  ['hero', '首屏主视觉'],
  ['text', '图文说明'],
  ['cards', '核心卡片组'],
  ['steps', '流程步骤'],
  ['faq', '常见问答'],
  ['gallery', '视觉画廊'],
  ['contact', '联系我们'],
])

/**
 * Gives undefined for "auto" and for styles not in the list; callers go on with their own default.
 */
export function findTemplate(style: string) {
  return DESIGN_TEMPLATES.find((template) => template.style === style)
}

export function findPalette(palette: string | undefined): Swatch | undefined {
  return DESIGN_PALETTES.find((swatch) => swatch.palette === palette)
}

/** A template brings its typography along; palette, spacing and content stay. */
export function withTemplate(design: WebsiteDesign, style: string): WebsiteDesign {
  // "academy" sets the serif typography, for instance. An unknown style is still stored, but the
  // typography stays as it was.
  return {
    ...design,
    style,
    typography: findTemplate(style)?.defaultTypography ?? design.typography,
  }
}

/** The colours that a generation would get. Either choice may be "auto". */
export function generationSwatch(style: string, palette: string): Swatch {
  // A palette picked by hand wins over the template's. If its value isn't in the list, forest is
  // shown.
  if (palette !== 'auto') return findPalette(palette) ?? FOREST
  // With an automatic palette the template decides: "corporate" gives ink. If the style is
  // automatic too, no template is found and ocean is the result.
  return findPalette(findTemplate(style)?.defaultPalette) ?? OCEAN
}

/**
 * The draft's own palette counts here, never the template's default, since a change of template
 * leaves the palette alone.
 */
export function draftSwatch({ palette }: WebsiteDesign): Swatch {
  return findPalette(palette) ?? OCEAN
}
