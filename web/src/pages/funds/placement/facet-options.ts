/** What the catalogue can be filtered by, as pairs of the value sent and the text shown. */
export type FacetOptions = readonly (readonly [value: string, label: string])[]

export const CHANNEL_TYPE_OPTIONS = labelled(`
  综合资讯 IT科技 生活消费 女性时尚 娱乐休闲 游戏动漫 汽车网站 酒店旅游 医疗健康 家居房产
  财经金融 商业资讯 文化艺术 亲子母婴 体育运动 法制舆情 教育培训 食品餐饮 农业园艺 慈善公益
  电商物流 区块链
`)

export const SELF_MEDIA_PLATFORM_OPTIONS = labelled(`
  微信公众号 微博 小红书 短视频 今日头条 百家号 搜狐 网易 腾讯 新浪 一点资讯 知乎 哔哩哔哩
  人民号 新华网 东方财富 雪球 同花顺 金色财经 简书 懂车帝 汽车之家 易车号 太平洋汽车行家
  汽车头条 快传号 东方头条 UC 凤凰 携程 去哪儿 马蜂窝 途牛 驴妈妈旅游 豆瓣 什么值得买
  大众点评 得物 淘江湖 爱奇艺 优酷 北京时间 中金在线 天涯 艾瑞网 焦点中国网 搜狗号 爱咖号
  其他
`)

export const PORTAL_TYPE_OPTIONS = labelled(`
  网易 新浪网 腾讯网 搜狐网 凤凰网 中国网 中华网 环球网 人民网 新华网 中国新闻网(中新网)
  光明网 中国日报网 国际在线 中国青年网 北青网 南方网 北方网 慧聪网 大众网 太平洋 央视网
  东方网 央广网(中国广播网) 中国经济网 千龙网 和讯网 海外网 中青在线 海外媒体 以上都不是
`)

export const AREA_OPTIONS = labelled(`
  全国 北京 上海 天津 重庆 安徽 浙江 福建 江西 山东 河南 湖北 湖南 广东 海南 四川 河北 贵州
  山西 云南 辽宁 陕西 吉林 甘肃 江苏 广西 宁夏 新疆 内蒙古 黑龙江 西藏 青海 香港 澳门 台湾
  海外
`)

export const INCLUSION_OPTIONS = labelled(`
  包百度网页收录 不包百度网页收录 包百度新闻源收录 不包百度新闻源收录
`)

export const AI_INCLUSION_OPTIONS = labelled('豆包 DeepSeek 通义千问 文心一言 腾讯元宝 Kimi 其他')

export const YES_NO_LABELS = { yes: '是', no: '否' }

export const V_BADGE_LABELS = { 1: '黄V', 2: '蓝V', 3: '红V' }
export const V_BADGE_OPTIONS: FacetOptions = [['any', '任意大V'], ...Object.entries(V_BADGE_LABELS)]

export const PRICE_RANGE_PRESETS = [
  { label: '0-20', priceMin: '0', priceMax: '20' },
  { label: '21-50', priceMin: '21', priceMax: '50' },
  { label: '51-75', priceMin: '51', priceMax: '75' },
  { label: '76-100', priceMin: '76', priceMax: '100' },
  { label: '100以上', priceMin: '100.01', priceMax: '' },
]

const PRICE_SORTS = { 'price-asc': '价格从低到高', 'price-desc': '价格从高到低' }
export const CATALOG_SORTS = {
  authority: '权威优先',
  ...PRICE_SORTS,
  pc: '电脑权重',
  mobile: '移动权重',
}
export const SELF_MEDIA_SORTS = { ...PRICE_SORTS, fans: '粉丝数', reading: '平均阅读' }

/** Words that are sent as they are shown. */
function labelled(words: string): FacetOptions {
  return words
    .trim()
    .split(/\s+/u)
    .map((word) => [word, word])
}
