/** What has failed, and what the reader may do: patterns for texts without blanks and punctuation. */
const FAILURES = [
  '(?:服务器?|系统|网络|请求|连接|生成)(?:繁忙|异常|错误|失败|超时|出错了?|开小差了?)',
  '(?:当前|目前)?(?:使用|访问)?人数(?:过|太)多',
  '(?:the)?server(?:is)?busy',
  'somethingwentwrong',
]
const ADVICE = [
  '请?(?:稍后|稍候|刷新后|刷新页面)?(?:再试|重试)(?:一次)?',
  '请检查(?:您的)?网络(?:连接)?',
  'pleasetryagain(?:later)?',
]
const EXCUSE = new RegExp(
  `^(?:(?:非常|很)?抱歉|对不起|sorry)?(?:${FAILURES.join('|')})(?:${ADVICE.join('|')})?$`,
  'iu',
)
const MAX_CHARS = 80

/** Whether a text says only that the engine couldn't answer, as it may in the answer's place. */
export function isExcuse(text: string): boolean {
  return text.length <= MAX_CHARS && EXCUSE.test(text.replace(/[\s\p{P}]/gu, ''))
}
