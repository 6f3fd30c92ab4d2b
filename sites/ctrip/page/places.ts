import { hasVariant } from '../../kit/page/editor-kit.ts'

export interface Place {
  name: string
  /** City and street. A city itself has none. */
  address: string[]
}

/** Each has a neighbour of a like name, which comes first and is the wrong one. */
const PLACES: Place[] = [
  { name: '示例净水科技有限公司(仓库)', address: ['杭州市', '萧山区仓储路 5 号'] },
  { name: '示例净水科技有限公司', address: ['杭州市', '滨江区示例路 88 号'] },
  { name: '西湖', address: ['惠州市', '惠城区环城西路 2 号'] },
  { name: '西湖', address: ['杭州市', '西湖区龙井路 1 号'] },
  { name: '杭州市民中心', address: ['杭州市', '上城区解放东路 18 号'] },
  { name: '杭州市·浙江省', address: [] },
]

export function searchPlaces(words: string): Place[] {
  const found = words ? PLACES.filter(({ name }) => name.includes(words)) : []
  if (hasVariant('place-unknown')) return found.slice(0, 1)
  return hasVariant('place-twice') ? [...found, ...found.slice(-1)] : found
}
