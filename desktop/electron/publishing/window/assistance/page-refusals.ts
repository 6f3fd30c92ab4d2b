/** The assistance may replace a reading that is missing, never one that says no. */
import type { CommandAnswer } from '../commands/command-runner.ts'
import type { Advisor } from './advisor.ts'
import type { BoundEditor } from './bound-editor.ts'
import type { DeclarationFallback } from './declaration-fallback.ts'

/** Reasons for which `submit-target` offers no control although it may see one. */
const REFUSALS = new Set<unknown>([
  'ambiguous',
  'guard',
  'content',
  'cover',
  'ai',
  'authorization',
  'stage',
  'settings',
  'fields',
  'content-mismatch',
  'ai-declaration',
  'disabled',
])

/**
 * The only reasons that are about the control. A page gives them once it has found the draft and its
 * declaration in order; any other, such as a tag that is still to be chosen, says no.
 */
const CONTROL_REASONS = new Set<unknown>(['missing', 'covered', 'obscured'])

export interface DraftWitnesses {
  advisor: Advisor
  editor: BoundEditor
  declaration: DeclarationFallback
}

/** The page couldn't be asked. */
export function isAway({ loading, login }: CommandAnswer): boolean {
  return Boolean(loading || login)
}

export function isRefusal({ error, reason }: CommandAnswer): boolean {
  return Boolean(error) || REFUSALS.has(reason)
}

/**
 * Whether nothing but the control is missing, going by this answer of `submit-target`. The page's guard
 * stands aside for an assisted click, so all that it would test is tested here. Most platforms name no
 * reason: the draft and the declaration are read whatever the answer says.
 */
export async function onlyControlIsMissing(
  { advisor, editor, declaration }: DraftWitnesses,
  answer: CommandAnswer,
): Promise<boolean> {
  const { runner, context } = advisor.window
  const { reason, error } = answer
  // The page may say these only because it can't see what the assistance has done.
  const lacksDeclaration = reason === 'ai' || reason === 'ai-declaration'
  const lacksContent = reason === 'content' || reason === 'content-mismatch'
  const mayBeBlind = lacksDeclaration || (lacksContent && editor.isBound)
  const saysNo = Boolean(reason) && !CONTROL_REASONS.has(reason) && !mayBeBlind
  const expected = runner.guard?.input
  if (!expected || isAway(answer) || error || saysNo) return false
  // While an earlier permit lasts, the platform's commands don't run and their silence means nothing.
  if ((await advisor.inPage('guard-state')).watching !== true) return false

  const needsDeclaration = lacksDeclaration || (expected.declareAI ?? context.declareAI) === true
  if (needsDeclaration && !(await declaration.stands())) return false
  const check = await runner.run('check', expected)
  if (isAway(check)) return false
  if (check.ready === true || check.matches === true) return check.matches === true
  if (!editor.isBound) return CONTROL_REASONS.has(reason)
  return (await advisor.inPage('check', expected)).matches === true
}
