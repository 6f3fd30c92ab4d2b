/*
 * Answers the host's dialogs without native ones. File dialogs always report a cancel, and the
 * synchronous message box and the error box only write to the console. The asynchronous message
 * box waits for its abort signal and, with visible windows, also races a click in a small HTML
 * page against the closing of that window. Where no button was chosen, `cancelButton` supplies the
 * response.
 */
import type * as Electron from 'electron'
import { BrowserWindowStandIn } from '../windows/browser-window.ts'
import { settings } from '../settings.ts'

type Asked<Options, Answer> = {
  (window: Electron.BaseWindow, options: Options): Answer
  (options: Options): Answer
}

/**
 * Questions to the user. A message box is a small window when windows are visible, and otherwise
 * stays open until its signal closes it; tests replace these functions with their own answers.
 */
export const dialog = {
  showMessageBox: withoutWindow(async (options: Electron.MessageBoxOptions) => ({
    response: (await ask(options)) ?? cancelButton(options),
    checkboxChecked: options.checkboxChecked ?? false,
  })),

  /** While it waited, this process could not hear the answer. */
  showMessageBoxSync: withoutWindow((options: Electron.MessageBoxSyncOptions) => {
    console.error(`Not shown, answered as cancelled: ${options.message}`)
    return cancelButton(options)
  }),

  showErrorBox: (title: string, content: string) => console.error(`${title}\n${content}`),

  showOpenDialog: withoutWindow(async () => ({ canceled: true, filePaths: [] as string[] })),
  showSaveDialog: withoutWindow(async () => ({ canceled: true, filePath: '' })),
} satisfies Partial<Electron.Dialog>

/** Every dialog may be told its window first, which changes nothing here. */
function withoutWindow<Options, Answer>(
  show: (options: Options) => Answer,
): Asked<Options, Answer> {
  // The options are the last argument in both call forms, so the window needs no check.
  return (...parts: [unknown, Options] | [Options]) => show(parts.at(-1) as Options)
}

/**
 * An explicit `cancelId` wins, even 0. Otherwise the first label that is exactly "cancel" or "no",
 * in any case, counts: `['Save', 'No']` gives 1, while `['OK']` finds -1, which becomes 0.
 */
function cancelButton({ cancelId, buttons = [] }: Electron.MessageBoxSyncOptions): number {
  const named = buttons.findIndex((label) => /^(?:cancel|no)$/iu.test(label))
  return cancelId ?? Math.max(0, named)
}

/** The chosen button, or nothing when the box was closed. */
function ask(options: Electron.MessageBoxOptions): Promise<number | undefined> {
  const { signal } = options
  const closed = new Promise<undefined>((resolve) => {
    // A signal that was aborted earlier fires no further event, so its state is checked too.
    // Without a signal this promise never settles.
    if (signal?.aborted) resolve(undefined)
    signal?.addEventListener('abort', () => resolve(undefined), { once: true })
  })
  return settings.headed && !signal?.aborted ? askInWindow(options, closed) : closed
}

async function askInWindow(
  options: Electron.MessageBoxOptions,
  closedByHost: Promise<undefined>,
): Promise<number | undefined> {
  const window = new BrowserWindowStandIn({ width: 520, height: 260, title: options.title })
  const closedByUser = new Promise<undefined>((resolve) => {
    window.once('closed', () => resolve(undefined))
  })
  // Encoding matters because a `#` in the message would otherwise end the data URL's content.
  const page = `data:text/html;charset=utf-8,${encodeURIComponent(messagePage(options))}`
  const chosen = window
    .loadURL(page)
    .then(() => window.webContents.executeJavaScript(WAIT_FOR_BUTTON) as Promise<number>)
  // Both ways of closing give undefined, which is distinct from button 0, so the caller's `??`
  // keeps a click on the first button.
  const button = await Promise.race([closedByHost, closedByUser, chosen])
  if (!window.isDestroyed()) window.destroy()
  return button
}

/**
 * The index is the position in the page, which equals that in `options.buttons` because
 * `messagePage` writes the buttons in that order and adds no others.
 */
const WAIT_FOR_BUTTON = `new Promise((resolve) => {
  document.querySelectorAll('button').forEach((button, index) => {
    button.onclick = () => resolve(index)
  })
})`

function messagePage({
  message,
  detail = '',
  buttons = ['OK'],
}: Electron.MessageBoxOptions): string {
  // `&` has to go first; the other way round `<` would become `&lt;` and then `&amp;lt;`.
  const escape = (text: string): string => text.replaceAll('&', '&amp;').replaceAll('<', '&lt;')
  return `<!doctype html><meta charset="utf-8">
<style>body{font:14px sans-serif;margin:24px;white-space:pre-wrap}button{margin:16px 8px 0 0}</style>
<strong>${escape(message)}</strong>
<p>${escape(detail)}</p>${buttons.map((label) => `<button>${escape(label)}</button>`).join('')}`
}
