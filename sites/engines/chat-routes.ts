import { setTimeout as sleep } from 'node:timers/promises'
import { stream } from 'hono/streaming'
import { sitePage, type Html } from '../kit/page-look.ts'
import type { PlatformContext, PlatformSite } from '../platform-site.ts'
import { CHAT_PATHS, type ChatData, type Sending } from './chat-contract.ts'
import type { EngineModel } from './engine-model.ts'
import { withAfterthought } from './replies.ts'

const LOOK_EVERY_MS = 50
const ACCOUNT_DELAY_MS = 2000

interface Chat {
  host: string
  title: string
  /** The file in `page/`. */
  script: string
  /** Where the chat page is served, a new chat first; `:id` names a conversation. */
  paths: [string, ...string[]]
  signInAddress: string
  /** Guests don't get to see the chat at all. */
  turnsGuestsAway?: boolean
  head?: (c: PlatformContext) => Html
}

/** Gives a site its chat page, and all that the page asks of it. */
export function addChat(site: PlatformSite, model: EngineModel, chat: Chat): void {
  const { host, title, signInAddress } = chat
  for (const path of chat.paths) {
    site.routes.get(`/${host}${path}`, (c) => {
      if (chat.turnsGuestsAway && !c.var.login) return c.redirect(signInAddress)
      const data = chatData(model, c, chat)
      const script = `engines/page/${chat.script}`
      return c.html(sitePage({ title, script, data, head: chat.head?.(c) }))
    })
  }

  site.routes.get(`/${host}${CHAT_PATHS.account}`, async (c) => {
    await sleep(ACCOUNT_DELAY_MS)
    return c.json(null, c.var.login ? 200 : 401)
  })

  site.action(`/${host}${CHAT_PATHS.send}`, async (c, login) => {
    const { id } = model.take(login, await c.req.json<Sending>())
    return c.json(id)
  })

  site.routes.get(`/${host}${CHAT_PATHS.stream}:id`, (c) => {
    const { login } = c.var
    const conversation = login && model.findConversation(login, c.req.param('id'))
    if (!conversation) return c.json({ message: '请先登录' }, 401)
    return stream(c, async (lines) => {
      let told = ''
      while (!lines.aborted && model.findLogin(login.number)) {
        const turns = conversation.turns.map((turn) => model.view(turn))
        const line = JSON.stringify(turns)
        if (line !== told) await lines.writeln(line)
        told = line
        if (turns.every(({ state }) => state !== 'writing' && state !== 'challenged')) return
        await lines.sleep(LOOK_EVERY_MS)
      }
    })
  })

  site.action(`/${host}${CHAT_PATHS.revise}:id`, (c, login) => {
    const reply = model.findConversation(login, c.req.param('id'))?.turns.at(-1)?.reply
    if (reply) reply.lines = withAfterthought(reply.lines)
    return c.json(null)
  })

  site.routes.post(`/${host}${CHAT_PATHS.challengePassed}`, (c) => {
    model.passChallenge()
    return c.json(null)
  })
}

function chatData(model: EngineModel, c: PlatformContext, chat: Chat): ChatData {
  const { login } = c.var
  const history = login ? model.historyOf(login) : []
  return {
    accountName: login?.account.name,
    signInAddress: chat.signInAddress,
    startAddress: chat.paths[0],
    troubles: [...model.troubles],
    clutter: [...model.clutter],
    history: history.map(({ id, turns }) => ({ id, title: turns[0]?.question ?? '' })),
    conversationId: history.find(({ id }) => id === c.req.param('id'))?.id,
  }
}
