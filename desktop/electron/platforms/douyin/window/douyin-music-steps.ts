import type { DouyinMusic } from '../content/douyin-claim.ts'
import { douyinFail } from '../douyin-texts.ts'
import type { Hands } from './douyin-hands.ts'

const OPENING = { limitMs: 12_000, everyMs: 300 }
const SEARCHING = { limitMs: 15_000, everyMs: 300 }
const ATTACHING = { limitMs: 10_000, everyMs: 250 }
/** Until then the sheet may still show its recommendations. */
const SEARCH_START_MS = 600
const SHEET_CLOSING_MS = 150

const FAILURES = {
  noEntry: ['MUSIC_OPEN_FAILED', '未找到抖音图文「选择音乐」入口，请检查页面后重试'],
  notLoaded: ['MUSIC_OPEN_FAILED', '抖音曲库面板未加载完成，请稍后重试'],
  noSearchBox: ['MUSIC_SEARCH_FAILED', '未能聚焦抖音曲库搜索框'],
  notClicked: ['MUSIC_APPLY_FAILED', '未能点击抖音曲库歌曲「使用」按钮'],
  notAttached: ['MUSIC_APPLY_FAILED', '抖音背景音乐点击使用后未挂载到图文作品'],
} as const

/** Gives a note the first song that the platform recommends, or finds for the keyword. */
export async function applyMusic(hands: Hands, music: DouyinMusic): Promise<void> {
  if (music.mode === 'none') return
  const { browser } = hands
  const musicKeyword = music.mode === 'search' ? music.keyword : ''
  if (!(await hands.clickPastOverlay('douyin-music-open-target'))) douyinFail(FAILURES.noEntry)
  const isLoaded = await hands.poll(OPENING, async () => {
    const { searchReady, cardCount } = await browser.command('music-state')
    return musicKeyword ? searchReady : Boolean(cardCount)
  })
  if (!isLoaded) douyinFail(FAILURES.notLoaded)
  if (musicKeyword) await search(hands, musicKeyword)

  const { applied } = await browser.command('music-apply', { musicMode: music.mode, musicKeyword })
  if (applied !== true) douyinFail(FAILURES.notClicked)
  const attached = await hands.poll(ATTACHING, async () => {
    const state = await browser.command('music-state')
    return state.selected === true && state
  })
  if (!attached) douyinFail(FAILURES.notAttached)
  if (attached.sheetOpen && !(await browser.command('music-close')).closed) {
    await browser.aiDismissModal()
  }
  await hands.pause(SHEET_CLOSING_MS)
}

async function search(hands: Hands, keyword: string): Promise<void> {
  if (!(await hands.click('douyin-music-search-target'))) douyinFail(FAILURES.noSearchBox)
  await hands.pause(100)
  await hands.type(keyword, 80)
  await hands.press('Enter', SEARCH_START_MS)
  const hasSongs = await hands.poll(SEARCHING, async () => {
    const { noResult, cardCount } = await hands.browser.command('music-state')
    if (noResult) {
      const message = `抖音曲库未找到与「${keyword}」相关的配乐，请更换关键词或改用推荐热歌`
      douyinFail(['MUSIC_NOT_FOUND', message])
    }
    return Boolean(cardCount)
  })
  if (!hasSongs) douyinFail(['MUSIC_NOT_FOUND', `搜索抖音曲库「${keyword}」超时或无可用曲目`])
}
