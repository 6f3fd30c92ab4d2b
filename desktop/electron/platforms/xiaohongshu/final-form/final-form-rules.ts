/** Host and page judge the form by these same rules, so that what was verified can also be armed. */
import { isRecord, isWellFormedText, isWhole } from '#bridge/shapes.ts'
import { parseSecureAddress } from '../../../core/outside-address.ts'
import { XIAOHONGSHU } from '../../../core/settings/platforms.ts'
import { areDistinct } from '../../kit/lists.ts'
import { assetKey, isLocalUuidSource } from '../shared/asset-key.ts'
import { comparableText } from '../shared/note-identity.ts'
import { plainList, plainRecord } from '../shared/plain-data.ts'
import { FINAL_LIMITS, type FinalFields, type XiaohongshuFinalForm } from './final-form-contract.ts'

/** True for each field in which the form differs from what it should hold. */
export type FieldNeeds = Readonly<Record<'title' | 'caption' | 'topics' | 'ai', boolean>>

export function fieldNeeds(form: XiaohongshuFinalForm, fields: FinalFields): FieldNeeds {
  return {
    title: !sameText(form.title, fields.title),
    caption: !sameText(form.caption, fields.caption),
    topics: !sameTopics(form.topics, fields.topics),
    ai: form.ai.menuOpen || form.ai.selected !== fields.declareAI,
  }
}

export function canPublish({ host }: XiaohongshuFinalForm): boolean {
  return host.isPublish === true && host.submitLoading === false && host.submitDisabled === false
}

export function sameText(one: string, other: string): boolean {
  return comparableText(one) === comparableText(other)
}

export function sameTopics(found: readonly string[], expected: readonly string[]): boolean {
  return (
    found.length === expected.length &&
    found.every((name, index) => sameText(name, expected[index] ?? ''))
  )
}

export function readFinalFields(value: unknown): FinalFields | undefined {
  const { title, caption, topics, declareAI } =
    plainRecord(value, ['title', 'caption', 'topics', 'declareAI']) ?? {}
  const names = readTopicList(topics)
  if (
    !isWellFormedText(title, FINAL_LIMITS.title) ||
    !isWellFormedText(caption, FINAL_LIMITS.caption)
  ) {
    return undefined
  }
  if (!names || typeof declareAI !== 'boolean') return undefined
  return { title, caption, topics: names, declareAI }
}

/** A copy of a list of topics that can be typed. */
export function readTopicList(value: unknown): string[] | undefined {
  const names = plainList(value, FINAL_LIMITS.topics)
  if (!names?.every(isTopicName) || !areDistinct(names)) return undefined
  return names.some((name) => name.includes('#')) ? undefined : names
}

export function isTopicName(value: unknown): value is string {
  return isWellFormedText(value, FINAL_LIMITS.topicName) && value !== ''
}

export function isNaturalSize(value: unknown): value is number {
  return isWhole(value, 0, FINAL_LIMITS.naturalSize)
}

/** What tells one card's image from another. Empty for an address that isn't the platform's. */
export function cardKey(address: unknown): string {
  if (!isWellFormedText(address, FINAL_LIMITS.address)) return ''
  return isLocalUuidSource(address) ? address : assetKey(address)
}

export function isOnCreatorHost(address: string): boolean {
  return parseSecureAddress(address)?.hostname === XIAOHONGSHU.creatorHost
}

/** Whether a status says that the guard lets nothing out. Before "下一步" no form is there to guard. */
export function isGuardClosed(status: unknown, { needsForm }: { needsForm: boolean }): boolean {
  if (!isRecord(status)) return false
  const { installed, bindingMatches, allowPublish, hostState } = status
  const knowsHost = hostState === 'unique' || (hostState === 'absent' && !needsForm)
  return installed === true && bindingMatches === true && allowPublish === false && knowsHost
}
