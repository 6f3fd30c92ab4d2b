import { expect, test } from 'vitest'
import { diagnosticFailureCode, publishingFailureCode } from './failure-code.ts'

test.each([
  ['a failure of a platform', { code: 'ZH_FILL_FAILED' }, 'ZH_FILL_FAILED', 'ZH_FILL_FAILED'],
  ['something the user lacks', { code: 'SH_REALNAME_REQUIRED' }, 'SH_REALNAME_REQUIRED', null],
  ['a code with a digit', { code: 'ZH_ERROR_42' }, 'PUBLISH_OPERATION_FAILED', null],
  [
    'an unreadable store',
    { code: 'JOURNAL_UNREADABLE' },
    'PUBLISH_OPERATION_FAILED',
    'JOURNAL_UNREADABLE',
  ],
  [
    'an engine that did not answer',
    { code: 'ENGINE_ANSWER_TIMEOUT' },
    'PUBLISH_OPERATION_FAILED',
    'ENGINE_ANSWER_TIMEOUT',
  ],
  [
    'a request that the service may only have refused',
    { code: 'CLOUD_REQUEST_FAILED' },
    'CLOUD_REQUEST_FAILED',
    null,
  ],
  ['a refusal', { code: 'ZH_FILL_FAILED', status: 404 }, 'ZH_FILL_FAILED', null],
  [
    'work that was stopped',
    new DOMException('stopped', 'AbortError'),
    'PUBLISH_OPERATION_FAILED',
    null,
  ],
  ['a bug', new TypeError('x is undefined'), 'PUBLISH_OPERATION_FAILED', 'UNEXPECTED_ERROR'],
  ['nothing at all', undefined, 'PUBLISH_OPERATION_FAILED', 'UNEXPECTED_ERROR'],
])('%s', (_what, error, publishing, incident) => {
  expect(publishingFailureCode(error)).toBe(publishing)
  expect(diagnosticFailureCode(error)).toBe(incident)
})
