/** Judges the platform's answer to the publish request. */
import { isWhole } from '#bridge/shapes.ts'
import { sha256 } from '../../../core/digest.ts'
import { isNoteId } from '../shared/note-identity.ts'
import { frozen, isPlainObject } from '../shared/plain-data.ts'
import { must } from '../shared/refused.ts'
import { strictJson } from '../shared/strict-json.ts'

export const MAX_BUSINESS_NUMBER = 1_000_000
export const MAX_SHAPE_ROWS = 64
export const MAX_SHAPE_DEPTH = 4
/** Any other name of a member could be content, and is told by its digest. */
export const KNOWN_NAMES = [
  'code',
  'success',
  'data',
  'id',
  'note_id',
  'noteId',
  'msg',
  'message',
  'error',
  'errors',
  'error_code',
  'error_msg',
  'result',
]

const MAX_MEMBERS = 16
const MAX_ELEMENTS = 2
const ID_NAMES = ['id', 'note_id', 'noteId']
/** The one `result` that the platform's own page doesn't take for a success. */
const REFUSING_RESULT = -101

/** How an answer is built, without any of its values. */
export interface ResponseSchema {
  rows: { path: string; type: string }[]
  truncated: boolean
}

export interface ResponseCheck {
  verified: boolean
  candidateId: string | null
  responseSchema: ResponseSchema
  businessSuccess: boolean | null
  businessCode: number | null
  businessResult: number | null
}

export function responseData(text: string): ResponseCheck {
  const body = strictJson(text, 'response-json-invalid')
  must(isPlainObject(body), 'response-shape-invalid')
  const verified = tellsSuccess(body)
  return frozen({
    verified,
    candidateId: verified ? noteIdIn(body.data) : null,
    responseSchema: schema(body),
    businessSuccess: typeof body.success === 'boolean' ? body.success : null,
    businessCode: businessNumber(body.code),
    businessResult: businessNumber(body.result),
  })
}

/** Of two members that contradict each other, none is chosen. */
function tellsSuccess({ success, code, result }: Record<string, unknown>): boolean {
  if (success !== true) return false
  if (code !== undefined) return code === 0 && (result === undefined || result === 0)
  return businessNumber(result) !== null && result !== REFUSING_RESULT
}

function noteIdIn(data: unknown): string | null {
  if (!isPlainObject(data)) return null
  const [first, ...others] = ID_NAMES.map((name) => data[name]).filter((id) => id !== undefined)
  return isNoteId(first) && others.every((id) => id === first) ? first : null
}

function businessNumber(value: unknown): number | null {
  return isWhole(value, -MAX_BUSINESS_NUMBER, MAX_BUSINESS_NUMBER) ? value : null
}

function schema(root: unknown): ResponseSchema {
  const shape: ResponseSchema = { rows: [], truncated: false }
  const visit = (value: unknown, path: string, depth: number): void => {
    if (depth > MAX_SHAPE_DEPTH || shape.rows.length === MAX_SHAPE_ROWS) {
      shape.truncated = true
      return
    }
    const isList = Array.isArray(value)
    const scalarType = value === null ? 'null' : typeof value
    shape.rows.push({ path, type: isList ? 'array' : scalarType })
    if (typeof value !== 'object' || value === null) return
    const members = Object.entries(value)
    const limit = isList ? MAX_ELEMENTS : MAX_MEMBERS
    if (members.length > limit) shape.truncated = true
    for (const [name, member] of members.slice(0, limit)) {
      visit(member, path + (isList ? `[${name}]` : memberStep(name)), depth + 1)
    }
  }
  visit(root, '$', 0)
  return shape
}

function memberStep(name: string): string {
  return KNOWN_NAMES.includes(name) ? `.${name}` : `.#${sha256(name)}`
}
