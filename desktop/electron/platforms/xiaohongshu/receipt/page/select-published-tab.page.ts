import { all, only } from '../../../../page/elements.ts'
import xiaohongshuCreatorManagerCommand from './creator-manager.page.ts'
import { isPublishedTab, ROOT } from './note-manager.ts'

/** The one thing that a recovery does to a page. It takes nothing from outside. */
export default function selectPublishedTab(): { clicked: boolean; reason?: string } {
  const target = xiaohongshuCreatorManagerCommand('creator-published-tab-target')
  if ('reason' in target) return { clicked: false, reason: target.reason }
  const tab = only(all(document, `${ROOT} .tab-list .tab-item`).filter(isPublishedTab))
  if (!tab) return { clicked: false, reason: 'tabs-ambiguous' }
  tab.click()
  return { clicked: true }
}
