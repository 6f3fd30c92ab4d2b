import { make } from '../../kit/page/widgets.ts'
import { openChat } from './chat.ts'
import { searchWords } from './clutter.ts'
import { plainComposer } from './composers.ts'
import { answerMarkup, COPY_BUTTON, each, portrait, when } from './markup.ts'

const COMPOSER =
  '<div class="ql-editor" contenteditable="true" data-placeholder="有问题，尽管问"></div>'

openChat({
  colour: '#07a35a',
  account: (name) => `${portrait()}<div class="yb-nav__user">${name}</div>`,
  guest: (address) => `<a class="agent-dialogue__tool__login" href="${address}">登录</a>`,
  asksForAccount: true,
  composer(place) {
    // What stands there at first only looks like the editor, which is built at the first focus.
    const build = () =>
      requestAnimationFrame(() => place.firstElementChild?.replaceWith(make(COMPOSER)))
    place.addEventListener('focusin', build, { once: true })
    return plainComposer(place, COMPOSER)
  },
  sendControl: '<a id="yuanbao-send-btn">↑</a>',
  address: (id) => `/chat/naQivTmsDa/${id}`,

  turn(turn) {
    const { question, reasoning, keywords, sources, lines, state } = turn
    const isDone = state === 'done'
    const tools = `<div class="agent-chat__conv--ai__toolbar tools">
      ${COPY_BUTTON}
      <div class="chip" data-toolbar-type="citation" data-opens
        aria-label="引用 ${sources.length} 篇资料作为参考">源</div>
    </div>`
    const answer = `<div class="agent-chat__list__item--ai" data-conv-speaker="ai"
        data-conv-status="${isDone ? 'finished' : 'running'}" data-conv-outputting="${!isDone}">
      <div class="hyc-component-deep-search-agent__think-container musing">${reasoning}</div>
      <div class="hyc-card-box-search-ref__container">${searchWords(keywords)}</div>
      <div class="${isDone ? 'hyc-content-md-done' : 'hyc-content-md'}">
        <div class="hyc-common-markdown">${answerMarkup(lines)}</div>
      </div>
      ${when(isDone, tools)}
    </div>`
    return `<div class="mine" data-conv-speaker="human">
        <div class="hyc-content-text">${question}</div>
      </div>
      ${when(reasoning || lines.length, answer)}`
  },

  panel(_turn, shown) {
    const cards = each(
      shown,
      ({ url, title }) => `<div class="hyc-card-box-search-ref-content-detail card"
          data-url="${url}" data-title="${title}">
        <small>${new URL(url).hostname}</small><div>${title}</div>
      </div>`,
    )
    return `<h2>引用来源</h2><div class="hyc-card-box-search-ref__content">${cards}</div>`
  },
})
