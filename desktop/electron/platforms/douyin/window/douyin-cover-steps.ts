import { douyinFail } from '../douyin-texts.ts'
import type { Hands } from './douyin-hands.ts'

const OPENING = { limitMs: 12_000, everyMs: 250 }
const FINISHING = { limitMs: 25_000, everyMs: 300 }
const CLOSING = { limitMs: 20_000, everyMs: 250 }
const TAB_SWITCH_MS = 200

const FAILURES = {
  noEntry: ['COVER_OPEN_FAILED', '未找到抖音视频设置封面入口，请在窗口中检查页面'],
  notOpened: ['COVER_OPEN_FAILED', '抖音视频封面设置弹窗未打开'],
  notFinished: ['COVER_FINISH_FAILED', '抖音视频封面上传后「完成」按钮未就绪'],
  notClosed: ['COVER_FINISH_FAILED', '抖音视频封面弹窗未能完成保存并关闭'],
} as const

/** Walks through the cover dialog. `deliver` hands it the file. */
export async function applyCover(hands: Hands, deliver: () => Promise<void>): Promise<void> {
  const { browser } = hands
  if (!(await hands.clickUploadEntry('douyin-cover-open-target'))) douyinFail(FAILURES.noEntry)
  const isOpen = async () => (await browser.command('cover-state')).modalOpen
  if (!(await hands.poll(OPENING, isOpen))) douyinFail(FAILURES.notOpened)
  await browser.command('cover-switch-upload-tab')
  await hands.pause(TAB_SWITCH_MS)
  await deliver()
  if (!(await finishDialog(hands))) douyinFail(FAILURES.notFinished)
  if (!(await closeDialog(hands))) douyinFail(FAILURES.notClosed)
  await browser.command('mark-cover-applied')
}

/** Its buttons are disabled until the platform has the file. Some dialogs then close by themselves. */
function finishDialog(hands: Hands): Promise<true | undefined> {
  const misses = countMisses(hands, 6)
  let hasTakenNext = false
  return hands.poll(FINISHING, async () => {
    const state = await hands.browser.command('cover-state')
    if (state.modalOpen === false || state.confirmOpen) return true
    if (state.finishReady && (await hands.click('douyin-cover-finish-target'))) return true
    if (state.nextReady && !hasTakenNext && (await hands.click('douyin-cover-next-target'))) {
      hasTakenNext = true
      misses.reset()
    } else {
      await misses.add()
    }
    return false
  })
}

function closeDialog(hands: Hands): Promise<true | undefined> {
  const misses = countMisses(hands, 3)
  return hands.poll(CLOSING, async () => {
    const { modalOpen, confirmOpen } = await hands.browser.command('cover-state')
    // A page that couldn't be asked has not said that the dialog is gone.
    if (modalOpen === false) return true
    if (confirmOpen && (await hands.click('douyin-cover-confirm-target'))) misses.reset()
    else await misses.add()
    return false
  })
}

/** After so many looks in vain the assistance may close what lies over the dialog. */
function countMisses({ browser }: Hands, limit: number) {
  let misses = 0
  return {
    reset: () => void (misses = 0),
    async add() {
      misses = (misses + 1) % limit
      if (misses === 0) await browser.aiDismissModal()
    },
  }
}
