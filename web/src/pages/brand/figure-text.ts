import { isNumber } from '../../contracts/readers.ts'

/** A count with its thousands apart. Nothing for what is no number, which a figure shows as "—". */
export function figureText(value: unknown): string | undefined {
  return isNumber(value) ? value.toLocaleString('zh-CN') : undefined
}
