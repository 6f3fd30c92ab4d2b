import { addressIn, all } from '../../../page/elements.ts'
import { ADDRESS_ATTRIBUTES, elementsOf, SECRET_ATTRIBUTE } from '../../../page/secret-markup.ts'
import { inertDocument } from '../../page/chat-page.ts'

const MAX_DOCUMENT_CHARS = 32 * 1024 * 1024
const MAX_SCRIPTS = 512

const NAVIGATION = 'nav,aside,.yb-nav,.chat-aside,._2afd28d,[data-testid*="sidebar"]'
const CONVERSATION_PATH = /\/(?:chat|conversation|session|c)\//u
const VERIFICATION = ['captcha', 'geetest', 'qrcode']
  .map((word) => `[id*="${word}" i],[class*="${word}" i]`)
  .join()

/** A copy of this conversation's page without the user's other conversations, inputs and secrets. */
export default function monitorPageSnapshot() {
  const copy = inertDocument().importNode(document.documentElement, true)
  redactPrivateParts(copy)
  const elements = elementsOf(copy)
  for (const element of elements) redactAttributes(element)
  const fields = elements.filter((element) => element.matches('input,textarea'))
  for (const field of fields) field.replaceChildren('[input omitted]')
  const inlineScripts = elements.filter((element) => element.matches('script:not([src])'))
  for (const script of inlineScripts) script.replaceChildren('[inline runtime data omitted]')

  const html = `<!doctype html>\n${copy.outerHTML}`
  const truncated = html.length > MAX_DOCUMENT_CHARS
  const scripts = scriptAddresses()
  const omitted = {
    'frames-not-collected': document.querySelector('iframe') !== null,
    'inline-runtime-redacted': inlineScripts.length > 0,
    'document-size-limit': truncated,
    'shadow-dom-not-serialized': all(document, '*').some(({ shadowRoot }) => shadowRoot),
    'script-discovery-limit': scripts.length > MAX_SCRIPTS,
  }
  return {
    schema: 1,
    documents: [
      { frame: 0, url: reduced(location.href), html: html.slice(0, MAX_DOCUMENT_CHARS), truncated },
    ],
    scripts: scripts.slice(0, MAX_SCRIPTS),
    omissions: Object.entries(omitted).flatMap(([code, applies]) => (applies ? code : [])),
  }
}

function redactPrivateParts(copy: Element): void {
  for (const bar of all(copy, NAVIGATION)) empty(bar, 'navigation')
  const here = new URL(location.href)
  for (const link of all(copy, 'a[href]')) {
    const { origin, pathname } = addressIn(link, 'href', here) ?? here
    if (origin === here.origin && pathname !== here.pathname && CONVERSATION_PATH.test(pathname)) {
      empty(link, 'other-conversation', 'href')
    }
  }
  for (const part of all(copy, `${VERIFICATION},canvas,iframe`))
    empty(part, 'verification-or-frame', 'src')
}

function empty(element: Element, reason: string, address?: string): void {
  element.replaceChildren()
  if (address) element.removeAttribute(address)
  element.setAttribute('data-vyr-redacted', reason)
}

function redactAttributes(element: Element): void {
  for (const name of element.getAttributeNames()) {
    if (SECRET_ATTRIBUTE.test(name)) element.removeAttribute(name)
    if (!ADDRESS_ATTRIBUTES.includes(name)) continue
    try {
      element.setAttribute(name, reduced(element.getAttribute(name) ?? ''))
    } catch {
      // A page that demands trusted types lets no plain text become a script's address.
      element.removeAttribute(name)
    }
  }
}

function reduced(address: string): string {
  if (!URL.canParse(address, location.href)) return ''
  const { protocol, origin, pathname } = new URL(address, location.href)
  return protocol === 'https:' ? origin + pathname : ''
}

function scriptAddresses(): string[] {
  const declared = all<HTMLScriptElement>(document, 'script[src]').map(({ src }) => src)
  const loaded = performance.getEntriesByType('resource').map(({ name }) => name)
  return [
    ...new Set([...declared, ...loaded.filter((address) => /\.m?js(?:[?#]|$)/iu.test(address))]),
  ]
}
