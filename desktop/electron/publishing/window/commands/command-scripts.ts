import { pageFunctionSource } from '../../../packs/page-pack-codec.ts'
import dismissGuides from '../../observer/page/dismiss-guides.page.ts?page'
import observeGuides from '../../observer/page/observe-guides.page.ts?page'
import type { PackFunction } from '../../scripts/page-scripts.ts'
import type { CommandCall, DocumentBinding } from '../command-contract.ts'
import bindDocument from '../page/bind-document.page.ts?page'
import readModel from '../page/read-model.page.ts?page'
import readReceipt from '../page/read-receipt.page.ts?page'
import runCommand from '../page/run-command.page.ts?page'
import takeSnapshot from '../page/take-snapshot.page.ts?page'
import watchGuides from '../page/watch-guides.page.ts?page'

/**
 * The scripts that enter a platform's page. Each calls a fixed function with data as JSON, so that no
 * article, title or address can become code. Deadlines are instants, in milliseconds since the epoch.
 */

/** The text of one of the host's own functions, or a signed pack's replacement. */
export type PageFunction = string | PackFunction

/** The document at this address, as long as it is asked in time. */
interface Visit {
  href: string
  deadline: number
}

export function callScript(called: PageFunction, data?: unknown, ...given: PageFunction[]): string {
  const values = [JSON.stringify(data ?? null), ...given.map(expressionOf)]
  return `${expressionOf(called)}(${values.join(', ')})`
}

export function publishingDocumentScript(binding: DocumentBinding, deadline: number): string {
  return callScript(bindDocument, { ...binding, deadline })
}

export function publishingCommandScript(pageFunction: PageFunction, call: CommandCall): string {
  // Made anew for each command, so that no function remembers anything of the last one.
  const makeFunction = `() => ${expressionOf(pageFunction)}`
  return callScript(runCommand, call, makeFunction, ...dismissalFor(call))
}

/** The same command for a document that has kept the function from an earlier one. */
export function keptCommandScript(keptAs: string, call: CommandCall): string {
  return `document[${JSON.stringify(keptAs)}]?.(${JSON.stringify(call)}) ?? { missing: true }`
}

/** `reuse` says that the document already has the reader under this key. */
export function publishingModelReadScript(
  reader: PageFunction,
  read: { name: string; deadline: number; key: string; reuse: boolean },
): string {
  if (!/^__vyrPublishingModel_[0-9a-f]{32}$/u.test(read.key)) {
    throw new TypeError('The key of a model reader is not of the fixed form')
  }
  return callScript(readModel, read, reader)
}

export function publishingReceiptReadScript(
  pageFunction: PageFunction,
  read: Visit & { input: object; platformKey?: string },
): string {
  return callScript(readReceipt, read, pageFunction, ...dismissalFor(read))
}

export function publishingSnapshotScript(
  runtimeState: PageFunction,
  visit: Visit & { platformKey: string },
): string {
  return callScript(takeSnapshot, visit, runtimeState)
}

export function publishingGuideObserverScript(visit: Visit & { platformKey: string }): string {
  return callScript(watchGuides, visit, observeGuides, dismissGuides)
}

function dismissalFor({ platformKey }: { platformKey?: string }): PageFunction[] {
  return platformKey ? [dismissGuides] : []
}

function expressionOf(pageFunction: PageFunction): string {
  const source = typeof pageFunction === 'string' ? pageFunction : pageFunctionSource(pageFunction)
  // A source may end in a comment.
  return `(${source}\n)`
}
