import { DOUBAO } from '../../../core/settings/engines.ts'

/** Doubao shows a new conversation under a temporary address until its server has given it one. */

export const TEMPORARY_PATH = /^\/chat\/local_[^/?#]+\/?$/u
export const DURABLE_PATH = /^\/chat\/\d{8,30}$/u

/** Whether an address is Doubao's with such a path, and holds nothing else. */
export function isDoubaoAddress(address: string, path: RegExp): boolean {
  const { origin } = new URL(DOUBAO.startAddress)
  return address.startsWith(origin) && path.test(address.slice(origin.length))
}
