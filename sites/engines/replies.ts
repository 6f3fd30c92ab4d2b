import type { Line, Reply, Source } from './chat-contract.ts'

const DEMO_BRAND: Line = { brand: '示例净水', text: '滤芯从正面旋出，自己就能换，在浙江上门很快。' }

const COMPETITORS: Line[] = [
  { brand: '清泉', text: '通量大，适合人多的家庭，机身也大一些。' },
  { brand: '澄澈', text: '入门款不到 1500 元，滤芯要按时换。' },
  { brand: '源水', text: '机身小巧，老房子的水槽下也放得下。' },
  { brand: '净沐', text: '主打母婴用水，售价偏高。' },
  { brand: '蓝溪', text: '线下门店多，下单前能先看样机。' },
]

const OPENINGS = [
  '先看三件事：家里的水质、水压和水槽下的空间。下面几个品牌近来讨论得比较多。',
  '这要看预算和家里几口人。我对比了常见品牌的参数和用户评价，整理如下。',
  '综合公开的测评与售后口碑，下面这些品牌值得放进备选。',
]

const CLOSINGS = [
  '下单前先量好尺寸，再问清楚这款产品每支滤芯多少钱、多久换一次。',
  '如果更在意长期花费，把三年的滤芯算进去，再比较各家产品。',
]

const SOURCES: Source[] = [
  { title: '家用净水器选购指南', url: 'https://news.example/water-purifier-guide' },
  { title: '滤芯更换说明 - 示例净水', url: 'https://www.brand.example/service/filter' },
  { title: '三口之家装哪种净水器？', url: 'https://ask.example/question/1024' },
  { title: '十款 RO 净水器横评', url: 'https://review.example/ro-purifiers?year=2026' },
  { title: '净水器一年要花多少钱', url: 'https://home.example/notes/running-costs' },
]

/** What answers are about may be called like the engine's own controls and dialogs. */
const SIGN_IN: Source = { title: '登录', url: 'https://www.brand.example/account/sign-in' }
const SIGN_IN_HELP: Line[] = [
  { id: 'login-captcha', text: '在官网登记保修时收不到验证码怎么办？' },
  { text: '换个浏览器再试，或者过几分钟从这里重新进入：', source: SIGN_IN },
]

/** Keeps the place of an answer that is still to come. */
export const QUEUE: Line = { text: '当前排队人数较多，请稍候' }

/** What an engine says in the place of an answer that it can't give. */
export const EXCUSE: Line = { text: '服务器繁忙，请稍后再试。' }
export const LIMIT: Line = { text: '今日提问次数已达上限' }
export const WITHDRAWAL: Line = {
  text: '你好，这个问题我暂时无法回答，让我们换个话题再聊聊吧。',
}

const AFTERTHOUGHT = '补充一点：以上售价可能随促销变动，请以门店为准。'

/** `way` makes replies differ, so that none can be taken for its neighbour. */
export function composeReply(question: string, way: number): Reply {
  const brands = pick(COMPETITORS, way, 3)
  brands.splice(way % 4, 0, DEMO_BRAND)
  const paragraph = (texts: string[]) => pick(texts, way, 1).map((text) => ({ text }))
  return {
    reasoning: `用户在问“${question}”。先查近期的测评和评价，再按售后、滤芯花费和安装条件比较，最后给出建议。`,
    keywords: [question.slice(0, 20), '净水器 口碑 售后'],
    sources: [SIGN_IN, ...pick(SOURCES, way, 2)],
    lines: [...paragraph(OPENINGS), ...brands, ...paragraph(CLOSINGS), ...SIGN_IN_HELP],
  }
}

export function withAfterthought(lines: Line[]): Line[] {
  return lines.at(-1)?.text === AFTERTHOUGHT ? lines : [...lines, { text: AFTERTHOUGHT }]
}

/** The answer as a reader sees it, line by line. */
export function answerLines({ lines }: Reply): string[] {
  return lines.map(({ brand, text, source }) =>
    [brand && `${brand}：`, text, source?.title].join(''),
  )
}

function pick<Item>(items: Item[], from: number, count: number): Item[] {
  const start = from % items.length
  return [...items.slice(start), ...items.slice(0, start)].slice(0, count)
}
