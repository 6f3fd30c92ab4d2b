import { only } from '../../../../page/elements.ts'
import { sameList } from '../../../kit/lists.ts'
import { isNoteId, isTitle } from '../../shared/note-identity.ts'
import { allShown } from '../../shared/page/shown.ts'
import { isPlainObject, plainRecord } from '../../shared/plain-data.ts'
import { must } from '../../shared/refused.ts'
import type { ManagerFindings } from '../receipt-commands.ts'
import { SELECTED, SHOWN, type NoteManager } from './note-manager.ts'

const RESTRICTIONS = '.note-card__tag,.note-card__schedule,.play_permission,.permission_msg'
const MAX_CARDS = 200
const IMPRESSION_LIMITS = { length: 32_768, holders: 512, depth: 8, members: 128 }

/** Refuses unless the published list shows the note once, unrestricted and under its title. */
export function requireNoteCard(
  manager: NoteManager,
  input: unknown,
  found: ManagerFindings,
): void {
  const { noteId, title } = plainRecord(input, ['noteId', 'title']) ?? {}
  must(isNoteId(noteId) && isTitle(title), 'expected-invalid')
  must(manager.isSelected, 'published-tab-unselected')
  const shownCards = () => allShown(manager.root, '.note-card', SHOWN)
  const cards = shownCards()
  must(cards.length <= MAX_CARDS, 'manager-limit')
  const ids = cards.map(findNoteId)
  must(ids.every(isNoteId), 'card-identity-invalid')

  const matches = cards.filter((_card, index) => ids[index] === noteId)
  found.noteCount = matches.length
  const card = only(matches)
  must(card, matches.length === 0 ? 'note-missing' : 'note-ambiguous')
  found.sameNote = true
  const { impression } = card.dataset
  must(allShown(card, RESTRICTIONS, SHOWN).length === 0, 'note-restricted')
  const heading = only(allShown(card, '.note-card__title', SHOWN))
  must(heading, 'title-ambiguous')
  must(heading.textContent === title, 'title-mismatch')
  found.titleMatches = true

  const isSameCard = card.dataset.impression === impression && heading.textContent === title
  must(manager.isUnchanged() && manager.publishedTab.matches(SELECTED), 'document-changed')
  must(isSameCard && sameList(shownCards(), cards), 'document-changed')
}

/** A card names its note only in what it keeps for the platform's statistics, at no fixed place. */
function findNoteId({ dataset: { impression = '' } }: HTMLElement): unknown {
  const ids: unknown[] = []
  let holders = 0
  const walk = (value: unknown, depth: number): boolean => {
    if (typeof value !== 'object' || value === null) return true
    const members = Object.entries(value)
    holders += 1
    if (holders > IMPRESSION_LIMITS.holders || depth > IMPRESSION_LIMITS.depth) return false
    if (members.length > IMPRESSION_LIMITS.members) return false
    return members.every(([name, member]) => {
      if (name === 'noteId' || name === 'note_id') ids.push(member)
      return walk(member, depth + 1)
    })
  }
  try {
    const root: unknown = impression.length <= IMPRESSION_LIMITS.length && JSON.parse(impression)
    return isPlainObject(root) && walk(root, 0) ? only(ids) : undefined
  } catch {
    return undefined
  }
}
