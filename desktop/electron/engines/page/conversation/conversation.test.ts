import { expect, test } from 'vitest'
import type { EngineKey } from '#bridge/platforms.ts'
import type { AnswerRead } from '../../page-contract.ts'
import { showPage } from '../testing.ts'
import { findConversation, listHistory } from './conversation.ts'
import { readConversation } from './conversation-read.ts'
import { collectSources, expandSources } from './source-panel.ts'

const QUESTION = '哪家RO净水器好'
const SOURCE = { title: '甲网', url: 'https://a.example/' }

const open = (engine: EngineKey, html: string) =>
  findConversation(QUESTION, ...showPage(engine, html))
const turn = (html: string) => `<div data-role="assistant">${html}</div>`
const user = (text: string) => `<p data-role="user">${text}</p>`

const deepseek = (after: string) => `
  <div><div class="ds-message">${QUESTION}</div></div>
  <div><div class="ds-message">
    <div class="ds-think-content">想一想</div><span>搜索到 1 个网页</span>
    <div class="ds-assistant-message-main-content"><div class="ds-markdown">回答</div></div>
    <div id="opener">1 个网页</div>
  </div>${after}</div>`

const yuanbao = (
  question: string,
  state = 'data-conv-status="finished" data-conv-outputting="false"',
) => `
  <div data-conv-speaker="human"><p class="hyc-content-text">${question}</p></div>
  <div class="agent-chat__list__item--ai" data-conv-speaker="ai" ${state}>
    <div class="hyc-component-deep-search-agent__think-container">想一想</div>
    <div class="hyc-component-deep-search-agent__think-container">已处理 快速回答</div>
    <div class="hyc-content-md-done">回答</div>
    <div class="agent-chat__conv--ai__toolbar" style="opacity:0">
      <i id="opener" data-toolbar-type="citation" aria-label="引用 1 篇资料作为参考">源</i>
    </div>
  </div>`

const DOUBAO = `
  <div data-message-role="user"><p data-testid="message_text_content">哪家 RO 净水器好</p></div>
  <div data-testid="receive_message" data-message-role="assistant">
    <div data-testid="message_thinking"><p data-testid="message_text_content">想一想</p></div>
    <div data-plugin-identifier="x:search_query_result_block" id="panel"><p id="opener" data-copy-ignore>搜索 2 个关键词，参考 1 篇资料</p></div>
    <p data-testid="message_text_content">回答</p><time datetime="2026-01-02T11:00:00+08:00">上午</time>
  </div>`

const qwenCard = (id: string, url: string) => `
  <div id="deep-think-source-card-${id}-0" data-c="refer_panel" data-d="card"
    data-click-extra='{"req_id":"${id}","url":"${url}"}'><b class="title-x">甲网</b></div>`

/** What each engine shows of a finished answer, and what a click on `#opener` puts into `#panel`. */
const ENGINES: [EngineKey, page: string, panel: string, thinking: string, step: string][] = [
  [
    'deepseek',
    `${deepseek('<button aria-label="朗读">♪</button>')}<div><h2>搜索结果</h2><div class="ds-scroll-area" id="panel"></div></div>`,
    `<a href="${SOURCE.url}"><b class="search-view-card__title">甲网</b>摘要</a>`,
    '想一想',
    '搜索到 1 个网页',
  ],
  [
    'doubao',
    DOUBAO,
    `<a href="${SOURCE.url}">[1]</a><a href="${SOURCE.url}">甲网</a>`,
    '想一想',
    '搜索 2 个关键词，参考 1 篇资料',
  ],
  [
    'qwen',
    `${user(QUESTION)}<div data-chat-answers-wrap="7"><div id="qk-markdown-react">回答</div>
      <div id="reference-link-anchor-7"><b id="opener" class="link-title-x">1篇来源</b></div></div>
      <div data-testid="qianwen-layout-right-panel" id="panel"></div>`,
    qwenCard('6', 'https://earlier.example/') + qwenCard('7', SOURCE.url),
    '',
    '1篇来源',
  ],
  [
    'ernie',
    `<p class="question-text">${QUESTION}</p><div class="conversation-flow-answer-container">
      <div class="thinking-steps"><p id="opener" class="x_main-header_x thinking-steps-title-extra">搜索2个关键词共参考1篇资料</p>
      <div id="panel" class="x_reference-list_x"></div></div>回答
      <div class="cs-question-closely-container"><a href="https://more.example/">还想问</a></div></div>`,
    `<div data-long-press-menu="link" data-long-press-ext-info='{"link":"${SOURCE.url}"}'>1.<b class="x_text_x">甲网</b></div>
      <div data-long-press-menu="link" data-long-press-ext-info='{"link":"/relative"}'>乙</div>
      <div data-long-press-menu="link" data-long-press-ext-info='{broken'>丙</div>`,
    '搜索2个关键词共参考1篇资料',
    '搜索2个关键词共参考1篇资料',
  ],
  [
    'yuanbao',
    `${yuanbao(QUESTION)}<div class="hyc-card-box-search-ref__content" id="panel"></div>`,
    `<div class="hyc-card-box-search-ref-content-detail" data-url="${SOURCE.url}" data-title="甲网">摘要</div>`,
    '想一想',
    '引用 1 篇资料作为参考',
  ],
]

test.each(ENGINES)(
  '%s: answer, process and sources',
  async (engine, html, panel, thinking, step) => {
    const conversation = open(
      engine,
      `${html}<div role="dialog"><a href="https://old.example/">旧</a></div>`,
    )
    expect(readConversation(conversation)).toMatchObject({
      answers: [{ answer: '回答', citations: [] }],
      turnCount: 1,
      streaming: false,
      userSeen: true,
      latestUserMatches: true,
      process: { thinking: { text: thinking }, search: { state: 'captured', steps: [step] } },
    })

    const fill = () => document.querySelector('#panel')!.insertAdjacentHTML('beforeend', panel)
    document.querySelector('#opener')!.addEventListener('click', fill)
    const { opened, before } = await expandSources(conversation)
    expect(opened).toBe(true)
    expect(await collectSources(conversation, before)).toEqual([SOURCE])
  },
)

test.each<[string, EngineKey, string, Partial<AnswerRead>]>([
  ['an empty page', 'qwen', '', { answers: [], turnCount: 0, userSeen: false, inputEmpty: false }],
  [
    'a turn without words counts',
    'qwen',
    `${turn('<button>复制</button>')}<textarea> </textarea>`,
    { answers: [], turnCount: 1, finished: true, inputEmpty: true },
  ],
  [
    'turns in turns, in side bars and of later selectors',
    'qwen',
    `${turn(turn('答'))}<aside>${turn('旁')}</aside><p class="markdown">文</p>`,
    { turnCount: 1 },
  ],
  [
    'a control to stop',
    'qwen',
    `${turn('答')}<button title="Stop generating">■</button>`,
    { streaming: true },
  ],
  [
    'a later question',
    'qwen',
    `${user(QUESTION)}${user('天气')}<nav>${user(QUESTION)}</nav>`,
    { userSeen: true, latestUserMatches: false },
  ],
  [
    'the question again, below its earlier answer',
    'qwen',
    `${user(QUESTION)}${turn('昨天的回答')}${user(QUESTION)}`,
    { answers: [], turnCount: 0, userSeen: true, latestUserMatches: true },
  ],
  [
    'the same, with a new turn that says nothing',
    'qwen',
    `${user(QUESTION)}${turn('昨天的回答')}${user(QUESTION)}${turn('<button>重试</button>')}`,
    { answers: [], turnCount: 2, userSeen: true, latestUserMatches: true },
  ],
  ['blanks count, except on Doubao', 'qwen', user('哪家 RO 净水器好'), { userSeen: false }],
  [
    'blanks between Han count on Doubao too',
    'doubao',
    user('哪 家RO净水器好'),
    { userSeen: false },
  ],
  [
    'search words that repeat the question',
    'qwen',
    `${user(QUESTION)}<div class="search-query">${QUESTION}</div><div class="search-query">口碑</div>${turn('答')}`,
    { latestUserMatches: true },
  ],
  [
    'search words amid an answer',
    'qwen',
    `${user(QUESTION)}<div>${turn('答')}<div class="search-query">口碑</div>${turn('答')}</div>`,
    { latestUserMatches: true },
  ],
  [
    'a suggestion below the answer',
    'ernie',
    `<p class="user-query">${QUESTION}</p>${turn('答')}<p class="suggest-question">还想问</p>`,
    { latestUserMatches: true },
  ],
  [
    'a later question that looks different',
    'ernie',
    `<p class="user-query">${QUESTION}</p>${turn('答')}<p class="user-query new">天气</p>${turn('晴')}`,
    { latestUserMatches: false },
  ],
  ["Doubao's own time", 'doubao', DOUBAO, { answeredAt: '2026-01-02T03:00:00.000Z' }],
  [
    "an answer of DeepSeek that can't be read aloud yet",
    'deepseek',
    deepseek('<button>复制</button>'),
    { streaming: true, finished: false },
  ],
  [
    'an icon beside the words of the control that reads aloud',
    'deepseek',
    deepseek('<button><svg><title>♪</title></svg>朗读<i hidden>稍后再试</i></button>'),
    { streaming: false, finished: true },
  ],
  [
    "DeepSeek's reasoning, which is markup like an answer's",
    'deepseek',
    `<div class="ds-message">${QUESTION}</div><div><div class="ds-message"><div class="ds-think-content">
      <div class="ds-markdown">想一想</div><div class="ds-markdown">再想想</div></div></div></div>`,
    { turnCount: 1, streaming: true, finished: false, userSeen: true },
  ],
  [
    'Yuanbao still writing',
    'yuanbao',
    yuanbao(QUESTION, 'data-conv-outputting="true"'),
    { streaming: true },
  ],
  [
    "Yuanbao's answers to other questions",
    'yuanbao',
    yuanbao(QUESTION) + yuanbao(QUESTION) + yuanbao('天气'),
    { turnCount: 2 },
  ],
  ['Yuanbao without the question', 'yuanbao', yuanbao('天气'), { turnCount: 0, userSeen: false }],
])('%s', (_case, engine, html, expected) => {
  expect(readConversation(open(engine, html))).toMatchObject(expected)
})

test('an answer is read as a person sees it, and its names without its code', () => {
  const { answers, process } = readConversation(
    open(
      'qwen',
      turn(`
      <div class="reasoning"><a href="https://think.example/">想</a></div>
      <h2>清泉</h2>
      <p>好<br>很好<span hidden>藏</span><a href="https://a.example">[1]</a><a href="javascript:void 0">坏</a><a href="https://u:p@b.example/">密</a></p>
      <pre>code\n  here</pre>
      <table><tr><th>序号</th><th>价</th><th>品牌名称</th></tr><tr><td>1</td><td>9</td><td><b>碧水</b></td></tr></table>`),
    ),
  )
  expect(answers).toEqual([
    {
      answer: '清泉\n\n好\n很好[1]坏密\n\ncode\n  here\n\n序号\t价\t品牌名称\t\n\n1\t9\t碧水',
      citations: [{ title: 'a.example', url: 'https://a.example/' }],
      competitorText: '清泉\n\n好\n很好[1]坏密\n\n序号\t价\t品牌名称\t\n\n1\t9\t碧水',
      competitorHints: ['清泉', '品牌名称', '碧水'],
    },
  ])
  expect(process?.references.map(({ kind, url }) => `${kind} ${url}`)).toEqual([
    'answer https://a.example/',
    'thinking https://think.example/',
  ])
})

test('under a temporary address Doubao is never finished', () => {
  history.replaceState(null, '', '/chat/local_1')
  expect(readConversation(open('doubao', `${DOUBAO}<button>复制</button>`))).toMatchObject({
    streaming: true,
    userSeen: false,
    finished: false,
  })
})

test("Doubao's history lists the durable conversations with the question's beginning, twelve at most", () => {
  const list = (...addresses: string[]) => {
    const links = addresses.map((address) => `<a href="${address}">哪家 ｒｏ，净水机</a>`)
    const [, dialect] = showPage(
      'doubao',
      `<nav>${links.join('')}<a href="/chat/99999999">天气</a></nav>`,
    )
    return listHistory(QUESTION, dialect)
  }
  const own = list(
    '/chat/12345678',
    '/chat/12345678',
    '/chat/22345678?a',
    '/chat/local_1',
    'https://a.example/chat/12345678',
  )
  expect(own).toMatchObject({ urls: [`${location.origin}/chat/12345678`], overflow: false })
  const many = list(...Array.from({ length: 13 }, (_, index) => `/chat/${10_000_000 + index}`))
  expect([many.urls.length, many.overflow]).toEqual([12, true])
})

test('sources that were announced are waited for', async () => {
  const [engine, html, panel] = ENGINES[0]!
  const collecting = collectSources(open(engine, html), [])
  document.querySelector('#panel')!.innerHTML = panel
  expect(await collecting).toEqual([SOURCE])
})

test('a control that copies is never taken for the sources', async () => {
  expect(await expandSources(open('qwen', turn('答<button>复制引用</button>')))).toEqual({
    opened: false,
    before: [],
  })
})
