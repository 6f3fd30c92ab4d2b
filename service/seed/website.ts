import { composeDesign } from '../families/website/design-composer.ts'
import { materialOf } from '../families/website/website-generation.ts'
import { publishWebsite } from '../families/website/website-publishing.ts'
import { websiteOf } from '../families/website/website-records.ts'
import type { Store } from '../store.ts'
import { DEMO_IDS } from './accounts.ts'
import { daysAgo } from './time.ts'

const BANNERS = [
  ['厨下净水器 S600', '6 秒接满一杯，水槽下 45 厘米就能装'],
  ['校园直饮水改造', '12 台直饮机，替下每月 420 桶桶装水'],
  ['滤芯自己就能换', '正面旋出，接口自锁，不用搬机器'],
] as const

const LINKS = [
  ['示例净水商城', 'shop.brand.example'],
  ['滨江门店', 'binjiang.brand.example'],
  ['示例水质检测中心', 'lab.example'],
  ['示例家居连锁', 'chain.example'],
  ['净水行业协会', 'association.example'],
  ['校园饮水计划', 'school-water.example'],
] as const

const PROFILE = `<h2>在杭州做净水器，从 2012 年到今天</h2>
<p>示例净水生产家用净水器和商用直饮机。公司有 86 人，其中 31 人每天在客户家里测水、安装和换芯。</p>
<ul><li><p>S600 和 S800 通过涉水产品卫生许可</p></li><li><p>每批滤芯出厂前抽检，报告可凭批号索取</p></li></ul>
<blockquote><p>先测水，再推荐。用不上的配置，我们不卖。</p></blockquote>`

/** A site that was published five times, and whose draft has moved on since. */
export function seedWebsite(store: Store): void {
  const website = websiteOf(store, DEMO_IDS.user)
  const material = materialOf(store, website.ownerId)
  const { images } = material
  const photos = images.filter((_image, index) => index % 3 === 2).slice(0, 9)

  website.filingNumber = '浙ICP备2025000000号-1'
  website.profile = { content: PROFILE, version: 3 }
  website.banners = BANNERS.flatMap(([title, description], index) => {
    const image = images[index * 7 + 8]
    return image
      ? { id: `banner-${index + 1}`, imageId: image.id, url: image.url, title, description }
      : []
  })
  website.gallery = {
    categories: [...new Set(photos.flatMap(({ categoryId }) => categoryId ?? []))],
    imageIds: photos.map(({ id }) => id),
  }
  website.links = LINKS.map(([name, host], sortOrder) => ({
    id: `link-${sortOrder + 1}`,
    name,
    url: `https://${host}`,
    sortOrder,
  }))

  const design = composeDesign({ ...material, style: 'services', pageCount: 4 })
  const [hero] = design.pages[0]!.sections
  Object.assign(hero!, {
    title: '打开龙头，就是一杯放心的水',
    body: '家用净水器与商用直饮机，杭州研发制造。上门测水、次日安装，换芯不用搬机器。',
    ctaLabel: '预约上门测水',
  })
  // Older than the last change of one entry of the knowledge.
  website.draft = { design, updatedAt: daysAgo(store, 4) }
  for (const days of [62, 41, 27, 13, 6]) publishWebsite(store, website, daysAgo(store, days))

  website.version = 7
  website.candidateImages = images.map(({ id, name }) => ({ id, name }))
}
