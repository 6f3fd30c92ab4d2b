/** What a page tells about its content, cut down to flags and counts before anybody prints it. */
import { isWhole } from '#bridge/shapes.ts'
import { membersOf } from '../../core/foreign-data.ts'

const FLAGS = [
  'editorReady',
  'titleMatches',
  'bodyMatches',
  'expectedKeysValid',
  'orderedKeysMatch',
  'pending',
  'failed',
  'aiRequired',
  'aiAvailable',
  'aiVerified',
  'placeFactConfigured',
  'dateFactConfigured',
  'dateVerified',
  'poiVerified',
] as const

const COUNT_BOUNDS = {
  editorCount: 3,
  expectedImages: 21,
  uploadItems: 21,
  loadedImages: 21,
  uploadedImages: 21,
  placeFieldCount: 2,
  placeSelectionCount: 2,
}

const UNCHECKED = '未核对'

type Flag = (typeof FLAGS)[number] | 'dateReaderSupported' | 'poiReaderSupported' | 'factsVerified'
type Count = keyof typeof COUNT_BOUNDS

export type ContentDiagnostics = Partial<Record<Flag, boolean> & Record<Count, number>>

export function sanitizeCtripContentDiagnostics(value: unknown): ContentDiagnostics {
  const told = membersOf(value)
  const report: ContentDiagnostics = {}
  for (const flag of FLAGS) {
    if (typeof told[flag] === 'boolean') report[flag] = told[flag]
  }
  for (const [name, bound] of Object.entries(COUNT_BOUNDS)) {
    const count = told[name]
    if (isWhole(count, 0)) report[name as Count] = Math.min(count, bound)
  }
  const dateReaderSupported = told.dateReaderSupported === true
  const poiReaderSupported = told.poiReaderSupported === true
  // The page's own summary doesn't count.
  const factsVerified =
    dateReaderSupported &&
    poiReaderSupported &&
    report.dateVerified === true &&
    report.poiVerified === true
  return { ...report, dateReaderSupported, poiReaderSupported, factsVerified }
}

export function describeCtripContentDiagnostics(value: unknown): string {
  const report = sanitizeCtripContentDiagnostics(value)
  const word = (flag: Flag, yes: string, no: string) => verdict(report[flag], yes, no)
  const compared = (flag: Flag) => (report.editorReady ? word(flag, '一致', '不符') : UNCHECKED)
  const count = (name: Count) => {
    const counted = report[name]
    return counted === COUNT_BOUNDS[name] ? `${counted}+` : (counted ?? UNCHECKED)
  }
  return [
    `编辑页=${word('editorReady', '就绪', '未就绪')}（编辑区${count('editorCount')}/2）`,
    `标题=${compared('titleMatches')}`,
    `正文=${compared('bodyMatches')}`,
    `配图=${count('uploadedImages')}/${count('expectedImages')}`,
    `上传项=${count('uploadItems')}`,
    `已解码=${count('loadedImages')}`,
    `冻结图标识=${word('expectedKeysValid', '有效', '不完整')}`,
    `图序身份=${word('orderedKeysMatch', '一致', '不符')}`,
    `上传等待=${word('pending', '有', '无')}`,
    `上传报错=${word('failed', '有', '无')}`,
    `AI=${describeDeclaration(report)}`,
    `地点=${describePlace(report)}`,
    `文章地点信息=${word('placeFactConfigured', '已配置', '未配置')}`,
    `文章日期信息=${word('dateFactConfigured', '已配置', '未配置')}`,
    `日期读回=${word('dateVerified', '一致', '待补全')}`,
    `地点读回=${word('poiVerified', '已选中', '待选择')}`,
    `文章字段=${word('factsVerified', '已核验', '待核验')}`,
  ].join('；')
}

function describeDeclaration({ aiRequired, aiAvailable, aiVerified }: ContentDiagnostics): string {
  const ofControl = verdict(aiAvailable, verdict(aiVerified, '已声明', '未声明'), '控件未明确')
  return verdict(aiRequired, ofControl, '任务不要求')
}

function describePlace({ placeFieldCount, placeSelectionCount }: ContentDiagnostics): string {
  if (placeFieldCount === undefined) return UNCHECKED
  if (placeFieldCount !== 1) return '控件未明确'
  if (placeSelectionCount === undefined) return UNCHECKED
  return ['未选择', '已选唯一地点'][placeSelectionCount] ?? '选择未明确'
}

function verdict(flag: boolean | undefined, yes: string, no: string): string {
  if (flag === undefined) return UNCHECKED
  return flag ? yes : no
}
