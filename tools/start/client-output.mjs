import { createInterface } from 'node:readline'

/** Electron prints every refusal of the login channel with a stack, a wrong password too. */
const REFUSED_SIGN_IN = /^Error occurred in handler for 'vyr:login': (?:\w*Error: )?(.*)$/u

/**
 * Passes on what the client complains of, but says a refused sign-in in one line.
 * @param {import('node:stream').Readable} complaints
 */
export function relayComplaints(complaints) {
  let inStack = false
  createInterface({ input: complaints }).on('line', (line) => {
    if (inStack && /^(?:\s|\}$)/u.test(line)) return
    const refusal = REFUSED_SIGN_IN.exec(line)?.[1]
    inStack = refusal !== undefined
    console.error(inStack ? `Sign-in refused: ${refusal}` : line)
  })
}
