import { XIAOHONGSHU } from '../../../core/settings/platforms.ts'
import { FakePage, NOTE } from '../shared/testing.ts'
import { CREATOR_ORIGIN } from '../xiaohongshu-addresses.ts'
import { MANAGER } from './creator-addresses.ts'
import type { CreatorWindow } from './creator-verifier.ts'

export const NOTE_API = `https://${XIAOHONGSHU.apiHost}/web_api/sns/capa/postgw/note`
export const LISTED = { id: NOTE.noteId, tab_status: 1, permission_code: 0, schedule_post_time: 0 }

export interface CentreChanges {
  /** The published list at each load; the last one stays. */
  lists?: object[][]
  detail?: object
  bind?: object
  /** Of the detail's request. */
  event?: object
  response?: object
  onEditPage?: (page: FakePage) => void
}

/** The creator centre's two pages, making their requests as the platform's do. */
export function creatorCentre(changes: CentreChanges = {}) {
  const page = new FakePage('about:blank')
  const loads: string[] = []
  const { lists = [[LISTED]], bind = { userDeclarationBind: { origin: 2 } } } = changes
  const get = (url: string, data: object, more?: CentreChanges) =>
    page.exchange({ url, method: 'GET' }, { success: true, code: 0, data }, more)
  const detail = {
    id: NOTE.noteId,
    title: NOTE.title,
    desc: NOTE.caption,
    images_list: NOTE.postedIds.map((fileid) => ({ fileid })),
    ...changes.detail,
  }
  const browser = {
    window: { webContents: page.contents },
    async load(address: string) {
      loads.push(address)
      page.navigate(address)
      if (address === MANAGER) return
      get(`${NOTE_API}/detail?note_id=${NOTE.noteId}&edit_mode=1`, detail, changes)
      get(`${NOTE_API}/business_bind?note_id=${NOTE.noteId}`, bind)
      changes.onEditPage?.(page)
    },
    command: async () => ({ ready: true }),
    async clickCommand() {
      const notes = lists[loads.length - 1] ?? lists.at(-1)
      get(`${CREATOR_ORIGIN}/api/galaxy/v2/creator/note/user/posted?tab=1`, { notes })
      return { clicked: true }
    },
  } as unknown as CreatorWindow
  return { page, browser, loads }
}
