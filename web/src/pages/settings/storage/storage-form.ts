import type { StorageSettings } from '../../../contracts/settings/channel-settings.ts'

export const DEFAULT_PATH_PREFIX = 'vyr-album/'

export type StorageForm = Pick<
  StorageSettings,
  'endpoint' | 'accessKeyId' | 'accessKeySecret' | 'bucket' | 'pathPrefix'
>

/** The key fields hold only what the user types: what is saved comes back masked. */
export function storageForm({ endpoint, bucket, pathPrefix }: StorageSettings): StorageForm {
  return { endpoint, bucket, pathPrefix, accessKeyId: '', accessKeySecret: '' }
}

export function isDirty(form: StorageForm, saved: StorageSettings): boolean {
  const unchanged = storageForm(saved)
  const names = Object.keys(unchanged) as (keyof StorageForm)[]
  return names.some((name) => form[name].trim() !== unchanged[name])
}

/** Throws at the first field that is missing. A key that is left out stays as it is saved. */
export function storageSaveBody(form: StorageForm, saved: StorageSettings) {
  const body = {
    bucket: form.bucket.trim(),
    endpoint: form.endpoint.trim(),
    pathPrefix: form.pathPrefix.trim() || DEFAULT_PATH_PREFIX,
    accessKeyId: form.accessKeyId.trim() || undefined,
    accessKeySecret: form.accessKeySecret.trim() || undefined,
  }
  if (!body.accessKeyId && !saved.accessKeyId) throw new Error('请填写 AccessKey ID')
  if (!body.accessKeySecret && !saved.accessKeySecret) throw new Error('请填写 AccessKey Secret')
  if (!body.bucket) throw new Error('请填写 Bucket')
  if (!body.endpoint) throw new Error('请填写 Endpoint（访问域名）')
  return body
}

export function storageSaveOutcome({ setupResult }: StorageSettings): string {
  return setupResult && !setupResult.success && setupResult.message
    ? `配置已保存。${setupResult.message}`
    : 'OSS 配置保存成功，请测试已保存的配置'
}
