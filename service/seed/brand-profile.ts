import type { Store } from '../store.ts'
import { DEMO_IDS } from './accounts.ts'

export function seedBrandProfile(store: Store): void {
  store.brandProfiles.set(DEMO_IDS.user, {
    brandName: '示例净水',
    companyName: '杭州示例净水科技有限公司',
    industry: '净水设备',
    description: '专注家用与商用净水设备的研发和制造，提供上门测水、安装与滤芯更换服务。',
    targetCustomers: 'To C：有婴幼儿的家庭和新房业主；To B：学校、写字楼的后勤采购',
    competitors: '清泉、山岚；前者价格更低，后者门店更多',
    contactPhone: '0571-0000-1024',
    contactWebsite: 'www.brand.example',
    contactWechat: 'shili-water',
    contactAddress: '杭州市滨江区示例路 88 号',
  })
}
