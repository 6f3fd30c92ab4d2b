import { sameList } from '../../kit/lists.ts'
import type { CtripCommands, NoteCheck } from '../ctrip-commands.ts'
import { declareAi } from './ctrip-declaration.ts'
import { editorCandidates, findEditor, reads } from './ctrip-editors.ts'
import { readFacts } from './ctrip-facts.ts'
import { readPlace } from './ctrip-form.ts'
import { expectedImageKeys, readGallery } from './ctrip-gallery.ts'

type Request = CtripCommands['check']['input']

/** One more than a note may have. */
const MAX_TOLD_IMAGES = 21

export function checkNote(request: Request): NoteCheck {
  const { matches, diagnostics } = compareNote(request)
  const { editorReady, titleMatches, bodyMatches } = diagnostics
  return {
    ready: editorReady,
    matches,
    location: readPlace().selected,
    ...(editorReady && { titleMatches, textMatches: bodyMatches }),
    ...(request.includeDiagnostics && { diagnostics }),
  }
}

/** Whether the editor holds the note, with every finding on the way as a flag or a count. */
export function compareNote(request: Request) {
  const editor = findEditor()
  const { imageKeys, pending, failed, uploadItems, loadedImages } = readGallery()
  const expectedKeys = expectedImageKeys(request)
  const declaration = declareAi({})
  const place = readPlace()
  const titleMatches = editor !== undefined && reads(editor.title, request.title)
  const bodyMatches = editor !== undefined && reads(editor.body, request.text)
  const orderedKeysMatch = sameList(imageKeys, expectedKeys)
  return {
    matches: titleMatches && bodyMatches && orderedKeysMatch && !pending && !failed,
    diagnostics: {
      editorReady: editor !== undefined,
      editorCount: Math.min(editorCandidates().length, 3),
      titleMatches,
      bodyMatches,
      expectedImages: Math.min(request.imageCount ?? 0, MAX_TOLD_IMAGES),
      uploadItems: Math.min(uploadItems, MAX_TOLD_IMAGES),
      loadedImages: Math.min(loadedImages, MAX_TOLD_IMAGES),
      uploadedImages: Math.min(imageKeys.length, MAX_TOLD_IMAGES),
      expectedKeysValid: expectedKeys !== undefined,
      orderedKeysMatch,
      pending,
      failed,
      aiRequired: request.declareAI,
      aiAvailable: declaration.available,
      aiVerified: declaration.verified,
      placeFieldCount: Math.min(place.fieldCount, 2),
      placeSelectionCount: Math.min(place.selectionCount, 2),
      placeFactConfigured: request.placeFactConfigured,
      dateFactConfigured: request.dateFactConfigured,
      ...readFacts(),
    },
  }
}
