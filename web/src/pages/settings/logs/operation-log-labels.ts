import { labelOf, type Labels } from '../../../domain/text/labels.ts'
import type { IconName } from '../../../ui/Icon.tsx'

export interface LogGroup {
  key: string
  label: string
  icon: IconName
  color: string
}

export const OPERATION_LOG_GROUPS: readonly LogGroup[] = [
  { key: 'auth', label: '登录认证', icon: 'log-in', color: 'var(--chart-1)' },
  { key: 'desktop', label: '桌面端操作', icon: 'monitor', color: 'var(--chart-2)' },
  { key: 'platform', label: '平台账号', icon: 'link-2', color: 'var(--chart-3)' },
  { key: 'publishing', label: '托管发布', icon: 'send', color: 'var(--chart-4)' },
  { key: 'monitor', label: 'VYR监控', icon: 'activity', color: 'var(--chart-5)' },
  { key: 'balances', label: '算力账务', icon: 'coins', color: 'var(--accent)' },
]

const OPERATION_LOG_CATEGORY_LABELS: Labels = {
  other: '未分类',
  keyword: '关键词',
  article: '文章创作',
  album: '企业相册',
  command: '生文指令',
  settings: '系统设置',
  accounts: '账号管理',
  'brand-evaluation': '品牌评估',
  error: '错误日志',
  knowledge: '品牌知识库',
  media: '媒体投放',
  'monitor-plan': '查询计划',
  'monitor-retest': '监控复测',
  storage: '云存储',
  website: '企业官网',
  'website-design': '官网设计',
  'website-domain': '官网域名',
  'website-media': '官网素材',
  'website-profile': '企业简介',
  'website-promotion': '网站推广',
  'website-task': '定时生文',
}

const PUBLISH_TASK_PREFIX = '发布任务 '

const PUBLISH_TASK_ACTION_LABELS: Labels = {
  progress: '更新发布进度',
  submit: '申请提交发布',
  complete: '确认已发表',
  'observed-complete': '回查确认已发表',
  fail: '发布失败',
  cancel: '取消发布',
  retry: '重试发布',
  run: '调整为立即执行',
  reschedule: '修改排期',
  release: '释放任务',
}

const FUNDS_ACTION_LABELS: Labels = {
  reserve: '预留算力',
  capture: '实扣算力',
  release: '退回预留',
  refund: '账务退款',
  grant: '充值入账',
  deduct: '扣减额度',
  transfer: '额度划转',
  debit: '消费扣费',
  'describe image': '生成图片描述',
}

/** Empty for a category that has no name of its own. */
export function categoryLabel(category: string): string {
  const group = OPERATION_LOG_GROUPS.find(({ key }) => key === category)
  return group?.label ?? labelOf(OPERATION_LOG_CATEGORY_LABELS, category, '')
}

export function operationActionText(action: string): string {
  return action.startsWith(PUBLISH_TASK_PREFIX)
    ? labelOf(PUBLISH_TASK_ACTION_LABELS, action.slice(PUBLISH_TASK_PREFIX.length), action)
    : labelOf(FUNDS_ACTION_LABELS, action)
}
