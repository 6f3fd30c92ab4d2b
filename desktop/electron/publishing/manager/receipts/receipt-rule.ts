import { isText } from '#bridge/shapes.ts'
import { membersOf } from '../../../core/foreign-data.ts'
import { parseSecureAddress } from '../../../core/outside-address.ts'
import type { ClaimedArticle, Receipt } from '../../adapter-contract.ts'
import { publishFail } from '../../publishing-error.ts'

const SECRET_NAME = /token|cookie|secret|password|authorization|session/iu

/** A receipt for this very article, with an address that may be shown to anybody. */
export function parseReceipt(value: unknown, { contentHash }: ClaimedArticle): Receipt {
  const given = membersOf(value)
  const url = isText(given.url, 1, 2048) ? parseSecureAddress(given.url) : undefined
  const isPublic = url?.hash === '' && ![...url.searchParams.keys()].some(isSecretName)
  if (!isPublic || given.contentHash !== contentHash) {
    publishFail('INVALID_PLATFORM_RECEIPT', '平台结果无法确认，请核对后处理')
  }
  return { url: url.href, contentHash }
}

function isSecretName(name: string): boolean {
  return SECRET_NAME.test(name)
}
