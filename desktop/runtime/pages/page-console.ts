import type { Protocol } from 'devtools-protocol'
import type * as Electron from 'electron'
import type { ProtocolSession } from '../chromium/browser.ts'
import { toHost } from '../session/scheme.ts'

type Line = Omit<Electron.WebContentsConsoleMessageEventParams, 'frame'>

/** Reads a page's console: what its scripts write, their uncaught errors and the browser's notes. */
export function followConsole(page: ProtocolSession, tell: (line: Line) => void): void {
  page.on('Runtime.consoleAPICalled', ({ type, args, stackTrace }) => {
    const place = stackTrace?.callFrames[0]
    tell({
      message: args.map(describe).join(' '),
      level: LEVELS[type] ?? 'info',
      lineNumber: (place?.lineNumber ?? -1) + 1,
      sourceId: toHost(place?.url ?? ''),
    })
  })
  page.on('Runtime.exceptionThrown', ({ exceptionDetails }) => {
    const { text, exception, lineNumber, url = '' } = exceptionDetails
    const [headline = ''] = (exception?.description ?? String(exception?.value)).split('\n', 1)
    tell({
      // A rejection carries its error in the text already.
      message: text.includes(headline) ? text : `${text} ${headline}`,
      level: 'error',
      lineNumber: lineNumber + 1,
      sourceId: toHost(url),
    })
  })
  page.on('Log.entryAdded', ({ entry: { text, level, lineNumber = 0, url = '' } }) =>
    tell({
      message: text,
      level: level === 'verbose' ? 'debug' : level,
      lineNumber,
      sourceId: toHost(url),
    }),
  )
}

/** The older form of a line, which listeners still get behind the event. */
export function asArguments({ level, message, lineNumber, sourceId }: Line): unknown[] {
  return [['debug', 'info', 'warning', 'error'].indexOf(level), message, lineNumber, sourceId]
}

const LEVELS: Partial<Record<Protocol.Runtime.ConsoleAPICalledEvent['type'], Line['level']>> = {
  debug: 'debug',
  warning: 'warning',
  error: 'error',
  assert: 'error',
}

function describe(value: Protocol.Runtime.RemoteObject): string {
  if (value.type !== 'object') return String(value.value ?? value.description ?? value.type)
  if (value.subtype === 'null') return 'null'
  return value.subtype === 'error' ? (value.description ?? '') : `[object ${value.className}]`
}
