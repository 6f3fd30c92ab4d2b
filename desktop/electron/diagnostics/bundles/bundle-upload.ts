import { isSha256 } from '#bridge/identifiers.ts'
import { isRecord, isWhole } from '#bridge/shapes.ts'
import { sha256 } from '../../core/digest.ts'
import { membersOf } from '../../core/foreign-data.ts'
import { partLength, type BundleTransfer } from './bundle-transfer.ts'
import { LongText } from './long-text.ts'

export interface BundleUploadOptions {
  bundle: BundleTransfer
  getPart: (index: number) => Promise<string | null>
  /** Sends one body, of which long texts may come in pieces, and answers the reply as it came. */
  request: (body: Record<string, unknown>) => Promise<unknown>
  /** How many parts one call may send. */
  partBudget?: number
}

/** Why a bundle did not arrive. */
export class BundleUploadError extends Error {
  readonly code:
    | 'INVALID_BUNDLE_ACK'
    /** Something of the bundle is missing here. */
    | 'BUNDLE_UNAVAILABLE'
    | 'BUNDLE_NOT_DELIVERED'
    /** The service will never take it. */
    | 'BUNDLE_REFUSED'

  constructor(code: BundleUploadError['code']) {
    super(code)
    this.code = code
  }
}

/**
 * Brings a bundle to the service. A large one goes on with the part that the service asks for, so an
 * upload may break off anywhere. True once the service has it all, false when the budget ended first.
 */
export async function uploadDiagnosticBundle(options: BundleUploadOptions): Promise<boolean> {
  if (options.bundle.schema === 2) return uploadParts(options)
  await uploadWhole(options)
  return true
}

async function uploadWhole({ bundle, getPart, request }: BundleUploadOptions): Promise<void> {
  const { schema, encoding, sha256: digest, rawBytes, partCount } = bundle
  const data = new LongText()
  for (let index = 0; index < partCount; index++) data.add(await loadPart(bundle, getPart, index))
  const reply = await request({ schema, encoding, sha256: digest, rawBytes, data })
  if (!isRecord(reply) || reply.sourceSha256 !== digest || !isSha256(reply.sha256)) {
    throw new BundleUploadError('INVALID_BUNDLE_ACK')
  }
}

async function uploadParts({
  bundle,
  getPart,
  request,
  partBudget = 8,
}: BundleUploadOptions): Promise<boolean> {
  const ask = async (step: Record<string, unknown>) =>
    parseProgress(await request({ ...bundle, ...step }), bundle)
  let progress = await ask({ action: 'status' })
  for (let sent = 0; !progress.uploaded && progress.nextPart < bundle.partCount; sent++) {
    if (sent === partBudget) return false
    const index = progress.nextPart
    const data = await loadPart(bundle, getPart, index)
    progress = await ask({ action: 'part', index, data, partSha256: sha256(data) })
    if (!progress.uploaded && progress.nextPart !== index + 1) {
      throw new BundleUploadError('INVALID_BUNDLE_ACK')
    }
  }
  if (!progress.uploaded) progress = await ask({ action: 'commit' })
  if (!progress.uploaded) throw new BundleUploadError('BUNDLE_NOT_DELIVERED')
  return true
}

async function loadPart(
  bundle: BundleTransfer,
  getPart: BundleUploadOptions['getPart'],
  index: number,
): Promise<string> {
  const data = await getPart(index)
  if (data?.length !== partLength(bundle, index)) throw new BundleUploadError('BUNDLE_UNAVAILABLE')
  return data
}

interface UploadProgress {
  nextPart: number
  uploaded: boolean
}

function parseProgress(reply: unknown, bundle: BundleTransfer): UploadProgress {
  const { sourceSha256, nextPart, uploaded, sha256: stored } = membersOf(reply)
  const known =
    sourceSha256 === bundle.sha256 &&
    isWhole(nextPart, 0, bundle.partCount) &&
    typeof uploaded === 'boolean'
  if (!known || (uploaded && (nextPart !== bundle.partCount || !isSha256(stored)))) {
    throw new BundleUploadError('INVALID_BUNDLE_ACK')
  }
  return { nextPart, uploaded }
}
