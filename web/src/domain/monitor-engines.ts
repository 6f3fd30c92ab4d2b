import type { EngineKey } from '#bridge/platforms.ts'

/** As the web pages offer and send them. This computer's logins follow the host's `ENGINE_KEYS`. */
export const MONITOR_ENGINES: readonly EngineKey[] = [
  'deepseek',
  'doubao',
  'qwen',
  'yuanbao',
  'ernie',
]

const ENGINES: Readonly<Record<EngineKey, { name: string; shortName: string; color: string }>> = {
  deepseek: { name: 'DeepSeek', shortName: 'DeepSeek', color: '#6366f1' },
  doubao: { name: '豆包', shortName: '豆包', color: '#06b6d4' },
  qwen: { name: '通义千问', shortName: 'Qwen', color: '#8b5cf6' },
  ernie: { name: '文心一言', shortName: 'Ernie', color: '#3b82f6' },
  yuanbao: { name: '腾讯元宝', shortName: '元宝', color: '#10b981' },
}

/** The name in reports. The service may know more engines than we do: those go by their keys. */
export const engineLabel = (engine: string) => findEngine(engine)?.name ?? engine

/** The name on the executor's cards. */
export const engineShortLabel = (engine: string) => findEngine(engine)?.shortName ?? engine

export const engineColor = (engine: string) => findEngine(engine)?.color ?? '#64748b'

function findEngine(engine: string) {
  return Object.hasOwn(ENGINES, engine) ? ENGINES[engine as EngineKey] : undefined
}
