import { randomUUID } from 'node:crypto'
import { createCodec } from './page-codec.ts'
import { linkWorlds, type PageGlobals } from './page-worlds.ts'
import { versions } from '../versions.ts'

/** The world of the host's preload. It alone has the binding that reaches the host. */
export const PRELOAD_WORLD = 'vyr-preload'
export const BINDING = 'vyrToHost'
/** The function in that world by which the host answers. */
export const RECEIVER = 'vyrFromHost'

/** From the page to the host; the answer to a call carries its `id`. */
export type PageMessage =
  | { kind: 'ready' }
  | { kind: 'preload-error'; error: unknown }
  | { kind: 'send'; channel: string; args: unknown[] }
  | { kind: 'invoke'; id: number; channel: string; args: unknown[] }

/** From the host to the page. */
export type HostMessage =
  | { kind: 'send'; channel: string; args: unknown[] }
  | { kind: 'result'; id: number; result: unknown }
  | { kind: 'failure'; id: number; message: string }

type Listener = (...values: unknown[]) => void

/**
 * The scripts that give a page its bridge, to be added in this order so that they run before any
 * script of the page: one for the page's own world, one for the preload's.
 */
export function pageScripts(preloadSource: string): { page: string; preload: string } {
  // Only the two scripts know by which events they talk.
  const pageEvent = JSON.stringify(randomUUID())
  const preloadEvent = JSON.stringify(randomUUID())
  const names = JSON.stringify({ binding: BINDING, receiver: RECEIVER })
  const environment = JSON.stringify({
    type: 'renderer',
    platform: process.platform,
    arch: process.arch,
    versions: { ...versions },
    isMainFrame: true,
    sandboxed: true,
    contextIsolated: true,
  })
  const preload = `function (require, module, exports, process) {\n${preloadSource}\n}`
  return {
    page: `(${String(receiveExposed)})(${String(linkWorlds)}, ${pageEvent}, ${preloadEvent})`,
    preload: `(${String(runPreload)})(${String(linkWorlds)}, ${preloadEvent}, ${pageEvent}, ${String(createCodec)}, ${names}, ${environment}, ${preload})`,
  }
}

// The functions below run inside pages as text and must not refer to anything outside of themselves.

/** Defines in the page what the preload exposes. */
function receiveExposed(link: typeof linkWorlds, own: string, other: string): void {
  const page = globalThis as unknown as PageGlobals
  // The scripts come into every frame, but only the main one has a bridge.
  if (page.window !== page.top) return
  const freeze = (value: unknown): void => {
    if (typeof value === 'object' && value !== null) Object.values(value).forEach(freeze)
    Object.freeze(value)
  }
  link(own, other, (name, api) => {
    freeze(api)
    Object.defineProperty(page, name, { value: api, enumerable: true })
  })
}

/** Runs the host's preload, with the part of `electron` that a preload has. */
function runPreload(
  link: typeof linkWorlds,
  own: string,
  other: string,
  codecFor: typeof createCodec,
  names: { binding: string; receiver: string },
  environment: object,
  preload: (require: unknown, module: unknown, exports: unknown, process: unknown) => void,
): void {
  const page = globalThis as unknown as PageGlobals
  if (page.window !== page.top) return

  const codec = codecFor({
    encode: (bytes) => (bytes as unknown as { toBase64: () => string }).toBase64(),
    decode: (text) =>
      (Uint8Array as unknown as { fromBase64: (text: string) => Uint8Array }).fromBase64(text),
  })
  const toHost = page[names.binding] as (text: string) => void
  const tell = (message: PageMessage): void => toHost(codec.encode(message))

  const listeners = new Map<string, Set<Listener>>()
  const calls = new Map<
    number,
    { resolve: (result: unknown) => void; reject: (error: Error) => void }
  >()
  let lastCall = 0

  const ipcRenderer = {
    send: (channel: string, ...args: unknown[]) => tell({ kind: 'send', channel, args }),
    invoke: (channel: string, ...args: unknown[]) =>
      new Promise((resolve, reject) => {
        const id = ++lastCall
        tell({ kind: 'invoke', id, channel, args })
        calls.set(id, { resolve, reject })
      }),
    on: (channel: string, listener: Listener) => {
      listeners.set(channel, (listeners.get(channel) ?? new Set()).add(listener))
      return ipcRenderer
    },
    off: (channel: string, listener: Listener) => {
      listeners.get(channel)?.delete(listener)
      return ipcRenderer
    },
    removeListener: (channel: string, listener: Listener) => ipcRenderer.off(channel, listener),
  }

  page[names.receiver] = (text: string) => {
    const message = codec.decode(text) as HostMessage
    if (message.kind === 'send') {
      const event = { sender: ipcRenderer, ports: [] }
      for (const listener of Array.from(listeners.get(message.channel) ?? [])) {
        listener(event, ...message.args)
      }
      return
    }
    const call = calls.get(message.id)
    calls.delete(message.id)
    if (message.kind === 'result') call?.resolve(message.result)
    else call?.reject(new Error(message.message))
  }

  const worlds = link(own, other, () => {})
  const electron = {
    ipcRenderer,
    contextBridge: { exposeInMainWorld: worlds.expose },
    webUtils: {
      getPathForFile(_file: unknown): string {
        let path = ''
        // The page stands still here while the host, which can see where the file lies, fills it in.
        // oxlint-disable-next-line no-debugger
        debugger
        return path
      },
    },
  }
  const require = (name: string): unknown => {
    if (name === 'electron') return electron
    throw new Error(`module not found: ${name}`)
  }
  const module = { exports: {} }

  tell({ kind: 'ready' })
  try {
    preload(require, module, module.exports, environment)
  } catch (error) {
    tell({ kind: 'preload-error', error })
  }
}
