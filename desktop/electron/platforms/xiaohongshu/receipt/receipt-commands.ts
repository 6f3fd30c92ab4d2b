/** What the pages that show a published note are asked. No answer of theirs proves a publication. */
import type { NoInput, PageClickTarget } from '../../../publishing/window/command-contract.ts'

export const MAX_SLIDES = 144

export const PUBLIC_NOTE_REASONS = `unsupported-command expected-invalid unsupported-url
  note-id-mismatch note-id-ambiguous note-missing note-ambiguous note-hidden note-limit
  content-ambiguous title-ambiguous caption-ambiguous field-structure title-mismatch caption-mismatch
  gallery-missing gallery-ambiguous gallery-hidden gallery-structure image-count-mismatch
  image-order-unconfirmed image-hidden image-identity-unconfirmed image-decode-pending
  document-changed public-dom-unavailable public-note-matched`.split(/\s+/u)

/** As far as the note manager has been read. */
export interface ManagerFindings {
  publishedTabSelected: boolean
  sameNote: boolean
  titleMatches: boolean
  noteCount: number
}

export type ManagerAnswer = ManagerFindings & { ready: boolean; reason: string }

export interface GalleryCounts {
  imageCount: number
  decodedCount: number
}

export interface PublicNoteAnswer extends GalleryCounts {
  version: 1
  ready: boolean
  matches: boolean
  reason: string
  url?: string
}

export interface ManagerCommands {
  'creator-published-tab-target': {
    input: NoInput
    answer: (PageClickTarget & { reason?: undefined }) | ManagerAnswer
  }
  'creator-manager-read': { input: { noteId: string; title: string }; answer: ManagerAnswer }
}
