/** The words that reports may use. A word that is missing here never leaves the computer. */
import { PUBLISHING_STAGES } from '#bridge/publishing-snapshot.ts'

export const STAGES = ['preparation', 'prepare', 'execution', ...PUBLISHING_STAGES]

export const ACTIONS = [
  'engines',
  'login',
  'check',
  'confirm',
  'clear',
  'scheduleStatus',
  'scheduleSave',
  'scheduleTick',
  'collectScenes',
  'recheckReceipt',
  'prepare',
  'approve',
  'start',
  'replace',
  'stop',
  'status',
  'queueStatus',
  'queueStart',
  'queueStop',
  'recoverReceipt',
  'syncReceipt',
  'authorize',
  'save',
  'remove',
  'refresh',
  'openQualification',
  'openPublisher',
  'openManager',
  'openDrafts',
  'operation',
  'aiAssist',
]

export const REASONS = [
  // Of a publishing, or of a page process that ended
  'input-not-ready',
  'editor',
  'ambiguous-local-upload',
  'existing-dialog',
  'cover-unavailable',
  'body-cover-snapshot',
  'image-button',
  'image-obscured',
  'marker',
  'focus',
  'selection',
  'marker-delete',
  'target-unavailable',
  'native-upload-unavailable',
  'formal-membership-required',
  'unexpected',
  'abnormal-exit',
  'crashed',
  'oom',
  'launch-failed',
  'integrity-failure',
  'memory-eviction',
  // Of a step that was tried again
  'page-load-timeout',
  'page-load-failed',
  'cover-ambiguous',
  'cover-entry-missing',
  'cover-readback-timeout',
  'window-unfocused',
  'document-unfocused',
  'field-unfocused',
  'editor-missing',
  'editor-ambiguous',
  'field-not-editable',
  'modal-open',
  'assistant-open',
  'field-hidden',
  'obscured',
  'outside-window',
  'layout-changed',
  'native-focus',
  'marker-target',
  'marker-caret',
  'marker-selection',
  'marker-selection-changed',
  'marker-click',
  'marker-click-focus',
  'marker-click-range',
  'marker-click-outside',
  'marker-collapse',
  'marker-collapse-focus',
  'marker-editor',
  'marker-ambiguous',
  'marker-paragraph',
  'marker-text',
  'marker-rich',
  'marker-layout',
  'marker-outside',
  'marker-obscured',
  'marker-control',
]

/** Why a button that was to be clicked could be, or could not. */
export const TARGET_REASONS = [
  'ready',
  'tree-invalid',
  'tree-limit',
  'document-invalid',
  'identity-invalid',
  'root-unconfirmed',
  'host-missing',
  'host-ambiguous',
  'host-outside-root',
  'host-state-unconfirmed',
  'shadow-unconfirmed',
  'shadow-structure',
  'button-unconfirmed',
  'button-ambiguous',
  'button-disabled',
  'button-loading',
  'declared-hidden',
  'visibility-unconfirmed',
  'button-node-unconfirmed',
  'button-style-unconfirmed',
  'button-hidden',
  'button-box-unconfirmed',
  'button-outside-viewport',
  'button-obscured',
  'window-closed',
  'debugger-unavailable',
  'unsupported-origin',
  'frame-unconfirmed',
  'document-changed',
  'cancelled',
  'native-target-timeout',
  'native-target-unconfirmed',
]

export const PAGE_COMMANDS = [
  'inspect',
  'fill',
  'check',
  'public',
  'public-reveal-image',
  'status',
  'guard',
  'submit-target',
  'confirmation-target',
  'publication-options',
  'result-target',
  'image',
  'imageConfirm',
  'imageUpload',
  'cover',
  'ai',
  'creation-source',
]

export const RESULT_STATES = [
  'normal',
  'not-found',
  'pending-review',
  'published-record',
  'review-rejected',
  'draft',
  'ambiguous',
  'not-published',
  'login',
  'verification',
  'admin-scan',
  'account-action',
]

export const PAGE_KINDS = [
  'other',
  'login',
  'editor',
  'creator-home',
  'public-article',
  'security-check',
  'platform-other',
]

export const RESOURCE_TYPES = [
  'mainFrame',
  'subFrame',
  'script',
  'stylesheet',
  'image',
  'xhr',
  'font',
  'other',
]

export const SCRIPT_ERRORS = [
  'EvalError',
  'RangeError',
  'ReferenceError',
  'SyntaxError',
  'TypeError',
  'URIError',
  'AggregateError',
  'Error',
]

export const PROMPTS = [
  'wechat-declaration',
  'creation-source',
  'admin-scan',
  'account-review-pending',
  'account-review-rejected',
  'unknown-dialog',
]

/** How much of an editor a page holds. */
export const EDITOR_COUNTS = [
  'titleCount',
  'bodyCount',
  'inputCount',
  'buttonCount',
  'frameCount',
  'markerCount',
  'uploadedCount',
]

/** How much of an article a page shows. */
export const ARTICLE_COUNTS = [
  'imageCount',
  'publicImageCount',
  'publicImageLoaded',
  'publicExpectedImageCount',
  'publicHeadingCount',
  'publicBodyCount',
]

/** What of an article was found again on its public page. */
export const PUBLIC_PAGE_FLAGS = [
  'publicUrlValid',
  'publicTitleMatch',
  'publicTextMatch',
  'publicStructureMatch',
  'publicImagesMatch',
  'publicParagraphsMatch',
  'publicFormatsMatch',
]

/** Why a resource of a page is missing. Not because it was aborted: pages do that all the time. */
export const RESOURCE_FAILURES = [
  'ERR_FAILED',
  'ERR_TIMED_OUT',
  'ERR_CONNECTION_TIMED_OUT',
  'ERR_CONNECTION_RESET',
  'ERR_CONNECTION_CLOSED',
  'ERR_CONNECTION_REFUSED',
  'ERR_NAME_NOT_RESOLVED',
  'ERR_INTERNET_DISCONNECTED',
  'ERR_CERT_AUTHORITY_INVALID',
  'ERR_SSL_PROTOCOL_ERROR',
]

export const NETWORK_CODES = [
  ...RESOURCE_FAILURES,
  'ERR_ABORTED',
  'ERR_PROXY_CONNECTION_FAILED',
  'ERR_HTTP_RESPONSE_CODE_FAILURE',
]

/** How far the image cards of a Xiaohongshu note are proven to be those of its text. */
export const GENERATION_REASONS = [
  'not-bound',
  'waiting-generation',
  'generation-verified',
  'request-color-metadata-invalid',
  'cover-mismatch',
  'cover-schema-invalid',
  'request-image-invalid',
  'request-image-attrs-invalid',
  'request-text-mismatch',
  'source-image-key-mismatch',
  'source-image-prefix-mismatch',
  'source-image-count-mismatch',
  'layout-card-mismatch',
  'request-card-count-mismatch',
  'response-http-unconfirmed',
  'response-invalid',
  'response-card-count-mismatch',
  'response-url-invalid',
  'response-duplicate-url',
  'generation-input-invalid',
]

/** Of the AI assistance */
export const ASSIST_CODES = ['AI_FALLBACK_SUCCEEDED', 'AI_FALLBACK_FAILED', 'AI_FALLBACK_HARD_WALL']
export const ASSIST_VERDICTS = ['act', 'classify', 'hard-wall', 'uncertain']
export const ASSIST_ACTIONS = [
  'click-node',
  'focus-and-fill',
  'fill-editor-pair',
  'upload-via-node',
  'dismiss-modal',
  'none',
]
export const ASSIST_PROBE_STATES = [
  'logged-in',
  'login-required',
  'verification-required',
  'qualification-required',
  'account-banned',
]
export const ASSIST_HARD_WALLS = [
  'login-required',
  'verification-required',
  'quota-exceeded',
  'qualification-required',
  'account-banned',
]
