/** What a control's label tells about clicking it. The host and its page functions judge alike. */

const HAZARDOUS =
  /删除|移入回收站|撤回|下架|注销|解绑|退出登录|切换账号|付费|充值|打赏|购买|支付|开通会员|投流|加热|推广费|清空|举报|投诉/u
const SUBMIT_LIKE =
  /^(?:立即)?(?:发布|发表|提交|发送|确认发布|确认发表|确认并发布|继续发表|预览并发布|保存并发布|发表并群发|群发|发表文章|发布文章|发布作品|发布笔记|高清发布)$/u
const NAVIGATION_ONLY =
  /^(?:作品发布|去发布|发布作品入口|内容管理|作品管理|文章管理|图文管理|创作首页|创作服务|首页|存草稿|保存草稿|暂存|暂存离开|草稿箱|仅预览|预览|取消|返回)$/u
const PUBLISHES = /^(?!暂不|不|取消|放弃|稍后|关闭|去).*(?:发布|发表|提交|发送|群发|投稿)$/u
const CONFIRMS = /^(?:确定|确认|继续|是)$/u
const TRIES_AGAIN = /重试|再试|重新|再次|再发/u
const SIGN_IN =
  /^(?:登录|注册|登录\/注册|立即登录|去登录|扫码登录|手机登录|切换账号|其他方式登录)$/u

/** Destroys something, costs money or changes the account. */
export function isHazardousAiTargetText(text: string): boolean {
  return HAZARDOUS.test(compact(text))
}

export function isSubmitLikeAiTargetText(text: string): boolean {
  return SUBMIT_LIKE.test(compact(text))
}

/** On Douyin's upload page, which has no form yet, this button takes a video. Elsewhere it publishes. */
export function isUploadEntryText(text: string): boolean {
  return compact(text) === '高清发布'
}

/** Stands near a publish button and publishes nothing. */
export function isNavigationOnlyAiTargetText(text: string): boolean {
  return NAVIGATION_ONLY.test(compact(text))
}

/** In a dialog, such as 继续发布: it gets rid of the dialog by publishing. */
export function isPublishingAnswerText(text: string): boolean {
  return PUBLISHES.test(compact(text))
}

export function isConfirmationText(text: string): boolean {
  return CONFIRMS.test(compact(text))
}

/** After a publish click it may send the post a second time: perhaps only the first answer was lost. */
export function isRetryText(text: string): boolean {
  return TRIES_AGAIN.test(compact(text))
}

export function isSignInText(text: string): boolean {
  return SIGN_IN.test(compact(text))
}

function compact(text: string): string {
  return text.replace(/\s/gu, '')
}
