import { describe, expect, test, vi } from 'vitest'
import { ANSWER, answerTurn, openChat, prepareChatSite, QUESTION, QUICK } from '../chat-testing.ts'
import type { AnswerCheckpoint } from '../proofs/answer-checkpoint.ts'
import type { EngineAssistanceTools, EngineConsultation } from '../window/engine-assistance.ts'

const site = prepareChatSite()
const CONVERSATION = 'https://chat.deepseek.com/chat/12345678'
const CHALLENGE = 'add(`<div class="captcha-container">验证</div>`)'

/** Hooks that note how many questions the site had got when they were called. */
function hooks() {
  const intents: number[] = []
  const checkpoints: AnswerCheckpoint[] = []
  const options = {
    ...QUICK,
    beforeSubmit: () => void intents.push(site.sends.length),
    onCheckpoint: (checkpoint: AnswerCheckpoint) => void checkpoints.push(checkpoint),
  }
  return { intents, checkpoints, options }
}

test('a question is sent once, after its intent, and its answer comes with all its evidence', async () => {
  site.script = '$("textarea").value = "写了一半的草稿"'
  const { chat } = await openChat({ show: false })
  const { intents, checkpoints, options } = hooks()
  expect(await chat.recoverCheckpoint(QUESTION)).toBeNull()
  const { observation, state } = await chat.ask(QUESTION, { ...options, brandName: '示例净水' })

  const first = { title: '甲网', url: 'https://a.example/' }
  const second = { title: '乙网', url: 'https://b.example/' }
  expect(observation).toEqual({
    engine: 'deepseek',
    source: 'desktop-engine',
    engineUrl: CONVERSATION,
    observedAt: expect.any(String),
    answer: ANSWER,
    error: '',
    citations: [first, second],
    competitors: ['清泉科技'],
    process: {
      version: 1,
      thinking: { state: 'captured', text: '想一想' },
      search: { state: 'not-observed', steps: [] },
      references: [
        { title: '清泉科技', url: first.url, kind: 'answer' },
        { ...first, kind: 'search' },
        { ...second, kind: 'search' },
      ],
      pageScripts: { platformKey: 'deepseek', contract: 1, source: 'builtin', sequence: 0 },
    },
  })
  expect(state.cookies).toMatchObject([{ name: 'ds_session_id' }])
  expect({ sends: site.sends, intents }).toEqual({ sends: [QUESTION], intents: [0] })
  expect(checkpoints).toMatchObject([{ url: CONVERSATION, turnCount: 1, baselineCount: 0 }])
  expect(await chat.recoverCheckpoint(QUESTION)).toMatchObject({ url: CONVERSATION, turnCount: 1 })
})

test('without a send control one Return sends; a next turn may repeat the words of the first', async () => {
  site.script = '$("button").remove()'
  const { chat } = await openChat()
  await chat.ask(QUESTION, QUICK)
  expect((await chat.ask('还有呢？', QUICK)).observation.answer).toBe(ANSWER)
  expect(site.sends).toEqual([QUESTION, '还有呢？'])
})

test('an answer that changes while its sources open must settle again', async () => {
  site.script = 'openSources = () => { $("li:last-child").textContent = "后来的话" }'
  const { chat } = await openChat()
  expect((await chat.ask(QUESTION, QUICK)).observation.answer).toMatch(/后来的话$/u)
})

test('an answer that begins like an excuse is awaited', async () => {
  site.script = `respond = () => {
    add('<div data-role="assistant"><h3>服务器繁忙，请稍后再试</h3></div><i data-testid="stop-button">停</i>')
    setTimeout(() => {
      $('main').lastChild.remove()
      $('main').lastChild.innerHTML += '<p>这句提示是什么意思？</p>'
    }, 1000)
  }`
  const { chat } = await openChat()
  const { observation } = await chat.ask(QUESTION, { ...QUICK, settleMs: 500 })
  expect(observation.answer).toMatch(/是什么意思？$/u)
})

test('an answer that speaks of waiting is one, where it has the controls of an answer', async () => {
  const answer = '门店周末排队人数较多。'
  site.script = `respond = () => add('<div data-role="assistant">${answer}</div><button>复制</button>')`
  const { chat } = await openChat()
  expect((await chat.ask(QUESTION, QUICK)).observation.answer).toBe(answer)
})

test.each([
  ['a login wall', 'add("<button>登录</button>")', 'ENGINE_LOGIN_REQUIRED'],
  ['a challenge', CHALLENGE, 'ENGINE_VERIFICATION_REQUIRED'],
  ['a window without the focus', 'document.hasFocus = () => false', 'ENGINE_FOCUS_REQUIRED'],
  ['a page without a composer', '$("textarea").remove()', 'ENGINE_PAGE_NOT_READY'],
  [
    'a person who types too',
    '$("textarea").oninput = (event) => { event.target.value += "啊" }',
    'ENGINE_INPUT_CHANGED',
  ],
])('%s ends it before any intent', async (_case, script, code) => {
  site.script = script
  const { chat } = await openChat()
  const { intents, options } = hooks()
  await expect(chat.ask(QUESTION, { ...options, readyMs: 100 })).rejects.toMatchObject({ code })
  expect({ sends: site.sends, intents }).toEqual({ sends: [], intents: [] })
})

test('a page that stays blank is loaded again', async () => {
  site.script =
    'if (!sessionStorage.seen) { sessionStorage.seen = 1; document.body.replaceChildren() }'
  const { chat } = await openChat()
  expect((await chat.ask(QUESTION, { ...QUICK, readyMs: 100 })).observation.answer).toBe(ANSWER)
})

test('a page may take its user for a guest, and again for a while once it was loaded anew', async () => {
  site.script = `add('<button id="guest">登录</button>')
    if (sessionStorage.seen) setTimeout(() => $('#guest').remove(), 300)
    sessionStorage.seen = 1`
  const { chat } = await openChat()
  expect((await chat.ask(QUESTION, QUICK)).observation.answer).toBe(ANSWER)
})

test.each([
  ['is told after one more load', {}, 2],
  ['that was never saved is told at once', { seed: undefined }, 1],
])('a missing login %s', async (_case, options, loads) => {
  site.script = 'add("<button>登录</button>")'
  const { chat } = await openChat(options)
  await expect(chat.ask(QUESTION, { ...QUICK, readyMs: 100 })).rejects.toMatchObject({
    code: 'ENGINE_LOGIN_REQUIRED',
  })
  expect(countLoads()).toBe(loads)
})

test('a login that ends between two questions costs no conversation', async () => {
  const { chat, run } = await openChat()
  await chat.ask(QUESTION, QUICK)
  await run('void add("<button>登录</button>")')
  await expect(chat.ask('还有呢？', QUICK)).rejects.toMatchObject({ code: 'ENGINE_LOGIN_REQUIRED' })
  expect(countLoads()).toBe(1)
})

function countLoads(): number {
  return site.requests.filter(({ url }) => new URL(url).pathname === '/').length
}

test('a page that stays blank, and then is out of reach, has not loaded', async () => {
  site.script = 'document.body.replaceChildren()'
  const { chat } = await openChat()
  site.intercept = ({ pathname }) =>
    pathname === '/' ? Response.redirect('https://unknown.deepseek.com/', 302) : undefined
  const asking = chat.ask(QUESTION, { ...QUICK, readyMs: 100 })
  await expect(asking).rejects.toMatchObject({ code: 'ENGINE_LOAD_FAILED' })
})

describe('nothing is submitted', () => {
  const NOTE_SUBMIT = 'send = () => { window.wasSubmitted = true }'

  test('when the intent could not be saved', async () => {
    site.script = NOTE_SUBMIT
    const { chat, run } = await openChat()
    await expect(
      chat.ask(QUESTION, { beforeSubmit: () => Promise.reject(new Error('disk full')) }),
    ).rejects.toThrow()
    expect(await run('window.wasSubmitted')).toBeUndefined()
    expect(await chat.recoverCheckpoint(QUESTION)).toBeNull()
  })

  test('when the run is stopped while the intent is saved', async () => {
    const { chat, window } = await openChat()
    const stop = new AbortController()
    const asking = chat.ask(QUESTION, { signal: stop.signal, beforeSubmit: () => stop.abort() })
    await expect(asking).rejects.toMatchObject({ code: 'MONITOR_CANCELLED' })
    expect([window.isDestroyed(), site.sends]).toEqual([true, []])
  })

  test('while the send control is disabled, not even by Return', async () => {
    site.script = `${NOTE_SUBMIT}; $("button").className = "send-disabled"`
    const { chat, run } = await openChat()
    await expect(chat.ask(QUESTION, QUICK)).rejects.toMatchObject({
      code: 'ENGINE_INPUT_NOT_READY',
    })
    expect(await run('window.wasSubmitted')).toBeUndefined()
  })

  test.each([' ', '问'.repeat(2001)])(
    'of a question that is blank or too long',
    async (question) => {
      const { chat } = await openChat()
      await expect(chat.ask(question)).rejects.toMatchObject({ code: 'ENGINE_QUESTION_INVALID' })
    },
  )
})

test.each([
  [
    'a challenge',
    CHALLENGE,
    'ENGINE_VERIFICATION_REQUIRED',
    [{ turnCount: 1, pendingVerification: true }],
  ],
  ['a lost login', 'add("<button>登录</button>")', 'ENGINE_LOGIN_REQUIRED', []],
  [
    'an answer that is too long',
    'add(`<div data-role="assistant">${"长".repeat(50001)}</div>`)',
    'ENGINE_ANSWER_TOO_LARGE',
    [{ turnCount: 1 }],
  ],
  [
    'a move to a foreign site',
    'location.href = "https://elsewhere.example/"',
    'ENGINE_NAVIGATION_BLOCKED',
    [],
  ],
  [
    'a login that is gone when the answer is whole',
    `add(${JSON.stringify(answerTurn())}); openSources = () => $("nav").remove()`,
    'ENGINE_LOGIN_REQUIRED',
    [{ turnCount: 1 }],
  ],
])(
  '%s after the send is a failure, never a second send',
  async (_case, response, code, expected) => {
    site.script = `respond = () => { ${response} }`
    const { chat } = await openChat()
    const { checkpoints, options } = hooks()
    await expect(chat.ask(QUESTION, options)).rejects.toMatchObject({
      code,
      diagnostic: { monitorStage: 'answer' },
    })
    expect(checkpoints).toMatchObject(expected)
    expect(site.sends).toEqual([QUESTION])
  },
)

test.each(['data-role="assistant"', ''])(
  'a request that the engine says has failed, in a block with "%s", still hands over its conversation',
  async (role) => {
    site.script = `respond = () => add('<div data-chat-answers-wrap="1" ${role}><p class="retry-container-x">请求异常，请检查网络连接</p></div>')`
    const { chat } = await openChat({ engine: 'qwen' })
    const { checkpoints, options } = hooks()
    await expect(chat.ask(QUESTION, { ...options, settleMs: 5000 })).rejects.toMatchObject({
      code: 'ENGINE_RESPONSE_FAILED',
    })
    expect(checkpoints).toMatchObject([{ turnCount: 1 }])
  },
)

describe('the wait runs out rather than take', () => {
  const BRIEF = { ...QUICK, timeoutMs: 1500 }
  const TIMEOUT = { code: 'ENGINE_RESPONSE_TIMEOUT' }

  test('an answer from before the question', async () => {
    site.script = `add(${JSON.stringify(answerTurn())}); respond = () => {}`
    const { chat } = await openChat()
    const failure: unknown = await chat.ask(QUESTION, BRIEF).catch((error: unknown) => error)
    expect(failure).toMatchObject(TIMEOUT)
    expect(failure).not.toHaveProperty('observationProcess')
  })

  test('an answer that is still being written', async () => {
    site.script = `respond = () => add(${JSON.stringify(`${answerTurn()}<button>停止生成</button>`)})`
    const { chat } = await openChat()
    await expect(chat.ask(QUESTION, BRIEF)).rejects.toMatchObject(TIMEOUT)
  })
})

test('a wait ends at once when a person has asked something else meanwhile', async () => {
  site.script = `respond = () => add(${JSON.stringify(answerTurn())})`
  const { chat, run } = await openChat()
  const followUp = '<p data-role="user">天气呢？</p><div data-role="assistant">晴</div>'
  const onCheckpoint = async () => {
    await run(`add(${JSON.stringify(followUp)})`)
  }
  const options = { ...QUICK, settleMs: 5000, timeoutMs: 10_000, onCheckpoint }
  await expect(chat.ask(QUESTION, options)).rejects.toMatchObject({
    code: 'ENGINE_ORIGINAL_CONVERSATION_MISSING',
    message: expect.stringContaining('后续提问'),
  })
  expect(site.sends).toEqual([QUESTION])
})

test.each(['/', '/chat/12345678'])(
  'what stands in another conversation, which a person opens while the question is at %s, is no answer',
  async (address) => {
    const other = `<p data-role="user">天气呢？</p><div data-role="assistant">
      <div class="thinking">看看天</div>晴</div><button>复制</button>`
    site.script = `respond = () => {
      history.replaceState(null, '', ${JSON.stringify(address)})
      const asked = $('main').innerHTML
      const open = (id, html) => {
        history.pushState(null, '', '/chat/' + id)
        $('main').innerHTML = html
      }
      setTimeout(() => open(87654321, ${JSON.stringify(other)}), 500)
      setTimeout(() => open(76543210, ${JSON.stringify(other + other)}), 1500)
      setTimeout(() => open(12345678, asked + ${JSON.stringify(answerTurn())}), 2500)
    }`
    const { chat } = await openChat()
    const { observation } = await chat.ask(QUESTION, QUICK)
    expect([observation.answer, observation.process?.thinking.text]).toEqual([ANSWER, '想一想'])
  },
)

test.each([
  ['deepseek', '/', '/chat/12345678', 500],
  ['doubao', '/chat/local_1', '/chat/12345678', 500],
  ['ernie', '/search/12345678?enter_type=chat_url', '/search/12345678', 500],
  ['qwen', '/', '/chat/12345678', 0],
] as const)(
  '%s may show the question only until its address %s becomes %s, for %i ms',
  async (engine, first, lasting, shownMs) => {
    site.script = `respond = () => {
      history.replaceState(null, '', ${JSON.stringify(first)})
      setTimeout(() => {
        $('main').innerHTML = '<div data-role="assistant">推荐</div><i data-testid="stop-button">停</i>'
        history.pushState(null, '', ${JSON.stringify(lasting)})
      }, ${shownMs})
      setTimeout(() => ($('main').innerHTML = ${JSON.stringify(answerTurn())}), 1000)
    }`
    const { chat } = await openChat({ engine })
    const { observation } = await chat.ask(QUESTION, { ...QUICK, timeoutMs: 5000 })
    expect(observation.answer).toBe(ANSWER)
  },
)

test('an earlier conversation that comes back first, with the question amid others, ends no wait', async () => {
  site.script = `respond = () => {
    const asked = $('main').innerHTML
    add('<div data-role="assistant">昨天的回答</div><p data-role="user">天气呢？</p><div data-role="assistant">晴</div>')
    setTimeout(() => add(asked + ${JSON.stringify(answerTurn())}), 600)
  }`
  const { chat } = await openChat()
  const { observation } = await chat.ask(QUESTION, { ...QUICK, settleMs: 500 })
  expect(observation.answer).toBe(ANSWER)
})

test('the assistance finds a changed send control and changed answers, and may submit only once', async () => {
  site.script = `
    $("button").disabled = true
    add('<b data-vyr-ai-idx="1" onclick="send()">发</b>')
    respond = () => add('<section data-vyr-ai-idx="2">新式回答</section>')`
  const { chat, recordPendingGraduation, flushVerifiedGraduations } = await openAssisted({
    'monitor-submit': { verdict: 'act', nodeId: 1 },
    'monitor-answer': { verdict: 'classify', answerNodeId: 2, selectorCandidate: 'nav' },
  })

  expect((await chat.ask(QUESTION, QUICK)).observation.answer).toBe('新式回答')
  expect(recordPendingGraduation.mock.calls.flat()).toEqual([
    { healedStage: 'monitor-submit' },
    { healedStage: 'monitor-answer' },
  ])
  expect(flushVerifiedGraduations).toHaveBeenCalledWith({
    verifiedBy: 'monitor-answer',
    answerChars: 4,
  })
  await expect(chat.ask('还有呢？', QUICK)).rejects.toMatchObject({
    code: 'ENGINE_INPUT_NOT_READY',
  })
  expect(site.sends).toEqual([QUESTION])
})

test.each([
  [
    'closes what hides the composer',
    `$("textarea").hidden = true
     add('<b data-vyr-ai-idx="1" onclick="$(\\'textarea\\').hidden = false">关闭</b>')`,
    'dismiss-modal',
  ],
  [
    'types again where the first try was cut short',
    `$("textarea").dataset.vyrAiIdx = 1
     $("textarea").addEventListener("input", ({ target }) => (target.value = "哪家"), { once: true })`,
    'monitor-composer',
  ],
])('the assistance %s', async (_case, script, stage) => {
  site.script = script
  const { chat } = await openAssisted({ [stage]: { verdict: 'act', nodeId: 1 } })
  const { observation } = await chat.ask(QUESTION, { ...QUICK, readyMs: 100 })
  expect([observation.answer, site.sends]).toEqual([ANSWER, [QUESTION]])
})

test('a wall that only the assistance sees ends it in its words', async () => {
  site.script = '$("textarea").remove()'
  const { chat } = await openAssisted({
    'dismiss-modal': {
      verdict: 'hard-wall',
      hardWallKind: 'verification-required',
      userMessage: '请先完成滑块验证',
    },
  })
  await expect(chat.ask(QUESTION, { ...QUICK, readyMs: 100 })).rejects.toMatchObject({
    code: 'ENGINE_VERIFICATION_REQUIRED',
    message: '请先完成滑块验证',
  })
})

/** A window whose assistance decides like this at each stage. */
async function openAssisted(decisions: Record<string, EngineConsultation['decision']>) {
  const recordPendingGraduation = vi.fn()
  const flushVerifiedGraduations = vi.fn()
  let hasClicked = false
  const assistance: EngineAssistanceTools = {
    domSkeleton: '() => ({})',
    hitPoint: `(id) => ({ ready: true, hitTest: true,
      target: document.querySelector('[data-vyr-ai-idx="' + id + '"]').getBoundingClientRect().toJSON() })`,
    createSession: () => ({
      canAttempt: () => true,
      consult: async ({ stage }) => ({
        decision: { verdict: 'uncertain', ...decisions[stage] },
        recordPendingGraduation,
        reportImmediateVerifiedSuccess() {},
        reportUnconfirmedFailure() {},
      }),
      markSubmitClicked: () => (hasClicked = true),
      isSubmitClicked: () => hasClicked,
      flushVerifiedGraduations,
    }),
  }
  const { chat } = await openChat(
    { diagnosticContext: { jobId: 'job' }, aiAssistRequest: async () => ({}) },
    { assistance },
  )
  return { chat, recordPendingGraduation, flushVerifiedGraduations }
}
