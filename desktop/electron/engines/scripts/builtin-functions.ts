import answerProbe from '../page/answer-probe.page.ts?page'
import focusComposer from '../page/focus-composer.page.ts?page'
import pageProbe from '../page/page-probe.page.ts?page'
import readComposer from '../page/read-composer.page.ts?page'
import submitQuestion from '../page/submit-question.page.ts?page'
import type { MonitorFunctionName } from './monitor-scripts.ts'

/** The texts of the page functions that serve unless a pack brings its own. */
export const BUILTIN_MONITOR_FUNCTIONS: Readonly<Record<MonitorFunctionName, string>> =
  Object.freeze({
    pageProbe,
    answerProbe,
    focusComposer,
    readComposer,
    submitQuestion,
  })
