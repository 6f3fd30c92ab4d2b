import { channelError, type SendRequest } from '#bridge/channel.ts'
import { PLATFORM_AUTH_FAILURES } from '#bridge/platform-auth-channel.ts'
import { asObject, listFromReply } from '../../contracts/readers.ts'
import { ApiError, apiRequest, jsonBody } from '../../api/request.ts'
import { newRequestId } from '../../domain/request-id.ts'
import { demoChannel, type DemoRequest } from './channel.ts'

const LOGIN_MINUTES = 10

/** Acts as if every account that the service knows were signed in on this computer. */
export function demoAccounts(): SendRequest {
  let operation: DemoRequest | null = null

  const rows = async () =>
    listFromReply(await apiRequest('/platform-accounts'))
      .map(asObject)
      .filter(({ status }) => status !== 'unbound')
  const findRow = async ({ args }: DemoRequest) => {
    const { rowId } = asObject(args)
    const row = (await rows()).find(({ id }) => id === rowId)
    if (!row) throw refusal('ACCOUNT_NOT_FOUND', '账号不存在或不属于当前用户，请刷新账号列表')
    return row
  }
  const openPage = async (request: DemoRequest) => {
    const { id, platformKey } = await findRow(request)
    return { rowId: id, platformKey, reused: false, destination: 'drafts' }
  }

  const begin = (members: DemoRequest) => {
    operation = {
      operationId: newRequestId(),
      accountId: newRequestId(),
      status: 'waiting',
      message: '请在登录窗口完成登录',
      expiresAt: new Date(Date.now() + LOGIN_MINUTES * 60_000).toISOString(),
      windowClosed: false,
      ...members,
    }
    return operation
  }
  const move = (members: DemoRequest) => {
    if (!operation) throw refusal('AUTH_NOT_FOUND', '授权任务不存在，请重新打开授权窗口')
    operation = { ...operation, ...members }
    return operation
  }

  return demoChannel(PLATFORM_AUTH_FAILURES, {
    list: async () => (await rows()).map(credentialSummary),
    current: () => operation,
    start({ args }) {
      const { platformKey, accountId, rowId } = asObject(args)
      return begin({ platformKey, ...(rowId ? { accountId, rowId } : {}) })
    },
    async replace(request) {
      const { id, platformKey } = await findRow(request)
      return begin({ platformKey, replacingRowId: id })
    },
    // The user of a demo signs in as soon as the console looks.
    status: () =>
      operation?.status === 'waiting'
        ? move({ status: 'ready', message: '登录成功，请确认账号名称', profileName: '示例净水' })
        : move({}),
    async complete({ args }) {
      const { platformKey, rowId, replacingRowId, accountId } = move({})
      const road = rowId
        ? `${String(rowId)}/refresh`
        : replacingRowId
          ? `${String(replacingRowId)}/replace`
          : `${String(platformKey)}/bind`
      const { accountName } = asObject(args)
      const account = await post(road, { accountId, accountName, authType: 'cookie' })
      return move({ status: 'completed', message: '账号绑定成功', account })
    },
    cancel: () => move({ status: 'cancelled', message: '授权已取消' }),
    restore: async ({ args }) =>
      (await rows()).find(({ accountId }) => accountId === asObject(args).accountId),
    remove: async (request) => post(`${String((await findRow(request)).id)}/unbind`),
    openPublisher: openPage,
    openQualification: openPage,
    openManager: openPage,
    openDrafts: openPage,
    probeQualification: () => ({ outcome: 'clear', qualificationAt: new Date().toISOString() }),
  })
}

async function post(road: string, body: object = {}): Promise<unknown> {
  try {
    return await apiRequest(`/platform-accounts/${road}`, { method: 'POST', body: jsonBody(body) })
  } catch (error) {
    if (!(error instanceof ApiError)) throw error
    throw refusal(error.details.code ?? 'CLOUD_REQUEST_FAILED', error.message)
  }
}

function credentialSummary({ accountId, platformKey, accountName, boundAt, status }: DemoRequest) {
  return {
    accountId,
    platformKey,
    accountName,
    savedAt: boundAt,
    verifiedAt: boundAt,
    cookieCount: 12,
    pendingSync: false,
    ...(status === 'expired' ? { expired: true } : {}),
  }
}

const refusal = (code: string, message: string) => channelError({ code, message })
