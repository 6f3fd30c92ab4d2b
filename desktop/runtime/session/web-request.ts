/*
 * Keeps at most one host listener for each web request event and hands requests to it. Registering
 * goes through setters made in the constructor, which store a listener or remove it and, for
 * events that need the request held, report the change through `changed`. The side that handles
 * the traffic reads `stopped` for the patterns to intercept, then uses `wants`, `ask` and `tell`
 * for single requests. These three share one lookup, so they agree on which listener a request
 * belongs to.
 */
import type * as Electron from 'electron'
import { UrlPattern } from './url-pattern.ts'

/** What each event tells, and what its listener may answer. */
interface RequestEvents {
  onBeforeRequest: [Electron.OnBeforeRequestListenerDetails, Electron.CallbackResponse]
  onBeforeSendHeaders: [Electron.OnBeforeSendHeadersListenerDetails, Electron.BeforeSendResponse]
  onHeadersReceived: [Electron.OnHeadersReceivedListenerDetails, Electron.HeadersReceivedResponse]
  onSendHeaders: [Electron.OnSendHeadersListenerDetails, never]
  onBeforeRedirect: [Electron.OnBeforeRedirectListenerDetails, never]
  onResponseStarted: [Electron.OnResponseStartedListenerDetails, never]
  onCompleted: [Electron.OnCompletedListenerDetails, never]
  onErrorOccurred: [Electron.OnErrorOccurredListenerDetails, never]
}

type EventName = keyof RequestEvents
/**
 * Just these events have an answer type other than `never`; the split lets the compiler keep `ask`
 * and `tell` apart.
 */
type Question = 'onBeforeRequest' | 'onBeforeSendHeaders' | 'onHeadersReceived'
type Details<E extends EventName> = RequestEvents[E][0]
type Answer<E extends EventName> = RequestEvents[E][1]

/** What every event says about its request. */
export type RequestDetails = Omit<Details<'onSendHeaders'>, 'requestHeaders'>

type Filter = Electron.WebRequestFilter
/**
 * With `never[]` as parameters, a function with any parameter types fits, so one setter serves
 * every event.
 */
type Call = (...values: never[]) => void

interface Listener {
  urls: UrlPattern[]
  exceptUrls: UrlPattern[]
  types: readonly string[] | undefined
  call: (details: unknown, answer?: (answer?: object) => void) => void
}

/** The events for which the browser has to stop a request. */
const STOPPING: readonly EventName[] = [
  'onBeforeRequest',
  'onBeforeSendHeaders',
  'onSendHeaders',
  'onHeadersReceived',
]

/** The host's say in the requests of one session: one listener for each event. */
export class WebRequestStandIn implements Electron.WebRequest {
  readonly onBeforeRequest: Electron.WebRequest['onBeforeRequest']
  readonly onBeforeSendHeaders: Electron.WebRequest['onBeforeSendHeaders']
  readonly onSendHeaders: Electron.WebRequest['onSendHeaders']
  readonly onHeadersReceived: Electron.WebRequest['onHeadersReceived']
  readonly onBeforeRedirect: Electron.WebRequest['onBeforeRedirect']
  readonly onResponseStarted: Electron.WebRequest['onResponseStarted']
  readonly onCompleted: Electron.WebRequest['onCompleted']
  readonly onErrorOccurred: Electron.WebRequest['onErrorOccurred']

  private readonly listeners = new Map<EventName, Listener>()

  /** `changed` is called when other requests have to be stopped than before. */
  constructor(changed: () => void) {
    const setter = (event: EventName) => (first: Filter | Call | null, second?: Call | null) => {
      // Both call forms end up as a pair: `(call)` gives no filter, `(filter, call)` gives both,
      // and `(null)` or `(filter, null)` leaves `call` empty, which removes the listener.
      const [filter, call] = typeof first === 'function' ? [null, first] : [first, second]
      if (call) this.listeners.set(event, createListener(filter, call))
      else this.listeners.delete(event)
      // This comes after the map was updated, so a callback that reads `stopped()` at once sees
      // the new state.
      if (STOPPING.includes(event)) changed()
    }
    this.onBeforeRequest = setter('onBeforeRequest')
    this.onBeforeSendHeaders = setter('onBeforeSendHeaders')
    this.onSendHeaders = setter('onSendHeaders')
    this.onHeadersReceived = setter('onHeadersReceived')
    this.onBeforeRedirect = setter('onBeforeRedirect')
    this.onResponseStarted = setter('onResponseStarted')
    this.onCompleted = setter('onCompleted')
    this.onErrorOccurred = setter('onErrorOccurred')
  }

  wants(event: EventName, request: Pick<RequestDetails, 'url' | 'resourceType'>): boolean {
    return this.listenerFor(event, request) !== undefined
  }

  /** The listener's answer; an empty one when none listens for this request. */
  ask<E extends Question>(event: E, details: Details<E>): Promise<Partial<Answer<E>>> {
    const listener = this.listenerFor(event, details)
    if (!listener) return Promise.resolve({})
    return new Promise((resolve) => {
      // The promise stays pending until the listener calls back, so a listener that never answers
      // holds its request up. Further answers have no effect, because a promise settles once.
      listener.call(details, (answer) => resolve(answer ?? {}))
    })
  }

  tell<E extends Exclude<EventName, Question>>(event: E, details: Details<E>): void {
    this.listenerFor(event, details)?.call(details)
  }

  /** The addresses whose requests must be stopped, as the browser's patterns. */
  stopped(): string[] {
    // Exceptions and resource types are left out here, so a request may be stopped that no
    // listener wants; `wants` tells those apart. A pattern used for two events appears twice.
    return STOPPING.flatMap((event) => this.listeners.get(event)?.urls ?? []).map(
      ({ forBrowser }) => forBrowser,
    )
  }

  private listenerFor(
    event: EventName,
    { url, resourceType }: Pick<RequestDetails, 'url' | 'resourceType'>,
  ): Listener | undefined {
    const listener = this.listeners.get(event)
    // Without `types` every resource type passes, while an empty list lets none through. The
    // address is parsed only after this check.
    if (!listener || (listener.types && !listener.types.includes(resourceType))) return undefined
    const address = new URL(url)
    const fits = (pattern: UrlPattern): boolean => pattern.test(address)
    // An exception outweighs a match: with `<all_urls>` and an exception that fits the address,
    // the result is undefined.
    return listener.urls.some(fits) && !listener.exceptUrls.some(fits) ? listener : undefined
  }
}

/**
 * Patterns are built once at registration, so a malformed one shows up there if `UrlPattern`
 * rejects it, and requests only test them.
 */
function createListener(filter: Filter | null, call: Call): Listener {
  const patterns = (urls: readonly string[]): UrlPattern[] => urls.map((url) => new UrlPattern(url))
  return {
    urls: patterns(filter?.urls ?? ['<all_urls>']),
    exceptUrls: patterns(filter?.excludeUrls ?? []),
    types: filter?.types,
    call: call as Listener['call'],
  }
}
