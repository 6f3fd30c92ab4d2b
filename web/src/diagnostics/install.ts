import { sessionIdentity } from '../session/session-scope.ts'
import { onSessionChange } from '../session/session-store.ts'
import { diagnosticPath } from './diagnostic-path.ts'
import { isExpectedFailure } from './expected-failure.ts'
import { attachDiagnostics, stopAttaching } from './host-attachment.ts'
import { reportRendererError } from './host-reports.ts'
import { forgetRendererErrors, recordRendererError } from './renderer-errors.ts'

let isInstalled = false

/** From now on this page records its failures and keeps the host attached to who is signed in. */
export function installRendererDiagnostics(): void {
  if (isInstalled) return
  isInstalled = true
  followSession()
  observeErrorOutput()
  window.addEventListener('error', recordWindowError)
  window.addEventListener('unhandledrejection', ({ reason }) => {
    recordRendererError('unhandledrejection', reason)
    reportRendererError('unhandled-rejection', reason)
  })
}

/** Forgets everything of the former login. */
function resetRendererDiagnostics(): void {
  forgetRendererErrors()
  stopAttaching()
}

function followSession(): void {
  let identity = sessionIdentity()
  void attachDiagnostics()
  window.addEventListener('online', () => void attachDiagnostics())
  onSessionChange((why) => {
    const former = identity
    identity = sessionIdentity()
    // Another tab also stores the balances that it has read for the same login.
    if (why === 'reset' || (why === 'storage' && identity !== former)) resetRendererDiagnostics()
    if (why !== 'reset') void attachDiagnostics()
  })
}

function recordWindowError({ error, message, filename, lineno, colno }: ErrorEvent): void {
  const place = `${diagnosticPath(filename)}:${lineno}:${colno}`
  const isError = error instanceof Error
  recordRendererError(
    'window.error',
    isError ? error : message || 'Resource load failed',
    (isError && error.stack) || place,
  )
  reportRendererError('window-error', error, filename, lineno, colno)
}

const FAILURE_WORDS =
  /TypeError|ReferenceError|RangeError|SyntaxError|Failed to fetch|NetworkError|uncaught|unhandled|程序异常|脚本.*失败|页面崩溃|自动化.*(?:异常|失败)/isu

/** Libraries and the browser tell of failures there that reach no event. */
function observeErrorOutput(): void {
  const write = console.error
  console.error = (...args: unknown[]) => {
    write.apply(console, args)
    recordOutput(args)
  }
}

function recordOutput(args: readonly unknown[]): void {
  const error = args.find((arg) => arg instanceof Error && !isExpectedFailure(arg))
  if (error) {
    recordRendererError('console.error', error)
    reportRendererError('console-error', error)
    return
  }
  const texts = args.filter((arg) => typeof arg === 'string')
  if (texts.some((text) => FAILURE_WORDS.test(text))) {
    recordRendererError('console.error', texts.join(' '))
  }
}
