import { attributeText } from '../../../../page/page-text.ts'
import {
  ADDRESS_ATTRIBUTES,
  BEARER_TOKEN,
  elementsOf,
  SECRET_ATTRIBUTE,
} from '../../../../page/secret-markup.ts'
import { HOST_NOTICES } from '../../../../page/visibility.ts'

const SECRET_KEY = /(?:token|password|passwd|cookie|authorization|session[_-]?id|secret|ticket)/u
const QUOTED = /"[^"\\\r\n]*(?:\\.[^"\\\r\n]*)*"|'[^'\\\r\n]*(?:\\.[^'\\\r\n]*)*'/u
const ASSIGNED_SECRET = new RegExp(
  String.raw`(${SECRET_KEY.source}["']?\s*[:=]\s*)(?:${QUOTED.source})`,
  'giu',
)

export const CHALLENGE_NAME = /captcha|geetest|qrcode/iu
const SECRET_FIELD = /pass|token|secret|captcha|verify|验证码/iu

/** A document's markup without what could sign in as the user or answer a challenge. */
export function redactedMarkup(
  source: Document,
  isSpared: (element: Element) => boolean,
): { html: string; hadJson: boolean } {
  // A copy in the page's own document would fetch every image again, at its shortened address.
  const inert = source.implementation.createHTMLDocument('')
  const copy = inert.importNode(source.documentElement, true)

  for (const element of elementsOf(copy)) {
    if (isChallengeOrNotice(element) && !isSpared(element)) empty(element)
  }
  let hadJson = false
  for (const element of elementsOf(copy)) {
    redactAttributes(element, source.baseURI)
    if (isSecretField(element)) element.replaceChildren('[REDACTED]')
    if (!element.matches('script')) continue
    const isJson = element.matches('[type*="json" i]')
    element.replaceChildren(isJson ? '[runtime JSON omitted]' : redactText(element.textContent))
    hadJson ||= isJson
  }
  return { html: redactText(`<!doctype html>\n${copy.outerHTML}`), hadJson }
}

/** Origin and path of a web address; of anything else nothing. */
export function reducedAddress(value: string, base?: string): string {
  if (!value.trim() || !URL.canParse(value, base)) return ''
  const { protocol, origin, pathname } = new URL(value, base)
  return protocol === 'https:' || protocol === 'http:' ? origin + pathname : ''
}

function isChallengeOrNotice(element: Element): boolean {
  if (element.matches(`canvas, ${HOST_NOTICES}`)) return true
  return CHALLENGE_NAME.test(attributeText(element, ['id', 'class']))
}

function empty(element: Element): void {
  element.replaceChildren()
  element.removeAttribute('src')
  element.setAttribute('data-vyr-redacted', 'verification-or-overlay')
}

function redactAttributes(element: Element, base: string): void {
  for (const attribute of Array.from(element.attributes)) {
    const { name, value } = attribute
    if (SECRET_ATTRIBUTE.test(name)) {
      element.removeAttributeNode(attribute)
      continue
    }
    const isAddress = ADDRESS_ATTRIBUTES.includes(name.toLowerCase())
    const redacted = isAddress ? reducedAddress(value, base) : redactText(value)
    if (redacted !== value) attribute.value = redacted
  }
}

function isSecretField(element: Element): boolean {
  if (!element.matches('input, textarea')) return false
  return SECRET_FIELD.test(attributeText(element, ['id', 'name', 'placeholder', 'type']))
}

function redactText(text: string): string {
  return text.replace(BEARER_TOKEN, 'Bearer [REDACTED]').replace(ASSIGNED_SECRET, '$1"[REDACTED]"')
}
