/** A finished form for the note of `layout/proof/testing.ts`, as the page reports it. */
import { XIAOHONGSHU } from '../../../core/settings/platforms.ts'
import {
  GRANTS_NOTHING,
  type FinalCard,
  type FinalFields,
  type XiaohongshuFinalForm,
} from './final-form-contract.ts'

export const HREF = `https://${XIAOHONGSHU.creatorHost}/publish/publish`
export const NONCE = '11111111-1111-4111-8111-111111111111'

export const FIELDS: FinalFields = {
  title: '春日 笔记',
  caption: '第一行\n第二行',
  topics: ['春日', '出游'],
  declareAI: true,
}

/**
 * The guard is in place and bound to this note, yet lets no publish through.
 */
export const CLOSED_GUARD = {
  installed: true,
  bindingMatches: true,
  allowPublish: false,
  hostState: 'unique',
}

export const cardAddress = (index: number) => `https://${XIAOHONGSHU.imageHost}/card-${index}`

/**
 * Both arguments are merged one level deep. A `host` in `changes` replaces the whole host, so its
 * other members must be given again. `lastCard` touches only the card with index 2 and number 3;
 * for the others the spread of false adds nothing.
 */
export function finalForm(
  changes: object = {},
  lastCard: Partial<FinalCard> = {},
): XiaohongshuFinalForm {
  const { title, caption, topics } = FIELDS
  const cards = [0, 1, 2].map((index) => ({
    index,
    number: index + 1,
    uploadState: 'settled' as const,
    src: cardAddress(index),
    currentSrc: cardAddress(index),
    srcset: false,
    complete: true,
    naturalWidth: 30,
    naturalHeight: 40,
    ...(index === 2 && lastCard),
  }))
  // `changes` is spread last, so a test can override even the members that come from
  // GRANTS_NOTHING.
  return {
    version: 1,
    ready: true,
    complete: true,
    cardCount: 3,
    cards,
    title,
    caption,
    topics,
    ai: { selected: true, menuOpen: false },
    host: {
      isPublish: true,
      isSaveDraft: null,
      submitDisabled: false,
      submitLoading: false,
      saveDisabled: null,
    },
    ...GRANTS_NOTHING,
    ...changes,
  }
}
