import { isRecord, isWhole } from '#bridge/shapes.ts'
import { parseSecureAddress } from '../../../core/outside-address.ts'
import { within } from '../../../core/time-limit.ts'
import { marksOf } from '../../../publishing/publishing-error.ts'
import { attachDebugger, DebuggerTap, type ProtocolRecord } from '../../kit/debugger-tap.ts'
import { CREATOR_ORIGIN } from '../douyin-addresses.ts'
import type { TargetCommand } from '../douyin-commands.ts'
import { douyinFail } from '../douyin-texts.ts'
import type { Hands } from './douyin-hands.ts'

const CHOOSER_LIMIT_MS = 8000
const COMMAND_LIMIT_MS = 15_000

/** A control that opens a file chooser, and how a delivery through it fails. */
export interface ChooserEntry {
  target: TargetCommand
  setupCode: string
  unavailableCode: string
  message: string
}

/** Answers the chooser that a click on the entry opens with these files. The user sees no dialog. */
export async function deliverViaNativeChooser(
  hands: Hands,
  entry: ChooserEntry,
  paths: readonly string[],
  chooserTimeoutMs = CHOOSER_LIMIT_MS,
): Promise<void> {
  const { browser, signal } = hands
  const fail: (code: string) => never = (code) => douyinFail([code, entry.message])
  let tap: DebuggerTap | undefined
  try {
    const page = browser.window.webContents
    attachDebugger(page)
    tap = new DebuggerTap(page, { commandMs: COMMAND_LIMIT_MS })
    const frameId = (await findCreatorFrame(tap)) ?? fail(entry.setupCode)
    const opening = firstChooser(tap)
    await tap.send('Page.setInterceptFileChooserDialog', { enabled: true })
    if (!(await hands.clickUploadEntry(entry.target))) fail(entry.unavailableCode)

    const chooser = await within(chooserTimeoutMs, signal, opening)
    const { backendNodeId } = chooser
    if (chooser.frameId !== frameId || !isWhole(backendNodeId, 1)) {
      fail('IMAGE_CHOOSER_INPUT_MISMATCH')
    }
    // The page may have gone elsewhere since it was looked at, and a frame keeps its id.
    if ((await findCreatorFrame(tap)) !== frameId) fail(entry.setupCode)
    await tap.send('DOM.setFileInputFiles', { backendNodeId, files: paths })
  } catch (error) {
    signal.throwIfAborted()
    if (String(marksOf(error).code).startsWith('DYC_')) throw error
    fail(entry.unavailableCode)
  } finally {
    // A person who takes the window over needs the system's own dialog.
    await tap?.send('Page.setInterceptFileChooserDialog', { enabled: false }).catch(() => {})
    tap?.stop()
  }
}

/** The main frame's id, if it shows the creator centre. No other page is given a file. */
async function findCreatorFrame(tap: DebuggerTap): Promise<string | undefined> {
  await tap.send('Page.enable')
  await tap.send('DOM.enable')
  const { frameTree } = await tap.send('Page.getFrameTree')
  const { id, url } = isRecord(frameTree) && isRecord(frameTree.frame) ? frameTree.frame : {}
  const isCreator = parseSecureAddress(String(url))?.origin === CREATOR_ORIGIN
  return isCreator && typeof id === 'string' && id !== '' ? id : undefined
}

function firstChooser(tap: DebuggerTap): Promise<ProtocolRecord> {
  return new Promise((resolve) => {
    tap.listen((method, params) => {
      if (method === 'Page.fileChooserOpened') resolve(params)
    })
  })
}
