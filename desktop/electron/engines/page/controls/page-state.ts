import type { MonitorRuntime, PageState } from '../../page-contract.ts'
import { captionOf, closestAny, isEnabled, isPresent, queryAll } from '../chat-page.ts'
import { findAnswers } from '../conversation/conversation.ts'
import type { Dialect } from '../dialect.ts'

const LOGIN_CAPTION =
  /^(?:登\s*录|立即登录|马上登录|未登录|登录体验|登录后使用|登录[/／]注册|log ?in|sign in|sign in to continue)$/iu
const LOGOUT_CAPTION = /^(?:退出登录|退出账号|log ?out|sign out)$/iu

export async function probePage(runtime: MonitorRuntime, dialect: Dialect): Promise<PageState> {
  const inspect = () => inspectPage(runtime, dialect)
  return dialect.awaitPage ? dialect.awaitPage(inspect(), inspect, runtime) : inspect()
}

function inspectPage(runtime: MonitorRuntime, dialect: Dialect): PageState {
  const { selectors } = runtime
  const answers = findAnswers(runtime, dialect)
  const findOwn = (wanted: readonly string[]) =>
    queryAll(wanted).filter((found) => !answers.some((answer) => answer?.contains(found)))
  const captions = findOwn(['button', 'a', '[role="button"]', ...selectors.guest])
    .filter((control) => isPresent(control))
    .map(captionOf)
  const isOwnMarker = (marker: HTMLElement) =>
    isPresent(marker) && !closestAny(marker, selectors.guest) && namesAccount(marker)
  return {
    url: location.href,
    loginRequired:
      captions.some((caption) => LOGIN_CAPTION.test(caption)) ||
      findOwn(selectors.guest).some(isOnScreen),
    logout: captions.some((caption) => LOGOUT_CAPTION.test(caption)),
    identity: findOwn(selectors.identity).some(isOwnMarker),
    composer: queryAll(selectors.composer).some(
      (composer) => isPresent(composer) && isEnabled(composer),
    ),
    challenge: findOwn(selectors.challenge).some(isOnScreen),
    requestFailed: dialect.requestFailed?.() ?? false,
  }
}

/** Guests get a name and a picture too. */
function namesAccount(marker: HTMLElement): boolean {
  const name = captionOf(marker)
  if (name && !/登录|游客|guest|login|sign in/iu.test(name)) return true
  const image = marker.matches('img') ? marker : marker.querySelector('img')
  const source = image?.getAttribute('src')
  return !!source && !/default|placeholder|guest/iu.test(source)
}

/** Sites park their login forms and challenges outside the viewport. */
function isOnScreen(element: Element): boolean {
  const { left, top, right, bottom } = element.getBoundingClientRect()
  return isPresent(element) && right > 0 && bottom > 0 && left < innerWidth && top < innerHeight
}
