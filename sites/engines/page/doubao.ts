import { Editor } from '@tiptap/core'
import StarterKit from '@tiptap/starter-kit'
import { make, part } from '../../kit/page/widgets.ts'
import { chatData } from './chat-frame.ts'
import { openChat } from './chat.ts'
import { AMID_TEXT, clutterControls, searchWords } from './clutter.ts'
import { answerMarkup, COPY_BUTTON, each, portrait, when } from './markup.ts'

if (chatData.accountName !== undefined) {
  const reminder = make(`<div role="dialog">
    <h2>豆包有了新本领</h2>
    <p>现在可以边想边搜，回答更周全。${AMID_TEXT}</p>
    <footer><button class="primary">我知道了</button></footer>
  </div>`)
  clutterControls(reminder)
  part(reminder, 'button').addEventListener('click', () => reminder.remove())
  document.body.append(reminder)
}

openChat({
  colour: '#0057ff',
  account: (name) => `<div data-testid="chat_header_avatar_button">${portrait()}</div>
    <div><div><span>${name}</span></div></div>`,
  guest: (address) => `<a class="login-btn-header-x7" href="${address}">登录</a>`,
  composerDelayMs: 700,
  composer(place) {
    const editor = new Editor({
      element: place,
      extensions: [StarterKit],
      editorProps: { handleKeyDown: (_view, { key, shiftKey }) => key === 'Enter' && !shiftKey },
    })
    return { read: () => editor.getText(), clear: () => editor.commands.clearContent() }
  },
  sendControl: '<button class="primary" data-testid="chat_input_send_button">↑</button>',
  stopControl: '<button data-testid="chat_input_local_break_button">■</button>',
  address: (id) => `/chat/${id}`,
  provisionalAddress: () => `/chat/local_${Date.now()}`,
  coldStartAddress: '/chat',

  turn(turn, shown) {
    const { question, reasoning, keywords, sources, lines, state, answeredAt } = turn
    const search = `<div data-plugin-identifier="block_type:10025 | search_query_result_block">
      <div class="chip" data-copy-ignore data-opens>搜索 ${keywords.length} 个关键词，参考 ${sources.length} 篇资料</div>
      ${each(shown, ({ url, title }) => `<a class="card" href="${url}" target="_blank">${title}</a>`)}
    </div>`
    const tools = `<div class="tools">${COPY_BUTTON}<time datetime="${answeredAt}"></time></div>`
    const answer = `<div data-testid="receive_message" data-message-role="assistant">
      <div class="musing" data-testid="message_thinking">${reasoning}</div>
      ${when(sources.length, search)}${searchWords(keywords)}
      <div data-testid="message_text_content">${answerMarkup(lines)}</div>
      ${when(state === 'done', tools)}
    </div>`
    return `<div class="mine" data-message-role="user">
        <div data-testid="message_text_content">${spaced(question)}</div>
      </div>
      ${when(reasoning || lines.length, answer)}`
  },
})

/** Doubao sets Han characters apart from Latin letters and digits. */
function spaced(text: string): string {
  return text.replace(/(?<=\p{sc=Han})(?=[a-z\d])|(?<=[a-z\d])(?=\p{sc=Han})/giu, ' ')
}
