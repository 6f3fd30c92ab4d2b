import { DEEPSEEK, DOUBAO, ERNIE, QWEN, YUANBAO } from '../../core/settings/engines.ts'
import { DEEPSEEK_DIALECT } from '../adapters/deepseek/page/deepseek-dialect.ts'
import { DOUBAO_DIALECT } from '../adapters/doubao/page/doubao-dialect.ts'
import { ERNIE_DIALECT } from '../adapters/ernie/page/ernie-dialect.ts'
import { QWEN_DIALECT } from '../adapters/qwen/page/qwen-dialect.ts'
import { YUANBAO_DIALECT } from '../adapters/yuanbao/page/yuanbao-dialect.ts'
import type { Dialect } from './dialect.ts'

const DIALECTS = [
  [DEEPSEEK, DEEPSEEK_DIALECT],
  [DOUBAO, DOUBAO_DIALECT],
  [QWEN, QWEN_DIALECT],
  [ERNIE, ERNIE_DIALECT],
  [YUANBAO, YUANBAO_DIALECT],
] as const

/** A dialect holds on the host of its engine's start page only; further hosts show other pages. */
export function currentDialect(hostname = location.hostname): Dialect {
  return (
    DIALECTS.find(([{ startAddress }]) => new URL(startAddress).hostname === hostname)?.[1] ?? {}
  )
}
