/** What a failure means for the plan that met it. */
import { oneOf } from '#bridge/shapes.ts'
import type { PlanNote } from '../plan-session.ts'

const isSourceRejection = oneOf([
  'PUBLISH_SOURCE_CHANGED',
  'ARTICLE_SOURCE_CHANGED',
  'ARTICLE_KEY_INVALID',
  'ARTICLE_KEY_REQUIRED',
])
const isOtherRefusal = oneOf([
  'PUBLISH_TITLE_INVALID',
  'PUBLISH_MATERIALS_REVIEW_REQUIRED',
  'PUBLISH_TITLE_REVIEW_REQUIRED',
  'PLATFORM_ACCOUNT_UNAVAILABLE',
  'PUBLISH_PLAN_TARGET_CHANGED',
])

const TEXTS = new Map([
  ['PUBLISH_TITLE_INVALID', '标题不符合平台要求，原稿保留并在下次检查其他新稿'],
  ['PUBLISH_SOURCE_CHANGED', '文章来源已变化，请暂停后编辑计划重新确认'],
  ['PLAN_ACCOUNT_CHANGED', '账号授权或绑定已变化，请暂停后编辑计划'],
  ['PUBLISH_MATERIALS_REVIEW_REQUIRED', '文章或素材已变化，下次重新检查'],
  ['PLAN_RESULT_PENDING', '上一轮入队结果待核实，原请求已保留'],
  ['PLANNING_SERVER_REQUIRED', '服务版本尚不支持周期计划'],
  ['SESSION_EXPIRED', '请重新登录客户端'],
])

/** The service has surely made no task of the request. Any other failure leaves that open. */
export function isDefiniteRefusal(code: string): boolean {
  return isSourceRejection(code) || isOtherRefusal(code)
}

/** A changed source or account needs the user. Everything else may pass by itself. */
export function failureNote(code: string): PlanNote {
  const named = isSourceRejection(code) ? 'PUBLISH_SOURCE_CHANGED' : code
  return {
    message: TEXTS.get(named) ?? '暂时无法核对计划，原稿与请求已保留',
    pausing: needsUser(named),
  }
}

const needsUser = oneOf([
  'PUBLISH_SOURCE_CHANGED',
  'PLAN_ACCOUNT_CHANGED',
  'PLATFORM_ACCOUNT_UNAVAILABLE',
])
