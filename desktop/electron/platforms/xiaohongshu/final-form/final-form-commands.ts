import controls from './page/controls.page.ts?page'
import guard from './page/guard.page.ts?page'
import reader from './page/reader.page.ts?page'
import type { FinalFormCommands } from './final-form-contract.ts'

export const FINAL_FORM_ISOLATED_COMMANDS: Record<keyof FinalFormCommands, string> = {
  'final-controls-state': controls,
  'final-gallery-expand-target': controls,
  'final-title-target': controls,
  'final-caption-target': controls,
  'final-form-read': reader,
  'final-form-guard-install': guard,
  'final-form-guard-status': guard,
  'final-form-guard-arm': guard,
  'final-form-guard-revoke': guard,
  'final-form-guard-intent': guard,
}
