import { BILIBILI } from '../../../../core/settings/platforms.ts'
import { all, readableDocument } from '../../../../page/elements.ts'
import { attributeText } from '../../../../page/page-text.ts'
import type {
  PageDomSnapshot,
  RuntimeStateInput,
  SnapshotOmission,
} from '../../observer-contract.ts'
import { COLUMN_LIST, CREATOR_SHELL } from '../platforms/bilibili-frame.ts'
import { CHALLENGE_NAME, redactedMarkup, reducedAddress } from './markup-redaction.ts'

const MIB = 1024 * 1024
const FIRST_LIMITS = { documents: 9, documentLength: 2 * MIB, totalLength: 3 * MIB, scripts: 128 }
const LIMITS = { documents: 64, documentLength: 32 * MIB, totalLength: 32 * MIB, scripts: 512 }
const MAX_FRAMES = 16

const CHALLENGE_FRAME = /captcha|geetest|verify|qrcode/iu
const SCRIPT_ADDRESS = /\.m?js(?:[?#]|$)/iu

/** The redacted markup of the page and of its readable frames, for a failure report. */
export function domSnapshot({ platformKey, snapshotVersion }: RuntimeStateInput): PageDomSnapshot {
  const limits = snapshotVersion === 2 ? LIMITS : FIRST_LIMITS
  const documents: PageDomSnapshot['documents'] = []
  const scripts = new Set<string>()
  const omissions = new Set<SnapshotOmission>()
  let budget = limits.totalLength

  function capture(source: Document): void {
    if (documents.length >= limits.documents || budget <= 0) {
      omissions.add('document-size-limit')
      return
    }
    if (all(source, '*').some((element) => element.shadowRoot)) {
      omissions.add('shadow-dom-not-serialized')
    }
    const url = reducedAddress(source.URL)
    const { html, hadJson } = redactedMarkup(
      source,
      (element) => platformKey === 'bilibili' && isBilibiliListBody(element, url),
    )
    if (hadJson) omissions.add('runtime-json-redacted')

    const loaded = loadedScripts(source)
    if (!loaded) omissions.add('resource-timing-unavailable')
    for (const { src } of all<HTMLScriptElement>(source, 'script[src]')) scripts.add(src)
    for (const address of loaded ?? []) scripts.add(address)

    const kept = html.slice(0, Math.min(limits.documentLength, budget))
    budget -= kept.length
    documents.push({ frame: documents.length, url, html: kept, truncated: kept !== html })

    const frames = all<HTMLIFrameElement>(source, 'iframe')
    for (const frame of frames.slice(0, MAX_FRAMES)) captureFrame(frame)
    if (frames.length > MAX_FRAMES) omissions.add('frame-count-limit')
  }

  function captureFrame(frame: HTMLIFrameElement): void {
    if (CHALLENGE_FRAME.test(attributeText(frame, ['id', 'class', 'title', 'src']))) {
      omissions.add('verification-frame-redacted')
      return
    }
    const source = readableDocument(frame)
    if (source) capture(source)
    else omissions.add('cross-origin-frame')
  }

  capture(document)
  if (scripts.size > limits.scripts) omissions.add('script-discovery-limit')
  return {
    schema: 1,
    documents,
    scripts: [...scripts].slice(0, limits.scripts),
    omissions: [...omissions],
  }
}

/** Also those whose element the page has removed since. */
function loadedScripts(source: Document): string[] | undefined {
  try {
    const resources = source.defaultView?.performance.getEntriesByType('resource')
    return resources?.map(({ name }) => name).filter((name) => SCRIPT_ADDRESS.test(name))
  } catch {
    return undefined
  }
}

/** Bilibili's lists name their captcha library on the body, whether a challenge shows or not. */
function isBilibiliListBody(element: Element, url: string): boolean {
  const lists = [CREATOR_SHELL, COLUMN_LIST].map((path) => `https://${BILIBILI.creatorHost}${path}`)
  if (!element.matches('body') || element.id || !lists.includes(url)) return false
  return [...element.classList]
    .filter((name) => CHALLENGE_NAME.test(name))
    .every((name) => name === 'risk-captcha-adapt-pc' || name === 'risk-captcha-adapt')
}
