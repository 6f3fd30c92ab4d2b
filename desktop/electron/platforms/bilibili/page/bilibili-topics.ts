import { all } from '../../../page/elements.ts'
import { labelled } from '../../kit/page/controls.ts'
import type { TopicFields } from '../bilibili-commands.ts'

/** Whether the page has its one entry for topics. The picker behind it is never opened. */
export function readTopics({ topics: given }: { topics?: unknown }): TopicFields {
  const listed: unknown[] = Array.isArray(given) ? given : []
  if (listed.length > 5 || !listed.every(isTopic)) return answer(false, [], 'invalid-topics')
  const named = listed.length > 0
  const [entry, another] = labelled(all(document, '.vui_button.topic-button'), '添加话题').filter(
    ({ offsetWidth, offsetHeight }) => offsetWidth > 0 && offsetHeight > 0,
  )
  if (another) return answer(false, listed, 'ambiguous-topic-button')
  if (!entry)
    return answer(!named, listed, named ? 'topic-button-missing' : 'topic-control-missing')
  const { topics } = answer(true, listed, named ? 'picker-dom-unobserved' : 'topics-optional')
  return { ready: true, topics: { ...topics, buttonPresent: true } }
}

function isTopic(topic: unknown): topic is string {
  return typeof topic === 'string' && topic.length <= 40 && /^[^#\p{Surrogate}]+$/u.test(topic)
}

function answer(ready: boolean, expected: readonly string[], reason: string): TopicFields {
  return { ready, topics: { expected, selected: [], applied: false, reason } }
}
