import type { PlatformKey } from '#bridge/platforms.ts'
import {
  BAIJIAHAO,
  BILIBILI,
  CSDN,
  CTRIP,
  DAYU,
  DOUYIN,
  NETEASE,
  SOHU,
  TOUTIAO,
  WECHAT_MP,
  XIAOHONGSHU,
  ZHIHU,
} from '../../../core/settings/platforms.ts'
import { all } from '../../../page/elements.ts'
import { isHitAtCentre } from '../../../page/hit-test.ts'
import { shownText, withoutBlanks } from '../../../page/page-text.ts'
import {
  allVisible,
  CONCEALED,
  HANDOFF_NOTICE,
  isVisible,
  type VisibilityRule,
} from '../../../page/visibility.ts'
import type { GuideDismissal } from '../observer-contract.ts'

const GUIDE_HOSTS: Readonly<Record<string, readonly string[]>> = {
  zhihu: [ZHIHU.columnHost, ZHIHU.creatorHost],
  sohu: [SOHU.creatorHost],
  netease: [NETEASE.creatorHost],
  xiaohongshu: [XIAOHONGSHU.creatorHost],
  ctrip: [CTRIP.creatorHost],
  toutiao: [TOUTIAO.creatorHost],
  baijiahao: [BAIJIAHAO.creatorHost],
  dayu: [DAYU.creatorHost],
  wechat_mp: [WECHAT_MP.creatorHost],
  bilibili: [BILIBILI.creatorHost],
  csdn: [CSDN.editorHost, CSDN.creatorHost],
  douyin: [DOUYIN.creatorHost],
} satisfies Record<PlatformKey, string[]>

const SHOWN: VisibilityRule = { outside: `${CONCEALED}, [inert]`, opacity: true, inherited: true }

const CONTROLS = 'button, [role="button"], .w-btn, .ant-btn'
const ACKNOWLEDGE_LABEL =
  /^(?:我知道了|知道了|知道啦|我明白了|明白了|立即体验|去看看|完成引导|跳过引导|关闭引导)$/u
const CLOSE_CONTROLS = '.ant-modal-close, .el-dialog__headerbtn, .vui_dialog--close'
const CLOSE_LABEL = /^(?:关闭|close|×|✕|x)$/iu

/** Guides by construction. */
const GUIDES = [
  '.w-menu_guide, .widgets-guide, .contents-publish_guide, .content-list-guide',
  '.contents-publish-content-guideModal_message, .article-write_box-newTip',
  '.introjs-tooltip, .driver-popover',
].join(', ')

/** Guides only when their words say so. */
const DIALOGS = [
  '[role="dialog"], .ant-modal, .el-dialog, .vui_dialog--content, .weui-desktop-dialog',
  '.modal-dialog, .contents-publish-content_list_item',
].join(', ')

const GUIDE_WORDING = [
  /功能(?:介绍|优化|更新|升级)/u,
  /新(?:版|功能|手)(?:介绍|提示|引导|指引|体验|升级)/u,
  /操作(?:引导|指引)/u,
  /使用(?:指南|引导|指引)/u,
  /改版升级|欢迎使用/u,
  /(?:模块|数据|作品).{0,10}升级啦/u,
  /(?:现在可以支持|可以查看).{0,12}啦/u,
]

/** Consent, money, verification, deletion and publication are the user's alone. */
const REFUSAL_WORDS =
  /同意|协议|隐私|条款|授权|付费|支付|购买|扣费|实名认证|验证|扫码|删除|撤回|取消发布|确认发布|确认发表|提交审核/u

const MAX_GUIDE_LENGTH = 1600
const MORE_THAN_WORDS = 'input, textarea, select, [contenteditable], iframe, canvas'

type GuidedDocument = Document & { __vyrPublishingDismissedGuides?: WeakSet<Element> }

/** Closes at most one overlay that only informs. In doubt it clicks nothing. */
export default function dismissPublishingGuides(
  _command: string,
  input?: { platformKey?: string } | null,
): GuideDismissal {
  if (!isGuideHost(input?.platformKey)) return { dismissed: false }

  const clicked = ((document as GuidedDocument).__vyrPublishingDismissedGuides ??= new WeakSet())
  // What was added last lies on top. Every command looks, so only a guide's own buttons are read.
  const controls = all(document, `:is(${GUIDES}, ${DIALOGS}) :is(${CONTROLS})`).toReversed()
  const control = [...controls.filter(acknowledges), ...controls.filter(closes)].find(
    (candidate) => !clicked.has(candidate) && isUsable(candidate) && endsGuide(candidate),
  )
  if (!control) return { dismissed: false }
  clicked.add(control)
  control.click()
  return { dismissed: true, kind: 'informational-guide' }
}

function isGuideHost(platformKey = ''): boolean {
  const { origin } = new URL(document.URL)
  const hosts = Object.hasOwn(GUIDE_HOSTS, platformKey) ? GUIDE_HOSTS[platformKey] : undefined
  return hosts?.some((host) => origin === `https://${host}`) ?? false
}

function acknowledges(control: Element): boolean {
  return ACKNOWLEDGE_LABEL.test(withoutBlanks(shownText(control)))
}

function closes(control: Element): boolean {
  const label = control.getAttribute('aria-label') || shownText(control)
  return control.matches(CLOSE_CONTROLS) || CLOSE_LABEL.test(withoutBlanks(label))
}

function isUsable(control: HTMLElement): boolean {
  if (control.matches(':disabled, [aria-disabled="true"]')) return false
  if (control.closest(`article, [contenteditable], textarea, ${HANDOFF_NOTICE}`)) return false
  return isVisible(control, SHOWN) && isHitAtCentre(control)
}

function endsGuide(control: Element): boolean {
  const guide = control.closest(GUIDES)
  const scope = guide ?? control.closest(DIALOGS)
  if (!scope || !isVisible(scope, SHOWN) || scope.querySelector(MORE_THAN_WORDS)) return false

  const text = withoutBlanks(shownText(scope))
  if (text.length > MAX_GUIDE_LENGTH || REFUSAL_WORDS.test(text)) return false
  if (!guide && !GUIDE_WORDING.some((wording) => wording.test(text))) return false
  // With any other button the dialog offers a choice.
  return allVisible(scope, CONTROLS, SHOWN).every((other) => acknowledges(other) || closes(other))
}
