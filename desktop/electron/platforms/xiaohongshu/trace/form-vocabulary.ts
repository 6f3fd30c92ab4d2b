/** The only words that a form trace may hold. A reason that is missing here is told as "unclassified". */
import { words } from '../shared/step-row.ts'

export const TERMINAL_STEP = 'preparation-finished'

export const STEP_LABELS: Readonly<Record<string, string>> = {
  'editor-inspect': '进入编辑器',
  'composer-open-target': '定位创作入口',
  'native-composer-open': '打开创作入口',
  'source-check': '原稿核对',
  'source-previews-begin': '原图预热',
  'source-previews-state': '原图预热',
  'layout-begin': '进入排版',
  'layout-started': '进入排版',
  'native-layout-start': '进入排版',
  'layout-controls-state': '封面设置',
  'layout-cover-tab-target': '打开封面设置',
  'layout-template-tab-target': '打开模板列表',
  'native-layout-template-tab': '打开模板列表',
  'layout-template-select-target': '选择兼容模板',
  'native-layout-template-select': '选择兼容模板',
  'layout-cover-none-target': '选择无图封面',
  'native-layout-cover-tab': '打开封面设置',
  'native-layout-cover-none': '选择无图封面',
  'layout-author-off-target': '关闭作者信息',
  'native-layout-author-off': '关闭作者信息',
  'layout-duration-off-target': '关闭字数和时长',
  'native-layout-duration-off': '关闭字数和时长',
  'layout-summary-off-target': '关闭摘要',
  'native-layout-summary-off': '关闭摘要',
  'layout-read': '排版内容读回',
  'layout-compare': '排版内容核对',
  'layout-next-target': '生成成稿',
  'native-layout-next': '生成成稿',
  'layout-next-started': '生成成稿',
  'final-controls-state': '成稿表单',
  'final-gallery-expand-target': '展开成稿图片',
  'native-final-gallery-expand': '展开成稿图片',
  'native-title': '填写最终标题',
  'native-caption': '填写正文说明',
  'final-form-read': '成稿读回',
  'final-form-compare': '成稿核对',
  'final-form-guard-install': '提交状态核对',
  'final-form-guard-status': '提交状态核对',
  [TERMINAL_STEP]: '准备结束',
}

export const STAGE_LABELS: Readonly<Record<string, string>> = {
  source: '原稿',
  layout: '排版',
  final: '成稿',
}

/** Why a preparation has ended. */
export const TERMINAL_REASONS: ReadonlySet<string> = new Set(
  words(`
  unclassified source-unconfirmed source-changed source-previews-unconfirmed document-changed
  template-switch-unconfirmed layout-timeout final-guard-unconfirmed layout-begin-unconfirmed
  layout-start-unconfirmed layout-controls-unconfirmed layout-gesture-unconfirmed
  layout-readback-timeout layout-content-mismatch layout-evidence-unconfirmed final-fields-invalid
  next-target-unconfirmed next-action-unconfirmed next-action-failed final-controls-unconfirmed
  final-form-timeout final-gallery-unconfirmed final-field-unconfirmed
  final-field-focus-unconfirmed final-field-target-unconfirmed final-field-conflict
  invalid-final-field invalid-host-input invalid-final-observation read-replayed
  transition-expired final-guard-unavailable final-dom-changed final-upload-failed
  final-cards-changed final-card-count-mismatch final-card-identity-unconfirmed
  duplicate-final-card final-decode-changed final-fields-changed final-control-changed
  ai-declaration-unconfirmed final-guide-unconfirmed cancelled
`),
)

/** Why the laid-out cards could not be read. */
export const READER_REASONS: ReadonlySet<string> = new Set(
  words(`
  unsupported-origin layout-missing layout-ambiguous layout-hidden layout-structure layout-limit
  total-missing total-ambiguous total-mismatch card-order card-hidden body-ambiguous
  body-structure unknown-semantic-node cover-ambiguous cover-title cover-extra-content
  image-structure image-observation dom-read-failed layout-pending
`),
)

/** What the steps of the layout tell. */
export const LAYOUT_REASONS: ReadonlySet<string> = new Set([
  ...READER_REASONS,
  ...words(`
  controls-pending layout-transition-unconfirmed cover-panel-pending layout-root-changed
  source-changed source-binding-changed guard-changed document-changed cover-tab-unconfirmed
  cover-structure cover-choice-unconfirmed switch-unconfirmed switch-state-unconfirmed already-set
  control-disabled control-changed obscured target-outside-viewport source-unconfirmed
  layout-control-failed layout-not-begun layout-binding-invalid binding-mismatch invalid-input
  start-missing start-ambiguous start-consumed start-not-confirmed layout-timeout matched
  layout-unavailable image-not-decoded image-key-mismatch image-prefix-mismatch
  image-count-mismatch image-identity-unproven text-mismatch title-mismatch cover-unconfirmed
  layout-incomplete layout-dto-invalid source-previews-unconfirmed source-previews-pending
  source-previews-failed source-previews-timeout awaiting-final-form blocking-final-form
  ambiguous-host unknown-host binding-changed not-installed guard-state-conflict command
  input-not-ready target-unavailable template-structure-unconfirmed template-tab-required
  template-choice-unconfirmed template-selection-required template-switch-unconfirmed
`),
])

export const STEP_REASONS: ReadonlySet<string> = new Set([
  ...TERMINAL_REASONS,
  ...LAYOUT_REASONS,
  ...words(`
  editor-present composer-unavailable document-unavailable cover-tab-required unsupported-command
  begin-consumed layout-already-present start-control-changed cover-mismatch layout-invalid
  layout-input-invalid layout-limit-exceeded source-invalid source-certificate-unowned
  card-order-unconfirmed next-not-ready next-settings-unconfirmed next-footer-unconfirmed
  next-ambiguous next-missing next-control-unconfirmed next-control-changed next-not-prepared
  next-consumed layout-next layout-verified next-action-required awaiting-final-dom
  final-form-pending controls-ready controls-binding-invalid controls-not-bound controls-limit
  final-control-failed final-controls-hidden final-root-ambiguous final-root-changed
  final-structure cards-unconfirmed gallery-unconfirmed gallery-expand-ambiguous
  gallery-expand-unconfirmed title-ambiguous title-conflict caption-ambiguous caption-conflict
  caption-structure caption-unconfigured field-limit gallery-missing gallery-ambiguous
  gallery-clipped cards-pending card-limit card-structure final-form-missing final-form-hidden
  final-form-ambiguous final-form-structure ai-ambiguous ai-structure publish-host-ambiguous
  final-decode-pending final-upload-pending final-dom-unconfirmed final-control-unconfirmed
  final-fields-required fresh-final-read-required final-ui-verified
`),
])

/** What the cover settings still lack, with the reason "controls-pending". */
export const PENDING_DETAILS: ReadonlySet<unknown> = new Set(
  words(`
  cover-panel-not-visible cover-choices-missing cover-choice-parts-missing
  cover-choice-not-visible cover-none-missing cover-selection-missing
`),
)

export const TRACE_FLAGS = words(`
  ready clicked written alreadySet nextStarted installed bindingMatches allowPublish complete
  loading login ambiguous empty templateSelectionRequired templatePanelVisible coverPanelVisible
  coverNoneSelected authorOff durationOff summaryOff matches expanded finalUiVerified titleMatches
  captionMatches titleEmpty captionEmpty titleFocused captionFocused focused hitTest
  sourceRasterLineageVerified rasterContentVerified previewExactCanonical
`)

export const TRACE_COUNTS = words(`
  expectedCount loadedCount pendingCount failedCount imageCount cardCount observedImageCount
  decodedCount matchedReadCount expectedCardCount observedCardCount
`)
