import { stepRow, words, type RowVocabulary, type StepRow } from '../shared/step-row.ts'

const VOCABULARY: RowVocabulary = {
  reasons: new Set(
    words(`
      awaiting-final-form blocking-final-form final-form-pending controls-ready already-set
      gallery-clipped cards-pending final-form-missing final-form-hidden final-decode-pending
      final-upload-pending final-fields-required fresh-final-read-required final-ui-verified
      awaiting-final-dom next-action-required final-field-focus-unconfirmed
      final-field-target-unconfirmed final-field-conflict next-consumed layout-next
      final-card-count-mismatch final-cards-changed final-upload-failed final-guard-unavailable
      document-changed ai-declaration-unconfirmed final-guide-unconfirmed command input-not-ready
      target-unavailable controls-binding-invalid controls-not-bound document-unavailable
      final-root-changed final-root-ambiguous controls-limit final-structure gallery-ambiguous
      title-ambiguous caption-ambiguous final-controls-hidden cards-unconfirmed gallery-unconfirmed
      gallery-expand-ambiguous gallery-expand-unconfirmed field-limit caption-structure
      binding-mismatch control-disabled control-changed target-outside-viewport obscured
      final-control-failed unsupported-command unsupported-origin invalid-input
    `),
  ),
  flags: words(`
    installed bindingMatches allowPublish expanded titleMatches captionMatches topicsMatch
    titleEmpty captionEmpty titleFocused captionFocused finalUiVerified sourceRasterLineageVerified
    rasterContentVerified nextStarted clicked written alreadySet
  `),
  counts: words(
    'cardCount decodedCount pendingCount failedCount matchedReadCount observedCardCount',
  ),
  maxCount: 100,
}

/** What may be told of one step in the final form. */
export function finalStepRow(command: string, reply: object): StepRow {
  return stepRow(command, reply, VOCABULARY)
}
