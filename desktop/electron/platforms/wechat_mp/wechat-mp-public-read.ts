/** What a run and a recovery both make of a look at the public article. */
import type { PublicState } from './wechat-mp-commands.ts'

export type PublicRead = Partial<PublicState>

export function showsArticle(read: PublicRead, url: string): boolean {
  return (read.published === true || read.matches === true) && read.url === url
}

/** The page loads an image only once it has been scrolled to. */
export function lacksOnlyImages({ integrityMatches, diagnostic }: PublicRead): boolean {
  return (
    integrityMatches !== true &&
    diagnostic?.publicTitleMatch === true &&
    diagnostic.publicTextMatch === true &&
    diagnostic.publicImagesMatch !== true
  )
}

/** An article that is out counts as published also where it isn't yet the same in every detail. */
export function reportIntegrity(read: PublicRead, onObservation: (record: object) => void): void {
  if (read.integrityMatches === true) return
  const diagnostic = { ...read.diagnostic, publicUrl: read.url, observation: true }
  onObservation({ code: 'WX_PUBLIC_INTEGRITY_PENDING', diagnostic })
}
