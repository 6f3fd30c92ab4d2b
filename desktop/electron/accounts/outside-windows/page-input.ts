import type { Event, WebContents } from 'electron'
import { within } from '../../core/time-limit.ts'
import { after } from '../../core/timers.ts'

/**
 * The mouse and the keyboard of one page. What is sent here reaches that page, and the frames in it,
 * whatever window the user works in, and never takes the keyboard from them. The page takes it for a
 * person's. Commands of one page arrive in the order in which they were sent.
 */

export type InputPage = Pick<WebContents, 'debugger' | 'isDestroyed'>

/** In pixels of the window's content area. */
export interface Point {
  x: number
  y: number
}

export type Modifier = 'control' | 'shift'

/** A page that is busy, has left or shows a message box answers late or never. */
const ANSWER_LIMIT_MS = 1000
const INSERT_LIMIT_MS = 10_000

interface SendOptions {
  limitMs?: number
  signal?: AbortSignal
}

/** What the browser calls each key, with the number by which its own editing knows it. */
const KEYS = {
  Backspace: 8,
  Tab: 9,
  Enter: 13,
  Escape: 27,
  End: 35,
  Home: 36,
  ArrowRight: 39,
} as const

const LETTER_A = { key: 'a', code: 'KeyA', windowsVirtualKeyCode: 65, commands: ['selectAll'] }

interface KeyStroke {
  key: string
  code: string
  windowsVirtualKeyCode: number
  /** The character that it types. */
  text?: string
  /** What it means to the browser's own editing. */
  commands?: string[]
}

export type Key = keyof typeof KEYS

/** For each page that takes no mouse for now, what ends that. */
const refusals = new WeakMap<InputPage, () => void>()

/** Keeps a person's mouse out of a page until the time is up, or the host needs its own there. */
export function refuseMouse(page: WebContents, durationMs: number): void {
  refusals.get(page)?.()
  const refuse = (event: Event) => event.preventDefault()
  const end = () => void page.off('before-mouse-event', refuse)
  page.on('before-mouse-event', refuse)
  refusals.set(page, end)
  after(durationMs, end)
}

/**
 * Lets the page behave as the one in front: it has the focus, shows a caret and takes keys, also behind
 * another program. Must have been answered before anything is sent to it.
 */
export async function emulateFocus(page: InputPage): Promise<void> {
  if (!page.debugger.isAttached()) page.debugger.attach('1.3')
  await page.debugger.sendCommand('Emulation.setFocusEmulationEnabled', { enabled: true })
}

/** False when no input can leave the host, so that it may safely be tried again. */
export function takesInput(page: InputPage): boolean {
  return !page.isDestroyed() && page.debugger.isAttached()
}

/**
 * One click of the left button. True as soon as a press has left the host: whatever becomes of it, it
 * may have arrived. False when none has.
 */
export async function clickPage(page: InputPage, point: Point): Promise<boolean> {
  if (!takesInput(page)) return false
  const sent = [moveMouse(page, point), pressMouse(page, point), releaseMouse(page, point)]
  await Promise.all(sent)
  return true
}

/** Must come before a press. */
export function moveMouse(page: InputPage, point: Point): Promise<void> {
  // The host's mouse takes the same way as a person's, and nobody would hear that its press was refused.
  refusals.get(page)?.()
  return send(page, 'Input.dispatchMouseEvent', { type: 'mouseMoved', ...point })
}

export function pressMouse(page: InputPage, point: Point): Promise<void> {
  const button = { button: 'left', buttons: 1, clickCount: 1 }
  return send(page, 'Input.dispatchMouseEvent', { type: 'mousePressed', ...point, ...button })
}

export function releaseMouse(page: InputPage, point: Point): Promise<void> {
  const button = { button: 'left', buttons: 0, clickCount: 1 }
  return send(page, 'Input.dispatchMouseEvent', { type: 'mouseReleased', ...point, ...button })
}

/** One key, down and up, without the character that it types. */
export async function pressKey(
  page: InputPage,
  key: Key,
  modifiers: readonly Modifier[] = [],
): Promise<void> {
  await sendKey(page, { key, code: key, windowsVirtualKeyCode: KEYS[key] }, modifiers)
}

export async function selectAll(page: InputPage): Promise<void> {
  await sendKey(page, LETTER_A, ['control'])
}

/**
 * Enter as a keyboard sends it. The browser breaks a line only for the character, and drops that where
 * the page has taken the key for itself.
 */
export async function typeEnter(page: InputPage): Promise<void> {
  const enter = { key: 'Enter', code: 'Enter', windowsVirtualKeyCode: KEYS.Enter, text: '\r' }
  await sendKey(page, enter, [])
}

/**
 * Into the focused field, as an input method would: editors take it for typing. Only reading the field
 * back tells whether the text has arrived.
 */
export function insertText(page: InputPage, text: string, signal?: AbortSignal): Promise<void> {
  return send(page, 'Input.insertText', { text }, { limitMs: INSERT_LIMIT_MS, signal })
}

async function sendKey(
  page: InputPage,
  { text, commands, ...name }: KeyStroke,
  modifiers: readonly Modifier[],
): Promise<void> {
  const held = {
    ...name,
    nativeVirtualKeyCode: name.windowsVirtualKeyCode,
    modifiers: (modifiers.includes('control') ? 2 : 0) + (modifiers.includes('shift') ? 8 : 0),
  }
  const down = text ? { type: 'keyDown', text } : { type: 'rawKeyDown', commands }
  await Promise.all([
    send(page, 'Input.dispatchKeyEvent', { ...held, ...down }),
    send(page, 'Input.dispatchKeyEvent', { ...held, type: 'keyUp' }),
  ])
}

/** Never fails but with the signal: what was sent may have arrived, whatever the answer. */
async function send(
  page: InputPage,
  method: string,
  parameters: object,
  { limitMs = ANSWER_LIMIT_MS, signal = new AbortController().signal }: SendOptions = {},
): Promise<void> {
  if (!takesInput(page)) return
  const answer = page.debugger.sendCommand(method, parameters)
  await within(limitMs, signal, answer).catch(() => signal.throwIfAborted())
}
