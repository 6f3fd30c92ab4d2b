import { isRecord } from '#bridge/shapes.ts'
import { MEDIA_CATEGORIES } from '../../../../contracts/official-media/labels.ts'
import { asObject, ensure, keyOf, textOr } from '../../../../contracts/readers.ts'

const TEXT_FIELDS = [
  'externalId',
  'category',
  'name',
  'platform',
  'area',
  'supplierAmount',
  'remark',
  'caseLink',
  'entranceLink',
]

/** The rows of a converted price list, as the import sends them. What isn't text goes as empty. */
export function parsePriceListRows(list: unknown): object[] {
  ensure(Array.isArray(list), '请选择有效的 JSON 价目表')
  return list.map((element: unknown, index) => {
    ensure(Boolean(element) && !Array.isArray(element), `第 ${index + 1} 行不是对象`)
    const row = asObject(element)
    ensure(keyOf(MEDIA_CATEGORIES)(row.category), `第 ${index + 1} 行分类无效`)
    return {
      ...Object.fromEntries(TEXT_FIELDS.map((name) => [name, textOr(row[name], '')])),
      ...(isRecord(row.profile) && { profile: row.profile }),
    }
  })
}
