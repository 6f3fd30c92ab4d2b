import { isRecord, oneOf } from '#bridge/shapes.ts'
import type { Read, Readers } from '../lenient.ts'
import {
  ensure,
  isBoolean,
  isList,
  isMissing,
  listOf,
  optional,
  text,
  whole,
  type Test,
} from '../readers.ts'

/** Takes one member of a reply, or refuses the reply by the member's name. */
type Reader<T> = (value: unknown) => T

function member<T>(test: Test<T>, message: string): Reader<T> {
  return (value) => {
    ensure(test(value), message)
    return value
  }
}

const words = (label: string) => member(text(), `${label}格式无效`)
const wordsOrNone = (label: string) => member(optional(text()), `${label}格式无效`)
const flag = (label: string) => member(isBoolean, `${label}格式无效`)
const count = (label: string) => member(whole(0), `${label}无效`)
const list = (label: string) => member(listOf(text()), `${label}列表无效`)

function wordsOrNull(label: string): Reader<string | null> {
  const take = words(label)
  return (value) => (isMissing(value) ? null : take(value))
}

/** A member that must also be one of a few, with a message for that. */
function choice<T>(take: Reader<unknown>, test: Test<T>, message: string): Reader<T> {
  const choose = member(test, message)
  return (value) => choose(take(value))
}

function read<R extends Readers>(value: unknown, readers: R, label: string): Read<R> {
  ensure(isRecord(value), `${label}无效`)
  const members = Object.entries(readers).map(([key, take]) => [key, take(value[key])] as const)
  return Object.fromEntries(members.filter(([, taken]) => taken !== undefined)) as Read<R>
}

const SETTINGS = {
  /** The service has both the client key and its secret. */
  configured: flag('配置状态'),
  enabled: flag('启用状态'),
  clientKey: words('Client Key'),
  secretMasked: words('密钥掩码'),
  hasSecret: flag('密钥状态'),
  apiBaseUrl: words('API 地址'),
  publicBaseUrl: words('公开访问地址'),
  /** What the open platform calls when something was published. */
  webhookUrl: words('Webhook 回调地址'),
  /** Sent back with every change, which is refused when the settings have moved on. */
  version: count('配置版本'),
  updatedAt: wordsOrNull('更新时间'),
}

/** The application on Douyin's open platform with which works are shared. */
export type DouyinShareSettings = Read<typeof SETTINGS>

export function parseDouyinShareSettings(reply: unknown): DouyinShareSettings {
  return read(reply, SETTINGS, '抖音开放平台配置')
}

const PROBE = {
  ok: member(oneOf([true]), '抖音开放平台连通性检测状态无效'),
  checkedAt: words('检测时间'),
  apiBaseUrl: words('API 地址'),
  /** In seconds. */
  ticketExpiresIn: count('票据有效期'),
  /** Whether Douyin has approved that the application publishes. */
  capabilityStatus: choice(
    wordsOrNone('能力开通状态'),
    optional(oneOf(['ready', 'pending-approval', 'review-sandbox'])),
    '抖音开放平台能力开通状态无效',
  ),
  capabilityMessage: wordsOrNone('能力说明'),
}

/** What the open platform answered when the service tried the settings. */
export type DouyinShareProbe = Read<typeof PROBE>

export function parseDouyinShareProbe(reply: unknown): DouyinShareProbe {
  return read(reply, PROBE, '抖音开放平台连通性检测结果')
}

const SHARE = {
  id: words('任务标识'),
  workId: words('作品标识'),
  requestId: words('请求标识'),
  title: words('发布标题'),
  hashtags: list('话题标签'),
  imageIds: list('图片列表'),
  /** What the QR code says while the share is pending. */
  schemaUrl: words('抖音授权码链接'),
  status: choice(
    words('发布状态'),
    oneOf(['pending', 'published', 'expired', 'cancelled']),
    '抖音扫码发布状态无效',
  ),
  /** Who says that the work is out: Douyin itself, or the user. */
  verification: choice(
    words('回执确认方式'),
    oneOf(['', 'webhook', 'user-confirmed']),
    '抖音扫码发布确认方式无效',
  ),
  douyinShareId: words('抖音 Share ID'),
  douyinItemId: words('抖音作品 ID'),
  douyinOpenId: words('抖音 Open ID'),
  createdAt: words('创建时间'),
  expiresAt: words('过期时间'),
  publishedAt: wordsOrNull('发布时间'),
  updatedAt: words('更新时间'),
}

/** An image-text work on its way to Douyin: the user scans a code and publishes on the phone. */
export type DouyinShare = Read<typeof SHARE>

export function parseDouyinWorkShare(reply: unknown): DouyinShare {
  return read(reply, SHARE, '抖音扫码发布任务')
}

export interface DouyinShareList {
  /** Whether the work can be shared now, and if not, why. */
  available: boolean
  unavailableReason: string
  suggestedTitle: string
  shares: DouyinShare[]
}

const SHARES = {
  shares: member(isList, '抖音扫码发布记录列表无效'),
  available: flag('可用状态'),
  unavailableReason: wordsOrNone('不可用说明'),
  suggestedTitle: wordsOrNone('推荐文案'),
}

export function parseDouyinWorkShares(reply: unknown): DouyinShareList {
  const { shares, available, unavailableReason, suggestedTitle } = read(
    reply,
    SHARES,
    '抖音扫码发布记录',
  )
  return {
    available,
    unavailableReason: unavailableReason ?? '',
    suggestedTitle: suggestedTitle ?? '',
    shares: shares.map(parseDouyinWorkShare),
  }
}
