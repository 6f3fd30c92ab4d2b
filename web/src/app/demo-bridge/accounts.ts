/*
 * Answers the platform account actions of the bridge inside the browser, with the service as the
 * source of the account rows. One login at a time is held in memory: `start` or `replace` opens it
 * and notes the service path, `status` makes it ready, and `complete` posts to that path. The list
 * combines the service's rows with two made-up cases, an expired login and an unsynced one, which
 * disappear once they are refreshed or restored. This state belongs to one call of `demoAccounts`.
 */
import { channelError, type SendRequest } from '#bridge/channel.ts'
import {
  parsePlatformAuthArguments,
  PLATFORM_AUTH_FAILURES,
  type AuthOperationSnapshot,
  type CredentialSummary,
  type OpenedPlatformPage,
  type PlatformAccountRow,
} from '#bridge/platform-auth-channel.ts'
import { ApiError, apiRequest, jsonBody } from '../../api/request.ts'
import { newRequestId } from '../../domain/request-id.ts'
import { demoChannel, type DemoRequest } from './channel.ts'

/**
 * 600,000 ms, or ten minutes, added to the present time to give a login its `expiresAt`.
 */
const LOGIN_MS = 10 * 60_000

/** Its cookies have run out on this computer, which the service doesn't know. */
const EXPIRED_HERE = 'demo-account-ctrip'

/** Saved on this computer while the service couldn't be reached. */
const UNSYNCED: CredentialSummary = {
  accountId: 'demo-account-unsynced',
  platformKey: 'douyin',
  accountName: '示例净水售后',
  savedAt: '2026-03-02T01:00:00.000Z',
  verifiedAt: '2026-03-02T01:00:00.000Z',
  cookieCount: 12,
  pendingSync: true,
}

/** Of which platform, and in place of what. */
type Login = Pick<AuthOperationSnapshot, 'platformKey' | 'replacingRowId'> & { accountId?: string }

/** Acts as if every account that the service knows were signed in on this computer. */
export function demoAccounts(): SendRequest {
  // Null until the first login begins. A completed or cancelled login stays here, so `current`
  // still returns it until another one takes its place.
  let operation: AuthOperationSnapshot | null = null
  /** Where the service learns of the login that is under way. */
  let syncPath = ''
  // Ids of accounts completed or restored since this channel was made; `list` checks it before it
  // shows either made-up case.
  const refreshed = new Set<string>()

  // Replaces whatever login was open. `members` is spread last, so a refresh keeps its own
  // `accountId` instead of the new one generated above it.
  const begin = (path: string, members: Login) => {
    syncPath = path
    operation = {
      operationId: newRequestId(),
      accountId: newRequestId(),
      status: 'waiting',
      message: '请在登录窗口完成登录',
      expiresAt: new Date(Date.now() + LOGIN_MS).toISOString(),
      windowClosed: false,
      ...members,
    }
    return operation
  }
  // Merges changes into a copy of the open login. Called with `{}` it changes nothing and serves
  // as a check that a login exists, since it throws `AUTH_NOT_FOUND` before the first `begin`.
  const move = (members: Partial<AuthOperationSnapshot>) => {
    if (!operation) throw refusal('AUTH_NOT_FOUND', '授权任务不存在，请重新打开授权窗口')
    operation = { ...operation, ...members }
    return operation
  }

  return demoChannel(PLATFORM_AUTH_FAILURES, {
    async list() {
      // `summarize` builds new objects, so the expired mark set below doesn't touch the rows.
      const logins = (await loadRows()).map(summarize)
      for (const login of logins) {
        if (login.accountId === EXPIRED_HERE && !refreshed.has(EXPIRED_HERE)) login.expired = true
      }
      // The unsynced login is added only while the service doesn't list its id and it hasn't been
      // restored; otherwise it would show up twice.
      const isSynced = logins.some(({ accountId }) => accountId === UNSYNCED.accountId)
      return isSynced || refreshed.has(UNSYNCED.accountId) ? logins : [...logins, UNSYNCED]
    },
    current: () => operation,
    start({ args }) {
      // A known row and account mean a refresh, for example `row-1/refresh`, under the same
      // account id. Without both it is a new binding, such as `zhihu/bind`, under a generated id.
      const { platformKey, rowId, accountId } = parsePlatformAuthArguments('start', args)
      return rowId && accountId
        ? begin(`${rowId}/refresh`, { platformKey, accountId })
        : begin(`${platformKey}/bind`, { platformKey })
    },
    async replace({ args }) {
      // The row is looked up first, so an unknown row is refused before the open login is
      // replaced.
      const { id, platformKey } = await findRow(parsePlatformAuthArguments('replace', args).rowId)
      return begin(`${id}/replace`, { platformKey, replacingRowId: id })
    },
    // The user of a demo has signed in as soon as the console looks.
    status: () =>
      operation?.status === 'waiting'
        ? move({ status: 'ready', message: '登录成功，请确认账号名称', profileName: '示例净水' })
        : move({}),
    async complete({ args }) {
      const { accountName } = parsePlatformAuthArguments('complete', args)
      const { accountId } = move({})
      // Posted before anything is recorded: if the service refuses, the login stays as it was and
      // `complete` can be called again.
      const account = await post(syncPath, { accountId, accountName, authType: 'cookie' })
      refreshed.add(accountId)
      return move({ status: 'completed', message: '账号绑定成功', account })
    },
    cancel: () => move({ status: 'cancelled', message: '授权已取消' }),
    async restore({ args }) {
      const { accountId } = parsePlatformAuthArguments('restore', args)
      const { platformKey, accountName } = UNSYNCED
      // Platform and name come from `UNSYNCED`, the id from the request, so this posts to
      // `douyin/bind`.
      const account = await post(`${platformKey}/bind`, {
        accountId,
        accountName,
        authType: 'cookie',
      })
      refreshed.add(accountId)
      return account
    },
    async remove({ args }) {
      const { id } = await findRow(parsePlatformAuthArguments('remove', args).rowId)
      return post(`${id}/unbind`)
    },
    openPublisher: openPage('openPublisher'),
    openQualification: openPage('openQualification'),
    openManager: openPage('openManager'),
    openDrafts: openPage('openDrafts'),
    probeQualification: () => ({ outcome: 'clear', qualificationAt: new Date().toISOString() }),
  })
}

/**
 * Makes the answer for an action that opens a page, without opening one; it only checks that the
 * row exists. For `openDrafts` it adds `destination`; for the others `destination` is `false`, and
 * spreading that adds no key.
 */
function openPage(action: 'openPublisher' | 'openQualification' | 'openManager' | 'openDrafts') {
  return async ({ args }: DemoRequest): Promise<OpenedPlatformPage> => {
    const { id, platformKey } = await findRow(parsePlatformAuthArguments(action, args).rowId)
    const destination = action === 'openDrafts' && ({ destination: 'drafts' } as const)
    return { rowId: id, platformKey, reused: false, ...destination }
  }
}

async function loadRows(): Promise<PlatformAccountRow[]> {
  const rows = (await apiRequest('/platform-accounts')) as PlatformAccountRow[]
  // Unbound rows are dropped here, so `findRow` refuses them just like ids that don't exist.
  return rows.filter(({ status }) => status !== 'unbound')
}

async function findRow(rowId: string): Promise<PlatformAccountRow> {
  const row = (await loadRows()).find(({ id }) => id === rowId)
  if (!row) throw refusal('ACCOUNT_NOT_FOUND', '账号不存在或不属于当前用户，请刷新账号列表')
  return row
}

/**
 * Turns an `ApiError` into a refusal with the service's code, or `CLOUD_REQUEST_FAILED` where it
 * gave none. Other errors pass through unchanged.
 */
async function post(path: string, body: object = {}): Promise<PlatformAccountRow> {
  try {
    const init = { method: 'POST', body: jsonBody(body) }
    return (await apiRequest(`/platform-accounts/${path}`, init)) as PlatformAccountRow
  } catch (error) {
    if (!(error instanceof ApiError)) throw error
    throw refusal(error.details.code ?? 'CLOUD_REQUEST_FAILED', error.message)
  }
}

/**
 * The service has a single time, `boundAt`, which stands for both saving and verifying. `expired`
 * is present only when the row's status is `expired`.
 */
function summarize(row: PlatformAccountRow): CredentialSummary {
  const { accountId, platformKey, accountName, boundAt, status } = row
  return {
    accountId,
    platformKey,
    accountName,
    savedAt: boundAt,
    verifiedAt: boundAt,
    cookieCount: 12,
    pendingSync: false,
    ...(status === 'expired' && { expired: true }),
  }
}

const refusal = (code: string, message: string) => channelError({ code, message })
