import type { WebContents } from 'electron'

/**
 * Through the debugger, since `executeJavaScript` would wait until the page has stopped loading, which
 * an engine's images and counters can put off for ever.
 */
export async function evaluateExpression(
  contents: WebContents,
  expression: string,
  contextId?: number,
): Promise<{ threw: boolean; value?: unknown }> {
  const { result, exceptionDetails } = (await contents.debugger.sendCommand('Runtime.evaluate', {
    expression,
    ...(contextId !== undefined && { contextId }),
    awaitPromise: true,
    returnByValue: true,
    userGesture: false,
  })) as { result?: { value?: unknown }; exceptionDetails?: unknown }
  return exceptionDetails ? { threw: true } : { threw: false, value: result?.value }
}

export function callText(source: string, inputs: readonly unknown[]): string {
  // The line break ends a comment with which a pack's text may close.
  return `(${source}\n)(${inputs.map((input) => JSON.stringify(input)).join(',')})`
}

/** The page may have moved on between the host's look at its address and the call. */
export function onOriginOnly(origin: string, call: string): string {
  const refusal = `(() => { throw new Error('ENGINE_ORIGIN_CHANGED') })()`
  return `location.origin === ${JSON.stringify(origin)} ? ${call} : ${refusal}`
}
