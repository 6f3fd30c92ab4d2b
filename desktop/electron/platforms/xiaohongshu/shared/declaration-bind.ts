import { isPlainObject } from './plain-data.ts'

const AI_ORIGIN = 2

/** Whether a note's `userDeclarationBind` says what was chosen. Another declaration is neither choice. */
export function declarationMatches(bind: unknown, declareAI: boolean): boolean {
  if (!isPlainObject(bind)) return !declareAI && (bind === undefined || bind === null)
  return declareAI ? bind.origin === AI_ORIGIN : bind.origin === 0 || Object.keys(bind).length === 0
}
