import { openChat } from './chat.ts'
import { searchWords } from './clutter.ts'
import { plainComposer } from './composers.ts'
import { answerMarkup, COPY_BUTTON, each, jsonAttribute, portrait, when } from './markup.ts'

const COMPOSER = '<div role="textbox" contenteditable="true" data-placeholder="向千问提问"></div>'
const FAILURE = '<div class="retry-container-k2 failure">请求异常，请检查网络连接</div>'

openChat({
  colour: '#615ced',
  account: (name) => `<div class="bg-pc-sidebar">
    <button class="quiet">${portrait()}<span><span>${name}</span></span></button>
  </div>`,
  guest: (address) => `<a href="${address}">立即登录</a>`,
  composer: (place) => plainComposer(place, COMPOSER),
  sendControl: '<button class="primary" aria-label="发送消息">↑</button>',
  address: (id) => `/chat/${id}`,
  coldStartAddress: '/chat',

  turn({ id, question, reasoning, keywords, sources, lines, state }) {
    const workflow = `<div data-card_name="bar_workflow">
      <div class="cursor-pointer step">已完成分析，共参考${sources.length}篇资料</div>
      ${searchWords(keywords)}
    </div>`
    const tools = `<div class="tools">
      ${COPY_BUTTON}
      <div id="reference-link-anchor-${id}">
        <span class="link-title-k2 chip" data-opens>${sources.length}篇来源</span>
      </div>
    </div>`
    const round = `<div class="chat-round">
      ${when(sources.length, workflow)}
      <div id="qk-markdown-react">
        <div class="deep-thinking-k2 musing">${reasoning}</div>${answerMarkup(lines)}
      </div>
      ${when(state === 'done', tools)}
    </div>`
    return `<div class="mine" data-chat-answers-wrap="${id}-question">
        <div data-role="user">${question}</div>
      </div>
      <div data-chat-answers-wrap="${id}">
        ${when(state === 'failed', FAILURE) || when(reasoning || lines.length, round)}
      </div>`
  },

  panel({ id }, shown) {
    const cards = each(
      shown,
      ({ url, title }, index) => `<div class="card" id="deep-think-source-card-${id}-${index}"
          data-c="refer_panel" data-d="card" data-click-extra="${jsonAttribute({ url, req_id: id })}">
        <small>${new URL(url).hostname}</small><div class="title-k2">${title}</div>
      </div>`,
    )
    return `<div data-testid="qianwen-layout-right-panel"><h2>参考来源</h2>${cards}</div>`
  },
})
