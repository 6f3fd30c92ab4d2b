import { isRecord, oneOf } from '#bridge/shapes.ts'
import { ensure, isBoolean, textOr } from '../readers.ts'

const isArticleSource = oneOf(['key', 'identity', 'saved', 'owner', 'none'])
const isMonitorSource = oneOf(['identity', 'saved', 'none'])

interface KeySettings {
  configured: boolean
  lastUsedAt: string
  /** The saved key no longer works. */
  unavailable?: true
}

/** With whose right this computer reads articles. `identity` is a linked web account. */
export interface ArticleSyncSettings extends KeySettings {
  source: 'key' | 'identity' | 'saved' | 'owner' | 'none'
  /** The beginning of the key. The service never tells the rest. */
  articleApiKeyPrefix: string
}

/** With whose right this computer reads monitoring tasks. */
export interface MonitorSettings extends KeySettings {
  source: 'identity' | 'saved' | 'none'
  monitorApiKeyPrefix: string
}

export function parseArticleSyncSettings(reply: unknown): ArticleSyncSettings {
  const message = '文章同步设置响应无效'
  ensure(isRecord(reply), message)
  const settings = readSettings(reply, message)
  const unnamed = settings.configured ? 'key' : 'none'
  return {
    ...settings,
    source: isArticleSource(reply.source) ? reply.source : unnamed,
    articleApiKeyPrefix: textOr(reply.articleApiKeyPrefix, ''),
  }
}

export function parseMonitorSettings(reply: unknown): MonitorSettings {
  const message = '监控设置响应无效'
  ensure(isRecord(reply) && isMonitorSource(reply.source), message)
  return {
    ...readSettings(reply, message),
    source: reply.source,
    monitorApiKeyPrefix: textOr(reply.monitorApiKeyPrefix, ''),
  }
}

function readSettings(reply: Record<string, unknown>, message: string): KeySettings {
  const { configured, lastUsedAt, unavailable } = reply
  ensure(isBoolean(configured), message)
  return {
    configured,
    lastUsedAt: textOr(lastUsedAt, ''),
    ...(unavailable === true && { unavailable }),
  }
}
