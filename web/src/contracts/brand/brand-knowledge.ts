/*
 * Prepares knowledge for writing in two independent ways. One turns a saved brand profile into the
 * main fields of a knowledge item, once its owner, its ID and its texts have passed their checks.
 * The other works out which album categories the chosen knowledge adds to a selection, and returns
 * what did not match as data instead of throwing.
 */
import { isRecord, isText } from '#bridge/shapes.ts'
import { beijingTime } from '../../domain/time/beijing-time.ts'
import { ensure } from '../readers.ts'
import { CONTROL_OR_DELETE, LONE_SURROGATE } from '../text-rules.ts'
import type { KnowledgeChoice, KnowledgeItem } from './knowledge.ts'

const PROFILE_FIELDS = [
  { name: 'brandName', label: '品牌名称', max: 200 },
  { name: 'companyName', label: '公司名称', max: 200 },
  { name: 'industry', label: '所属行业', max: 200 },
  { name: 'description', label: '企业简介', max: 4000 },
]

/** The most album categories that a writing command carries. */
const MAX_ALBUMS = 20

/** A first knowledge item from the saved profile, as the service returned it at `readAt`. */
export function knowledgeFromBrandProfile(
  profile: unknown,
  userId: string,
  readAt: string,
): Pick<KnowledgeItem, 'title' | 'category' | 'content' | 'source'> {
  // An empty `userId` is refused by itself, because a profile whose own `userId` is empty would
  // otherwise match it.
  ensure(
    isRecord(profile) && userId !== '' && profile.userId === userId,
    '品牌资料不属于当前账号，请重新读取',
  )
  ensure(
    typeof profile.id === 'string' && profile.id.trim() !== '',
    '品牌资料尚未保存，请先在品牌配置中填写并保存',
  )
  const facts = PROFILE_FIELDS.map(({ name, label, max }) => {
    const value = profile[name]
    ensure(
      isText(value, 0, max) && !CONTROL_OR_DELETE.test(value) && !LONE_SURROGATE.test(value),
      '品牌资料格式无效，请先检查品牌配置',
    )
    return { label, value: value.trim() }
  })
  const lines = facts.filter(({ value }) => value).map(({ label, value }) => `${label}：${value}`)
  ensure(lines.length > 0, '品牌资料尚未填写，请先保存品牌名称、公司或简介')
  const time = beijingTime(readAt)
  ensure(time !== '', '读取时间无效')
  // This relies on the order of `PROFILE_FIELDS`: the first two entries must stay brand and
  // company name, or the title comes from another field.
  const [brand, company] = facts
  return {
    title: brand?.value || company?.value || '企业资料',
    category: 'company',
    content: lines.join('\n'),
    source: `品牌配置快照 · ${time}（北京时间）`,
  }
}

/** The album categories that the chosen knowledge brings along. Nothing chosen is ever dropped. */
export function mergeKnowledgeAlbumCategories(
  knowledgeIds: readonly string[],
  knowledge: readonly Pick<KnowledgeChoice, 'id' | 'albumCategoryIds'>[],
  albums: readonly { id: string }[],
  selected: readonly string[],
) {
  const items = knowledgeIds.map((id) => knowledge.find((item) => item.id === id))
  const implied = [...new Set(items.flatMap((item) => item?.albumCategoryIds ?? []))]
  const existing = new Set(albums.map(({ id }) => id))
  // An album that is selected already is no addition. `unknown` below ignores the selection, so a
  // selected album that no longer exists is still reported there if chosen knowledge names it.
  const additions = implied.filter((id) => existing.has(id) && !selected.includes(id))
  const next = [...new Set([...selected, ...additions])]
  return {
    additions,
    next,
    unknown: implied.filter((id) => !existing.has(id)),
    missingKnowledge: items.includes(undefined),
    exceedsLimit: next.length > MAX_ALBUMS,
  }
}
