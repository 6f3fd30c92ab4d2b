import { all, innermost, only } from '../../../page/elements.ts'
import { canonicalText } from '../../../page/page-text.ts'
import { allVisible } from '../../../page/visibility.ts'
import { controlOfChoice, isTicked } from '../../kit/page/choices.ts'
import { isEnabled, labelled } from '../../kit/page/controls.ts'
import { isLoaded } from '../../kit/page/images.ts'
import { SHOWN } from '../../kit/page/page-basics.ts'
import type { CoverState, NeteaseCommands } from '../netease-commands.ts'
import { imageKey } from './netease-content.ts'

const AREAS = 'fieldset,section,[role="group"],[class*="cover"],[class*="Cover"]'
const AREA_NAMES = new Set(['封面', '封面图', '封面图片', '封面设置', '文章封面'])
const AUTOMATIC = ['自动', '自动选择']
const WITHOUT_PICTURE = [...AUTOMATIC, '无图', '不设置封面']

/** With `write` it lets the platform pick the cover, unless something is chosen already. */
export function chooseCover({ write }: { write?: boolean }): CoverState {
  const cover = readCover()
  const area = only(coverAreas())
  const option = write && !cover.ready && area && only(optionsOf(area, AUTOMATIC))
  if (!option) return cover
  const control = option.role === 'radio' ? option : controlOfChoice(option)
  if (control && isEnabled(control)) control.click()
  return readCover()
}

/** Whether the form lacks nothing that the platform demands. */
export function readFields(): NeteaseCommands['fields']['answer'] {
  const required = ':is(input,textarea,select)[required]:enabled'
  const missing = allVisible<HTMLInputElement>(document, required, SHOWN).filter(
    (field) => !field.validity.valid,
  ).length
  const cover = readCover()
  const isCoverSettled = cover.known ? cover.ready : !cover.ambiguous
  return { ready: missing === 0 && isCoverSettled, missing, cover }
}

function readCover(): CoverState {
  const [area, another] = coverAreas()
  if (!area || another) return { known: false, ready: false, ...(another && { ambiguous: true }) }
  const keys = all<HTMLImageElement>(area, 'img:not(.tooltip_question)')
    .filter(isLoaded)
    .map(imageKey)
    .filter(Boolean)
  const isChosen = optionsOf(area, WITHOUT_PICTURE).some(
    (option) => isTicked(option) || isTicked(controlOfChoice(option)),
  )
  return { known: true, ready: keys.length > 0 || isChosen, keys }
}

function coverAreas(): HTMLElement[] {
  const areas = allVisible(document, AREAS, SHOWN).filter(
    (area) =>
      AREA_NAMES.has(canonicalText(area.querySelector('legend,label')?.textContent)) ||
      area.ariaLabel?.includes('封面'),
  )
  return innermost(areas)
}

function optionsOf(area: Element, labels: readonly string[]): HTMLElement[] {
  return labelled(allVisible(area, 'label,[role="radio"]', SHOWN), ...labels)
}
