/*
 * Turns an upload session into the address and headers of one PUT request, or throws the failure
 * that fits. Mode `oss-direct` leads to a signed address at the object storage and carries no
 * token; mode `local` leads to a fixed path at the service and carries the token. The content type
 * is checked first, for both modes.
 */
import { isRecord } from '#bridge/shapes.ts'
import { membersOf } from '../../core/foreign-data.ts'
import { parseSecureAddress } from '../../core/outside-address.ts'
import { apiOrigin } from '../../core/service-origin.ts'
import { MEDIA_HOST, OBJECT_STORAGE_DOMAIN } from '../../core/settings/service.ts'
import { videoUploadError } from './video-upload-errors.ts'

/**
 * Captures what follows the region: `videos.oss-eu1.example.com` gives `example.com`.
 */
const BUCKET = /^[a-z\d][a-z\d-]{1,61}[a-z\d]\.oss-[a-z\d-]+\.(.+)$/u
/**
 * Matches a bare path without host, query or further segments, so the origin can come from
 * `apiBase` alone.
 */
const SERVICE_PATH = /^\/api\/videos\/uploads\/[\w-]{1,100}\/content$/u
/**
 * Without whitespace, a token can't break the header line it is put into.
 */
const TOKEN = /^\S{8,8192}$/u

/** Signed along with the address, so they are sent when the session names them, and only so. */
const STORAGE_HEADERS = { 'x-oss-object-acl': 'private', 'x-oss-forbid-overwrite': 'true' }

export interface VideoUploadTarget {
  mode: 'oss-direct' | 'local'
  url: URL
  headers: Record<string, string>
}

/**
 * Where a video may go, by the upload session that the console got from the service. The host
 * chooses the headers itself, and the user's token goes to the service alone.
 */
export function parseUploadTarget(
  prepared: unknown,
  { token, bytes, apiBase }: { token: unknown; bytes: number; apiBase: string },
): VideoUploadTarget {
  const { mode, upload } = membersOf(prepared)
  if (!isRecord(upload) || upload.method !== 'PUT') throw videoUploadError('session')
  const named = membersOf(upload.headers)
  const content = { 'Content-Type': parseContentType(named), 'Content-Length': String(bytes) }

  if (mode === 'oss-direct') {
    // A header passes when the session names it with exactly this value; another value drops it.
    const signed = Object.entries(STORAGE_HEADERS).filter(([name, value]) => named[name] === value)
    const headers = { ...content, ...Object.fromEntries(signed) }
    return { mode, url: parseStorageAddress(upload.url), headers }
  }
  if (mode !== 'local') throw videoUploadError('mode')
  if (typeof token !== 'string' || !TOKEN.test(token)) throw videoUploadError('token')
  if (typeof upload.url !== 'string' || !SERVICE_PATH.test(upload.url)) {
    throw videoUploadError('servicePath')
  }
  const headers = { ...content, Authorization: `Bearer ${token}`, 'X-VYR-Client': 'desktop' }
  return { mode, url: new URL(upload.url, apiOrigin(apiBase)), headers }
}

function parseContentType(headers: Record<string, unknown>): string {
  const named = headers['Content-Type'] || headers['content-type']
  const type = typeof named === 'string' ? named.trim().toLowerCase() : ''
  // Parameters are refused: " Video/MP4 " passes as `video/mp4`, but `video/mp4; codecs=avc1`
  // fails.
  if (type !== 'video/mp4' && type !== 'video/webm') throw videoUploadError('contentType')
  return type
}

function parseStorageAddress(address: unknown): URL {
  if (typeof address !== 'string' || !URL.canParse(address)) {
    throw videoUploadError('storageAddress')
  }
  const url = parseSecureAddress(address)
  // Either name of the signature's parameter will do, and its presence is what counts here.
  const isSigned = url?.searchParams.has('x-oss-signature') || url?.searchParams.has('Signature')
  if (!url || url.hash || !isSigned || !isStorageHost(url.hostname)) {
    throw videoUploadError('untrustedStorage')
  }
  return url
}

function isStorageHost(host: string): boolean {
  // The whole rest must be equal, so `videos.oss-eu1.example.com.other.net` fails where the domain
  // is `example.com`.
  return host === MEDIA_HOST || BUCKET.exec(host)?.[1] === OBJECT_STORAGE_DOMAIN
}
