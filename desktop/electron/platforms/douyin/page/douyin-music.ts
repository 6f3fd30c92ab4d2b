/** The background music of a note, chosen in a side sheet. */
import { all, innermost, isLeaf, only, outermost } from '../../../page/elements.ts'
import { canonicalText } from '../../../page/page-text.ts'
import { BUTTONS, isEnabled } from '../../kit/page/controls.ts'
import { allWordsOf } from '../../kit/page/page-basics.ts'
import type { DouyinCommands, MusicState, TargetAnswer } from '../douyin-commands.ts'
import { isWritable } from './douyin-fields.ts'
import { memory } from './douyin-memory.ts'
import {
  actionTarget,
  classWith,
  find,
  hasLabel,
  MODAL,
  PAGE_FRAME,
  SIDE_SHEET,
  targetOrMissing,
  writeInput,
} from './douyin-search.ts'

const SHEETS = `${SIDE_SHEET},[role="dialog"][class*="sidesheet"],[data-vyr-music-sheet="true"]`
const CARDS = `${classWith('card-container', 'music-card', 'music-item', 'song-item')},[data-vyr-music-card]`
const SELECTIONS = `[data-vyr-music-selected="true"],${classWith('selected-music', 'music-selected')}`
const CLOSERS =
  '.semi-sidesheet-close,button[aria-label*="close" i],button[aria-label*="关闭"],[class*="close-btn"]'
const NO_RESULT = /暂无相关音乐|没有找到相关音乐|无搜索结果|暂无数据|未找到相关/u
const UNSELECTED = ['选择音乐', '添加音乐']
const MAX_NAME_LENGTH = 80

export function readMusic(): MusicState {
  const sheet = findSheet()
  const cardCount = sheet ? songCards(sheet).length : 0
  return {
    sheetOpen: sheet !== undefined,
    searchReady: sheet !== undefined && sheetInputs(sheet).length === 1,
    cardCount,
    noResult: sheet !== undefined && cardCount === 0 && NO_RESULT.test(allWordsOf(sheet)),
    ...selectedMusic(),
  }
}

export function selectedMusic(): Pick<MusicState, 'selected' | 'selectedName'> {
  const [shown] = find(SELECTIONS, { outside: SIDE_SHEET })
  if (shown) {
    const name = shown.dataset.songName || allWordsOf(shown)
    return { selected: true, selectedName: name.slice(0, MAX_NAME_LENGTH) }
  }
  const chosen = memory().__vyrDouyinMusicSelected
  return chosen && (!stillAsksForMusic() || showsSong(chosen.songName))
    ? { selected: true, selectedName: chosen.songName }
    : { selected: false, selectedName: '' }
}

export function musicOpenTarget(): TargetAnswer {
  const triggers = innermost(
    find(`${BUTTONS},${classWith('select', 'btn', 'add', 'trigger')},span,div`, {
      outside: `${SIDE_SHEET},${MODAL},${PAGE_FRAME}`,
      labels: [...UNSELECTED, '更换音乐', '修改音乐'],
    }).filter(isEnabled),
  )
  const [first] = triggers
  const button = only(triggers.filter((trigger) => trigger.matches(BUTTONS)))
  const control = button ?? only(triggers) ?? first?.closest(BUTTONS) ?? first
  return targetOrMissing(control, 'douyin-music-open')
}

/** Empties the box, so that the host types into nothing. */
export function musicSearchTarget(): TargetAnswer {
  const sheet = findSheet()
  if (!sheet) return { ready: false, reason: 'sheet-closed' }
  const inputs = sheetInputs(sheet)
  const box = inputs.find(({ placeholder }) => placeholder.includes('搜索')) ?? only(inputs)
  if (!box) return { ready: false, reason: inputs.length > 0 ? 'ambiguous' : 'missing' }
  if (box.value) writeInput(box, '')
  return actionTarget(box, 'douyin-music-search')
}

/** Takes the first song: the first recommendation, or the best result of a search. */
export function applyMusic({
  musicMode = 'recommended',
  musicKeyword = '',
}: DouyinCommands['music-apply']['input']): DouyinCommands['music-apply']['answer'] {
  const sheet = findSheet()
  if (!sheet) return { applied: false, reason: 'sheet-closed' }
  const [card] = songCards(sheet)
  if (!card) return { applied: false, reason: 'no-cards' }
  card.scrollIntoView({ block: 'center', behavior: 'instant' })
  for (const type of ['mouseenter', 'mouseover']) {
    card.dispatchEvent(new MouseEvent(type, { bubbles: true }))
  }
  const name = card.querySelector(classWith('title', 'name'))?.textContent ?? ''
  const songName = name.trim().slice(0, MAX_NAME_LENGTH)
  const control = applyControls(card).find(
    ({ children }) => ![...children].some((child) => hasLabel(child, ['使用'])),
  )
  if (!control) return { applied: false, reason: 'apply-btn-missing' }
  control.click()
  memory().__vyrDouyinMusicSelected = {
    applied: true,
    mode: musicMode,
    keyword: musicKeyword,
    songName,
  }
  return { applied: true, songName }
}

export function closeMusicSheet(): { closed: boolean } {
  const sheet = findSheet()
  if (!sheet) return { closed: true }
  const [closer] = find(CLOSERS, { within: sheet })
  closer?.click()
  return { closed: closer !== undefined }
}

function findSheet(): HTMLElement | undefined {
  return outermost(find(SHEETS, { saying: /音乐|推荐|收藏/u }))[0]
}

function sheetInputs(sheet: HTMLElement): HTMLInputElement[] {
  return find<HTMLInputElement>('input', { within: sheet }).filter(isWritable)
}

/** Parts of a card show only under the pointer, so nothing but its box is asked for. */
function songCards(sheet: HTMLElement): HTMLElement[] {
  const laidOut = all(sheet, CARDS).filter((card) => {
    const { width, height } = card.getBoundingClientRect()
    return Math.min(width, height) > 4
  })
  return innermost(laidOut).filter((card) => applyControls(card).length > 0)
}

function applyControls(card: HTMLElement): HTMLElement[] {
  const controls = all(card, `${classWith('apply-btn')},${BUTTONS},div,span`)
  return controls.filter((control) => hasLabel(control, ['使用']))
}

function stillAsksForMusic(): boolean {
  const outside = `${SIDE_SHEET},.semi-modal-content,${PAGE_FRAME}`
  return find(`${BUTTONS},div,span`, { outside, labels: UNSELECTED }).some(isLeaf)
}

function showsSong(songName: string): boolean {
  const name = canonicalText(songName)
  // Whatever lies around the open sheet has all its songs in its text.
  const isShowing = (element: HTMLElement) =>
    allWordsOf(element).includes(name) && !element.querySelector(SIDE_SHEET)
  return name !== '' && find('span,div,p', { outside: SIDE_SHEET }).some(isShowing)
}
