import type { Knowledge } from '../families/brand/knowledge.ts'
import type { Store } from '../store.ts'
import { DEMO_IDS } from './accounts.ts'
import { daysAgo } from './time.ts'

/** Newest first. `album` names the category whose images go with the item. */
const ITEMS: (Pick<Knowledge, 'category' | 'title' | 'content' | 'source'> & {
  album?: string
})[] = [
  {
    category: 'faq',
    title: '滤芯多久换一次',
    source: '产品手册 2026 版',
    album: '产品图',
    content:
      '前置棉芯六个月，活性炭十二个月，反渗透膜二十四个月。机身指示灯变黄时可以下单，变红后请在两周内更换。\n更换不用关整屋的水：关上机器前的小阀门，按住放水键十秒，再旋下旧滤芯。',
  },
  {
    category: 'product',
    title: '厨下净水器 S600 参数',
    source: '产品手册 2026 版',
    album: '产品图',
    content:
      '通量 600 加仑，接满一杯 200 毫升的水约 6 秒。废水比 2:1。\n机身高 41 厘米、宽 13 厘米，水槽下净高 45 厘米即可安装。需要一个 220 伏插座。',
  },
  {
    category: 'service',
    title: '安装与售后',
    source: '客服部',
    album: '安装案例',
    content:
      '杭州主城区下单后次日上门，浙江其他地区三天内上门。首次安装免费，打孔和加长水管按实际收费，师傅会先报价。\n漏水报修两小时内到场。主机保修三年，人为损坏除外。',
  },
  {
    category: 'case',
    title: '滨江某小学直饮水改造',
    source: '项目验收记录',
    album: '安装案例',
    content:
      '学校有 36 个班，原来用桶装水，每月约 420 桶。2025 年暑假安装了 12 台直饮机，出水温度限制在 40 度以下。\n学校每月自检一次水质，结果贴在机身上。',
  },
  {
    category: 'endorsement',
    title: '检测与认证',
    source: '质量部',
    album: '资质证书',
    content: 'S600 和 S800 通过涉水产品卫生许可。每批滤芯出厂前抽检，报告可以凭批号向客服索取。',
  },
  {
    category: 'advantage',
    title: '滤芯为什么好换',
    source: '研发部',
    album: '工厂与实验室',
    content: '三支滤芯都从正面旋出，不用把机器搬出来。接口带自锁，拔下滤芯后水路自动关闭。',
  },
  {
    category: 'service_area',
    title: '服务区域',
    source: '客服部',
    content: '上门服务覆盖浙江全省，以及上海、苏州。其他城市提供寄送和视频指导安装。',
  },
  {
    category: 'company',
    title: '示例净水简介',
    source: '官网',
    album: '工厂与实验室',
    content:
      '示例净水科技有限公司 2012 年成立于杭州，生产家用净水器和商用直饮机。公司有 86 人，其中上门服务团队 31 人。',
  },
]

export function seedKnowledge(store: Store): void {
  const categories = [...store.albumCategories.values()]
  for (const [index, { album, ...item }] of ITEMS.entries()) {
    const id = `knowledge-${index + 1}`
    store.knowledge.set(id, {
      ...item,
      id,
      ownerId: DEMO_IDS.user,
      imageUrls: [],
      albumCategoryIds: categories.filter(({ name }) => name === album).map((one) => one.id),
      relatedKeywords: [],
      createdAt: daysAgo(store, 5 + index * 9),
      updatedAt: daysAgo(store, 2 + index * 9),
    })
  }
}
