/** The service that this client belongs to, and the places that its replies may point to. */

/** The only service that an installed client accepts, besides one on the same computer. */
export const COMMON_API = 'https://vyr.example'

export const MEDIA_HOST = 'media.vyr.example'

/** Buckets are `<bucket>.oss-<region>.` below it. */
export const OBJECT_STORAGE_DOMAIN = 'aliyuncs.com'
