import { openChat } from './chat.ts'
import { searchWords } from './clutter.ts'
import { plainComposer } from './composers.ts'
import { answerMarkup, COPY_BUTTON, each, portrait, when } from './markup.ts'

const token = new URLSearchParams(location.hash.slice(1)).get('token')
if (token) {
  localStorage.setItem('userToken', JSON.stringify({ value: token, __version: '0' }))
  history.replaceState(null, '', '/')
}

openChat({
  colour: '#4d6bfe',
  account: (name) => `<div class="ds-avatar">${portrait()}</div><span>${name}</span>`,
  guest: (address) => `<div class="ds-sign-in-form"><a href="${address}">登录</a></div>`,
  composer: (place) =>
    plainComposer(place, '<textarea placeholder="给 DeepSeek 发送消息"></textarea>'),
  sendControl: '<div role="button" class="ds-button ds-button--primary">↑</div>',
  stopControl: '<div role="button" class="ds-button ds-button--primary">■</div>',
  address: (id) => `/a/chat/s/${id}`,

  turn(turn) {
    const { question, reasoning, keywords, sources, lines, state } = turn
    const answer = `<div class="ds-assistant-message-main-content">
      <div class="ds-markdown">${answerMarkup(lines)}</div>
    </div>`
    const thinking = `<div class="ds-think-content musing">
      <div class="ds-markdown"><p>${reasoning}</p></div>
    </div>`
    const message = `<div class="ds-message">
      ${when(reasoning, thinking)}
      ${when(sources.length, `<span class="step">搜索到 ${sources.length} 个网页</span>`)}
      ${searchWords(keywords)}
      ${when(lines.length, answer)}
      ${when(state === 'done', `<div class="chip" data-opens>${sources.length} 个网页</div>`)}
    </div>`
    const tools = `<div class="tools">${COPY_BUTTON}<button class="quiet">朗读</button></div>`
    return `<div class="mine"><div class="ds-message">${question}</div></div>
      <div>${when(reasoning || lines.length, message)}${when(state === 'done', tools)}</div>`
  },

  panel(_turn, shown) {
    const cards = each(
      shown,
      ({ url, title }) => `<a class="card" href="${url}" target="_blank">
        <small>${new URL(url).hostname}</small>
        <div class="search-view-card__title">${title}</div>
      </a>`,
    )
    return `<h2>搜索结果</h2><div class="ds-scroll-area">${cards}</div>`
  },
})
