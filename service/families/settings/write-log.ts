import type { MiddlewareHandler } from 'hono'
import type { ServiceContext, ServiceEnv, WriteDescription } from '../../http.ts'
import type { Store } from '../../store.ts'
import { logOperation } from '../accounts/operation-logs.ts'

/** Sent like writes, but they only ask, report that work goes on, or carry a piece of a file. */
const UNLOGGED = [
  /\/(?:list|poll|history|progress|evidence|quotes|preview|preview-draft|material-preflight)$/u,
  /\/(?:device-activity|device-session|ai-assist|desktop-click|bundle|monitor-control\/results)$/u,
]

/** By address; the first that matches names the write. */
const SUBJECTS: [address: RegExp, category: string, subject: string][] = [
  [/\/api-keys/u, 'settings', 'API Key'],
  [/^\/desktop\/\w+-settings/u, 'settings', '本机同步 Key'],
  [/^\/settings\/llm/u, 'settings', '模型配置'],
  [/^\/settings\/oss/u, 'storage', '云存储配置'],
  [/^\/settings\/desktop-update/u, 'settings', '客户端升级说明'],
  [/^\/settings\/knowledge/u, 'knowledge', '知识条目'],
  [/^\/settings\/official-media-api/u, 'media', '媒体 API 配置'],
  [/^\/settings\/(?:platform-)?brand/u, 'settings', '品牌资料'],
  [/^\/settings/u, 'settings', '系统设置'],
  [/^\/credits/u, 'settings', '算力价格'],
  [/^\/official-media\/admin\/(?:resources|catalog|pricing)/u, 'media', '媒体目录'],
  [/^\/official-media/u, 'media', '媒体投稿'],
  [/^\/auth/u, 'auth', '登录信息'],
  [/^\/brand-keywords|^\/generation\/keywords/u, 'keyword', '关键词与提问词'],
  [/^\/brand-evaluations/u, 'brand-evaluation', '品牌诊断评估'],
  [/^\/album/u, 'album', '企业相册'],
  [/^\/command/u, 'command', '生文指令'],
  [/^\/(?:generation|image-text|optimization)/u, 'article', '文章'],
  [/^\/(?:desktop\/)?monitor/u, 'monitor', '监控任务'],
  [/^\/platform-accounts/u, 'platform', '平台账号'],
  [/^\/(?:desktop\/publish|publishing|douyin-shares)/u, 'publishing', '发布任务'],
  [/domain/u, 'website-domain', '域名申请'],
  [/^\/website/u, 'website', '企业官网'],
  [/^\/error-logs/u, 'error', '错误日志'],
]

const VERBS: Partial<Record<string, string>> = {
  POST: '提交',
  PUT: '保存',
  PATCH: '更新',
  DELETE: '删除',
}

/**
 * Every write that a signed-in account has carried out becomes one operation log here. What it sent
 * is never looked at: that may be a password or a key.
 */
export function logWrites(store: Store): MiddlewareHandler<ServiceEnv> {
  return async (c, next) => {
    await next()
    const account = c.get('account')
    if (!account || !c.res.ok) return
    const description = c.get('write') ?? describeByAddress(c.req.method, c.req.path)
    if (description) logOperation(store, account, description)
  }
}

/** For a route that can tell more of its write than the address does. */
export function describeWrite(c: ServiceContext, description: WriteDescription): void {
  c.set('write', description)
}

function describeByAddress(method: string, path: string): WriteDescription | undefined {
  const verb = VERBS[method]
  const address = path.slice('/api'.length)
  if (!verb || UNLOGGED.some((unlogged) => unlogged.test(address))) return undefined
  const [, category = 'other', subject = '数据'] =
    SUBJECTS.find(([known]) => known.test(address)) ?? []
  const step = /\/publish-queue\/[^/]+\/([\w-]+)$/u.exec(address)?.[1]
  // Latin letters stand apart from Chinese ones.
  const action = step ? `${subject} ${step}` : verb + subject.replace(/^\w/u, ' $&')
  return { category, action, detail: `${method} ${address}` }
}
