import { failuresFrom } from '../core/failure-table.ts'

/** What working with bound accounts tells the user, by what went wrong. One code may have several texts. */
const FAILURES = {
  noLogin: ['SESSION_REQUIRED', '请重新登录客户端'],
  loginChanged: ['SESSION_CHANGED', '登录账号已变化，请刷新页面'],
  notClient: ['CLIENT_REQUIRED', '请使用客户端账号登录'],

  requestChanged: ['AUTH_REQUEST_CHANGED', '同一授权请求不能更换账号或平台'],
  nameChanged: ['AUTH_REQUEST_CHANGED', '已保存的授权不能在重试时更换账号名称'],
  busy: ['AUTH_IN_PROGRESS', '请先完成或取消当前授权'],
  busyElsewhere: ['AUTH_IN_PROGRESS', '该平台正在另一个窗口授权，请先完成或取消'],
  platformMismatch: ['PLATFORM_MISMATCH', '账号所属平台不匹配'],
  operationMissing: ['AUTH_NOT_FOUND', '授权任务不存在，请重新打开授权窗口'],
  credentialMissing: ['CREDENTIAL_MISSING', '当前电脑没有此账号的登录凭证，请重新授权'],

  limitReached: [
    'PLATFORM_ACCOUNT_LIMIT_REACHED',
    '本机该平台账号已达上限，请管理本机账号，或联系管理员调整上限；其他电脑的账号不占用本机名额。',
  ],
  limitReachedMeanwhile: [
    'PLATFORM_ACCOUNT_LIMIT_REACHED',
    '本机该平台账号已达上限，请先管理本机账号；其他电脑不占用本机名额。',
  ],
  boundAccountChanged: ['ACCOUNT_CHANGED', '账号已解绑或发生变化，请返回列表刷新后重试'],
  replacedMissing: ['ACCOUNT_NOT_FOUND', '账号已解绑或不存在，请刷新列表'],
  replacedUnbound: ['ACCOUNT_UNBOUND', '该账号已解绑，请重新添加'],
  replacedElsewhere: [
    'ACCOUNT_NOT_LOCAL',
    '此账号未在本机授权，请添加本机账号，不会换绑其他电脑的账号',
  ],
  removedMissing: ['ACCOUNT_NOT_FOUND', '账号不存在，请刷新列表'],
  removedElsewhere: ['ACCOUNT_NOT_LOCAL', '此账号未在本机授权，不会解绑其他电脑的账号'],
  accountMissing: ['ACCOUNT_NOT_FOUND', '账号不存在或不属于当前用户，请刷新账号列表'],
  taskAccountChanged: [
    'ACCOUNT_CHANGED',
    '原绑定账号已变化，请到账号授权核对，不要用其他账号重发文章',
  ],
  examMissing: ['INVALID_REQUEST', '此平台没有转正答题入口'],
  probeMissing: ['INVALID_REQUEST', '此平台没有资格预检'],

  listInvalid: ['INVALID_SERVER_RESPONSE', '账号列表响应无效，请刷新后重试'],
  listUnusable: ['INVALID_SERVER_RESPONSE', '账号列表响应无效'],
  accountInvalid: ['INVALID_SERVER_RESPONSE', '账号同步响应无效，请重试'],
  syncMismatch: ['INVALID_SERVER_RESPONSE', '账号同步结果不匹配，请重试'],
  unbindMismatch: ['INVALID_SERVER_RESPONSE', '解绑结果不匹配，请刷新后重试'],
} as const

export type AuthFailure = keyof typeof FAILURES

export const authFailure = failuresFrom(FAILURES)
