/*
 * Answers two commands on the note manager page: one gives the click target of the published tab,
 * the other checks the card of a note. Both first obtain the manager and record whether the tab is
 * selected. A refusal at any step becomes an answer with ready false, a reason and the findings so
 * far.
 */
import { boxOf, isHitAtCentre } from '../../../../page/hit-test.ts'
import type { PageClickTarget } from '../../../../publishing/window/command-contract.ts'
import { must, reasonOf } from '../../shared/refused.ts'
import type { ManagerAnswer, ManagerFindings } from '../receipt-commands.ts'
import { requireNoteCard } from './note-card.ts'
import { isPublishedTab, requireNoteManager, type NoteManager } from './note-manager.ts'

const ACTION = 'creator-published-tab'

/** Reads the note manager. It locates the tab of published notes, and clicks nothing. */
export default function xiaohongshuCreatorManagerCommand(
  command: string,
  input?: unknown,
): PageClickTarget | ManagerAnswer {
  // Kept outside the try so that a failed answer still carries what was found before the refusal.
  const found: ManagerFindings = {
    publishedTabSelected: false,
    sameNote: false,
    titleMatches: false,
    noteCount: 0,
  }
  try {
    must(
      command === `${ACTION}-target` || command === 'creator-manager-read',
      'unsupported-command',
    )
    const manager = requireNoteManager()
    found.publishedTabSelected = manager.isSelected
    if (command !== 'creator-manager-read') return tabTarget(manager)
    requireNoteCard(manager, input, found)
    return { ready: true, reason: 'manager-note-matched', ...found }
  } catch (error) {
    return { ready: false, reason: reasonOf(error, 'manager-dom-unavailable'), ...found }
  }
}

function tabTarget(manager: NoteManager): PageClickTarget {
  const { publishedTab: tab } = manager
  // A tab that is already selected yields no target, so it isn't clicked again.
  must(!manager.isSelected, 'published-tab-selected')
  must(!tab.matches('[disabled],[aria-disabled="true"]'), 'tab-disabled')
  // Scrolling must be instant, because the box is measured straight afterwards and a smooth scroll
  // would still be moving.
  tab.scrollIntoView({ block: 'center', inline: 'center', behavior: 'instant' })
  const target = boxOf(tab)
  must(manager.isUnchanged() && isPublishedTab(tab), 'document-changed')
  must(isHitAtCentre(tab, target), 'tab-obscured')
  // An empty or non-finite box has no point to click.
  must(
    Object.values(target).every(Number.isFinite) && target.width > 0 && target.height > 0,
    'tab-geometry',
  )
  return { ready: true, hitTest: true, action: ACTION, step: ACTION, target }
}
