/** The same pages stand in the console and in the studio, which shows neither credits nor receipts. */
export interface FrameProps {
  studio?: boolean
}

export function createPath(studio: boolean): string {
  return studio ? '/studio' : '/generation/image-text'
}

export function worksPath(studio: boolean): string {
  return `${createPath(studio)}/works`
}
