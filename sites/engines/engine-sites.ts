import type { EngineKey } from '#bridge/platforms.ts'
import type { Site } from '../server.ts'
import { deepseek } from './deepseek.ts'
import { doubao } from './doubao.ts'
import type { EngineModel } from './engine-model.ts'
import { ernie } from './ernie.ts'
import { qwen } from './qwen.ts'
import { yuanbao } from './yuanbao.ts'

/** The stand-ins of the AI answer engines. */
export const ENGINE_SITES: Record<EngineKey, (model: EngineModel) => Site> = {
  deepseek,
  doubao,
  qwen,
  ernie,
  yuanbao,
}
