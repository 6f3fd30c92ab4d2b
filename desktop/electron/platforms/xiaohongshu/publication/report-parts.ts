/** The parts of a printed row. Each value is tested anew, so that no text of a note can get into a log. */
import { isSha256 } from '#bridge/identifiers.ts'
import { isText, isWhole } from '#bridge/shapes.ts'
import { MAX_SLIDES, PUBLIC_NOTE_REASONS } from '../receipt/receipt-commands.ts'
import { MAX_CAPTION_LENGTH, MAX_CARDS, MAX_TITLE_LENGTH } from '../shared/note-identity.ts'
import { isPlainObject, plainList, plainRecord } from '../shared/plain-data.ts'
import { must } from '../shared/refused.ts'
import { MAX_BYTES } from '../shared/strict-json.ts'
import {
  KNOWN_NAMES,
  MAX_BUSINESS_NUMBER,
  MAX_SHAPE_DEPTH,
  MAX_SHAPE_ROWS,
} from './note-response.ts'
import {
  MAX_COUNT,
  OBSERVER_REASONS,
  OBSERVER_STAGES,
  OBSERVER_STATUSES,
  SEMANTIC_REASONS,
  SNAPSHOT_SCHEMA,
} from './publication-contract.ts'

export const UNAVAILABLE = { status: 'unavailable' }

const TRIGGERS = [
  'url-changed',
  'did-start-navigation',
  'Page.frameDetached',
  'Page.frameStartedLoading',
  'Page.navigatedWithinDocument',
  'Page.frameNavigated',
  'Page.documentOpened',
]
const TYPES: readonly unknown[] = ['object', 'array', 'null', 'string', 'number', 'boolean']
const STEP = String.raw`\.(?:${KNOWN_NAMES.join('|')}|#[0-9a-f]{64})|\[[01]\]`
/** A path below the root, as its parent and its last step. */
const PATH = new RegExp(String.raw`^(\$(?:${STEP}){0,${MAX_SHAPE_DEPTH - 1}})(${STEP})$`, 'u')
const MAX_PATH_LENGTH = 300

type Rule = (value: unknown) => unknown

const flag: Rule = (value) => (typeof value === 'boolean' ? value : null)
const digest: Rule = (value) => (isSha256(value) ? value : null)
const whole =
  (min: number, max: number): Rule =>
  (value) =>
    isWhole(value, min, max) ? value : null
const word =
  (words: readonly unknown[]): Rule =>
  (value) =>
    words.includes(value) ? value : 'unknown'
const orNull =
  (rule: Rule): Rule =>
  (value) =>
    value === undefined || value === null ? null : rule(value)
const each = (names: string, rule: Rule) =>
  Object.fromEntries(names.split(/\s+/u).map((name) => [name, rule]))

const field = (maxExpectedLength: number) =>
  members({
    isString: flag,
    utf16Length: whole(0, MAX_BYTES),
    sha256: digest,
    expectedUtf16Length: whole(0, maxExpectedLength),
    expectedSha256: digest,
    ...each('exactMatch nfcMatch crlfMatch knownEntityMatch', flag),
  })

const requestMembers = members({
  titleField: field(MAX_TITLE_LENGTH),
  descField: field(MAX_CAPTION_LENGTH),
  ...each('imageCount traceCount', whole(0, MAX_CARDS)),
  ...each('cardCountMatch traceMatch declarationMatch onlyTextMismatch', flag),
})

const navigationMembers = members({
  trigger: word(TRIGGERS),
  stage: word(OBSERVER_STAGES),
  frameDetachReason: orNull(word(['remove', 'swap'])),
  ...each('strictRequestEligible textReadbackEligible responseParsed', flag),
  ...each('responseBusinessVerified candidatePresent bodyReadStarted', flag),
})

const snapshotMembers = members({
  observer: word(OBSERVER_STATUSES),
  stage: word(OBSERVER_STAGES),
  reason: word(OBSERVER_REASONS),
  semanticReason: orNull(word(SEMANTIC_REASONS)),
  requestDiagnostics: part(requestMembers),
  navigationDiagnostics: part(navigationMembers),
  ...each('requestCount foreignCount responseBodyReads', whole(0, MAX_COUNT)),
  ...each('expectedCount postedCount', whole(0, MAX_CARDS)),
  httpStatus: whole(100, 599),
  ...each('businessCode businessResult', whole(-MAX_BUSINESS_NUMBER, MAX_BUSINESS_NUMBER)),
  ...each('requestVerified intentConfirmed responseVerified businessSuccess', flag),
  ...each('historical currentDocument readbackCandidateAvailable', flag),
})

export const safeDiagnostics = part((snapshot) => {
  must(stored(snapshot, 'schema') === SNAPSHOT_SCHEMA, 'invalid')
  return snapshotMembers(snapshot)
})

export const safePublicState = part(
  members({
    reason: word(PUBLIC_NOTE_REASONS),
    ...each('ready matches', flag),
    ...each('imageCount decodedCount', whole(0, MAX_SLIDES)),
  }),
)

export const safeResponseShape = part((source) => {
  const shape = plainRecord(source, ['rows', 'truncated'])
  const listed = plainList(shape?.rows, MAX_SHAPE_ROWS)
  must(listed?.length && typeof shape?.truncated === 'boolean', 'invalid')
  const typeAt = new Map<string, unknown>()
  const rows = listed.map((row) => {
    const { path, type } = plainRecord(row, ['path', 'type']) ?? {}
    must(isText(path, 1, MAX_PATH_LENGTH) && TYPES.includes(type) && !typeAt.has(path), 'invalid')
    const [, parent = '', step = ''] = PATH.exec(path) ?? []
    const isRoot = typeAt.size === 0 && path === '$' && type === 'object'
    must(isRoot || typeAt.get(parent) === (step.startsWith('[') ? 'array' : 'object'), 'invalid')
    typeAt.set(path, type)
    return { path, type }
  })
  return { truncated: shape.truncated, rows }
})

function part(sanitize: (source: unknown) => object): (source: unknown) => object {
  return (source) => {
    if (source === undefined || source === null) return UNAVAILABLE
    try {
      return { status: 'available', ...sanitize(source) }
    } catch {
      return { status: 'invalid' }
    }
  }
}

function members(rules: Record<string, Rule>): (source: unknown) => object {
  return (source) =>
    Object.fromEntries(
      Object.entries(rules).map(([name, rule]) => [name, rule(stored(source, name))]),
    )
}

/** A computed member spoils its record, and is not run. */
function stored(source: unknown, name: string): unknown {
  must(isPlainObject(source), 'invalid')
  const property = Object.getOwnPropertyDescriptor(source, name)
  must(!property || 'value' in property, 'invalid')
  return property?.value
}
