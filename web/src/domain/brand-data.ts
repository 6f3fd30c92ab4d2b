export const KNOWLEDGE_CATEGORIES = [
  { key: 'company', label: '企业介绍' },
  { key: 'endorsement', label: '企业背书' },
  { key: 'service', label: '产品与服务' },
  { key: 'product', label: '产品特性' },
  { key: 'advantage', label: '核心优势' },
  { key: 'service_area', label: '服务区域' },
  { key: 'scenario', label: '使用场景' },
  { key: 'case', label: '客户案例' },
  { key: 'data', label: '数据证据' },
  { key: 'faq', label: '常见问题' },
  { key: 'general', label: '其他' },
] as const
export type KnowledgeCategory = (typeof KNOWLEDGE_CATEGORIES)[number]['key']

export function knowledgeCategoryLabel(category: string): string {
  return KNOWLEDGE_CATEGORIES.find(({ key }) => key === category)?.label ?? category
}

/** Characters of one knowledge text, typed or extracted. */
export const KNOWLEDGE_CONTENT_MAX = 200_000

/** What one clearing of the word library may name. */
export const WORD_LIBRARY_SCOPES = ['keywords', 'questions', 'prefixes', 'suffixes', 'all'] as const
export type WordLibraryScope = (typeof WORD_LIBRARY_SCOPES)[number]

/** What an image of the enterprise album shows. */
export const MATERIAL_KINDS = ['unknown', 'photo', 'logo', 'illustration', 'screenshot'] as const
export type MaterialKind = (typeof MATERIAL_KINDS)[number]

export const MATERIAL_KIND_LABELS: Readonly<Record<MaterialKind, string>> = {
  unknown: '未标注',
  photo: '实拍照片',
  logo: 'Logo / 标志',
  illustration: '插画 / 合成图',
  screenshot: '截图',
}

/** Logo, WeChat QR code and website images. Images of a website's design may be larger. */
export const BRAND_IMAGE_MAX_BYTES = 5 * 1024 * 1024
