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

type Finding = Refusal | { isHome: boolean; row?: ReturnType<typeof rowAround> }

export function resultStatus(request: WechatMpResultRequest, address: string): ReviewState {
  const found = findArticle(request, address)
  if ('ready' in found) return found
  return found.row ? { ready: true, status: found.row.status } : { ready: false }
}

export function resultTarget(request: WechatMpResultRequest, address: string): ResultTarget {
  const found = findArticle(request, address)
  if ('ready' in found) return found
  const { isHome, row } = found
  if (!isHome && row?.status !== 'published') return refusal(row?.status ?? 'row-unconfirmed')
  const page = new URL(address)
  const isOtherStep = (step: string) => (request.step ?? step) !== step

  const links = articleLinks(row?.element ?? document, request.title, page)
  const [first] = links
  if (!first) {
    const [entry, another] = isHome && request.allowHistory ? historyEntries(page) : []
    if (another) return refusal('ambiguous')
    const target = entry && clickTarget(entry, 'open-result', 'history')
    if (!target) return refusal('missing')
    return isOtherStep('history') ? refusal('stage') : target
  }
  if (links.some(({ url }) => url !== first.url)) return refusal('ambiguous')
  if (isOtherStep('result')) return refusal('stage')
  const target = clickTarget(first.link, 'open-result', 'result')
  return target ? { ...target, url: first.url } : refusal('covered')
}

function findArticle(request: WechatMpResultRequest, address: string): Finding {
  const { nonce, confirmed, submittedAt = Number.NaN, now = Date.now() } = request
  if (!nonce || (confirmed !== true && !finalIntentOf(nonce))) return refusal('intent')
  const isHome = isWechatMpPublicationHome(address)
  const isHistory = isHistoryList(address)
  const { titles, bodies } = fields()
  const isBusy = titles.length + bodies.length + openDialogs().length > 0
  if (isBusy || !(isHome || isHistory)) return refusal('result-page')
  if (isHome || !Number.isFinite(submittedAt)) return { isHome }
  const [title, another] = titleElements(request.title)
  if (!title || another) return refusal(title ? 'ambiguous' : 'missing')
  return { isHome, row: rowAround(title, { submittedAt, now }) }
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
