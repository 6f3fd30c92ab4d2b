import type { MonitorRuntime } from '../page-contract.ts'
import { findConversation, listHistory } from './conversation/conversation.ts'
import { readConversation } from './conversation/conversation-read.ts'
import { collectSources, expandSources } from './conversation/source-panel.ts'
import { currentDialect } from './current-dialect.ts'

/** Reads the conversation. The only thing it ever clicks is what opens an answer's sources. */
export default function answerProbe(
  question: string,
  action: string,
  previousLinks: string[],
  runtime: MonitorRuntime,
): unknown {
  const dialect = currentDialect()
  if (action === 'history') return listHistory(question, dialect)
  const conversation = findConversation(question, runtime, dialect)
  if (action === 'expand') return expandSources(conversation)
  if (action === 'sources') return collectSources(conversation, previousLinks)
  return readConversation(conversation)
}
