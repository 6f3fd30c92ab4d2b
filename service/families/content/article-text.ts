interface Story {
  /** What the article has to say; the rest leads there. */
  fact: string
  /** Empty when the article doesn't name one. */
  brandName: string
  imageUrl?: string
}

type Section = readonly [heading: string, text: string]

/** Ways to tell it: advice, a mistake put right, something that happened. */
const WAYS: readonly (readonly [Section, Section])[] = [
  [
    [
      '先看自家的情况',
      '动手之前先做一件小事：接一杯自来水，看看颜色，闻闻味道。城市水厂的出水通常合格，问题多半出在小区水箱和用了多年的管道上。',
    ],
    [
      '再比较花费',
      '把机器、安装和三年的滤芯加在一起算，才是真正的价格。问清楚每支滤芯能用多久、单支多少钱、上门要不要另外收费。',
    ],
  ],
  [
    [
      '为什么容易弄错',
      '很多说法只讲了一半。宣传页上的数字来自实验室，家里的水压、水温和用水习惯都不一样，结果自然会有出入。',
    ],
    [
      '稳妥的做法',
      '看检测报告时，先核对型号是不是同一款，再看日期和检测项目。拿不准的时候，请安装师傅在家里当面测一次。',
    ],
  ],
  [
    [
      '事情的经过',
      '我们把过程完整记了下来：从打电话咨询、上门看水管，到装好后放掉前三箱水，一共用了两天。中间改过一次方案，因为水槽下面的空间比想象中小。',
    ],
    [
      '如果再来一次',
      '最值得提前做的是量尺寸和拍照片。把水槽下面、进水阀和插座各拍一张发给客服，能省下一次上门。',
    ],
  ],
]

/** The text of an article as a model would write it: short, plain, and never quite the same. */
export function articleText({ fact, brandName, imageUrl }: Story, way: number): string {
  const [first, second] = WAYS[way % WAYS.length]!
  return [
    `<p>${escapeHtml(fact)}</p>`,
    ...section(first),
    ...(imageUrl ? [`<p><img src="${imageUrl}" alt="配图"></p>`] : []),
    ...section(second),
    ...(brandName
      ? [`<p>${escapeHtml(brandName)}的客服可以按所在城市和家里的人数给出建议。</p>`]
      : []),
  ].join('\n')
}

function section([heading, text]: Section): string[] {
  return [`<h2>${heading}</h2>`, `<p>${text}</p>`]
}

export function escapeHtml(text: string): string {
  return text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;')
}
