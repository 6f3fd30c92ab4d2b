import type { CommandHandlers } from '../../../../kit/page/editor-command.ts'
import { hasUuidForm } from '../../../shared/plain-data.ts'
import type { AttemptRequest, SourceCommands } from '../../source-commands.ts'
import { refused } from './attempt-answers.ts'
import { DECLARATION_ATTEMPT } from './declaration-attempt.ts'
import { GUIDE_ATTEMPT } from './guide-attempt.ts'

export const ATTEMPT_COMMANDS = {
  'ai-native-begin': (request) => inAttempt(request, (steps) => steps.begin),
  'ai-native-state': (request) => inAttempt(request, (steps) => steps.state),
  'ai-native-complete': (request) =>
    inAttempt(request, (steps) => (nonce) => steps.complete(nonce, request.phase)),
  'ai-guide-close-target': (request) => inAttempt(request, (steps) => steps.guideTarget),
  'ai-open-target': (request) => inAttempt(request, (steps) => steps.openTarget),
  'ai-select-target': (request) => inAttempt(request, (steps) => steps.selectTarget),
} satisfies Partial<CommandHandlers<SourceCommands>>

function inAttempt<Answer>(
  { attemptNonce, guideOnly }: AttemptRequest,
  stepOf: (steps: typeof DECLARATION_ATTEMPT) => (nonce: string) => Answer,
) {
  if (!hasUuidForm(attemptNonce)) return refused('invalid-attempt')
  return stepOf(guideOnly ? GUIDE_ATTEMPT : DECLARATION_ATTEMPT)(attemptNonce)
}
