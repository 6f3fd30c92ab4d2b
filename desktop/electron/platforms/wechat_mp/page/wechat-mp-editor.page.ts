import { answerCommand, type CommandHandlers } from '../../kit/page/editor-command.ts'
import { findProblem } from '../../kit/staged/page/platform-problem.ts'
import { ORIGIN } from '../wechat-mp-addresses.ts'
import type { WechatMpCommands } from '../wechat-mp-commands.ts'
import { chooseCover, coverEntryTarget } from './wechat-mp-cover.ts'
import { checkFill, clearDraft, fillDraft, readDraft } from './wechat-mp-draft.ts'
import { GUARD_COMMANDS } from './wechat-mp-guard.ts'
import { confirmImage, offerUpload, openImageEntry } from './wechat-mp-images.ts'
import { settleOptions } from './wechat-mp-options.ts'
import { confirmationPrompt } from './wechat-mp-prompts.ts'
import { checkPublicPage, revealPublicImage } from './wechat-mp-public.ts'
import { resultStatus, resultTarget } from './wechat-mp-result.ts'
import { AI_SOURCE, declareSource, NO_SOURCE } from './wechat-mp-source.ts'
import { confirmationTarget } from './wechat-mp-statement.ts'

/** The history's path begins the same way. */
const EDITOR_PATH = '/cgi-bin/appmsg'

export default function wechatMpEditorCommand(command: string, input: object = {}): unknown {
  const elsewhere = { ready: false, login: true }
  if (location.origin !== ORIGIN) return elsewhere
  const isAnswered =
    location.pathname.startsWith(EDITOR_PATH) || Object.hasOwn(ANY_PAGE_HANDLERS, command)
  return isAnswered ? answerCommand(HANDLERS, command, input) : elsewhere
}

type Handlers = CommandHandlers<WechatMpCommands>

const ANY_PAGE_HANDLERS = {
  status() {
    const prompt = confirmationPrompt()
    return prompt ? { promptType: prompt.promptType } : { error: findProblem() }
  },
  intent: GUARD_COMMANDS.intent,
  'result-target': (request) => resultTarget(request, location.href),
  'result-status': (request) => resultStatus(request, location.href),
  public: (spec) => checkPublicPage(spec, location.href),
  'public-reveal-image': (spec) => revealPublicImage(spec, location.href),
} satisfies Partial<Handlers>

const HANDLERS: Handlers = {
  ...ANY_PAGE_HANDLERS,
  ...GUARD_COMMANDS,
  inspect: readDraft,
  check: readDraft,
  clear: clearDraft,
  fill: fillDraft,
  'fill-check': checkFill,
  image: openImageEntry,
  imageUpload: offerUpload,
  imageConfirm: confirmImage,
  cover: chooseCover,
  'cover-open-target': coverEntryTarget,
  ai: (request) => declareSource(AI_SOURCE, request),
  'creation-source': (request) => declareSource(request.declareAI ? AI_SOURCE : NO_SOURCE, request),
  'confirmation-target': confirmationTarget,
  'publication-options': settleOptions,
}
