/** Records what the page saw of the host's click on a marker, for the message if it fails. */
import { isMarker } from '../../../core/markers.ts'
import type { PointerRecord, ToutiaoCommands } from '../toutiao-commands.ts'
import { findEditor, rangeIn, selectedText } from './toutiao-fields.ts'
import { records } from './toutiao-records.ts'

const MAX_RECORDS = 8

export function traceInput({ marker, stop }: ToutiaoCommands['image-input-trace']['input']): {
  events: PointerRecord[]
} {
  const last = records.__vyrToutiaoInputTrace
  last?.stop()
  if (stop) return { events: last?.events ?? [] }
  const body = findEditor()?.body
  if (!body || !isMarker(marker)) return { events: [] }

  const events = [describe(new MouseEvent('before'), body, marker)]
  const tracing = new AbortController()
  const { signal } = tracing
  // Only after all handlers have run does an event show whether it was prevented, and what it selected.
  const record = (event: MouseEvent) =>
    setTimeout(() => {
      if (!signal.aborted && events.length < MAX_RECORDS) events.push(describe(event, body, marker))
    })
  for (const type of ['mousedown', 'mouseup', 'click'] as const) {
    document.addEventListener(type, record, { capture: true, signal })
  }
  records.__vyrToutiaoInputTrace = { events, stop: () => tracing.abort() }
  return { events }
}

function describe(event: MouseEvent, body: Element, marker: string): PointerRecord {
  const held = [event.shiftKey, event.ctrlKey, event.altKey, event.metaKey]
  return {
    type: event.type,
    trusted: event.isTrusted,
    modifiers: held.reduce((sum, isHeld, bit) => sum + (isHeld ? 2 ** bit : 0), 0),
    buttons: Math.min(event.buttons, 31),
    detail: Math.max(0, Math.min(event.detail, 9)),
    prevented: event.defaultPrevented,
    target: placeOf(event.target, body, marker),
    collapsed: getSelection()?.isCollapsed === true,
    within: rangeIn(body) !== undefined,
    length: Math.min(selectedText().length, 9999),
  }
}

function placeOf(target: EventTarget | null, body: Element, marker: string) {
  if (!(target instanceof Element)) return 'other'
  if (target.closest('p')?.textContent === marker) return 'marker'
  return body.contains(target) ? 'body' : 'other'
}
