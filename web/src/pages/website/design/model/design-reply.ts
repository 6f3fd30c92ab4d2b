/*
 * Describes how the service's reply is read, member by member, with a reader for each. The
 * console's type is derived from this description, so a member added here appears in `DesignReply`
 * without a second declaration.
 */
import { asText, lenient, lenientList } from '../../../../contracts/lenient.ts'
import { nameList, numberOr, readId } from '../../../../contracts/readers.ts'
import { runningRequestId } from '../../shell/use-request-watch.ts'
import { readDesign } from './design.ts'

/** Goes back to the service as it came, be it a number or a text. */
const asSent = (value: unknown) => (typeof value === 'string' ? value : numberOr(value, undefined))

export const readDesignReply = lenient({
  design: readDesign,
  version: asSent,
  cost: asSent,
  // Only a literal false means not ready; a missing or null value counts as ready.
  brandReady: (value: unknown) => value !== false,
  publishedDesign: Boolean,
  publishedRevision: readId,
  updatedAt: asText,
  generation: runningRequestId,
  knowledge: lenientList({
    id: readId,
    title: asText,
    category: asText,
    createdAt: asText,
    updatedAt: asText,
    albumCategoryIds: nameList,
  }),
  images: lenientList({ id: readId, name: asText, categoryId: readId }),
  candidateImages: lenientList({ id: readId, name: asText }),
  albumCategories: lenientList({ id: readId, name: asText }),
  revisions: lenientList({ id: asSent, created_at: asText }),
  publishBlockedImages: lenientList({ name: asText }),
})
/**
 * Follows the readers' return types, so changing a reader can change what the panels have to
 * handle.
 */
export type DesignReply = ReturnType<typeof readDesignReply>
