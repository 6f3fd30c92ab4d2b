/** The panel "封面设置": its choice of a picture and its three switches. */
import { all, only } from '../../../../../page/elements.ts'
import { shown } from '../../../shared/page/shown.ts'
import { must, refuse, Refused } from '../../../shared/refused.ts'
import type { CoverFlags } from '../../layout-contract.ts'
import { reads, unique, uniqueChild } from '../layout-elements.ts'

/**
 * The most covers a panel may list; a ninth item is refused rather than read.
 */
const MAX_CHOICES = 8
const CHOICE_UNCONFIRMED = 'cover-choice-unconfirmed'
/**
 * Both parts of a choice, searched for together so that one lying outside a choice is noticed.
 */
const PARTS = '.cover-name, .cover-image-new'

/**
 * A switch whose visible drawing and hidden checkbox agreed when it was read. `control` is the
 * element to click, not the checkbox.
 */
export interface CoverSwitch {
  control: Element
  isOff: boolean
  isDisabled: boolean
}

export interface CoverSettings {
  flags: CoverFlags
  choiceCount: number
  noImagePicture: Element
  author: CoverSwitch
  duration: CoverSwitch
  summary: CoverSwitch
}

/** The panel is still being built. */
export class ControlsPending extends Refused {
  /**
   * Names the part that is lacking; the binding copies it into its answer beside the general
   * reason.
   */
  readonly pendingDetail: string

  constructor(pendingDetail: string) {
    super('controls-pending')
    this.pendingDetail = pendingDetail
  }
}

/** Once the panel has been read whole, with `settledCount` choices, nothing of it may be missing. */
export function readCoverSettings(panel: Element, settledCount: number | undefined): CoverSettings {
  // The same lack has two meanings. Without a settled count it throws `ControlsPending`, which may
  // be asked again; with one it refuses with the second argument, a lasting reason.
  function incomplete(detail: string, onceSettled: string): never {
    if (settledCount === undefined) throw new ControlsPending(detail)
    refuse(onceSettled)
  }

  const settings = unique(panel, '.cover-setting.cover-setting-new')
  const holder = settings?.parentElement
  must(
    settings && holder?.matches('.tab-panel') && holder.parentElement === panel,
    'cover-structure',
  )
  if (!shown(settings) || !shown(holder)) incomplete('cover-panel-not-visible', 'cover-structure')

  // Everything is looked at before anything is called pending: a missing part must not hide a duplicate.
  const items = all(settings, '.cover-item')
  // Before the panel has settled, the length is compared with itself, so just the maximum counts.
  // Once it has settled with 1 choice, a list of 2 is refused, and so is an empty one.
  must(
    items.length <= MAX_CHOICES && items.length === (settledCount ?? items.length),
    CHOICE_UNCONFIRMED,
  )
  const choices = items.map(readChoice)
  const isInItem = (part: Element) => items.some((item) => item === part.parentElement)
  // Taking a second match out of each list is how a duplicate shows: two covers without a picture,
  // or two selected ones, are refused below.
  const [noImage, secondNoImage] = choices.filter(({ isNoImage }) => isNoImage)
  const [selected, secondSelected] = choices.filter(({ isSelected }) => isSelected)
  must(
    all(settings, PARTS).every(isInItem) && !secondNoImage && !secondSelected,
    CHOICE_UNCONFIRMED,
  )
  // A switch that can't be read refuses at once, even where the choices are still pending, because
  // the lacks are weighed after these three calls.
  const author = readSwitch(settings, '作者')
  const duration = readSwitch(settings, '字数和时长')
  const summary = readSwitch(settings, '摘要')

  const lack =
    items.length === 0 ? 'cover-choices-missing' : choices.find((choice) => choice.lack)?.lack
  if (lack) incomplete(lack, CHOICE_UNCONFIRMED)
  if (!noImage?.picture) incomplete('cover-none-missing', CHOICE_UNCONFIRMED)
  if (!selected) incomplete('cover-selection-missing', CHOICE_UNCONFIRMED)
  const flags = {
    coverPanelVisible: true,
    coverNoneSelected: selected === noImage,
    authorOff: author.isOff,
    durationOff: duration.isOff,
    summaryOff: summary.isOff,
  }
  const noImagePicture = noImage.picture
  return { flags, choiceCount: items.length, noImagePicture, author, duration, summary }
}

function readChoice(item: Element) {
  const [name, picture] = ['.cover-name', '.cover-image-new'].map((selector) => {
    const part = uniqueChild(item, selector)
    // A part that is nowhere in the item is merely lacking. One that exists, but not as the
    // expected single child, is refused for good.
    must(part || !item.querySelector(selector), CHOICE_UNCONFIRMED)
    return part
  })
  let lack: string | undefined
  if (!name || !picture) lack = 'cover-choice-parts-missing'
  else if (![item, name, picture].every((part) => shown(part))) lack = 'cover-choice-not-visible'
  const isSelected = picture?.matches('.activated') === true
  return { picture, lack, isSelected, isNoImage: reads(name, '无图封面') }
}

function readSwitch(settings: Element, name: string): CoverSwitch {
  const label = only(all(settings, '.label').filter((found) => reads(found, name)))
  const row = label?.parentElement ?? undefined
  // The row may hold no other label, or the switch found in it could belong to a different
  // setting.
  must(shown(label) && row?.matches('.input-item') && unique(row, '.label'), 'switch-unconfirmed')
  const control = uniqueChild(uniqueChild(row, '.value'), '.d-switch')
  const simulator = unique(control, '.d-switch-simulator')
  const checkbox = control && only(all<HTMLInputElement>(control, 'input[type="checkbox"]'))
  must(control && simulator && checkbox && shown(control) && shown(simulator), 'switch-unconfirmed')

  // The checkbox's `value` says "true" in either state.
  const isOn = simulator.matches('.checked')
  const isOff = simulator.matches('.unchecked')
  // Three signs have to agree. With class `checked` and a checked box the switch is on; with both
  // classes or neither, `isOn` equals `isOff` and it is refused; with `unchecked` and a checked
  // box it is refused too.
  const isClear = isOn !== isOff && checkbox.checked === isOn && !checkbox.indeterminate
  must(isClear, 'switch-state-unconfirmed')
  // Being disabled is reported, not refused, since a disabled switch that is already off needs no
  // click.
  return { control, isOff, isDisabled: checkbox.matches('[disabled], [aria-disabled="true"]') }
}
