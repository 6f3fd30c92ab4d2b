/** How the host reads what the page says of its form. */
import { hasExactKeys, isRecord, isWellFormedText } from '#bridge/shapes.ts'
import { isPlainObject, plainList, plainRecord } from '../shared/plain-data.ts'
import {
  FINAL_LIMITS,
  GRANTS_NOTHING,
  type FinalCard,
  type XiaohongshuFinalForm,
} from './final-form-contract.ts'
import { cardKey, isNaturalSize, isTopicName } from './final-form-rules.ts'

const MAX_VALUES = 30_000
const MAX_ALL_TEXTS = 1_000_000
const MAX_TEXT = 100_000
const MAX_LIST = 5000
const MAX_KEYS = 64

type Shape = Record<string, (value: unknown) => boolean>

const is = (expected: unknown) => (value: unknown) => value === expected
const isFlag = (value: unknown) => typeof value === 'boolean'
const isHostFlag = (value: unknown) => value === null || isFlag(value)
const isText = (max: number) => (value: unknown) => isWellFormedText(value, max)
const isListOf = (max: number, test: (item: unknown) => boolean) => (value: unknown) =>
  plainList(value, max)?.every(test) === true
const has = (shape: Shape) => (value: unknown) =>
  isRecord(value) &&
  hasExactKeys(value, Object.keys(shape)) &&
  Object.entries(shape).every(([key, test]) => test(value[key]))

const isCard = has({
  index: Number.isInteger,
  number: Number.isInteger,
  uploadState: (value) => value === 'pending' || value === 'failed' || value === 'settled',
  src: isText(FINAL_LIMITS.address),
  currentSrc: isText(FINAL_LIMITS.address),
  srcset: isFlag,
  complete: isFlag,
  naturalWidth: isNaturalSize,
  naturalHeight: isNaturalSize,
})

const hasFormShape = has({
  version: is(1),
  ready: is(true),
  complete: is(true),
  cardCount: Number.isInteger,
  cards: isListOf(FINAL_LIMITS.cards, isCard),
  title: isText(FINAL_LIMITS.title),
  caption: isText(FINAL_LIMITS.caption),
  topics: isListOf(FINAL_LIMITS.topics, isTopicName),
  ai: has({ selected: isFlag, menuOpen: isFlag }),
  host: has({
    isPublish: isHostFlag,
    isSaveDraft: isHostFlag,
    submitDisabled: isHostFlag,
    submitLoading: isHostFlag,
    saveDisabled: isHostFlag,
  }),
  ...Object.fromEntries(Object.keys(GRANTS_NOTHING).map((grant) => [grant, is(false)])),
})

export function isFinalForm(value: unknown): value is XiaohongshuFinalForm {
  if (!hasFormShape(value)) return false
  const { cardCount, cards } = value as XiaohongshuFinalForm
  return (
    cardCount === cards.length &&
    cards.every(({ index, number }, position) => index === position && number === position + 1)
  )
}

export interface CardIdentity {
  /** Empty when the card shows an image that can't be told. */
  readonly key: string
  readonly representation: 'https' | 'blob' | 'unknown'
  readonly src: string
  readonly currentSrc: string
  readonly width: number
  readonly height: number
}

export function cardIdentity(card: FinalCard): CardIdentity {
  const { src, currentSrc, srcset, naturalWidth: width, naturalHeight: height } = card
  const key = src === currentSrc && !srcset ? cardKey(src) : ''
  const scheme = key.startsWith('blob:') ? 'blob' : 'https'
  return { key, representation: key ? scheme : 'unknown', src, currentSrc, width, height }
}

export function isDecoded({ complete, naturalWidth, naturalHeight }: FinalCard): boolean {
  return complete && naturalWidth > 0 && naturalHeight > 0
}

/** An immutable copy with its keys in their order. Throws for anything but bounded, plain data. */
export function copyPlain<Value>(original: Value): Value {
  let values = 0
  let textUnits = 0

  function copy(value: unknown): unknown {
    if (++values > MAX_VALUES) return invalid()
    if (value === null || isFlag(value) || Number.isFinite(value)) return value
    if (isWellFormedText(value, MAX_TEXT)) {
      textUnits += value.length
      return textUnits <= MAX_ALL_TEXTS ? value : invalid()
    }
    if (Array.isArray(value))
      return Object.freeze((plainList(value, MAX_LIST) ?? invalid()).map(copy))
    const keys = isPlainObject(value) ? Object.getOwnPropertyNames(value) : invalid()
    if (keys.length > MAX_KEYS || keys.includes('__proto__')) return invalid()
    const members = Object.entries(plainRecord(value, keys) ?? invalid())
    return Object.freeze(Object.fromEntries(members.map(([key, member]) => [key, copy(member)])))
  }

  return copy(original) as Value
}

function invalid(): never {
  throw new Error('Invalid transition data')
}
