/*
 * Reads the supplier connection settings and refuses a reply whose flags, mode or key don't hold
 * up; of the key, only whether one is set reaches the caller.
 */
import { ensure, isBoolean, requireObject } from '../readers.ts'
import { MEDIA_INVALID, readCount, readText, readTimeOrEmpty } from './fields.ts'

/** How the service reaches the supplier. */
export type MediaApiSettings = ReturnType<typeof parseMediaApiSettings>

export function parseMediaApiSettings(reply: unknown) {
  const settings = requireObject(reply, MEDIA_INVALID)
  // Without connectionReady, adapterReady is used. The default covers undefined only, so null
  // fails the check below.
  const { enabled, configured, adapterReady, connectionReady = adapterReady, mode } = settings
  ensure(
    isBoolean(enabled) && isBoolean(configured) && isBoolean(adapterReady) && mode === 'manual',
    '媒体配置状态无法确认',
  )
  ensure(isBoolean(connectionReady), '媒体连接状态无法确认')
  const maskedKey = readText(settings.secretKey, 500)
  ensure(maskedKey === '' || /[*•]/u.test(maskedKey), '配置返回了未脱敏密钥，已停止显示')
  // The adapterReady returned here carries connectionReady, not the member of the same name.
  return {
    secretId: readText(settings.secretId, 500),
    hasSecretKey: maskedKey !== '',
    apiBaseUrl: readText(settings.apiBaseUrl, 2048),
    /** New placements are taken. */
    enabled,
    configured,
    adapterReady: connectionReady,
    updatedAt: readTimeOrEmpty(settings.updatedAt),
    version: readCount(settings.version),
  }
}
