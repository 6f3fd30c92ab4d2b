import type { DeveloperKeyRecord, KeyKind } from '../../../contracts/settings/developer-keys.ts'
import { STATUS_WORDS } from './key-operation.ts'

export const COPIED_MS = 1600
export const COPY_FAILURE = '复制失败，请手动选择并复制。'

export const KEY_FILTERS = {
  all: '全部状态',
  active: '启用中',
  disabled: '已停用',
  expired: '已过期',
}

export function keyTexts(kind: KeyKind, brandMark: string) {
  if (kind === 'article') {
    return {
      subject: '文章同步 API Key',
      defaultName: '桌面客户端文章同步 Key',
      empty: '暂无 API Key',
      unmatched: '没有匹配的 API Key',
      shownOnce: '新 API Key 仅显示一次，请立即复制保存',
      copy: '复制 Key',
      synced: '文章',
    }
  }
  const subject = `${brandMark}监控 API Key`
  return {
    subject,
    defaultName: `桌面客户端 ${brandMark}监控 Key`,
    empty: `暂无 ${subject}`,
    unmatched: `没有匹配的 ${subject}`,
    shownOnce: `只显示一次，请复制到桌面端 ${brandMark}监控页面。`,
    copy: '复制',
    synced: '监控任务',
  }
}
export type KeyTexts = ReturnType<typeof keyTexts>

export function isExpired({ expiresAt }: DeveloperKeyRecord): boolean {
  return Date.parse(expiresAt) <= Date.now()
}

export function passesFilter(key: DeveloperKeyRecord, filter: string): boolean {
  if (filter === 'active') return key.status === 'active' && !isExpired(key)
  if (filter === 'disabled') return key.status !== 'active'
  return filter !== 'expired' || isExpired(key)
}

/** The line below a key's name. Times stand as the service wrote them. */
export function keyLine(key: DeveloperKeyRecord): string {
  const { kind, keyPrefix, status, createdAt, lastUsedAt, expiresAt } = key
  const word = kind === 'article' && isExpired(key) ? '已过期' : '有效期至'
  const life = expiresAt ? `${word} ${expiresAt.slice(0, 10)}` : '永不过期'
  if (kind === 'article') return `${keyPrefix}... · ${STATUS_WORDS[status]} · ${life}`
  const used = lastUsedAt.slice(0, 16).replace('T', ' ') || '-'
  return `前缀 ${keyPrefix} · 创建 ${createdAt.slice(0, 10)} · 最近使用 ${used} · ${life}`
}
