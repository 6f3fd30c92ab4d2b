import type { Role } from '../../../contracts/accounts/user-record.ts'
import { asObject } from '../../../contracts/readers.ts'
import { MAX_UNIT_PRICE, MIN_UNIT_PRICE } from '../../../domain/prices.ts'
import { readPrices, type CreditCostTable } from '../../../features/prices/credit-costs.ts'

type CostRow = [key: keyof CreditCostTable, title: string, description: string]

/** `image_text` has no row: it goes back to the service as it was read. */
export const CREDIT_COST_ROWS: readonly CostRow[] = [
  ['generation', '内容生成', '每篇消耗算力 · 单次约 5000-6000 tokens（max_tokens=4096）'],
  ['keyword', '提问词生成', '每次消耗算力 · 单次约 1500 tokens（max_tokens=1024）'],
  ['monitor', 'VYR监控', '每个提问词首次成功回传扣一次 · 客户端领取时锁定单价，多个引擎不重复扣费'],
  [
    'monitor_training',
    'AI监控引导动态追问',
    '非独立模型合伙人执行多轮AI动态追问时按轮扣费；代理商与独立模型合伙人使用自有密钥免扣算力',
  ],
  [
    'command_prompt',
    'AI生成指令提示词',
    '每次生成消耗算力 · 单次约 5000-6000 tokens（max_tokens=4096）',
  ],
  [
    'website_design',
    'AI官网设计草稿',
    '每次生成 1–6 个页面；成功保存草稿后结算，预览与发布不重复收费',
  ],
  ['website_profile', 'AI生成企业简介', '每次生成消耗算力 · 单次约 3000 tokens（max_tokens=2048）'],
  ['knowledge', '添加知识条目', '每次添加消耗算力 · 文档图片保存到企业相册，描述保持为空'],
  ['album_description', '企业相册图片描述', '每张成功保存扣一次；按所选张数预留，未完成部分退回'],
]

const PRICE_OWNERS = { partner: '合伙人', agent: '代理商' }

interface CostSettings {
  costs: CreditCostTable
  consumerNotice: string
  source: keyof typeof PRICE_OWNERS | 'default'
  editable: boolean
}

export function parseCostSettings(reply: unknown): CostSettings {
  const { source, editable } = asObject(reply)
  return {
    ...readPrices(reply),
    source: source === 'partner' || source === 'agent' ? source : 'default',
    editable: editable === true,
  }
}

export function costSourceText({ source, editable }: CostSettings, role: Role): string {
  if (source === 'default') {
    return editable ? '尚未保存自定义价格，当前按平台默认价格扣费。' : '当前按平台默认价格扣费。'
  }
  return editable && role === source
    ? `当前为本${PRICE_OWNERS[source]}渠道的自定义价格。`
    : `当前按归属${PRICE_OWNERS[source]}的自定义价格扣费。`
}

export function clampUnitPrice(typed: string): number {
  const price = Math.floor(Number(typed))
  if (!Number.isFinite(price)) return MIN_UNIT_PRICE
  return Math.min(MAX_UNIT_PRICE, Math.max(MIN_UNIT_PRICE, price))
}
