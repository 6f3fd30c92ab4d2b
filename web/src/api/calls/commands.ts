/*
 * Keeps writing commands, has prompts made from them and manages the template behind those
 * prompts. Saving a command ends in the same parser as reading one, while the list has its own.
 * `generatePrompt` and `commandPromptRequest` belong together, but the first parses a result and
 * the second the state of a request. Changes to the prompt template name a scope and the version
 * they expect to replace.
 */
import {
  parsePromptRequestState,
  parsePromptResult,
} from '../../contracts/content/command-prompt.ts'
import {
  parseCommandTemplate,
  parseCommandTemplates,
  type CommandFields,
  type CommandTemplateSave,
} from '../../contracts/content/command-template.ts'
import { asObject } from '../../contracts/readers.ts'
import { call, path, type Version, write } from '../call.ts'

/** Whose prompt template: the account's own, or the one for all that have none. */
type PromptScope = 'account' | 'platform'

/** Writing commands, and the template from which their prompts are made. */
export const commands = {
  commandTemplates: () => call('GET', '/command/templates?summary=1').then(parseCommandTemplates),
  getTemplate: (templateId: string) =>
    call('GET', path`/command/templates/${templateId}`).then(parseCommandTemplate),
  createTemplate: (template: CommandTemplateSave, idempotencyKey: string) =>
    write('POST', '/command/templates', { body: template, idempotencyKey }, parseCommandTemplate),
  updateTemplate: (templateId: string, template: CommandTemplateSave, idempotencyKey: string) =>
    write(
      'PUT',
      path`/command/templates/${templateId}`,
      { body: template, idempotencyKey },
      parseCommandTemplate,
    ),
  // A command already gone counts as deleted, as there is no parser here.
  deleteTemplate: (templateId: string) => write('DELETE', path`/command/templates/${templateId}`),

  generatePrompt: (request: CommandFields, idempotencyKey: string) =>
    write('POST', '/command/generate-prompt', { body: request, idempotencyKey }, parsePromptResult),
  commandPromptRequest: (requestId: string) =>
    call('GET', path`/command/prompt-requests/${requestId}`).then(parsePromptRequestState),

  promptTemplate: (scope: PromptScope = 'account') =>
    call('GET', path`/command/prompt-template?scope=${scope}`),
  // `scope` has a default but stands before a required argument, so undefined must be passed to
  // get it: `savePromptTemplate(text, undefined, 7)` writes to `scope=account`.
  savePromptTemplate: (
    promptTemplate: string,
    scope: PromptScope = 'account',
    expectedVersion: Version,
  ) =>
    write('PUT', path`/command/prompt-template?scope=${scope}`, {
      body: { prompt_template: promptTemplate, expectedVersion },
    }),
  resetPromptTemplate: (scope: PromptScope = 'account', expectedVersion: Version) =>
    write(
      'DELETE',
      path`/command/prompt-template?scope=${scope}`,
      { body: { expectedVersion } },
      // Answers with the template that is now in force, so a 404 is no success.
      asObject,
    ),
}
