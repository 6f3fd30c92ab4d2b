import { ApiError } from '../../../api/request.ts'

export function isRefusedWith(error: unknown, ...codes: string[]): boolean {
  return error instanceof ApiError && codes.includes(error.details.code ?? '')
}
