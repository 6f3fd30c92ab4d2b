import { BEARER_TOKEN } from '../../../page/secret-markup.ts'

const MOBILE_NUMBER = /\b1[3-9]\d{9}\b/gu
/** In a path its at sign is encoded. */
const MAIL_ADDRESS = /[\w.%+-]+(?:@|%40)[a-z0-9.-]+\.[a-z]{2,}/giu

export function redact(text: string): string {
  return text
    .replace(BEARER_TOKEN, 'Bearer [REDACTED]')
    .replace(MOBILE_NUMBER, '[PHONE]')
    .replace(MAIL_ADDRESS, '[EMAIL]')
}

/** Too short to instruct the service's model. Redacted before the cut, which could split a secret. */
export function cleanShort(text: string, limit: number): string {
  const cleaned = redact(text.replace(/\s+/gu, ' ').trim())
  return cleaned.length > limit ? `${cleaned.slice(0, limit)}…[len=${cleaned.length}]` : cleaned
}
