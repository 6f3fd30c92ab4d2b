import { all, innermost, only } from '../../../page/elements.ts'
import { allVisible } from '../../../page/visibility.ts'
import { SHOWN, wordsOf } from '../../kit/page/page-basics.ts'
import {
  findPickers,
  guessCoverAreas,
  pathKey,
  readCoverAreas,
} from '../../kit/staged/page/upload-areas.ts'
import type { CoverRequest, CoverState } from '../../kit/staged/staged-commands.ts'
import { allFields, BILIBILI_DRAFT } from './bilibili-fields.ts'

export const DIALOG = '.vui_dialog--content'

const SETTING = '.publish-settings .form-item'
const DEMANDS = /必填|必选|请上传|请添加|不能为空/u

export function pickers(): HTMLElement[] {
  return findPickers(BILIBILI_DRAFT.fields().bodies[0], `[role=dialog],${DIALOG}`)
}

export function coverAreas(): HTMLElement[] {
  const settings = allVisible(document, SETTING, SHOWN).filter(
    (setting) => wordsOf(setting.querySelector('.form-item-label')) === '自定义封面',
  )
  return settings.length > 0 ? innermost(settings) : guessCoverAreas(allFields(), pickers())
}

/** A cover is needed only where the page or the run asks for one. */
export function readCover({ coverKey, requireCover }: CoverRequest): CoverState {
  const areas = coverAreas()
  const { current, uploaded: _uploaded, ...state } = readCoverAreas(areas, pathKey, coverKey)
  const required = areas.some(
    (area) => DEMANDS.test(wordsOf(area)) || area.querySelector('[required],[aria-required=true]'),
  )
  return { ...state, required, ready: current || !(required || coverKey || requireCover) }
}

/** Without `write` it only looks. */
export function switchCoverOn(request: CoverRequest): CoverState {
  const area = only(coverAreas())
  if (!area?.matches(SETTING)) return { ...readCover(request), prepared: area !== undefined }
  const toggle = only(all<HTMLInputElement>(area, '.vui_switch-input[type=checkbox]'))
  const isOff = toggle?.matches(':enabled:not(:checked,[aria-disabled="true"] > *)')
  if (request.write && isOff) toggle?.click()
  const prepared = toggle?.checked === true && allVisible(area, '.select-cover', SHOWN).length > 0
  return { ...readCover(request), prepared }
}
