/** Which of a page's requests belong to an image's upload. The address is looked at here and not kept. */
import { isRecord } from '#bridge/shapes.ts'
import { isWithinDomains, parseSecureAddress } from '../../../../core/outside-address.ts'
import { XIAOHONGSHU } from '../../../../core/settings/platforms.ts'

const PERMIT_PATH = '/api/media/v1/upload/creator/permit'
const SCRIPTED_TYPES = new Set<unknown>(['XHR', 'Fetch', 'Preflight', 'Other'])

const PERMIT_HOSTS = new Map<string, string>([
  [XIAOHONGSHU.creatorHost, 'creator-permit'],
  [XIAOHONGSHU.apiHost, 'api-permit'],
])
const UPLOAD_HOSTS = new Map<string, string>([
  [XIAOHONGSHU.uploadHosts[0], 'upload-primary'],
  [XIAOHONGSHU.uploadHosts[1], 'upload-secondary'],
])
/** In the order of the settings' `uploadFamilies`. */
const FAMILIES = [
  'platform-domain',
  'platform-cdn',
  'further-cdn',
  'cloud-storage-1',
  'cloud-storage-2',
]

export interface UploadFacts {
  phase: 'permit' | 'upload-candidate' | 'preflight' | 'measurement' | 'unclassified-put'
  hostClass: string
  method: 'GET' | 'PUT' | 'POST' | 'OPTIONS'
  /** Of an unknown host. It tells how the name ends, never that the host is trusted. */
  hostFamily?: string
}

export function classifyRequest({
  type,
  request,
}: Record<string, unknown>): UploadFacts | undefined {
  if (!SCRIPTED_TYPES.has(type) || !isRecord(request)) return undefined
  const url = parseSecureAddress(String(request.url))
  if (!url) return undefined
  const { method } = request
  const { hostname, pathname } = url

  const permitClass = pathname === PERMIT_PATH && PERMIT_HOSTS.get(hostname)
  if (method === 'GET' && permitClass) return { phase: 'permit', hostClass: permitClass, method }
  const hostClass = UPLOAD_HOSTS.get(hostname)
  if (pathname === '/') {
    return hostClass && method === 'PUT' ? { phase: 'measurement', hostClass, method } : undefined
  }
  if (hostClass && method === 'OPTIONS') return { phase: 'preflight', hostClass, method }
  if (hostClass && (method === 'PUT' || method === 'POST')) {
    return { phase: 'upload-candidate', hostClass, method }
  }
  // A permit may send the file anywhere.
  if (method !== 'PUT') return undefined
  const hostFamily = familyOf(hostname)
  return { phase: 'unclassified-put', hostClass: 'unclassified', method, hostFamily }
}

function familyOf(host: string): string {
  // The address parser has brought every form of an IP address into one of these two.
  if (/^(?:\[.+\]|[\d.]+)$/u.test(host)) return 'ip-literal'
  const index = XIAOHONGSHU.uploadFamilies.findIndex((domain) => isWithinDomains(host, [domain]))
  return FAMILIES[index] ?? (host.includes('.') ? 'other-dns' : 'single-label')
}
