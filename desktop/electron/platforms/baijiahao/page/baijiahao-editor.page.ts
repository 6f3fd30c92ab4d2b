import { answerCommand, type CommandHandlers } from '../../kit/page/editor-command.ts'
import { declareByToggle } from '../../kit/staged/page/declaration-toggle.ts'
import { findProblem } from '../../kit/staged/page/platform-problem.ts'
import { clearDraft, fillDraft, readDraft } from '../../kit/staged/page/staged-draft.ts'
import { stagedGuardCommands } from '../../kit/staged/page/staged-guard.ts'
import { answerImageCommand } from '../../kit/staged/page/upload-picker.ts'
import { BAIJIAHAO_ORIGIN } from '../baijiahao-addresses.ts'
import type { BaijiahaoCommands } from '../baijiahao-commands.ts'
import { readCover } from './baijiahao-cover.ts'
import { BAIJIAHAO_DRAFT } from './baijiahao-fields.ts'
import { BAIJIAHAO_GUARD } from './baijiahao-guard.ts'
import { BAIJIAHAO_PICKER } from './baijiahao-picker.ts'
import { dismissPromotions } from './baijiahao-promotions.ts'
import { checkPublicPage } from './baijiahao-public.ts'
import { resultStatus, resultTargetOf } from './baijiahao-result.ts'

export default function baijiahaoEditorCommand(command: string, input?: object): unknown {
  if (location.origin !== BAIJIAHAO_ORIGIN) return { ready: false, login: true }
  return answerCommand(HANDLERS, command, input)
}

const HANDLERS: CommandHandlers<BaijiahaoCommands> = {
  inspect() {
    dismissPromotions()
    return readDraft(BAIJIAHAO_DRAFT)
  },
  check: (spec) => readDraft(BAIJIAHAO_DRAFT, spec),
  clear() {
    dismissPromotions()
    return clearDraft(BAIJIAHAO_DRAFT)
  },
  fill: (article) => fillDraft(BAIJIAHAO_DRAFT, article),
  image: (request) => answerImageCommand(BAIJIAHAO_PICKER, request),
  cover: readCover,
  ai: (request) => declareByToggle({}, request),
  status: () => ({ error: findProblem() }),
  ...stagedGuardCommands(BAIJIAHAO_GUARD),
  'result-target': resultTargetOf,
  'result-status': resultStatus,
  public: (spec) => checkPublicPage(spec, location.href),
}
