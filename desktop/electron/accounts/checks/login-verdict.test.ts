import { expect, test, vi } from 'vitest'
import type { PlatformKey } from '#bridge/platforms.ts'
import type { SessionReply } from '../../core/session-request.ts'
import type { AuthLoadError } from '../outside-windows/auth-load-error.ts'
import type { AssistLoginCheckResult } from '../binding/login-assistance.ts'
import { probeStoredLogin, type LoginVerdictOptions } from './login-verdict.ts'
import type { AuthWindowHandle, AuthWindowInspection } from '../binding/platform-auth-window.ts'
import { fakeSessions, platformReply, platformServer, storedLogin } from '../testing.ts'

interface Shown {
  url: string
  verification?: AuthWindowInspection['verification']
  errorPage?: true
  /** What the window shows from the second look on. */
  later?: Shown
  loadError?: AuthLoadError
  advice?: (window: Shown) => Partial<AssistLoginCheckResult>
}

/** Judges a login that the platform's server answers like this and a window shows like that. */
function judge(
  platformKey: PlatformKey,
  answer: SessionReply | Error,
  shown: Shown,
  options: Partial<LoginVerdictOptions> = {},
) {
  const caller = new AbortController()
  const steps: string[] = []
  let looks = 0
  const consultRes = {
    decision: { verdict: '' },
    reportImmediateVerifiedSuccess: vi.fn<(evidence: object) => void>(),
    reportUnconfirmedFailure: vi.fn<(reason: string) => void>(),
  }
  const createPopup: LoginVerdictOptions['createPopup'] = async ({ onLoadError }) => {
    steps.push('opened')
    if (shown.loadError) onLoadError?.(shown.loadError)
    const { advice } = shown
    return {
      diagnostic: () => ({}),
      async inspect() {
        looks += 1
        return { ...((looks > 1 && shown.later) || shown), cookies: storedLogin(platformKey) }
      },
      profileName: async () => '来自 Cookie 的名字',
      close: () => steps.push('closed'),
      dispose: async () => void steps.push('wiped'),
      ...(advice && {
        assistLoginCheck: async () => ({ consultRes, ...advice(shown) }) as AssistLoginCheckResult,
      }),
    } satisfies AuthWindowHandle
  }
  const verdict = probeStoredLogin(
    {
      createPopup,
      sessions: fakeSessions(),
      getUserAgent: () => '',
      request: platformServer(answer),
      // Time passes by looks, so that each window gets as many as it has pages.
      now: () => looks,
      liveProbeMs: shown.later ? 2 : 0,
      aiRecheckMs: 0,
      ...options,
    },
    { accountId: '', platformKey, cookies: storedLogin(platformKey), signal: caller.signal },
    () => true,
  )
  return { verdict, steps, caller, consultRes }
}

const UNPROVEN = { url: 'https://mp.csdn.net/' }
const HOME = { ...UNPROVEN, verification: { ready: true } }
const SIGN_IN = { url: 'https://passport.csdn.net/login' }
const refused = platformReply('', 302)
const offline = new Error('offline')
const blocked: AuthLoadError = { code: 'AUTH_NAVIGATION_BLOCKED' }

test.each<[string, PlatformKey, SessionReply | Error, Shown, [string, string, boolean]]>([
  [
    'a refused request, yet a working login',
    'csdn',
    refused,
    HOME,
    ['ready', 'credential_detected', true],
  ],
  [
    'a refused request and mere cookies',
    'csdn',
    refused,
    UNPROVEN,
    ['probe-error', 'csdn_session_rejected', false],
  ],
  [
    'mere cookies, until the page leads to the sign-in',
    'ctrip',
    refused,
    {
      url: 'https://we.ctrip.com/home/home',
      later: { url: 'https://passport.ctrip.com/user/login' },
    },
    ['expired', 'login_required', true],
  ],
  [
    'a verification that leads to a captcha',
    'csdn',
    refused,
    { url: 'https://mp.csdn.net/verify', later: { url: 'https://www.geetest.com/' } },
    ['probe-error', 'live_check_pending', false],
  ],
  [
    'an error page of the platform',
    'wechat_mp',
    platformReply('', 403),
    { url: 'https://mp.weixin.qq.com/', errorPage: true },
    ['probe-error', 'live_check_pending', false],
  ],
  [
    'a refused request and the sign-in page',
    'csdn',
    refused,
    SIGN_IN,
    ['expired', 'login_required', true],
  ],
  [
    'a sign-in that the window may not show',
    'csdn',
    refused,
    { ...SIGN_IN, loadError: blocked },
    ['expired', 'login_required', true],
  ],
  [
    'a page that never loads',
    'csdn',
    refused,
    { ...SIGN_IN, loadError: { errorCode: -105 } },
    ['probe-error', 'csdn_session_rejected', false],
  ],
  [
    'a page that is not there yet',
    'csdn',
    refused,
    { url: '' },
    ['probe-error', 'live_check_pending', false],
  ],
  [
    'a captcha in the way',
    'csdn',
    refused,
    { url: 'https://www.geetest.com/' },
    ['probe-error', 'live_check_pending', false],
  ],
  [
    "a platform that can't tell",
    'sohu',
    refused,
    { url: 'https://mp.sohu.com/' },
    ['probe-error', 'sohu_check_unavailable', false],
  ],
  [
    'an account without a name for its cookies',
    'baijiahao',
    refused,
    {
      url: 'https://baijiahao.baidu.com/',
    },
    ['probe-error', 'baijiahao_api_unverified', false],
  ],
  [
    'a failed request and the sign-in page',
    'bilibili',
    offline,
    {
      url: 'https://passport.bilibili.com/login',
    },
    ['probe-error', 'bilibili_check_unavailable', false],
  ],
  [
    'a failed request and mere cookies',
    'bilibili',
    offline,
    {
      url: 'https://member.bilibili.com/',
    },
    ['probe-error', 'bilibili_check_unavailable', false],
  ],
  [
    'a failed request and a known account',
    'bilibili',
    offline,
    {
      url: 'https://member.bilibili.com/',
      verification: { ready: true },
    },
    ['ready', 'credential_detected', true],
  ],
  [
    'a failed request and a recognised account',
    'zhihu',
    offline,
    {
      url: 'https://www.zhihu.com/creator',
      verification: { ready: false, identityHash: 'a' },
    },
    ['ready', 'credential_detected', true],
  ],
])('%s', async (_what, platform, answer, shown, [outcome, reason, httpVerified]) => {
  const { verdict, steps } = judge(platform, answer, shown)
  expect(await verdict).toEqual({ outcome, reason, httpVerified, windowsClosed: true })
  expect(steps).toEqual(['opened', 'closed', 'wiped'])
})

test('an answer of the platform needs no window', async () => {
  const { verdict, steps } = judge('zhihu', refused, HOME)
  expect(await verdict).toEqual({
    outcome: 'expired',
    reason: 'zhihu_session_rejected',
    httpVerified: true,
  })
  expect(steps).toEqual([])
})

test.each<[string, Partial<AssistLoginCheckResult>, Partial<Shown>, object, boolean | undefined]>([
  [
    'clears the way to the login',
    { kind: 'acted', verdict: 'dismissed-modal' },
    HOME,
    {
      outcome: 'ready',
      aiVerdict: 'dismissed-modal',
    },
    true,
  ],
  [
    'clears the way to nothing',
    { kind: 'acted', verdict: 'dismissed-modal' },
    {},
    {
      outcome: 'probe-error',
      aiVerdict: 'dismissed-modal',
    },
    false,
  ],
  [
    'sees a login that is none',
    { kind: 'reverify-ready', verdict: 'logged-in' },
    {},
    {
      outcome: 'probe-error',
      aiVerdict: 'logged-in-unverified',
    },
    false,
  ],
  [
    'sees a ban',
    { kind: 'advisory-wall', verdict: 'account-banned' },
    {},
    {
      outcome: 'probe-error',
      aiVerdict: 'account-banned',
    },
    undefined,
  ],
])('the assistance %s', async (_what, advice, then, expected, confirmed) => {
  const { verdict, consultRes } = judge('csdn', offline, {
    url: '',
    advice: (window) => Object.assign(window, SIGN_IN, then) && advice,
  })
  expect(await verdict).toMatchObject(expected)
  const { reportImmediateVerifiedSuccess, reportUnconfirmedFailure } = consultRes
  expect(reportImmediateVerifiedSuccess).toHaveBeenCalledTimes(confirmed === true ? 1 : 0)
  expect(reportUnconfirmedFailure).toHaveBeenCalledTimes(confirmed === false ? 1 : 0)
})

test('a check that is given up closes its window at once and says nothing of the login', async () => {
  const { verdict, steps, caller } = judge('csdn', refused, SIGN_IN, { liveProbeMs: 60_000 })
  await vi.waitFor(() => expect(steps).toEqual(['opened']))
  caller.abort()
  expect(steps).toEqual(['opened', 'closed'])
  expect(await verdict).toMatchObject({ outcome: 'aborted', windowsClosed: true })
})
