import { isWellFormedText } from '#bridge/shapes.ts'

/** Where the "#" only numbers something, as in "92#汽油", "第#1名" or "C#", no topic is captured. */
export const TOPIC_TOKEN = /[a-z\d第]#|#\s*([^\s#]+)/giu
export const TRAILING_PUNCTUATION = /[，。！？；：、,.!?;:…）)\]】}>》〉"']+$/u
const MAX_TOPIC_LENGTH = 40
const MAX_SCANNED_LENGTH = 200_000

/** The first topics that a text names with `#`. None is ever made up from its words. */
export function parseContentTopics(text: string, maxTopics: number): readonly string[] {
  if (!isWellFormedText(text, MAX_SCANNED_LENGTH)) return []
  const topics = [...text.matchAll(TOPIC_TOKEN)]
    .map(([, token = '']) => token.replace(TRAILING_PUNCTUATION, '').normalize('NFC'))
    .filter((topic) => topic !== '' && topic.length <= MAX_TOPIC_LENGTH)
  return Object.freeze([...new Set(topics)].slice(0, maxTopics))
}
