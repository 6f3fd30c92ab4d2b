/** A page's observations in fixed words. One that isn't exactly as expected gives no text at all. */
import { isRecord, isWhole, oneOf } from '#bridge/shapes.ts'
import type {
  BodyObservation,
  ContentObservation,
  Editable,
  HintShape,
  ImageObservation,
  LibraryObservation,
  LibraryStatus,
} from './zhihu-commands.ts'

const STATUS_WORDS: Record<LibraryStatus, string> = {
  missing: '未出现',
  ambiguous: '不唯一',
  'unsupported-format': '格式不支持',
  uploading: '上传中',
  pending: '等待平台允许插入',
  'upload-failed': '平台报告上传失败',
  uploaded: '已上传',
  unknown: '未知',
}

const EDITABLE_WORDS: Record<Editable, string> = {
  true: '真',
  false: '假',
  'plaintext-only': '纯文本',
  missing: '无',
  other: '其他',
}

const yesNo = (value: boolean) => (value ? '是' : '否')
const onOff = (value: boolean) => (value ? '启用' : '停用')

export function zhihuImageDiagnosticText(seen: unknown): string {
  if (!isImageObservation(seen)) return ''
  const details = seen.candidates.map(({ imageElements, images }) => {
    const loaded = images.filter((image) => image.loaded).length
    const hosted = images.filter((image) => image.hosted).length
    const sources = [...new Set(images.map(({ source }) => source))].join('/')
    return `；图片 ${imageElements}，已加载 ${loaded}，平台图片 ${hosted}${sources && `，来源 ${sources}`}`
  })
  return `（核对状态：标题区 ${seen.titleCandidates}，正文区 ${seen.bodyCandidates}${details.join('')}）`
}

export function zhihuImageLibraryDiagnosticText(seen: unknown): string {
  if (!isLibraryObservation(seen)) return ''
  return [
    `（图片库：${STATUS_WORDS[seen.status]}`,
    `成功/失败=${seen.uploadedKnown ? seen.uploaded : '?'}/${seen.failedKnown ? seen.failed : '?'}`,
    `预览/加载/平台=${seen.previews}/${seen.loaded}/${seen.hosted}`,
    `插入按钮=${seen.insertButtons}/${onOff(seen.insertEnabled)}`,
    `重试按钮=${seen.retryButtons}/${onOff(seen.retryEnabled)}`,
    `本轮入口/同文件=${yesNo(seen.tracked)}/${yesNo(seen.sameFile)}`,
    `选择变化=${seen.selectionChanges}`,
    `已重试=${seen.retries}）`,
  ].join('，')
}

/** Only the first body is written out: a handed-over window shows 500 characters of a message. */
export function zhihuContentDiagnosticText(seen: unknown): string {
  if (!isContentObservation(seen)) return ''
  const [first, ...others] = seen.candidates
  const parts = [
    `正文诊断：标题区 ${seen.titleCandidates}，正文区 ${seen.bodyCandidates}，标题一致${yesNo(seen.titleMatches)}`,
    first && bodyDetail(first, seen.expectedTextLength),
    others.length > 0 && `另 ${others.length} 个已采集候选未展开`,
  ]
  return `（${parts.filter(Boolean).join('；')}）`
}

function bodyDetail(body: BodyObservation, expectedLength: number): string {
  const [hint] = body.hints
  const detail = [
    `正文一致${yesNo(body.textMatches)}`,
    `排除提示后一致${yesNo(body.semanticTextMatches)}`,
    `格式一致${yesNo(body.formatsMatch)}`,
    `固定图序一致${yesNo(body.orderedImagesMatch)}`,
    `图数(期望/实际/加载/平台)=${body.expectedImages}/${body.imageElements}/${body.loadedImages}/${body.hostedImages}`,
    `图片标识一致${yesNo(body.imageKeysMatch)}`,
    `字数(实际/排除提示/期望)=${body.actualTextLength}/${body.semanticTextLength}/${expectedLength}`,
    `注释提示 ${body.hintOccurrences} 处/${body.hintTextNodes} 文本节点`,
  ].join('，')
  return hint ? `${detail} [首提示 ${hintDetail(hint)}]` : detail
}

function hintDetail(hint: HintShape): string {
  const editable = [
    hint.parentEditable,
    hint.captionEditable,
    hint.figureEditable,
    hint.closestEditable,
  ]
  return [
    `${hint.parentTag} 精确${yesNo(hint.exact)}`,
    `可见${yesNo(hint.visible)}`,
    `图注${yesNo(hint.inFigcaption)}`,
    `图框${yesNo(hint.inFigure)}`,
    `节点数(图注子节点/图框图片/图框图注)=${hint.captionChildNodes}/${hint.figureImages}/${hint.figureCaptions}`,
    `编辑属性(父/图注/图框/最近)=${editable.map((value) => EDITABLE_WORDS[value]).join('/')}`,
    `提示属性(父/图注)=${yesNo(hint.parentHasHintAttribute)}/${yesNo(hint.captionHasHintAttribute)}`,
    `ARIA隐藏${yesNo(hint.parentAriaHidden)}`,
  ].join('/')
}

type Test = (value: unknown) => boolean

const flag: Test = (value) => typeof value === 'boolean'
const count: Test = (value) => isWhole(value, 0, 999)
const length: Test = (value) => isWhole(value, 0, 2_097_152)
const upToTwo: Test = (value) => isWhole(value, 0, 2)
const editable = oneOf(Object.keys(EDITABLE_WORDS))

function listOf(maxLength: number, test: Test): Test {
  return (value) => Array.isArray(value) && value.length <= maxLength && value.every(test)
}

function shape<T>(members: Record<keyof T, Test>, agrees: (value: T) => boolean = () => true) {
  return (value: unknown): value is T =>
    isRecord(value) &&
    Object.entries<Test>(members).every(([name, test]) => test(value[name])) &&
    agrees(value as T)
}

const isImageObservation = shape<ImageObservation>({
  titleCandidates: count,
  bodyCandidates: count,
  candidates: listOf(
    10,
    shape({
      imageElements: count,
      images: listOf(
        10,
        shape({
          loaded: flag,
          hosted: flag,
          source: oneOf(['zhihu', 'blob', 'data', 'other', 'empty']),
        }),
      ),
    }),
  ),
})

const isLibraryObservation = shape<LibraryObservation>(
  {
    status: oneOf(Object.keys(STATUS_WORDS)),
    uploadedKnown: flag,
    uploaded: count,
    failedKnown: flag,
    failed: count,
    previews: count,
    loaded: count,
    hosted: count,
    insertButtons: count,
    insertEnabled: flag,
    retryButtons: count,
    retryEnabled: flag,
    tracked: flag,
    sameFile: flag,
    selectionChanges: upToTwo,
    retries: upToTwo,
  },
  ({ previews, loaded, hosted }) => Math.max(loaded, hosted) <= previews,
)

const isHintShape = shape<HintShape>({
  parentTag: oneOf(['FIGCAPTION', 'SPAN', 'DIV', 'P', 'LABEL', 'NONE', 'OTHER']),
  exact: flag,
  visible: flag,
  inFigcaption: flag,
  inFigure: flag,
  parentEditable: editable,
  captionEditable: editable,
  figureEditable: editable,
  closestEditable: editable,
  parentHasHintAttribute: flag,
  captionHasHintAttribute: flag,
  parentAriaHidden: flag,
  captionChildNodes: count,
  figureImages: count,
  figureCaptions: count,
})

const isBodyObservation = shape<BodyObservation>(
  {
    textMatches: flag,
    semanticTextMatches: flag,
    formatsMatch: flag,
    imageKeysMatch: flag,
    orderedImagesMatch: flag,
    actualTextLength: length,
    semanticTextLength: length,
    expectedImages: count,
    imageElements: count,
    loadedImages: count,
    hostedImages: count,
    hintOccurrences: count,
    hintTextNodes: count,
    hints: listOf(3, isHintShape),
  },
  ({ imageElements, loadedImages, hostedImages }) =>
    Math.max(loadedImages, hostedImages) <= imageElements,
)

const isContentObservation = shape<ContentObservation>({
  titleCandidates: count,
  bodyCandidates: count,
  titleMatches: flag,
  expectedTextLength: length,
  candidates: listOf(10, isBodyObservation),
})
