import type { AuthInfo } from 'electron'
import { lowerCased } from './headers.ts'
import type { Reply } from './net-exchange.ts'
import { netError, type RequestBody } from './net-transport.ts'

/** One request on the way to an answer; redirects and logins take more than one. */
export interface Step {
  url: URL
  method: string
  headers: Headers
  body: RequestBody
}

const REDIRECTS = new Set([301, 302, 303, 307, 308])

/** What a redirect asks for; undefined when the reply is none. */
export function redirectedStep(step: Step, { statusCode, headers }: Reply): Step | undefined {
  const location = headers.find(({ name }) => name.toLowerCase() === 'location')?.value
  if (!REDIRECTS.has(statusCode) || location === undefined) return undefined
  if (!URL.canParse(location, step.url.href)) throw netError('ERR_INVALID_REDIRECT')
  const url = new URL(location, step.url)
  if (!/^https?:$/u.test(url.protocol)) throw netError('ERR_UNSAFE_REDIRECT')

  const becomesGet =
    (statusCode === 303 && step.method !== 'HEAD') || (statusCode < 303 && step.method === 'POST')
  if (!becomesGet && step.body && 'pipe' in step.body) {
    throw netError('ERR_UPLOAD_STREAM_REWIND_NOT_SUPPORTED')
  }
  const next = { url, method: step.method, headers: new Headers(step.headers), body: step.body }
  if (becomesGet) {
    next.method = 'GET'
    next.body = undefined
    next.headers.delete('content-type')
  }
  if (url.origin !== step.url.origin) {
    // What was meant for one site is no business of another.
    next.headers.delete('authorization')
    next.headers.delete('cookie')
  }
  return next
}

/** What a server wants a name and password for; undefined when none could help. */
export function readChallenge({ url, headers, body }: Step, reply: Reply): AuthInfo | undefined {
  const wanted = lowerCased(reply.headers).find(({ name }) => name === 'www-authenticate')
  const basic = /^basic\b(?:.*\brealm="([^"]*)")?/iu.exec(wanted?.value ?? '')
  if (reply.statusCode !== 401 || !basic || headers.has('authorization')) return undefined
  // A body that was streamed is gone.
  if (body && 'pipe' in body) return undefined
  return {
    isProxy: false,
    scheme: 'basic',
    host: url.hostname,
    port: Number(url.port) || (url.protocol === 'https:' ? 443 : 80),
    realm: basic[1] ?? '',
  }
}
