/** What the chat pages and their servers tell each other. It is the same for all five engines. */

export const CHAT_PATHS = {
  send: '/api/chat/send',
  /** Whether somebody is signed in. */
  account: '/api/chat/account',
  /** Followed by a conversation's id: its turns, a line of JSON at every change, until all are over. */
  stream: '/api/chat/stream/',
  /** Followed by a conversation's id. */
  revise: '/api/chat/revise/',
  challengePassed: '/api/chat/challenge-passed',
} as const

/** The README tells what each of them does. */
export type Trouble =
  | 'captcha-on-opening'
  | 'captcha-on-sending'
  | 'endless-answer'
  | 'failed-request'
  | 'limit-reached'
  | 'answer-withdrawn'
  | 'queued-first'
  | 'answer-changes'
  | 'restores-late'
  | 'person-types'
  | 'person-follows-up'
  | 'leaves-after-sending'
  | 'send-disabled'
  | 'send-moved'
  | 'slow-sources'

/** What real chat pages are full of, and what says nothing about the conversation. */
export const CHAT_CLUTTER = [
  /** Dialogs, tips and error lines that wait, hidden, for their turn, also inside what is read. */
  'hidden-words',
  /** Icons with titles, styles and scripts in controls, questions and answers. */
  'icons',
  /** A field to search old conversations, and an assistant's beside the composer. */
  'fields',
  /** What the account has asked long ago, with links to it. */
  'old-conversations',
  /** What else one could ask, below every answer. */
  'suggestions',
  /** What the engine has searched for, which may repeat the question. */
  'search-words',
] as const
export type ChatClutter = (typeof CHAT_CLUTTER)[number]

export interface Source {
  title: string
  url: string
}

/** A paragraph, with a brand an item of a list, with an id a heading. */
export interface Line {
  brand?: string
  id?: string
  text: string
  /** Linked at the end, and one of the reply's sources. */
  source?: Source
}

export interface Reply {
  reasoning: string
  /** What the engine has searched for. */
  keywords: string[]
  sources: Source[]
  lines: Line[]
}

/** A question, and as much of its reply as has been written. */
export interface TurnView extends Reply {
  id: string
  question: string
  state: 'challenged' | 'writing' | 'done' | 'failed' | 'refused'
  answeredAt: string
}

export interface ChatData {
  /** Absent for a guest. */
  accountName?: string
  signInAddress: string
  /** Where a new conversation begins. */
  startAddress: string
  troubles: Trouble[]
  clutter: ChatClutter[]
  /** Newest first. */
  history: { id: string; title: string }[]
  /** The conversation that the address names, if the account has it. */
  conversationId?: string
}

export interface Sending {
  question: string
  conversationId?: string
}
