import {
  channelError,
  type BridgeReply,
  type ChannelFailures,
  type SendRequest,
} from './channel.ts'
import { isAccountId } from './identifiers.ts'
import { isPlatformKey, type PlatformKey } from './platforms.ts'
import { hasOnlyKeys, isRecord, oneOf } from './shapes.ts'

/** Binds, lists, checks and removes platform accounts and opens the platforms' own pages. */
export const PLATFORM_AUTH_CHANNEL = 'vyr:platform-auth'

/** An account as the service lists it. It knows nothing of the login. */
export interface PlatformAccountRow {
  id: string
  /** Chosen by the client that bound the account. */
  accountId: string
  platformKey: PlatformKey
  accountName: string
  authType: 'cookie'
  status: 'active' | 'expired' | 'unbound'
  bound: boolean
  boundAt: string
  updatedAt: string
  lastPublished: string
  publishQuotaUsed: number
  publishQuotaTotal: number
}

/** A login that is stored on this computer, without anything that could sign in with it. */
export interface CredentialSummary {
  accountId: string
  platformKey: string
  accountName: string
  savedAt: string
  verifiedAt: string
  cookieCount: number
  /** The service has not confirmed the binding yet. */
  pendingSync: boolean
  /** The cookies have run out by their own dates. */
  expired?: true
}

export type AuthOperationStatus =
  /** The login window is being opened. */
  | 'starting'
  /** The user signs in. */
  | 'waiting'
  /** The login is there and the account needs a name. */
  | 'ready'
  | 'syncing'
  /** Saved on this computer, not confirmed by the service. */
  | 'sync_failed'
  | 'completed'
  | 'cancelled'
  | 'timeout'
  | 'error'

export interface AuthOperationSnapshot {
  operationId: string
  accountId: string
  platformKey: PlatformKey
  status: AuthOperationStatus
  /** The service's row whose place the new login takes. */
  replacingRowId?: string
  /** The account's own name on the platform, where it could be read. */
  profileName?: string
  expiresAt: string
  /** What to tell the user now. */
  message: string
  windowClosed: boolean
  credential?: CredentialSummary
  account?: PlatformAccountRow
}

/** Asks for a login: of a new account, unless it names one that is bound already. */
export interface AuthRequest {
  platformKey: PlatformKey
  /** Made by the console. Sent again, it names the same authorisation. */
  requestId: string
  /** False lets the window begin with the account's stored login. */
  freshProfile: boolean
  /** The account that signs in again, and the service's row of it. */
  accountId?: string
  rowId?: string
  /** The row and the account whose place another one takes. Never together with the two above. */
  replaceRowId?: string
  replaceAccountId?: string
}

export interface AuthStart {
  platformKey: PlatformKey
  requestId: string
  accountId?: string
  rowId?: string
  freshProfile?: boolean
}

/** A bound account, named in full so that no other one is opened in its place. */
export interface BoundAccount {
  rowId: string
  accountId: string
  platformKey: PlatformKey
}

export interface OpenedPlatformPage {
  rowId: string
  platformKey: PlatformKey
  /** An open window was brought to the front. */
  reused: boolean
  /** Where a request for drafts led. */
  destination?: 'drafts' | 'management'
}

/** What an account that can sign in still lacks before it may publish. */
export type QualificationCode =
  | 'SH_REALNAME_REQUIRED'
  | 'SH_ACCOUNT_REVIEW_REQUIRED'
  | 'NE_ACCOUNT_SETUP_REQUIRED'
  | 'DY_ADMISSION_REQUIRED'
  | 'CSDN_REALNAME_REQUIRED'

/** Whether the platform lets the account publish. */
export type QualificationAnswer =
  | { outcome: 'clear'; qualificationAt: string }
  | { outcome: 'blocked'; code: QualificationCode; qualificationAt: string }
  | { outcome: 'inconclusive' | 'unsupported' }

/** What each action answers. */
export interface PlatformAuthAnswers {
  current: AuthOperationSnapshot | null
  start: AuthOperationSnapshot
  replace: AuthOperationSnapshot
  status: AuthOperationSnapshot
  complete: AuthOperationSnapshot
  cancel: AuthOperationSnapshot
  list: CredentialSummary[]
  restore: PlatformAccountRow
  remove: PlatformAccountRow
  openPublisher: OpenedPlatformPage
  openQualification: OpenedPlatformPage
  openManager: OpenedPlatformPage
  openDrafts: OpenedPlatformPage
  probeQualification: QualificationAnswer
  detach: null
}

type Action = keyof PlatformAuthAnswers
type Reply<A extends Action> = Promise<BridgeReply<PlatformAuthAnswers[A]>>

export interface PlatformAuthFacet {
  openPublisher(token: string, rowId: string): Reply<'openPublisher'>
  openQualification(token: string, rowId: string): Reply<'openQualification'>
  probeQualification(token: string, rowId: string): Reply<'probeQualification'>
  openManager(token: string, args: BoundAccount): Reply<'openManager'>
  openDrafts(token: string, args: BoundAccount): Reply<'openDrafts'>
  current(token: string): Reply<'current'>
  start(token: string, args: AuthStart): Reply<'start'>
  replace(token: string, args: { rowId: string; requestId: string }): Reply<'replace'>
  status(token: string, operationId: string): Reply<'status'>
  complete(token: string, operationId: string, accountName: string): Reply<'complete'>
  cancel(token: string, operationId: string): Reply<'cancel'>
  list(token: string): Reply<'list'>
  restore(token: string, accountId: string): Reply<'restore'>
  remove(token: string, rowId: string): Reply<'remove'>
  detach(): Reply<'detach'>
}

export function platformAuthFacet(send: SendRequest): PlatformAuthFacet {
  const ask = <A extends Action>(action: A, token?: string, args?: unknown) =>
    send({ action, token, args }) as Reply<A>
  return {
    openPublisher: (token, rowId) => ask('openPublisher', token, { rowId }),
    openQualification: (token, rowId) => ask('openQualification', token, { rowId }),
    probeQualification: (token, rowId) => ask('probeQualification', token, { rowId }),
    openManager: (token, args) => ask('openManager', token, args),
    openDrafts: (token, args) => ask('openDrafts', token, args),
    current: (token) => ask('current', token),
    start: (token, args) => ask('start', token, args),
    replace: (token, args) => ask('replace', token, args),
    status: (token, operationId) => ask('status', token, { operationId }),
    complete: (token, operationId, accountName) =>
      ask('complete', token, { operationId, accountName }),
    cancel: (token, operationId) => ask('cancel', token, { operationId }),
    list: (token) => ask('list', token),
    restore: (token, accountId) => ask('restore', token, { accountId }),
    remove: (token, rowId) => ask('remove', token, { rowId }),
    detach: () => ask('detach'),
  }
}

export const PLATFORM_AUTH_FAILURES: ChannelFailures = {
  sender: { code: 'UNTRUSTED_RENDERER', message: '此页面不能调用本机授权' },
  request: { code: 'INVALID_REQUEST', message: '本机请求格式无效' },
  general: { code: 'NATIVE_OPERATION_FAILED', message: '本机授权操作失败，请重试' },
}

const UNKNOWN_ACTION = { code: 'INVALID_REQUEST', message: '不支持的本机操作' }
const INVALID_OPERATION = { code: 'INVALID_REQUEST', message: '授权任务标识无效' }
const INVALID_ACCOUNT = { code: 'INVALID_REQUEST', message: '账号标识无效' }
const INVALID_START = { code: 'INVALID_AUTH_REQUEST', message: '平台授权参数无效' }
const REPLACEMENT_BY_START = { code: 'INVALID_AUTH_REQUEST', message: '请使用换绑入口' }
const ACCOUNT_WITHOUT_ROW = { code: 'INVALID_AUTH_REQUEST', message: '刷新授权需要对应的账号行' }
const INVALID_REPLACEMENT = { code: 'INVALID_AUTH_REQUEST', message: '换绑参数无效' }

const ARGUMENTS = {
  current: parseNothing,
  list: parseNothing,
  start: parseStart,
  replace: identifiers(INVALID_REPLACEMENT, 'rowId', 'requestId'),
  status: identifiers(INVALID_OPERATION, 'operationId'),
  cancel: identifiers(INVALID_OPERATION, 'operationId'),
  complete: parseCompletion,
  restore: identifiers(INVALID_ACCOUNT, 'accountId'),
  remove: identifiers(INVALID_ACCOUNT, 'rowId'),
  openPublisher: identifiers(INVALID_ACCOUNT, 'rowId'),
  openQualification: identifiers(INVALID_ACCOUNT, 'rowId'),
  openManager: parseBoundAccount,
  openDrafts: parseBoundAccount,
  probeQualification: identifiers(INVALID_ACCOUNT, 'rowId'),
}

/** What each action works with. Signing out of the channel needs nothing. */
export type PlatformAuthArguments = {
  [A in keyof typeof ARGUMENTS]: ReturnType<(typeof ARGUMENTS)[A]>
}

type Parsers = {
  [A in keyof PlatformAuthArguments]: (args: Record<string, unknown>) => PlatformAuthArguments[A]
}

const isAction = oneOf([...(Object.keys(ARGUMENTS) as (keyof PlatformAuthArguments)[]), 'detach'])

/** Tells the action only. Its arguments matter once the login is known. */
export function parsePlatformAuthRequest(value: unknown): {
  action: Action
  token: unknown
  args: unknown
} {
  if (!isRecord(value) || !hasOnlyKeys(value, ['action', 'token', 'args'])) {
    throw channelError(PLATFORM_AUTH_FAILURES.request)
  }
  const { action, token, args = {} } = value
  if (!isAction(action)) throw channelError(UNKNOWN_ACTION)
  return { action, token, args }
}

export function parsePlatformAuthArguments<A extends keyof PlatformAuthArguments>(
  action: A,
  args: unknown,
): PlatformAuthArguments[A] {
  if (!isRecord(args)) throw channelError(PLATFORM_AUTH_FAILURES.request)
  const parsers: Parsers = ARGUMENTS
  return parsers[action](args)
}

function parseNothing(args: Record<string, unknown>): void {
  if (Object.keys(args).length > 0) throw channelError(PLATFORM_AUTH_FAILURES.request)
}

/** Builds the parser of arguments that are the named identifiers and nothing else. */
function identifiers<Key extends string>(
  failure: { code: string; message: string },
  ...keys: Key[]
): (args: Record<string, unknown>) => Record<Key, string> {
  return (args) => {
    if (!hasOnlyKeys(args, keys) || !keys.every((key) => isAccountId(args[key]))) {
      throw channelError(failure)
    }
    return Object.fromEntries(keys.map((key) => [key, args[key]])) as Record<Key, string>
  }
}

function parseCompletion({ accountName, ...rest }: Record<string, unknown>) {
  // A name that can't be used is told apart from a request that can't be understood.
  return { ...identifiers(INVALID_OPERATION, 'operationId')(rest), accountName }
}

function parseBoundAccount({ platformKey, ...rest }: Record<string, unknown>): BoundAccount {
  if (!isPlatformKey(platformKey)) throw channelError(INVALID_ACCOUNT)
  return { ...identifiers(INVALID_ACCOUNT, 'rowId', 'accountId')(rest), platformKey }
}

function parseStart(args: Record<string, unknown>): AuthRequest {
  const { platformKey, requestId, freshProfile = true, accountId, rowId, ...others } = args
  const { replaceRowId, replaceAccountId, ...unknown } = others
  if (
    !isPlatformKey(platformKey) ||
    !isAccountId(requestId) ||
    typeof freshProfile !== 'boolean' ||
    !isOptionalId(accountId) ||
    !isOptionalId(rowId) ||
    (rowId !== undefined && accountId === undefined) ||
    Object.keys(unknown).length > 0
  ) {
    throw channelError(INVALID_START)
  }
  if (replaceRowId !== undefined || replaceAccountId !== undefined) {
    throw channelError(REPLACEMENT_BY_START)
  }
  if (accountId !== undefined && rowId === undefined) throw channelError(ACCOUNT_WITHOUT_ROW)
  return { platformKey, requestId, freshProfile, accountId, rowId }
}

function isOptionalId(value: unknown): value is string | undefined {
  return value === undefined || isAccountId(value)
}
