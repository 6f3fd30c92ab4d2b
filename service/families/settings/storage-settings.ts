/*
 * Keeps the image bucket settings of the caller's channel and reports them with the credentials
 * masked. A save lays the body over what is stored, validates the result as a whole and clears the
 * time of the last check, which the check route then sets again. One function builds the reported
 * settings from the store, so a change has to be stored before it is called.
 */
import { isText } from '#bridge/shapes.ts'
import { Hono } from 'hono'
import { readBody, Refusal, type ServiceEnv } from '../../http.ts'
import type { Store } from '../../store.ts'
import { channelOf } from './channel.ts'

/** The bucket for a channel's images. */
export interface StorageSettings {
  endpoint: string
  bucket: string
  pathPrefix: string
  accessKeyId: string
  accessKeySecret: string
  /** When these very settings passed a check; else empty. */
  lastCheckedAt: string
}

export function routes(store: Store) {
  const app = new Hono<ServiceEnv>().basePath('/settings/oss')

  // Before a first save this yields empty fields and the default path prefix, with configured and
  // connected both false.
  const reply = ({ ownerId, writable }: { ownerId: string; writable: boolean }) => {
    const saved = store.storageSettings.get(ownerId)
    const {
      endpoint = '',
      bucket = '',
      pathPrefix = 'vyr-album/',
      lastCheckedAt = '',
    } = saved ?? {}
    return {
      provider: 'aliyun-oss',
      visible: true,
      writable,
      inherited: !writable,
      configured: saved !== undefined,
      connected: lastCheckedAt !== '',
      lastCheckedAt,
      endpoint,
      bucket,
      pathPrefix,
      accessKeyId: saved ? `****${saved.accessKeyId.slice(-4)}` : '',
      accessKeySecret: saved ? '********' : '',
    }
  }

  app.get('/', (c) => c.json(reply(channelOf(c))))

  app.put('/', async (c) => {
    const channel = channelOf(c, 'write')
    // Later fields win, so a body that leaves out the credentials keeps the stored ones. Unknown
    // fields and the old lastCheckedAt come along too, which is why just the five checked fields
    // are picked out below.
    const sent: Record<string, unknown> = {
      ...store.storageSettings.get(channel.ownerId),
      ...(await readBody(c)),
    }
    const { endpoint, bucket, pathPrefix, accessKeyId, accessKeySecret } = sent
    if (!isText(endpoint, 1, 200) || !/^oss-[a-z\d-]+\.aliyuncs\.com$/u.test(endpoint)) {
      throw new Refusal(400, 'Endpoint 须为阿里云官方地域域名')
    }
    if (!isText(bucket, 3, 63) || !isText(pathPrefix, 1, 200) || !pathPrefix.endsWith('/')) {
      throw new Refusal(400, 'Bucket 或存储路径前缀无效')
    }
    if (!isText(accessKeyId, 8, 128) || !isText(accessKeySecret, 8, 128)) {
      throw new Refusal(400, 'AccessKey 无效')
    }
    const settings = { endpoint, bucket, pathPrefix, accessKeyId, accessKeySecret }
    // Even a save that changes nothing clears the check, since the earlier one vouched for the
    // earlier save.
    store.storageSettings.set(channel.ownerId, { ...settings, lastCheckedAt: '' })
    return c.json(reply(channel))
  })

  // No bucket stands behind the stand-in: one whose name says "public" fails, every other passes.
  app.post('/:check{test|setup}', (c) => {
    const channel = channelOf(c, c.req.param('check') === 'setup' ? 'write' : 'read')
    const saved = store.storageSettings.get(channel.ownerId)
    if (!saved) throw new Refusal(409, '请先保存云存储配置')
    if (saved.bucket.includes('public')) throw new Refusal(422, 'Bucket 不是私有的，请修改读写权限')
    // Stamped before reply runs, so that the settings sent back already count as connected.
    saved.lastCheckedAt = store.now().toISOString()
    return c.json({
      success: true,
      message: '私有 Bucket 的写入、读取和删除均已验证',
      checkedAt: saved.lastCheckedAt,
      checks: { privateBucket: true, write: true, read: true, delete: true },
      settings: reply(channel),
    })
  })

  return app
}
