/** What the commands remember of one document, in the isolated world and out of the platform's sight. */
interface DouyinMemory {
  __vyrDouyinCoverApplied?: true
  __vyrDouyinMusicSelected?: { applied: true; mode: string; keyword: string; songName: string }
}

export const GUARD_GLOBAL = '__vyrDouyinPublishGuard'

export function memory(): DouyinMemory {
  return globalThis as DouyinMemory
}
