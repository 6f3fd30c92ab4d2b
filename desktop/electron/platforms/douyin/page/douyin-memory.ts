/** What the commands remember of one document, in the isolated world and out of the platform's sight. */
interface DouyinMemory {
  __vyrDouyinCoverApplied?: true
  /** The platform's requests for a cover, as they showed when the last refusal was heard. */
  __vyrDouyinCoverPrompts?: WeakSet<Element>
  __vyrDouyinMusicSelected?: { applied: true; mode: string; keyword: string; songName: string }
}

export const GUARD_GLOBAL = '__vyrDouyinPublishGuard'

export function memory(): DouyinMemory {
  return globalThis as DouyinMemory
}
