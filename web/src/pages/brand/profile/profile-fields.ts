import type { BrandProfile } from '../../../contracts/brand/brand-profile.ts'

interface ProfileField {
  label: string
  maxLength: number
  placeholder: string
  hint?: string
  /** Takes both columns of the form. */
  wide?: boolean
}

const BRAND_PROFILE_FIELDS = {
  brandName: {
    label: '品牌名',
    maxLength: 200,
    placeholder: '如：清泉、山岚、小满',
    hint: '品牌名会在内容创作时自动融入文章，并在VYR监控中检测AI引擎是否提及',
  },
  companyName: {
    label: '公司名称',
    maxLength: 200,
    placeholder: '如：杭州示例净水科技有限公司',
    hint: '生成官网后，会显示在浏览器标签中；未填写时使用品牌名。',
  },
  industry: { label: '所属行业', maxLength: 200, placeholder: '如：建筑装饰' },
  description: {
    label: '企业简介（单段）',
    maxLength: 4000,
    placeholder: '简要介绍真实业务、产品或服务；多段资料可在知识库中维护',
    hint: '保存后可在“添加知识”读取资料快照，再关联相册并用于写作指令。已有知识与文章不会自动改写。',
    wide: true,
  },
  targetCustomers: {
    label: '目标客户',
    maxLength: 2000,
    placeholder: '如：To C 家装业主，25–45 岁、二三线城市；或 To B 连锁门店采购负责人',
    hint: '写明目标客户类型（To B / To C）与具体客群描述，生成提问词时会结合这份画像。',
    wide: true,
  },
  competitors: {
    label: '竞争对手',
    maxLength: 2000,
    placeholder: '如：品牌 A、品牌 B；并简述各自的产品与价格优势',
    hint: '填写主要竞争对手及对比要点，生成提问词时会参考；监控里逐条识别的竞品仍在竞品库维护。',
    wide: true,
  },
  contactPhone: { label: '联系电话', maxLength: 100, placeholder: '如：400-000-0000' },
  contactWebsite: { label: '官方网站', maxLength: 2048, placeholder: '如：www.brand.example' },
  contactWechat: { label: '微信/公众号', maxLength: 200, placeholder: '如：微信公众号名称' },
  contactAddress: { label: '地址', maxLength: 500, placeholder: '如：北京市朝阳区xxx', wide: true },
} satisfies Partial<Record<keyof BrandProfile, ProfileField>>

export type ProfileTextKey = keyof typeof BRAND_PROFILE_FIELDS

export const profileField = (key: ProfileTextKey): ProfileField => BRAND_PROFILE_FIELDS[key]
