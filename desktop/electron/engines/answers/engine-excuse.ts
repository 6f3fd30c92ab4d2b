/** How engines take an answer back, where nobody is quoted. */
const WITHDRAWAL =
  /^[^“"]*(?:让我们换个话题|我还没有?学(?:会|习如何)回答|我无法(?:给到相关内容|为你提供相应解答)|beyond my current scope)/iu

/** What else has kept one from answering. Answers too speak of what the last line names, but give no such advice. */
const REASONS = [
  '(?:服务器?|系统|网络|请求|连接|生成).?(?:繁忙|异常|错误|失败|超时|出错|开小差)|人数[过太]多',
  '(?:今[日天]|提问|对话).*(?:达到?上限|用[完尽])|达到?(?:今[日天]|提问|对话).*上限',
  '问题.*(?:无法|不能|不会)回答|(?:无法|不能|不会)回答.*问题|换个话题',
  'server (?:is )?busy|something went wrong',
  '(?:[过太较]|上限|用[完尽]|异常|失败|出错|点问题|正忙|开小差|不稳定).*(?:[再重]试|再来|新对话|新建|登录后继续)',
]

/** All the words of such notices. One that asks to wait has others, as its answer may still come. */
const WORDS = [
  '非常|很|抱歉|对不起|尊敬的用户|[您你]好?|我们?|这?个|[该此的了啦吧还]|已经?',
  '今[日天]|当前|目前|暂时|高峰期|免费|体验|使用|深度思考|提问|聊天|对话|会话|消息|发送|请求|访问|操作|排队',
  '服务器?|系统|(?:网络|连接)后?|模型|豆包|(?:通义)?千问|元宝|文心一言|内容|生成|回[答复]|问题',
  '人数|用户|\\d*次数?|额度|频率|轮次|长度|负载|量|达到?|超出|上限|用[完尽]|(?:[过太较]于?)?(?:频繁|[多快高大长])',
  '繁忙|正忙|检测到|有?异常|错误|失败|超时|出错|出了点问题|开小差|不稳定|无法|不能|不会',
  '请|可以|稍[后候][再重]试|[再重]试|一次|明[天日]|再来|休息一下|刷新(?:页面)?后?|检查|设置|点击|重新生成|开启新|新建|(?:登录后)?继续',
  '让|换|再?聊聊?|试试|别|尝试|其[他它]|话题',
  'sorry|the|server|is|busy|something went wrong|please try again|later',
]
const REASON = new RegExp(REASONS.join('|'), 'isu')
const NOTICE = new RegExp(`${WORDS.join('|')}|[\\s\\p{P}\\p{S}]`, 'giu')
const WAIT = /稍[候等](?![再重])|(?:耐心|预计)等待|排队(?:中|人数)|正在(?:排队|重|为您)|重新连接/u
const MAX_CHARS = 80

/** Whether a text says only that the engine couldn't answer, as it may in the answer's place. */
export function isExcuse(text: string): boolean {
  if (text.length > MAX_CHARS) return false
  return WITHDRAWAL.test(text) || (REASON.test(text) && text.replace(NOTICE, '') === '')
}

/** Whether a text may only keep the place of an answer that is still to come. */
export function asksToWait(text: string): boolean {
  return text.length <= MAX_CHARS && WAIT.test(text)
}
