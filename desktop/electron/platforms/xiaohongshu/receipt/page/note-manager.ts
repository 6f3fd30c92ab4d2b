import { all, only } from '../../../../page/elements.ts'
import { allShown, shown, type ShownRule } from '../../shared/page/shown.ts'
import { must } from '../../shared/refused.ts'
import { isManager } from '../creator-addresses.ts'

export const SHOWN: ShownRule = { inHidden: false }
export const MAX_ELEMENTS = 10_000
export const ROOT = '.notes-container'
export const SELECTED = '.tab-item--active'

const DIALOGS = '[role="dialog"],[aria-modal="true"],dialog[open],.d-modal'
const LOGIN_AREAS = '[class*="login"],[id*="login"],[class*="captcha"]'
const BUSY = '.note-manager-skeleton-loading,.edit-loading,[aria-busy="true"]'
const LOGIN_FIELD = /手机号|短信验证码|手机验证码|登录密码/u
const LOGIN_TEXT =
  /手机号登录|手机登录|扫码登录|验证码登录|登录或注册|请先登录|重新登录|登录已过期/u
const CHALLENGE_TEXT = /安全验证|身份验证|拖动滑块|验证码|访问验证/u
const CHALLENGE_ADDRESS = /captcha|challenge|geetest|verification/iu

export interface NoteManager {
  root: HTMLElement
  publishedTab: HTMLElement
  isSelected: boolean
  /** Whether the page is still the one that was found. */
  isUnchanged(): boolean
}

/** The note manager with its tabs, when nothing stands in front of it. Refuses otherwise. */
export function requireNoteManager(): NoteManager {
  must(isManager(location.href), 'manager-url')
  must(document.readyState !== 'loading', 'manager-loading')
  must(!asksForLogin(), 'login-required')
  must(!asksForVerification(), 'verification-required')
  must(allShown(document, DIALOGS, SHOWN).length === 0, 'dialog-open')

  const root = only(all(document, ROOT))
  must(root && shown(root, SHOWN), 'manager-root')
  must(all(root, '*').length <= MAX_ELEMENTS, 'manager-limit')
  must(!root.matches(BUSY) && allShown(root, BUSY, SHOWN).length === 0, 'manager-loading')
  const list = only(allShown(root, '.tab-list', SHOWN))
  const tabs = list ? allShown(list, '.tab-item', SHOWN) : []
  const publishedTab = only(tabs.filter(isPublishedTab))
  const selectedTab = only(tabs.filter((tab) => tab.matches(SELECTED)))
  must(publishedTab && selectedTab, 'tabs-ambiguous')

  const isSamePage = pinPage(root, ROOT)
  const isUnchanged = () => isSamePage() && shown(publishedTab, SHOWN)
  return { root, publishedTab, isSelected: publishedTab === selectedTab, isUnchanged }
}

export function isPublishedTab(tab: Element): boolean {
  return tab.textContent.trim() === '已发布'
}

/** Answers a test of whether document, address and the one root have stayed the same. */
export function pinPage(root: Element, selector: string): () => boolean {
  const { documentElement, body } = document
  const { href } = location
  return () =>
    document.documentElement === documentElement &&
    document.body === body &&
    location.href === href &&
    only(all(document, selector)) === root
}

function asksForLogin(): boolean {
  const isLoginField = (input: HTMLInputElement) =>
    input.type === 'password' || LOGIN_FIELD.test(`${input.placeholder} ${input.ariaLabel}`)
  return (
    allShown<HTMLInputElement>(document, 'input', SHOWN).some(isLoginField) ||
    says(LOGIN_AREAS, LOGIN_TEXT)
  )
}

function asksForVerification(): boolean {
  const isChallenge = ({ src }: HTMLIFrameElement) => {
    const url = URL.parse(src)
    return url !== null && CHALLENGE_ADDRESS.test(url.host + url.pathname)
  }
  const frames = allShown<HTMLIFrameElement>(document, 'iframe', SHOWN)
  return says(`${DIALOGS},${LOGIN_AREAS}`, CHALLENGE_TEXT) || frames.some(isChallenge)
}

function says(selector: string, words: RegExp): boolean {
  return allShown(document, selector, SHOWN).some((area) => words.test(area.innerText))
}
