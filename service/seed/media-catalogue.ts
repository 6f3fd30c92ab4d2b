import { addMedium } from '../families/official-media/media-catalogue.ts'
import {
  EMPTY_PROFILE,
  type Offer,
  type PlacementKey,
} from '../families/official-media/media-records.ts'
import type { Store } from '../store.ts'
import { daysAgo } from './time.ts'

/** All outlets are invented. Lists of different lengths, taken in turn, make each one different. */
const AREAS = ['全国', '浙江', '上海', '江苏', '广东', '北京', '河南']
const CHANNELS = ['家居房产', '生活消费', '医疗健康', '财经金融', 'IT科技', '综合资讯']
const ENGINES = [['豆包', 'DeepSeek'], [], ['文心一言'], ['通义千问', 'Kimi', '腾讯元宝']]
const REMARKS = [
  '',
  '标题不超过 26 字，默认不带图',
  '',
  '不接医疗功效类内容，可指定频道',
  '当天 16 点前提交可当天出稿',
]
const INCLUSIONS = ['包百度网页收录', '不包百度网页收录', '包百度新闻源收录']
const COSTS_IN_CENTS = [
  4_500, 1_800, 12_000, 3_250, 6_800, 26_000, 900, 8_500, 5_200, 15_800, 2_400,
]

const SOURCES = [
  { tier: 'official', rank: 2, badge: '省市党媒', flags: ['新闻许可备案'] },
  { tier: 'portal', rank: 3, badge: '正规门户' },
  { tier: 'general', rank: 5, badge: '未核验网媒' },
  { tier: 'subaccount', rank: 4, badge: '入驻自媒体号' },
  { tier: 'risk', rank: 6, badge: '异常/站群特征', flags: ['多站同一模板'] },
]

const NEWS_NAMES = ['江潮', '晨汐', '远山', '青禾', '望舒', '启岚', '云岫', '南屿', '星渚', '临川']
const NEWS_KINDS = ['家居网', '消费日报', '健康在线', '财经观察', '科技前沿', '资讯网']
const AUTHORS = ['小满', '阿澈', '禾木', '一勺', '南风', '知水', '老周', '栗子', '半夏']
const ACCOUNTS: [platform: string, name: string, placements: PlacementKey[]][] = [
  ['微信公众号', '的家居笔记', ['normal', 'headline']],
  ['微博', '爱生活', ['forward', 'direct', 'task']],
  ['小红书', '装修日记', ['image_note', 'video_note']],
  ['短视频', '实测', []],
  ['今日头条', '说家电', []],
]
const OVERSEAS_NAMES = ['Harbour', 'Meridian', 'Lakeside', 'Northgate', 'Juniper']
const OVERSEAS_KINDS = ['Home Review', 'Business Post', 'Tech Dispatch']

export function seedMediaCatalogue(store: Store): void {
  const { settings, supplier } = store.officialMedia
  Object.assign(settings, {
    enabled: true,
    secretId: 'demo-supplier-id',
    secretKey: crypto.randomUUID(),
    apiBaseUrl: 'https://api.supplier.example/',
    version: 1,
    updatedAt: daysAgo(store, 40),
  })
  supplier.balance = '18260.50'

  const offers = [
    ...several(15, overseasOffer),
    ...several(45, selfMediaOffer),
    ...several(60, newsOffer),
  ]
  for (const [index, offer] of offers.entries()) {
    addMedium(store, offer, inTurn([1_000, 550, 2_000], index), ![20, 21, 117].includes(index))
    if (offer.externalId) supplier.offers.push({ ...offer, changedAt: daysAgo(store, 40) })
  }

  // What a sync finds: two new outlets, and one that the supplier has dropped.
  for (const index of [61, 62]) {
    const offer = { ...newsOffer(index), name: `新岸${inTurn(NEWS_KINDS, index)}` }
    supplier.offers.push({ ...offer, changedAt: daysAgo(store, 0.5) })
  }
  supplier.delisted.push(newsOffer(49).externalId)
}

function newsOffer(index: number): Offer {
  const offer = commonOffer(index)
  const domain = `news${index + 1}.example`
  return {
    ...offer,
    externalId: index % 4 === 0 ? '' : `N${1001 + index}`,
    category: 'news',
    name: inTurn(NEWS_NAMES, Math.floor(index / 6)) + inTurn(NEWS_KINDS, index),
    caseLink: index % 3 === 2 ? '' : `https://${domain}/case`,
    verification: { ...inTurn(SOURCES, index), domain },
    profile: { ...offer.profile, portal: '以上都不是', inclusion: inTurn(INCLUSIONS, index) },
  }
}

function selfMediaOffer(index: number): Offer {
  const offer = commonOffer(index)
  const [platform, name, placements] = inTurn(ACCOUNTS, index)
  return {
    ...offer,
    externalId: `W${2001 + index}`,
    category: 'wemedia',
    name: inTurn(AUTHORS, index) + name,
    platform,
    placements: placements.map((key, place) => ({
      key,
      purchaseCents: offer.purchaseCents * (place + 1),
    })),
    profile: {
      ...offer.profile,
      fans: inTurn([8_600, 123_000, 45_000, 2_150_000], index),
      reading: inTurn([1_200, 36_000, 0], index),
      deadline: inTurn(['', '17:00'], index),
      vFlag: index % 4,
      official: inTurn(['no', 'no', 'yes'], index),
    },
  }
}

function overseasOffer(index: number): Offer {
  const offer = commonOffer(index)
  return {
    ...offer,
    category: 'overseas',
    name: `${inTurn(OVERSEAS_NAMES, index)} ${inTurn(OVERSEAS_KINDS, index)}`,
    area: '海外',
    purchaseCents: offer.purchaseCents * 6,
    verification: {
      tier: 'general',
      rank: 5,
      badge: '未核验网媒',
      domain: `world${index + 1}.example`,
    },
  }
}

function commonOffer(index: number) {
  return {
    externalId: '',
    platform: '',
    area: inTurn(AREAS, index),
    purchaseCents: inTurn(COSTS_IN_CENTS, index),
    placements: [],
    remark: inTurn(REMARKS, index + Math.floor(index / 5)),
    caseLink: '',
    entranceLink: '',
    profile: {
      ...EMPTY_PROFILE,
      channels: [inTurn(CHANNELS, index)],
      ai: inTurn(ENGINES, index),
      link: inTurn(['yes', 'no'], index),
      contact: inTurn(['no', 'no', 'yes'], index),
      weekend: inTurn(['yes', 'yes', 'no', ''], index),
      pcWeight: (index * 3) % 8,
      mobileWeight: (index * 5) % 9,
      publishRate: inTurn([96, 88, 92, null, 75, 99, 81], index),
      publishMinutes: inTurn([90, 240, 1_500, 45], index),
    },
  }
}

function several(count: number, make: (index: number) => Offer): Offer[] {
  return Array.from({ length: count }, (_, index) => make(index))
}

function inTurn<T>(list: readonly T[], index: number): T {
  return list[index % list.length]!
}
