import { setImmediate } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { contentHash } from '../../publishing/content/content-hash.ts'
import type { PlatformWindowInput } from '../kit/run-adapter.ts'
import { scriptedRun } from '../kit/testing.ts'
import { WechatMpPublishingAdapter } from './wechat-mp-adapter.ts'
import { ORIGIN } from './wechat-mp-addresses.ts'

const POST = `${ORIGIN}/s/Qx7_kR-1`
const DRAFT = {
  inspect: { ready: true, empty: true },
  clear: { cleared: true },
  fill: { filled: true },
  'fill-check': { filled: true },
  check: { ready: true, matches: true },
}
const SOURCE_PROMPT = { 'confirmation-target': { promptType: 'creation-source' } }
const KEYWORDS = { error: { code: 'PUBLICATION_COMPLIANCE_PROMPT', message: '' } }

test.each<[{ code: string; manualTakeover?: true }, Record<string, object>, object?]>([
  [{ code: 'WX_SESSION_NOT_SAVED' }, {}, { verifiedSessionCookies: async () => [] }],
  [{ code: 'WX_REVIEW_REQUIRED' }, { public: { published: true, url: POST } }, { url: () => POST }],
  [
    { code: 'WX_PUBLICATION_COMPLIANCE_PROMPT', manualTakeover: true },
    { 'publication-options': KEYWORDS },
  ],
  [
    { code: 'WX_CREATION_SOURCE_NOT_PERSISTED' },
    { ...SOURCE_PROMPT, 'creation-source': { verified: true, resumed: true } },
  ],
  [
    { code: 'WX_CREATION_SOURCE_SEQUENCE_CHANGED' },
    { ...SOURCE_PROMPT, 'creation-source': { verified: true } },
  ],
])('a run hands its window over with %j', async (failure, answers, ofWindow) => {
  const { log, request, options } = scriptedRun(
    'wechat_mp',
    { ...DRAFT, ...answers },
    { readIntent: async () => ({}), verifiedSessionCookies: async () => [{}], ...ofWindow },
  )
  const execution = new WechatMpPublishingAdapter(options).execute({
    ...request,
    onSessionCookies: async () => {},
  })
  await expect(execution).rejects.toMatchObject(failure)
  expect(log).toEqual(['hand over'])
})

test.each([
  [undefined, 'WX_PLATFORM_REJECTED'],
  ['admin-scan', 'EXECUTION_STOPPED'],
])(
  'a notice after the first click ends a run unless a prompt follows (%s)',
  async (promptType, code) => {
    const ended = new AbortController()
    const isClicked = () => log.includes('click')
    let polls = 0
    const { log, request, options } = scriptedRun(
      'wechat_mp',
      {
        ...DRAFT,
        'confirmation-target'() {
          polls += 1
          if (polls > 60) ended.abort()
          return { ready: false, promptType: isClicked() ? promptType : undefined }
        },
        'submit-target': () => (isClicked() ? { ready: false } : { ready: true, step: 'primary' }),
        status: { error: { code: 'PLATFORM_REJECTED', message: '' } },
      },
      {
        readIntent: async () => ({}),
        clickCommand: async () => ({ clicked: log.push('click') > 0 }),
      },
    )
    const execution = new WechatMpPublishingAdapter(options).execute({
      ...request,
      signal: ended.signal,
    })
    await expect(execution).rejects.toMatchObject({ code })
  },
)

test.each([true, false])(
  'after the last click nothing passes in an editor that is loaded anew (unattended: %s)',
  async (automatic) => {
    const ended = new AbortController()
    const guard = ({ isSpent }: Record<string, unknown>) => {
      if (isSpent) ended.abort()
      return { installed: true }
    }
    const { log, request, options } = scriptedRun(
      'wechat_mp',
      { ...DRAFT, guard, 'submit-target': { ready: false, reason: 'guard' } },
      { readIntent: async (nonce: string) => ({ nonce }) },
    )
    const byHand = { ...request, automatic, signal: ended.signal }
    await expect(new WechatMpPublishingAdapter(options).execute(byHand)).rejects.toThrow()
    expect(log).toEqual(['dispose'])
  },
)

test('one post may open, only after the last click, and once its address is saved', async () => {
  const window = { address: 'about:blank', submitted: false }
  let opened: PlatformWindowInput | undefined
  const navigate = async (url: string) => {
    log.push(`${url} ${await opened?.onNavigation?.(url)}`)
  }
  const { log, request, options } = scriptedRun(
    'wechat_mp',
    {
      ...DRAFT,
      async 'submit-target'() {
        await navigate(POST)
        window.submitted = true
        for (const url of [POST, `${POST}2`, POST]) await navigate(url)
        window.address = POST
        return { ready: false }
      },
      public: { published: true, integrityMatches: true, url: POST },
    },
    {
      readIntent: async (nonce: string) => (window.submitted ? { nonce } : {}),
      url: () => window.address,
    },
  )
  const hash = contentHash(request.article.title, request.article.content)
  const receipt = await new WechatMpPublishingAdapter({
    ...options,
    openWindow(input) {
      opened = input
      return options.openWindow()
    },
  }).execute({
    ...request,
    article: { ...request.article, contentHash: hash },
    async onReceiptCandidate() {
      await setImmediate()
      log.push('saved')
    },
  })
  expect(receipt).toEqual({ url: POST, contentHash: hash })
  expect(log).toEqual([
    `${POST} false`,
    'saved',
    `${POST} true`,
    `${POST}2 false`,
    `${POST} true`,
    'dispose',
  ])
})
