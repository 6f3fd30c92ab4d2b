import { isRecord } from '#bridge/shapes.ts'
import { parseSecureAddress } from '../../../core/outside-address.ts'
import { XIAOHONGSHU, ZHIHU } from '../../../core/settings/platforms.ts'
import { callScript, publishingReceiptReadScript } from '../commands/command-scripts.ts'
import type { ControlledWindow } from '../host/controlled-window.ts'
import completeNotice from '../page/complete-notice.page.ts?page'

/** The little that the host still does in a window that the user has. None of it ever fails. */

const LIMIT_MS = 1500

export function retainedUrl(controlled: ControlledWindow): string | undefined {
  return controlled.isRetained && !controlled.isGone ? controlled.address : undefined
}

/** With the host's own function: a pack runs nowhere once the user has the window. */
export async function readRetainedPage(
  controlled: ControlledWindow,
  input: object,
): Promise<Record<string, unknown> | undefined> {
  if (!controlled.isRetained || controlled.isLoading || !controlled.isOnCommandHost)
    return undefined
  const document = controlled.document()
  const read = { input, href: document.href, deadline: Date.now() + LIMIT_MS }
  const script = publishingReceiptReadScript(controlled.definition.commandFunction, read)
  const answer = await controlled.tryScript(script, LIMIT_MS)
  return document.isCurrent() && isRecord(answer) ? answer : undefined
}

export async function readRetainedPublic(
  controlled: ControlledWindow,
  input: { draftId: string },
): Promise<Record<string, unknown> | undefined> {
  const url = parseSecureAddress(controlled.address)
  const showsArticle =
    controlled.definition.platformKey === 'zhihu' &&
    url?.hostname === ZHIHU.columnHost &&
    /^\d+$/u.test(input.draftId) &&
    url.pathname.replace(/\/$/u, '') === `/p/${input.draftId}`
  return showsArticle ? readRetainedPage(controlled, input) : undefined
}

export async function completeRetainedReceipt(
  controlled: ControlledWindow,
  receipt: { url: string },
): Promise<void> {
  const isXiaohongshu = controlled.definition.platformKey === 'xiaohongshu'
  if (!isXiaohongshu || !showsNote(retainedUrl(controlled) ?? '', receipt.url)) return
  controlled.window.setTitle('小红书 · 发布成功')
  const text = '已发布，VYR 已自动同步结果。可以关闭此窗口，无需再次确认。'
  await controlled.tryScript(callScript(completeNotice, text), LIMIT_MS, { inPageWorld: true })
}

/** The user may have gone on to another note, of which the receipt says nothing. */
function showsNote(address: string, noteAddress: string): boolean {
  const [, host, noteId] =
    /^https:\/\/([^/]+)\/explore\/([a-z0-9]{16,32})$/iu.exec(noteAddress) ?? []
  const url = parseSecureAddress(address)
  if (host !== XIAOHONGSHU.noteHost || url?.hostname !== XIAOHONGSHU.creatorHost) return false
  if (url.pathname === '/publish/update') return url.searchParams.get('id') === noteId
  return url.pathname === '/new/note-manager'
}
