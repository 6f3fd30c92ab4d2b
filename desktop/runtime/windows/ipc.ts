import { EventEmitter } from 'node:events'
import { readFileSync } from 'node:fs'
import type * as Electron from 'electron'
import type { ProtocolSession } from '../chromium/browser.ts'
import { createEvent } from '../event.ts'
import { codec } from '../pages/page-codec.ts'
import {
  BINDING,
  PRELOAD_WORLD,
  RECEIVER,
  pageScripts,
  type HostMessage,
  type PageMessage,
} from '../pages/page-shim.ts'
import type { WebContentsStandIn } from './web-contents.ts'

type Handler = Parameters<Electron.IpcMain['handle']>[1]

/** The script context that the preload of a page runs in, which changes with every document. */
const preloadContexts = new WeakMap<ProtocolSession, number>()

class IpcMain extends EventEmitter {
  private readonly handlers = new Map<string, Handler>()

  handle(channel: string, handler: Handler): void {
    if (this.handlers.has(channel)) {
      throw new Error(`Attempted to register a second handler for '${channel}'`)
    }
    this.handlers.set(channel, handler)
  }

  handleOnce(channel: string, handler: Handler): void {
    this.handle(channel, (event, ...args) => {
      this.removeHandler(channel)
      return handler(event, ...args)
    })
  }

  removeHandler(channel: string): void {
    this.handlers.delete(channel)
  }

  /** Not part of what the host sees: runs the handler of a page's call. */
  async answer(event: Electron.IpcMainInvokeEvent, channel: string, args: unknown[]) {
    const handler = this.handlers.get(channel)
    if (!handler) throw new Error(`No handler registered for '${channel}'`)
    return await handler(event, ...args)
  }
}

export const ipcMain = new IpcMain()

/** Gives a page its bridge, before any script of the page runs. Without a preload it gets none. */
export async function attachIpc(
  page: ProtocolSession,
  contents: WebContentsStandIn,
  preload: string | undefined,
): Promise<void> {
  if (preload === undefined) return
  let source = ''
  try {
    source = readFileSync(preload, 'utf8')
  } catch (error) {
    contents.emit('preload-error', createEvent(), preload, error)
  }

  page.on('Runtime.bindingCalled', ({ name, payload, executionContextId }) => {
    if (name !== BINDING) return
    const message = codec.decode(payload) as PageMessage
    if (message.kind === 'ready') {
      preloadContexts.set(page, executionContextId)
    } else if (message.kind === 'preload-error') {
      contents.emit('preload-error', createEvent(), preload, message.error)
    } else {
      receive(page, contents, executionContextId, message)
    }
  })
  page.on('Runtime.executionContextDestroyed', ({ executionContextId }) => {
    if (preloadContexts.get(page) === executionContextId) preloadContexts.delete(page)
  })
  page.on('Runtime.executionContextsCleared', () => preloadContexts.delete(page))
  answerFilePaths(page)

  const scripts = pageScripts(source)
  await Promise.all([
    page.send('Page.enable'),
    page.send('Runtime.enable'),
    page.send('Debugger.enable'),
    page.send('Runtime.addBinding', { name: BINDING, executionContextName: PRELOAD_WORLD }),
    page.send('Page.addScriptToEvaluateOnNewDocument', { source: scripts.page }),
    page.send('Page.addScriptToEvaluateOnNewDocument', {
      source: scripts.preload,
      worldName: PRELOAD_WORLD,
    }),
  ])
}

/** Like Electron, this loses what is sent to a page before its preload has run. */
export function sendToPage(page: ProtocolSession, channel: string, args: unknown[]): void {
  const context = preloadContexts.get(page)
  if (context !== undefined) deliver(page, context, { kind: 'send', channel, args })
}

function receive(
  page: ProtocolSession,
  contents: WebContentsStandIn,
  context: number,
  message: Extract<PageMessage, { channel: string }>,
): void {
  const { mainFrame } = contents
  const event = createEvent({
    type: 'frame',
    sender: contents,
    processId: mainFrame.processId,
    frameId: mainFrame.routingId,
    ports: [],
    // A new document may belong to somebody else, so its frame is not the one that asked.
    get senderFrame() {
      return preloadContexts.get(page) === context ? mainFrame : null
    },
    reply: (channel: string, ...args: unknown[]) =>
      deliver(page, context, { kind: 'send', channel, args }),
  })
  const { channel, args } = message
  if (message.kind === 'send') {
    ipcMain.emit(channel, event, ...args)
    return
  }
  const { id } = message
  ipcMain.answer(event as never, channel, args).then(
    (result) => deliver(page, context, { kind: 'result', id, result }),
    (error: unknown) => {
      console.error(`Error occurred in handler for '${channel}':`, error)
      deliver(page, context, {
        kind: 'failure',
        id,
        message: `Error invoking remote method '${channel}': ${String(error)}`,
      })
    },
  )
}

function deliver(page: ProtocolSession, contextId: number, message: HostMessage): void {
  const expression = `${RECEIVER}(${JSON.stringify(codec.encode(message))})`
  // The document may have gone meanwhile, and its question with it.
  page.send('Runtime.evaluate', { expression, contextId }).catch(() => {})
}

/** The page stops in `getPathForFile`; see page-shim.ts. */
function answerFilePaths(page: ProtocolSession): void {
  page.on('Debugger.paused', ({ callFrames }) => {
    const [{ callFrameId, functionName }] = callFrames as [(typeof callFrames)[0]]
    const evaluate = (expression: string) =>
      page.send('Debugger.evaluateOnCallFrame', { callFrameId, expression })
    void (async () => {
      try {
        if (functionName !== 'getPathForFile') return
        const { objectId } = (await evaluate('_file')).result
        const { path } = await page.send('DOM.getFileInfo', { objectId: objectId! })
        await evaluate(`path = ${JSON.stringify(path)}`)
      } catch {
        // A file that a script has made has no path.
      } finally {
        await page.send('Debugger.resume').catch(() => {})
      }
    })()
  })
}
