import { normalizeMediaLink } from '../../../contracts/official-media/fields.ts'
import {
  parseMediaApiSettings,
  type MediaApiSettings,
} from '../../../contracts/official-media/supplier-settings.ts'
import { ensure } from '../../../contracts/readers.ts'

export type SupplierForm = ReturnType<typeof formOf>
/** It may hold the supplier's secret, so it is never stored: it lives and ends with the form. */
export type SaveBody = ReturnType<typeof buildSaveBody>

export function formOf({ secretId, apiBaseUrl, enabled }: MediaApiSettings) {
  return { secretId, apiBaseUrl, enabled, newKey: '', clearKey: false }
}

export function buildSaveBody(form: SupplierForm, expectedVersion: number) {
  const { secretId, newKey, clearKey, enabled } = form
  ensure(secretId.length <= 200, 'secret_id 不能超过 200 字符')
  ensure(new TextEncoder().encode(newKey).length <= 4096, 'secret_key 不能超过 4096 字节')
  const apiBaseUrl = normalizeMediaLink(form.apiBaseUrl)
  ensure(!/[?#]/u.test(apiBaseUrl), 'API 基础地址不能包含查询参数或片段')
  ensure(!newKey || !clearKey, '清除密钥时不能同时设置新密钥')
  return {
    secretId: secretId.trim(),
    secretKey: newKey || undefined,
    apiBaseUrl,
    enabled,
    expectedVersion,
    clearSecretKey: clearKey || undefined,
  }
}

export function checkSaveReceipt(reply: unknown, body: SaveBody): MediaApiSettings {
  const saved = parseMediaApiSettings(reply)
  ensure(
    saved.version === body.expectedVersion + 1 &&
      saved.enabled === body.enabled &&
      saved.secretId === body.secretId &&
      saved.apiBaseUrl === body.apiBaseUrl,
    '配置保存回执与确认内容不一致，请刷新核对',
  )
  return saved
}
