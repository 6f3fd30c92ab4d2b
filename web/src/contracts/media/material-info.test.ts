/*
 * Checks how the stated facts about an image are tidied, when they may be missing, and which
 * combinations contradict each other.
 */
import { expect, test } from 'vitest'
import { emptyMaterialInfo, parseMaterialInfo } from './material-info.ts'

const photo = {
  kind: 'photo',
  capturedOn: '2026-02-28',
  location: { name: '西湖', address: '' },
  confirmedAt: '2026-03-01T02:00:00.000Z',
}

test('facts come trimmed; an image without any has the empty ones', () => {
  expect(parseMaterialInfo({ ...photo, capturedOn: '2026-02-28' })).toStrictEqual(photo)
  // Outer spaces go, and an address of one space becomes empty.
  expect(parseMaterialInfo({ ...photo, location: { name: ' 西湖', address: ' ' } })).toStrictEqual(
    photo,
  )
  expect(parseMaterialInfo(null)).toStrictEqual(emptyMaterialInfo())
  expect(parseMaterialInfo(emptyMaterialInfo())).toStrictEqual(emptyMaterialInfo())
})

// Each row breaks one rule of an otherwise valid photo. 2026-02-30 has the right form but is no
// day, 501 characters are one over the limit, and the logo fails because it keeps the photo's date
// and place.
test.each([
  ['素材信息格式无效', { ...photo, location: null }],
  ['素材信息包含无效字段', { ...photo, kind: 'video' }],
  ['素材信息包含无效字段', { ...photo, size: 1 }],
  ['拍摄日期格式无效', { ...photo, capturedOn: undefined }],
  ['地点名称格式无效', { ...photo, location: { name: '西\u007f湖', address: '' } }],
  ['地点地址格式无效', { ...photo, location: { name: '西湖', address: 'x'.repeat(501) } }],
  ['请填写有效的拍摄日期', { ...photo, capturedOn: '2026-02-30' }],
  ['只有实拍照片填写拍摄日期和地点', { ...photo, kind: 'logo' }],
  ['填写地址时请同时填写地点名称', { ...photo, location: { name: '', address: '杭州' } }],
  ['确认时间格式无效', { ...photo, confirmedAt: undefined }],
  ['素材确认时间无效', { ...photo, confirmedAt: '2026-03-01' }],
  ['素材信息未经确认', { ...photo, confirmedAt: '' }],
])('%s', (message, info) => {
  // A text given to toThrow need only be part of the message, so the logo row can quote its
  // beginning.
  expect(() => parseMaterialInfo(info)).toThrow(message)
})
