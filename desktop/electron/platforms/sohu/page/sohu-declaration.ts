/** The one declaration out of six that every article must make. A layout that differs is not guessed at. */
import { only } from '../../../page/elements.ts'
import { allVisible } from '../../../page/visibility.ts'
import { declareByTick } from '../../kit/page/choices.ts'
import { controlLabel, labelled } from '../../kit/page/controls.ts'
import { SHOWN, wordsOf } from '../../kit/page/page-basics.ts'
import type { Declaration, DeclarationReading, SohuCommands } from '../sohu-commands.ts'

const LABELS = new Map<Declaration, string>([
  ['none', '无需声明'],
  ['fiction', '含有虚构演绎内容'],
  ['ai', '含有AI生成内容'],
  ['marketing', '含有营销信息'],
  ['reprint', '内容为转载'],
  ['opinion', '内容为个人观点'],
])

const NAMES_AI = /AI创作内容|AI生成内容|生成式AI/u

/** Without `write` it only looks. An editor without the area may still have a tick box, for AI alone. */
export function declare({
  declaration = 'ai',
  write = false,
}: SohuCommands['ai']['input']): DeclarationReading {
  const state = declarationState(declaration, write)
  return state.known || declaration !== 'ai' ? state : declareByTick(NAMES_AI, write)
}

export function declarationReady(wanted: Declaration | undefined): boolean {
  if (wanted) return declare({ declaration: wanted }).verified
  const { known, verified } = declarationState()
  return !known || verified
}

/** Without a wanted one, any one choice is verified. */
export function declarationState(wanted?: Declaration, write = false): DeclarationReading {
  const [area, another] = allVisible(document, '#info-source-signature', SHOWN)
  if (!area) return { known: false, available: false, verified: false }
  const group = another ? undefined : findRequiredGroup(area)
  if (!group) return unavailable('declaration-group-ambiguous')
  const options = optionsByValue(group)
  if (!options) return unavailable('declaration-options-changed')
  if (wanted) {
    const option = options.get(wanted)
    if (!option || isSwitchedOff(option)) return unavailable('declaration-unavailable')
    // A second click would take the choice back.
    if (write && !isSelected(option)) option.click()
  }
  const selected = only([...options].filter(([, option]) => isSelected(option)))?.[0]
  return {
    known: true,
    available: true,
    selected,
    verified: selected !== undefined && selected === (wanted ?? selected),
    reason: selected ? 'selected' : 'declaration-required',
  }
}

function findRequiredGroup(area: HTMLElement): HTMLElement | undefined {
  const groups = allVisible(area, '.statement-panel .info-radio', SHOWN)
  if (groups.length === 1 && groups.every((group) => captionOf(group) === '')) return groups[0]
  const others = groups.filter((group) => captionOf(group) !== '必选声明')
  if (others.length > 1 || !others.every(isSupplementary)) return undefined
  return only(groups.filter((group) => !others.includes(group)))
}

function isSupplementary(group: HTMLElement): boolean {
  return (
    captionOf(group) === '补充声明' &&
    group.closest('.option-item.additional-item') !== null &&
    optionsOf(group).map(controlLabel).join() === '引用声明'
  )
}

function captionOf(group: HTMLElement): string {
  const [caption] = allVisible(group.parentElement ?? group, ':scope > .label-name', SHOWN)
  return wordsOf(caption).replaceAll(/[*＊]/gu, '')
}

function optionsByValue(group: HTMLElement): Map<Declaration, HTMLElement> | undefined {
  const options = optionsOf(group)
  const byValue = new Map<Declaration, HTMLElement>()
  for (const [value, label] of LABELS) {
    const option = only(labelled(options, label))
    if (option) byValue.set(value, option)
  }
  return options.length === LABELS.size && byValue.size === LABELS.size ? byValue : undefined
}

function optionsOf(group: HTMLElement): HTMLElement[] {
  return allVisible(group, '.info-radio-label', SHOWN)
}

function isSwitchedOff(option: HTMLElement): boolean {
  return option.matches('.is-disabled,[aria-disabled="true"],:has(input:disabled)')
}

function isSelected(option: HTMLElement): boolean {
  const radio = option.querySelector<HTMLInputElement>('input[type="radio"]')
  return radio ? radio.checked : option.matches('.is-checked,[aria-checked="true"]')
}

function unavailable(reason: string): DeclarationReading {
  return { known: true, available: false, verified: false, reason }
}
