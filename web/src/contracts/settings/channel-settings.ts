import { isRecord } from '#bridge/shapes.ts'
import { asFlag, asText, lenient, lenientPart } from '../lenient.ts'
import { isBoolean, readId } from '../readers.ts'

export const parseModelSettings = (reply: unknown) => {
  const { apiKey, ...settings } = lenient({
    apiKey: asText,
    model: asText,
    apiUrl: asText,
    configured: asFlag,
    writable: asFlag,
  })(reply)
  return { ...settings, apiKeyMasked: apiKey }
}
export type ModelSettings = ReturnType<typeof parseModelSettings>

export const readStorageSettings = lenient({
  visible: asFlag,
  writable: asFlag,
  configured: asFlag,
  /** The last check of these settings passed. */
  connected: asFlag,
  lastCheckedAt: asText,
  endpoint: asText,
  bucket: asText,
  pathPrefix: asText,
  /** Masked, as is the secret. */
  accessKeyId: asText,
  accessKeySecret: asText,
  /** Of a check that the service ran when they were saved. */
  setupResult: lenientPart({ success: asFlag, message: asText }),
})
export type StorageSettings = ReturnType<typeof readStorageSettings>

/** Only a reply that shows a private bucket written, read and cleaned counts as a passed check. */
export function isVerifiedStorageReply(
  reply: unknown,
): reply is { message: string; settings: unknown } {
  if (!isRecord(reply)) return false
  const { success, message, checkedAt, checks, settings } = reply
  if (!isRecord(checks) || !isRecord(settings)) return false
  const { privateBucket, write, read, delete: remove } = checks
  const { configured, connected, visible, writable, inherited } = settings
  const { endpoint, bucket, pathPrefix, accessKeyId, accessKeySecret } = settings
  return (
    [success, privateBucket, write, read, remove, configured, connected, visible].every(asFlag) &&
    asText(message).trim() !== '' &&
    !Number.isNaN(Date.parse(asText(checkedAt))) &&
    settings.lastCheckedAt === checkedAt &&
    settings.provider === 'aliyun-oss' &&
    [writable, inherited].every(isBoolean) &&
    [endpoint, bucket, pathPrefix, accessKeyId, accessKeySecret].every(asText)
  )
}

/** The brand as it is stored: unlike the one that is shown, it takes nothing from the default. */
export const readBrandRecord = lenient({
  source: asText,
  title: asText,
  logoUrl: asText,
  name: asText,
  brandMark: asText,
  loginDomain: asText,
  dnsTarget: asText,
})
export type BrandRecord = ReturnType<typeof readBrandRecord>

export const readUpdatePolicy = lenient({
  enabled: asFlag,
  title: asText,
  notes: asText,
  version: (value) => value,
  release: lenientPart({ id: readId, version: asText, publishedAt: asText }),
})
export type DesktopUpdatePolicy = ReturnType<typeof readUpdatePolicy>
