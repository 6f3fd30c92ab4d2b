import { hasOnlyKeys, isRecord, isText, oneOf } from '#bridge/shapes.ts'
import { MATERIAL_KINDS, type MaterialKind } from '../../domain/brand-data.ts'
import { ensure, isCalendarDate, isCanonicalTime, isMissing } from '../readers.ts'
import { CONTROL_OR_DELETE } from '../text-rules.ts'

export interface Place {
  name: string
  address: string
}

/** What the user states about an image. Only a photo was taken somewhere on some day. */
export interface MaterialFacts {
  kind: MaterialKind
  capturedOn: string
  location: Place
}

export interface MaterialInfo extends MaterialFacts {
  /** When the user confirmed the facts; empty while nothing is stated. */
  confirmedAt: string
}

export function emptyMaterialInfo(): MaterialInfo {
  return { kind: 'unknown', capturedOn: '', location: { name: '', address: '' }, confirmedAt: '' }
}

const isMaterialKind = oneOf(MATERIAL_KINDS)

function checkMaterialInfo(value: unknown): MaterialFacts {
  ensure(isRecord(value) && isRecord(value.location), '素材信息格式无效')
  const { kind, location } = value
  ensure(
    hasOnlyKeys(value, ['kind', 'capturedOn', 'location', 'confirmedAt']) &&
      hasOnlyKeys(location, ['name', 'address']) &&
      isMaterialKind(kind),
    '素材信息包含无效字段',
  )
  const capturedOn = readFact(value.capturedOn, 10, '拍摄日期')
  const name = readFact(location.name, 200, '地点名称')
  const address = readFact(location.address, 500, '地点地址')
  ensure(capturedOn === '' || isCalendarDate(capturedOn), '请填写有效的拍摄日期')
  ensure(
    kind === 'photo' || (capturedOn === '' && name === '' && address === ''),
    '只有实拍照片填写拍摄日期和地点；其他素材请选择对应类型并清空拍摄信息',
  )
  ensure(address === '' || name !== '', '填写地址时请同时填写地点名称')
  return { kind, capturedOn, location: { name, address } }
}

/** Images from before these facts were kept have none. */
export function parseMaterialInfo(value: unknown): MaterialInfo {
  if (isMissing(value)) return emptyMaterialInfo()
  ensure(isRecord(value), '素材信息格式无效')
  const facts = checkMaterialInfo(value)
  const confirmedAt = readFact(value.confirmedAt, 30, '确认时间')
  ensure(confirmedAt === '' || isCanonicalTime(confirmedAt), '素材确认时间无效')
  const statesNothing =
    facts.kind === 'unknown' && facts.capturedOn === '' && facts.location.name === ''
  ensure(confirmedAt !== '' || statesNothing, '素材信息未经确认')
  return { ...facts, confirmedAt }
}

/** The trimmed text of one field, which the message names by its label. */
export function readFact(value: unknown, max: number, label: string): string {
  ensure(isText(value, 0, max) && !CONTROL_OR_DELETE.test(value), `${label}格式无效`)
  return value.trim()
}
