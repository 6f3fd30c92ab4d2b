import { openChat } from './chat.ts'
import { searchWords } from './clutter.ts'
import { plainComposer } from './composers.ts'
import { answerMarkup, COPY_BUTTON, each, jsonAttribute, portrait, when } from './markup.ts'

const SUGGESTIONS = `<div class="cs-question-closely-container">
  <a class="chip" href="https://www.baidu.com/s?wd=filter">滤芯多久换一次？</a>
</div>`

// The parameter tells how a conversation was entered; opened again, it has none.
history.replaceState(null, '', location.pathname)

openChat({
  colour: '#4e6ef2',
  account: (name) => `${portrait()}<div class="chat-aside-user-info">${name}</div>`,
  guest: (address) =>
    `<div class="chat-aside-user-mask unlogin"><a href="${address}">登录</a></div>`,
  composer: (place) =>
    plainComposer(place, '<textarea id="chat-textarea" placeholder="有问题尽管问我"></textarea>'),
  sendControl: '<button id="ci-submit-button-ai" class="primary">↑</button>',
  address: (id) => `/search/${id}?enter_type=chat_url`,

  turn(turn, shown) {
    const { question, reasoning, keywords, sources, lines, state } = turn
    const cards = each(
      shown,
      ({ url, title }) => `<div class="card" data-long-press-menu="link"
          data-long-press-ext-info="${jsonAttribute({ link: url })}">
        <span class="k2_text_9">${title}</span>
      </div>`,
    )
    const search = `<div class="thinking-steps">
      <div class="k2_main-header_9 chip" data-opens>
        <span class="thinking-steps-title-extra">搜索${keywords.length}个关键词共参考${sources.length}篇资料</span>
      </div>
      ${searchWords(keywords)}
      <div class="k2_reference-list_9">${cards}</div>
    </div>`
    const answer = `<div class="conversation-flow-answer-container">
      <div class="thinking-content musing">${reasoning}</div>
      ${when(sources.length, search)}
      <div class="cosd-markdown">${answerMarkup(lines)}</div>
      ${when(state === 'done', `<div class="tools">${COPY_BUTTON}</div>${SUGGESTIONS}`)}
    </div>`
    return `<div class="mine"><div class="question-text">${question}</div></div>
      ${when(reasoning || lines.length, answer)}`
  },
})
