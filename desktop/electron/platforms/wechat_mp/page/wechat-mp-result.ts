/** After the last click: how the article stands, and the one link that leads on to it. */
import { addressIn } from '../../../page/elements.ts'
import { canonicalText } from '../../../page/page-text.ts'
import type { Refusal } from '../../kit/common-commands.ts'
import { clickTarget } from '../../kit/page/controls.ts'
import { refusal, wordsOf } from '../../kit/page/page-basics.ts'
import type { ResultTarget } from '../../kit/staged/staged-commands.ts'
import {
  isWechatMpPublicationHistory,
  isWechatMpPublicationHome,
  publicWechatMpNavigationUrl,
  soleParameter,
} from '../wechat-mp-addresses.ts'
import type { ReviewState, WechatMpResultRequest } from '../wechat-mp-commands.ts'
import { openDialogs } from './wechat-mp-dialog.ts'
import { fields } from './wechat-mp-fields.ts'
import { rowAround, titleElements } from './wechat-mp-history.ts'
import { finalIntentOf } from './wechat-mp-marks.ts'
import { childrenOf, shown } from './wechat-mp-page.ts'

const MENU_PARAMETERS = new Set(['sub', 'begin', 'count', 'token', 'lang'])

type Row = NonNullable<ReturnType<typeof rowAround>>

export function resultStatus(request: WechatMpResultRequest, address: string): ReviewState {
  const found = findRow(request, address)
  return 'status' in found ? { ready: true, status: found.status } : found
}

/** From the home page to the history, and there from the article's row to its page. */
export function resultTarget(request: WechatMpResultRequest, address: string): ResultTarget {
  const page = new URL(address)
  const offer = (link: HTMLElement, step: string, url?: string): ResultTarget => {
    if ((request.step ?? step) !== step) return refusal('stage')
    const target = clickTarget(link, 'open-result', step)
    return target ? { ...target, ...(url && { url }) } : refusal('covered')
  }
  if (isWechatMpPublicationHome(address) && hasPassed(request)) {
    const [entry, another] = request.allowHistory ? historyEntries(page) : []
    return entry && !another ? offer(entry, 'history') : refusal(another ? 'ambiguous' : 'missing')
  }
  const row = findRow(request, address)
  if (!('status' in row)) return row
  if (row.status !== 'published') return refusal(row.status)
  const links = articleLinks(row.element, request.title, page)
  const [first] = links
  if (!first) return refusal('missing')
  return links.every(({ url }) => url === first.url)
    ? offer(first.link, 'result', first.url)
    : refusal('ambiguous')
}

function findRow(request: WechatMpResultRequest, address: string): Refusal | Row {
  if (!hasPassed(request)) return refusal('intent')
  const { submittedAt = Number.NaN, now = Date.now() } = request
  const { titles, bodies } = fields()
  const isBusy = titles.length + bodies.length + openDialogs().length > 0
  if (isBusy || !isHistoryList(address)) return refusal('result-page')
  const rows = titleElements(request.title).flatMap(
    (title) => rowAround(title, { submittedAt, now }) ?? [],
  )
  const [row, another] = rows
  return row && !another ? row : refusal(another ? 'ambiguous' : 'missing')
}

function hasPassed({ nonce, confirmed }: WechatMpResultRequest): boolean {
  return Boolean(nonce) && (confirmed === true || finalIntentOf(nonce) !== undefined)
}

function articleLinks(scope: ParentNode, title: string, page: URL) {
  const readsTitle = (element: Element) => wordsOf(element) === canonicalText(title)
  return shown('a[href]', scope)
    .filter((link) => readsTitle(link) || childrenOf(link, 'span').filter(readsTitle).length === 1)
    .flatMap((link) => {
      const url = publicWechatMpNavigationUrl(addressIn(link, 'href', page)?.href ?? '')
      return url ? { link, url } : []
    })
}

function historyEntries(page: URL): HTMLElement[] {
  return shown('a#menu_10126').filter((entry) => {
    const url = addressIn(entry, 'href', page)
    const names = [...(url?.searchParams.keys() ?? [])]
    return url && isHistoryList(url.href) && names.every((name) => MENU_PARAMETERS.has(name))
  })
}

function isHistoryList(address: string): boolean {
  return isWechatMpPublicationHistory(address) && soleParameter(new URL(address), 'sub') === 'list'
}
