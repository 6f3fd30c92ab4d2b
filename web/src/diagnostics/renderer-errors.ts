import { getSessionToken, getSessionUser } from '../session/session-store.ts'
import { RendererErrorBuffer } from './error-buffer.ts'

/** What this page has recorded for the user who is signed in. */
export const rendererErrors = new RendererErrorBuffer(80, 160_000)

let recordedUser = ''
let generation = 0

/** Moves on with every change of the user, so that nobody sends or drops another one's errors. */
export function diagnosticsGeneration(): number {
  checkUser()
  return generation
}

export function recordRendererError(source: string, error: unknown, stack?: string): void {
  if (checkUser()) rendererErrors.record(source, error, stack)
}

export function forgetRendererErrors(): void {
  generation += 1
  recordedUser = ''
  rendererErrors.clear()
}

/** Whether somebody is signed in. Drops what was recorded for anybody else. */
function checkUser(): boolean {
  const user = (getSessionToken() && getSessionUser()?.id) || ''
  if (user !== recordedUser) {
    forgetRendererErrors()
    recordedUser = user
  }
  return user !== ''
}
