import { answerCommand, type CommandHandlers } from '../../kit/page/editor-command.ts'
import { findProblem } from '../../kit/staged/page/platform-problem.ts'
import { clearDraft, fillDraft, readDraft } from '../../kit/staged/page/staged-draft.ts'
import { stagedGuardCommands } from '../../kit/staged/page/staged-guard.ts'
import { DAYU_ORIGIN } from '../dayu-addresses.ts'
import type { DayuCommands } from '../dayu-commands.ts'
import { confirmCover, offerCoverInput, openCover } from './dayu-cover-dialog.ts'
import { findCoverSlots } from './dayu-cover.ts'
import { awaitsAdmission, DAYU_DRAFT } from './dayu-fields.ts'
import { DAYU_GUARD, declareAi } from './dayu-guard.ts'
import { confirmImage, offerImageInput } from './dayu-image-dialog.ts'
import { checkPublicPage, resultTargetOf } from './dayu-public.ts'

export default function dayuEditorCommand(command: string, input?: object): unknown {
  const isServed =
    command === 'public' ? location.protocol === 'https:' : location.origin === DAYU_ORIGIN
  return isServed ? answerCommand(HANDLERS, command, input) : { ready: false, login: true }
}

const HANDLERS: CommandHandlers<DayuCommands> = {
  inspect: () =>
    awaitsAdmission() ? { ready: false, admissionPending: true } : readDraft(DAYU_DRAFT),
  check: (spec) => readDraft(DAYU_DRAFT, spec),
  clear: () => clearDraft(DAYU_DRAFT),
  fill: (article) => fillDraft(DAYU_DRAFT, article),
  image: offerImageInput,
  imageConfirm: confirmImage,
  cover: findCoverSlots,
  coverOpen: openCover,
  coverUpload: offerCoverInput,
  coverConfirm: confirmCover,
  ai: declareAi,
  status: () => ({ error: findProblem() }),
  ...stagedGuardCommands(DAYU_GUARD),
  'result-target': resultTargetOf,
  public: (spec) => checkPublicPage(spec, location.href),
}
