/** The two fields of the platform's form: when the pictures were taken, and where. */
import { beijingDay } from '../../../core/beijing-time.ts'
import { all, only } from '../../../page/elements.ts'
import { canonicalText } from '../../../page/page-text.ts'
import { allVisible, isVisible } from '../../../page/visibility.ts'
import { wordsOf } from '../../kit/page/page-basics.ts'
import type { PublicationPlace } from '../ctrip-commands.ts'
import { SHOWN } from './ctrip-editors.ts'

export interface Place {
  name: string
  address: string
}

const CITY_ADDRESS = /^(\p{Script=Han}{2,12}省)(\p{Script=Han}{2,12}市)$/u

export function findDateField(): HTMLInputElement | undefined {
  const pickers = allVisible(document, '.ant-picker', SHOWN).filter((picker) => {
    const parent = picker.parentElement
    const scope = parent?.matches('.r-d-date-container') ? parent : picker
    const shown = isVisible(scope, SHOWN) && isVisible(scope.previousElementSibling, SHOWN)
    return shown && isHeadedBy(scope, '拍摄时间')
  })
  const picker = only(pickers)
  return picker && only(allVisible<HTMLInputElement>(picker, 'input', SHOWN))
}

/** A day of the calendar that has begun in Beijing. */
export function isValidDate(value: string): boolean {
  const instant = Date.parse(`${value}T00:00:00+08:00`)
  return Number.isFinite(instant) && beijingDay(instant) === value && instant <= Date.now()
}

export function readPlace() {
  const controls = allVisible(document, '.si-v2,.ant-select', SHOWN).filter((control) =>
    isHeadedBy(control, '添加地点'),
  )
  const control = only(controls)
  const shown = (selector: string) => (control ? allVisible(control, selector, SHOWN) : [])
  const selections = shown('.si-v2-tag-text,.ant-select-selection-item')
    .map((item) => trimmedText(item.querySelector('.ant-select-selection-item-content') ?? item))
    .filter(Boolean)
  return {
    fieldCount: controls.length,
    selectionCount: selections.length,
    selected: only(selections) ?? '',
    searchInput: control?.querySelector<HTMLInputElement>('.si-v2-input') ?? undefined,
    results: shown('.si-v2-dropdown .item-c'),
  }
}

export function placeOf(result: Element): Place {
  const addressParts = all(result, '.address-c-item').map(trimmedText).filter(Boolean)
  return {
    name: trimmedText(result.querySelector('.title-c .title')),
    address: addressParts.slice(-2).join(' '),
  }
}

/** Whether a search result is the article's place. Many places share a name; the address decides. */
export function isResultFor(wanted: PublicationPlace, result: Element): boolean {
  const found = placeOf(result)
  const [name, address] = [canonicalText(found.name), canonicalText(found.address)]
  const city = cityLabel(wanted)
  // A whole city is listed without an address.
  if (city) return shortName(name) === city && !address && result.matches(':has(.address-c)')
  const wantedAddress = canonicalText(wanted.address)
  return (
    name === canonicalText(wanted.name) &&
    address.length >= 4 &&
    (address.includes(wantedAddress) || wantedAddress.includes(address))
  )
}

/** The page's lists open and pick when the button goes down, not on a click. */
export function pressMouse(element: Element): void {
  element.dispatchEvent(new MouseEvent('mousedown', { bubbles: true, cancelable: true, button: 0 }))
}

/** How the platform lists the place, in short, if the article names a whole city. */
function cityLabel({ source, name, address }: PublicationPlace): string | undefined {
  const [, province, city] = CITY_ADDRESS.exec(canonicalText(address)) ?? []
  if (source !== 'article' || !city) return undefined
  const label = shortName(`${city}·${province}`)
  return [shortName(city), label].includes(shortName(canonicalText(name))) ? label : undefined
}

/** Cities and provinces are written with their last sign and without it. */
function shortName(place: string): string {
  return place.replaceAll(/[省市](?=·|$)/gu, '')
}

function isHeadedBy({ previousElementSibling: heading }: Element, text: string): boolean {
  return (
    heading?.matches('.r-d-title-container') === true &&
    wordsOf(heading).replaceAll(/[*＊]/gu, '') === text
  )
}

function trimmedText(element: Element | null): string {
  return element?.textContent.trim() ?? ''
}
