import { escapeHtml } from '../../kit/escape-html.ts'
import { element, pageData } from '../../kit/page/page-kit.ts'
import { make } from '../../kit/page/widgets.ts'
import { CHAT_PATHS, type ChatData, type Trouble } from '../chat-contract.ts'
import type { ChatLook } from './chat-look.ts'
import {
  clutterControls,
  HIDDEN_LINES,
  MORE_FIELDS,
  SEARCH_FIELD,
  WAITING_DIALOGS,
} from './clutter.ts'
import '../../kit/page/editor-kit.css'
import './chat.css'

export const chatData = pageData() as ChatData

export function hasTrouble(trouble: Trouble): boolean {
  return chatData.troubles.includes(trouble)
}

/** The side bar with history and account, and the empty places of everything else. */
export function drawFrame(look: ChatLook): void {
  document.documentElement.style.setProperty('--brand', look.colour)
  document.body.append(
    make(`<div id="app">
      <nav>
        <div class="brand">${document.title}</div>
        <a href="${chatData.startAddress}">新对话</a>
        <small>历史对话</small>
        ${SEARCH_FIELD}
        <div id="history"></div>
        <div id="me"></div>
      </nav>
      <main>
        <div id="turns"></div>
        <div id="entry">
          <div id="field"></div>
          ${HIDDEN_LINES}${MORE_FIELDS}
          <div id="controls"></div>
        </div>
      </main>
      <div id="panel"></div>
      ${WAITING_DIALOGS}
    </div>`),
  )
  for (const { id, title } of chatData.history.toReversed()) addToHistory(look.address(id), title)

  const { accountName } = chatData
  showGuest(look)
  if (accountName === undefined) return
  const showAccount = () => showMe(look.account(escapeHtml(accountName)))
  if (!look.asksForAccount) return showAccount()
  const showIfKnown = ({ ok }: Response) => ok && showAccount()
  void fetch(CHAT_PATHS.account).then(showIfKnown, () => {})
}

export function showGuest(look: ChatLook): void {
  showMe(look.guest(chatData.signInAddress))
}

function showMe(markup: string): void {
  element('#me').innerHTML = markup
  clutterControls(element('#me'))
}

export function addToHistory(address: string, title: string): void {
  element('#history').prepend(make(`<a href="${address}">${escapeHtml(title)}</a>`))
}
