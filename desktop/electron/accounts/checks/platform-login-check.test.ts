import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import type { PlatformKey } from '#bridge/platforms.ts'
import { createDemoService } from '../../../../service/app.ts'
import { seedAccounts } from '../../../../service/seed/accounts.ts'
import { call, signIn } from '../../../../service/testing.ts'
import type { sessionRequest, SessionReply } from '../../core/session-request.ts'
import { plainEncryption, sharedTemporaryFolder } from '../../core/testing.ts'
import type { ControlCommandContext } from '../../link/control-command.ts'
import { CredentialVault } from '../vault/credential-vault.ts'
import { PlatformLoginCheck, type PlatformLoginCheckOptions } from './platform-login-check.ts'
import { fakeSessions, platformReply, platformServer, storedLogin } from '../testing.ts'

const root = sharedTemporaryFolder()

const signedIn: Partial<Record<PlatformKey, SessionReply>> = {
  zhihu: platformReply({ id: 'a'.repeat(32) }),
  csdn: platformReply({ status: true }),
  netease: platformReply({ code: 1, data: { wuid: 7 } }),
}

/** A signed-in client with accounts on these platforms, and the command to check them. */
async function client(
  platforms: PlatformKey[],
  answers: Partial<Record<PlatformKey, SessionReply>> = signedIn,
  options: Partial<PlatformLoginCheckOptions> = {},
) {
  const service = createDemoService({ seed: seedAccounts })
  const { token, user } = await signIn(service, 'client')
  const vault = new CredentialVault({
    root: join(root, crypto.randomUUID()),
    encryption: plainEncryption,
  })
  const save = (platformKey: PlatformKey) =>
    vault.save(user.id, {
      accountId: platformKey,
      platformKey,
      accountName: '示例净水',
      cookies: storedLogin(platformKey),
      verifiedAt: new Date().toISOString(),
    })
  for (const platformKey of platforms) {
    await save(platformKey)
    const body = { accountId: platformKey, accountName: '示例净水', authType: 'cookie' }
    await call(service, 'POST', `/api/platform-accounts/${platformKey}/bind`, { token, body })
  }

  const request = vi.fn<typeof sessionRequest>(async (session, asked) => {
    const { hostname } = new URL(asked.url)
    const platform = platforms.find((key) =>
      storedLogin(key).some(({ domain }) => hostname.endsWith(domain!)),
    )
    return platformServer(answers[platform!] ?? new Error('offline'))(session, asked)
  })
  const runQualification = vi
    .fn<PlatformLoginCheckOptions['runQualification']>()
    .mockResolvedValue({ outcome: 'inconclusive' })
  const check = new PlatformLoginCheck({
    vault,
    runQualification,
    request,
    createPopup: vi.fn<PlatformLoginCheckOptions['createPopup']>().mockRejectedValue(new Error()),
    sessions: fakeSessions(),
    getUserAgent: () => '',
    onDiagnostic() {},
    apiBase: 'https://service.example',
    fetch: service.fetch,
    ...options,
  })

  const session = new AbortController()
  const command: ControlCommandContext = {
    ownerId: user.id,
    token,
    signal: session.signal,
    sessionSignal: session.signal,
    commandId: crypto.randomUUID(),
  }
  service.store.deviceCommands.set(command.commandId, {
    id: command.commandId,
    kind: 'check-platform-logins',
    accountId: user.id,
    status: 'issued',
    createdAt: '',
    expiresAt: '',
  })
  const assertCurrent = () => session.signal.throwIfAborted()
  const cancelAuthOps = vi.fn<(ownerId: string) => void>()
  const accept = (changes: Partial<ControlCommandContext> = {}) =>
    new Promise<boolean>((resolve, reject) => {
      const finished = () => resolve(true)
      check
        .accept({ ...command, ...changes }, { assertCurrent, finished, cancelAuthOps })
        .then((accepted) => accepted || resolve(false), reject)
    })
  return {
    service,
    check,
    save,
    request,
    runQualification,
    session,
    cancelAuthOps,
    /** Answers once the check has ended, false when it was refused. */
    accept,
    reported: () => service.store.deviceCommands.get(command.commandId)!.operation,
    statuses: () => [...service.store.platformAccounts.values()].map(({ status }) => status),
  }
}

test('every account is checked, and only logins that have ended are marked', async () => {
  const { service, accept, reported, runQualification, statuses, check, cancelAuthOps } =
    await client(['zhihu', 'netease', 'csdn', 'toutiao', 'bilibili'], {
      ...signedIn,
      toutiao: platformReply('', 302),
    })
  const { token } = await signIn(service, 'client')
  const elsewhere = { accountId: 'elsewhere', accountName: '别处', authType: 'cookie' }
  await call(service, 'POST', '/api/platform-accounts/douyin/bind', { token, body: elsewhere })
  const observedAt = '2026-03-01T00:00:00.000Z'
  runQualification.mockImplementation(async ({ platformKey, onOpened }) => {
    onOpened?.()
    const code = platformKey === 'csdn' ? 'CSDN_REALNAME_REQUIRED' : 'NE_ACCOUNT_SETUP_REQUIRED'
    return { outcome: 'blocked', code, observedAt }
  })

  expect(await accept()).toBe(true)
  const row = (platformKey: PlatformKey, outcome: string, more: object) => ({
    platformKey,
    accountId: platformKey,
    outcome,
    windowsClosed: false,
    ...more,
  })
  const blocked = { windowsClosed: true, httpVerified: true, qualification: 'blocked' }
  expect(reported()).toMatchObject({ status: 'completed', revision: 2 })
  expect(reported()!.platforms).toEqual([
    row('zhihu', 'ready', { httpVerified: true }),
    row('netease', 'ready', { ...blocked, qualificationCode: 'NE_ACCOUNT_SETUP_REQUIRED' }),
    row('csdn', 'ready', { ...blocked, qualificationCode: 'CSDN_REALNAME_REQUIRED' }),
    row('toutiao', 'expired', { httpVerified: true, probeReason: 'toutiao_session_rejected' }),
    row('bilibili', 'probe-error', {
      httpVerified: false,
      probeReason: 'bilibili_check_unavailable',
    }),
    row('douyin', 'missing-local', { accountId: 'elsewhere' }),
  ])
  expect(statuses()).toEqual(['active', 'active', 'active', 'expired', 'active', 'active'])
  const qualifications = [...service.store.platformAccounts.values()].map(
    ({ qualificationCode }) => qualificationCode,
  )
  expect(qualifications).toEqual(['', 'NE_ACCOUNT_SETUP_REQUIRED', '', '', '', ''])
  expect(cancelAuthOps).toHaveBeenCalledTimes(2)
  expect(check.busy()).toBe(false)
})

test('no window is reported as closed where none was opened', async () => {
  const { accept, reported, runQualification } = await client(['csdn'])
  await accept()
  expect(runQualification).toHaveBeenCalledOnce()
  expect(reported()!.platforms).toMatchObject([{ outcome: 'ready', windowsClosed: false }])
})

test('a check is for the client who owns the window, and one at a time', async () => {
  const { accept, service, check, request, reported } = await client(['zhihu'])
  const agent = await signIn(service, 'agent')
  expect(await accept({ ownerId: 'somebody-else' })).toBe(false)
  expect(await accept({ ownerId: agent.user.id, token: agent.token })).toBe(false)
  expect(await accept({ signal: AbortSignal.abort() })).toBe(false)
  expect(reported()).toBeUndefined()

  const both = await Promise.all([accept(), accept()])
  expect(both.filter(Boolean)).toHaveLength(1)
  expect(request).toHaveBeenCalledTimes(1)
  check.dispose()
  expect(await accept()).toBe(false)
})

test.each(['sign-out', 'update'])(
  'a check that a %s overtakes reports what it has not checked',
  async (cause) => {
    const { accept, reported, request, session, check, statuses } = await client(['csdn', 'zhihu'])
    let stopped: Promise<void> | undefined
    request.mockImplementation(async () => {
      if (cause === 'update') stopped = check.stopForUpdate()
      else session.abort()
      return platformReply('', 302)
    })
    expect(await accept()).toBe(true)
    await stopped
    expect(check.busy()).toBe(false)
    expect(reported()).toMatchObject({
      status: 'completed',
      platforms: [{ outcome: 'aborted' }, { outcome: 'aborted' }],
    })
    expect(request).toHaveBeenCalledTimes(1)
    expect(statuses()).toEqual(['active', 'active'])
  },
)

test('an update that begins while a check is being admitted leaves none behind', async () => {
  const { accept, check, request } = await client(['zhihu'])
  const admitted = accept()
  await check.stopForUpdate()
  expect(await admitted).toBe(false)
  expect(request).not.toHaveBeenCalled()
})

test('a login that was renewed during its check is not marked as ended', async () => {
  const { accept, reported, request, save, statuses } = await client(['zhihu'])
  request.mockImplementation(async () => {
    await save('zhihu')
    return platformReply('', 302)
  })
  await accept()
  expect(reported()!.platforms).toMatchObject([
    { outcome: 'probe-error', probeReason: 'login_renewed' },
  ])
  expect(statuses()).toEqual(['active'])
})

test('only so many windows open because requests fail', async () => {
  const createPopup = vi.fn<PlatformLoginCheckOptions['createPopup']>().mockRejectedValue('none')
  const { accept, reported } = await client(
    ['bilibili', 'zhihu', 'toutiao'],
    {},
    { createPopup, maxLiveFallbackRecoveriesPerRun: 2 },
  )
  await accept()
  expect(createPopup).toHaveBeenCalledTimes(2)
  const failed = { outcome: 'probe-error' }
  expect(reported()!.platforms).toMatchObject([failed, failed, failed])
})

const EXPIRE = 'POST /api/platform-accounts/:id/expire'
const LIST = 'GET /api/platform-accounts'

test.each<[typeof EXPIRE | typeof LIST, number, object]>([
  [EXPIRE, 409, { status: 'completed', platforms: [{ outcome: 'expired' }] }],
  [EXPIRE, 500, { status: 'completed', platforms: [{ probeReason: 'probe_exception' }] }],
  [EXPIRE, 401, { status: 'failed', code: 'SESSION_EXPIRED', platforms: [] }],
  [LIST, 409, { status: 'failed', code: 'CLOUD_REQUEST_FAILED', platforms: [] }],
  [LIST, 500, { status: 'failed', code: 'CLOUD_REQUEST_FAILED', platforms: [] }],
])('the service answers %s with %i', async (route, status, report) => {
  const { accept, reported, service } = await client(['zhihu'], { zhihu: platformReply('', 302) })
  service.faults.add(route, { kind: 'refused', status })
  await accept()
  expect(reported()).toMatchObject(report)
})

const REPORT = 'POST /api/desktop/monitor-control/results'

test('a service that knows only the short form of results gets it', async () => {
  const { accept, reported, service, request } = await client(['zhihu'])
  request.mockImplementation(async () => {
    service.faults.add(REPORT, { kind: 'refused', status: 400 })
    return signedIn.zhihu!
  })
  await accept()
  expect(reported()!.platforms).toEqual([
    { platformKey: 'zhihu', accountId: 'zhihu', outcome: 'ready', windowsClosed: false },
  ])
})

test('results that the service never acknowledges become a failure', async () => {
  const { accept, reported, service, request } = await client(['zhihu'])
  request.mockImplementation(async () => {
    service.faults.add(REPORT, { kind: 'garbled', text: '{"acknowledged":[]}' }, 3)
    return signedIn.zhihu!
  })
  await accept()
  expect(reported()).toMatchObject({ status: 'failed', revision: 3, code: 'PROBE_FAILED' })
  expect(reported()!.platforms).toHaveLength(1)
})
