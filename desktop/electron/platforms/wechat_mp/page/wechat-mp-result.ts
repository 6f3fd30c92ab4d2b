/** After the last click: how the article stands, and the one link that leads on to it. */
import { addressIn } from '../../../page/elements.ts'
import { canonicalText } from '../../../page/page-text.ts'
import type { Refusal } from '../../kit/common-commands.ts'
import { clickTarget } from '../../kit/page/controls.ts'
import { refuse, wordsOf } from '../../kit/staged/page/staged-page.ts'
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
  if (!isHome && row?.status !== 'published') return refuse(row?.status ?? 'row-unconfirmed')
  const page = new URL(address)
  const isOtherStep = (step: string) => (request.step ?? step) !== step

  const links = articleLinks(row?.element ?? document, request.title, page)
  const [first] = links
  if (!first) {
    const [entry, another] = isHome && request.allowHistory ? historyEntries(page) : []
    if (another) return refuse('ambiguous')
    const target = entry && clickTarget(entry, 'open-result', 'history')
    if (!target) return refuse('missing')
    return isOtherStep('history') ? refuse('stage') : target
  }
  if (links.some(({ url }) => url !== first.url)) return refuse('ambiguous')
  if (isOtherStep('result')) return refuse('stage')
  const target = clickTarget(first.link, 'open-result', 'result')
  return target ? { ...target, url: first.url } : refuse('covered')
}

function findArticle(request: WechatMpResultRequest, address: string): Finding {
  const { nonce, confirmed, submittedAt = Number.NaN, now = Date.now() } = request
  if (!nonce || (confirmed !== true && !finalIntentOf(nonce))) return refuse('intent')
  const isHome = isWechatMpPublicationHome(address)
  const isHistory = isHistoryList(address)
  const { titles, bodies } = fields()
  const isBusy = titles.length + bodies.length + openDialogs().length > 0
  if (isBusy || !(isHome || isHistory)) return refuse('result-page')
  if (isHome || !Number.isFinite(submittedAt)) return { isHome }
  const [title, another] = titleElements(request.title)
  if (!title || another) return refuse(title ? 'ambiguous' : 'missing')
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
