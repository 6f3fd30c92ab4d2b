/** What keeps an account from writing or publishing an article, as the back office shows it. */
import { all } from '../../../page/elements.ts'
import { canonicalText } from '../../../page/page-text.ts'
import { BUTTONS } from '../../kit/page/controls.ts'
import { wordsOf } from '../../kit/page/page-basics.ts'
import { creatorPath, isLandingPath, SHORT_POST_PATH } from '../sohu-addresses.ts'
import type { Blocker, Obstacle } from '../sohu-commands.ts'
import {
  ARTICLE_SCOPE,
  findLabelled,
  isTagged,
  platformText,
  platformVisible,
  shown,
} from './sohu-controls.ts'

const DIALOGS = '[role="dialog"],.el-dialog,.mt-dialog,.mp-dialog'
const DIALOG_NOTICES =
  '.el-dialog__title,.dialog-title,.dialog-content,[role="heading"],h1,h2,h3,p,div,span'
const ALERTS = `${DIALOGS},[role="alert"],.ant-message-error,.el-message--error,.toast-error,.error-message`

const SIGN_UP_REJECTED = /^抱歉[，,]?您申请的搜狐号未通过审核[!！。]?$/u
const ASKS_FOR_VERIFICATION = /验证码|安全验证|扫码验证|身份验证|操作频繁/u
const MISSING_PAGE_TITLE = /^搜狐(?:公众平台|号)404页面提示$/u
const MISSING_PAGE =
  /^(?:抱歉[，,]该页面暂时无法访问|(?:您访问的)?(?:页面|网页)(?:不存在|未找到|找不到))[。.!！]?$/u

const NO_REAL_NAME: Obstacle = { blocker: 'real-name-required' }

/** The first that holds counts: a dialog about the real name may well mention a verification. */
export function findObstacle(path: string, draftOnly: boolean): Obstacle | undefined {
  if (isSignUpRejected()) {
    return { blocker: 'account-review-rejected', promptType: 'account-review-rejected' }
  }
  if (shown(document, DIALOGS).some(asksForRealName)) return NO_REAL_NAME
  if (!draftOnly && hasRestrictedFooter()) return NO_REAL_NAME
  if (shown(document, ALERTS).some(asksForVerification)) return { verification: true }
  if (path === '' && offersSignIn()) return { login: true }
  return isLandingPath(path) && offersShortPostsOnly() ? NO_REAL_NAME : undefined
}

/** What the platform may open in place of the article editor. */
export function findWrongPage(path: string): Blocker | undefined {
  if (path === SHORT_POST_PATH) return 'unsupported-content-type'
  if (!MISSING_PAGE_TITLE.test(canonicalText(document.title))) return undefined
  const notices = shown(document, '.module-main .right > p,h1,h2,[role="alert"]')
  return notices.some((notice) => MISSING_PAGE.test(platformText(notice)))
    ? 'page-not-found'
    : undefined
}

/** The editor takes a draft, but its publish button is switched off. */
export function hasRestrictedFooter(): boolean {
  const hints = findLabelled(
    document,
    '.item-btn-wrapper .button-list > .rest-number',
    '未实名暂无法发布文章去实名认证',
  )
  return hints.some((hint) => {
    const footer = hint.parentElement ?? hint
    const buttons = findLabelled(footer, ':scope > .publish-report-btn.disable-button', '发布')
    return (
      findLabelled(hint, ':scope > span.link', '去实名认证').length > 0 &&
      buttons.some((button) => isTagged(button, 'content-button-commit'))
    )
  })
}

function isSignUpRejected(): boolean {
  // Every command comes by here: the costly look at all labels is taken only when it may find something.
  if (!wordsOf(document.body).includes('重选注册类型')) return false
  const labels = noticeTexts(document, 'button,a,span,div,p,h1,h2,h3')
  return (
    labels.some((label) => SIGN_UP_REJECTED.test(label)) &&
    ['修改注册信息', '重选注册类型'].every((action) => labels.includes(action))
  )
}

function asksForRealName(dialog: HTMLElement): boolean {
  const actions = findLabelled(dialog, `${BUTTONS},a,span`, '去认证', '去实名认证', '立即实名认证')
  return noticeTexts(dialog, DIALOG_NOTICES).some(
    (text) =>
      text === '您的账号未实名' ||
      (text.startsWith('仅支持发布动态') && text.length <= 200) ||
      (text === '实名认证可解锁发布文章、视频和更多权益' && actions.length > 0),
  )
}

function asksForVerification(alert: HTMLElement): boolean {
  const text = platformText(alert)
  return text.length <= 500 && ASKS_FOR_VERIFICATION.test(text)
}

function offersSignIn(): boolean {
  const controls = findLabelled(
    document,
    '#head-login :is([data-role="login-btn"],.login-sohu)',
    '登录',
  )
  return controls.length > 0 && !document.querySelector(ARTICLE_SCOPE)
}

/** Until an account has a real name, its publish link leads to short posts. */
function offersShortPostsOnly(): boolean {
  const actions = findLabelled(document, `${BUTTONS},a`, '实名认证', '立即实名认证', '去实名认证')
  const links = findLabelled(document, 'a[href]', '发布', '发布内容') as HTMLAnchorElement[]
  return actions.length > 0 && links.some(({ href }) => creatorPath(href) === SHORT_POST_PATH)
}

function noticeTexts(root: ParentNode, selector: string): string[] {
  return all(root, selector)
    .filter((notice) => platformVisible(notice) && !notice.querySelector(ARTICLE_SCOPE))
    .map(platformText)
}
