import { readFile, realpath, stat } from 'node:fs/promises'
import { extname, join } from 'node:path'
import { SERVICE_ORIGIN_META } from '#bridge/vyr-desktop.ts'
import { isAppAddress, PROXY_PATH, rendererPath } from '../../core/console-address.ts'
import type { HttpFetch } from '../../core/http.ts'
import { discardBody } from '../../core/response-body.ts'
import { apiOrigin, hasLogin } from '../../core/service-origin.ts'
import { MEDIA_HOST, OBJECT_STORAGE_DOMAIN } from '../../core/settings/service.ts'
import { isInside } from '../inside-folder.ts'

const TYPES: Readonly<Record<string, string>> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.webp': 'image/webp',
  '.ico': 'image/x-icon',
  '.woff2': 'font/woff2',
  '.json': 'application/json',
}

const CSP = [
  "default-src 'self'",
  "script-src 'self'",
  "style-src 'self' 'unsafe-inline'",
  "img-src 'self' data: blob: https: http:",
  "media-src 'self' blob: https: http:",
  "font-src 'self' data:",
  "connect-src 'self'",
  "frame-src 'self' about:",
  "object-src 'none'",
  "base-uri 'none'",
  "form-action 'self'",
].join('; ')

/** What came from the service may be looked at, never run. */
const INERT_CSP = "default-src 'none'; sandbox"

const escaped = (text: string): string => text.replaceAll('.', '\\.')
const BUCKET = '[a-z0-9][a-z0-9-]{1,61}[a-z0-9]'
const OSS_MEDIA_HOST = new RegExp(
  `^(?:${escaped(MEDIA_HOST)}|${BUCKET}\\.oss-[a-z0-9-]+\\.${escaped(OBJECT_STORAGE_DOMAIN)})$`,
  'iu',
)

/** Headers that belong to this connection, or that would tell the service who browses. */
const PRIVATE_HEADERS = [
  'host',
  'connection',
  'content-length',
  'cookie',
  'origin',
  'referer',
  'x-vyr-desktop-info',
]
/** Uploads are public by their address; the console's keys have no business there. */
const UPLOAD_PRIVATE_HEADERS = [...PRIVATE_HEADERS, 'authorization', 'x-vyr-article-key']

export interface RendererHandlerOptions {
  /** The built console. */
  distDir: string
  apiBase: string
  fetch: HttpFetch
}

/**
 * Answers the console's own origin: its files from the installation, and everything that belongs to
 * the service by asking the service.
 */
export function createRendererHandler({
  distDir,
  apiBase,
  fetch,
}: RendererHandlerOptions): (request: Request) => Promise<Response> {
  const service = apiOrigin(apiBase)
  return async (request) => {
    try {
      const url = new URL(request.url)
      if (!isAppAddress(url)) return plain(404, 'Unknown app host')
      const path = rendererPath(url.pathname)
      if (path === null) return plain(400, 'Invalid path')
      if (PROXY_PATH.test(path)) {
        return await forward(request, path, `${service}${url.pathname}${url.search}`, fetch)
      }
      return await consoleFile(request.method, path, distDir, service)
    } catch {
      return failure('桌面资源或 API 暂不可用，请检查构建及服务配置')
    }
  }
}

async function consoleFile(
  method: string,
  path: string,
  distDir: string,
  service: string,
): Promise<Response> {
  if (method !== 'GET' && method !== 'HEAD') return plain(405, 'Method not allowed')
  let file = join(distDir, path)
  if (!isInside(file, distDir)) return plain(400, 'Invalid path')
  if (!(await isFile(file))) {
    if (extname(path) || path.startsWith('/assets/')) return plain(404, 'Not found')
    // Every other path is a route of the console, which finds its page by itself.
    file = join(distDir, 'index.html')
  }
  const [realFile, realFolder] = await Promise.all([realpath(file), realpath(distDir)])
  if (!isInside(realFile, realFolder)) return plain(403, 'Invalid path')
  return new Response(method === 'HEAD' ? null : await fileContent(realFile, service), {
    headers: {
      'content-type': TYPES[extname(file)] ?? 'application/octet-stream',
      'content-security-policy': CSP,
      'x-content-type-options': 'nosniff',
      'cache-control': 'no-store',
    },
  })
}

async function fileContent(file: string, service: string): Promise<Buffer | string> {
  if (extname(file) !== '.html') return readFile(file)
  const meta = `<meta name="${SERVICE_ORIGIN_META}" content="${service.replaceAll('"', '&quot;')}">`
  return (await readFile(file, 'utf8')).replace('</head>', (end) => meta + end)
}

async function isFile(path: string): Promise<boolean> {
  try {
    return (await stat(path)).isFile()
  } catch {
    return false
  }
}

async function forward(
  request: Request,
  path: string,
  address: string,
  fetch: HttpFetch,
): Promise<Response> {
  const { method, signal } = request
  const reads = method === 'GET' || method === 'HEAD'
  const upload = path === '/uploads' || path.startsWith('/uploads/')
  const headers = new Headers(request.headers)
  for (const name of upload ? UPLOAD_PRIVATE_HEADERS : PRIVATE_HEADERS) headers.delete(name)

  let reply = await fetch(address, {
    method,
    headers,
    body: reads ? undefined : await bodyParts(request),
    redirect: 'manual',
    signal,
  })
  const media = upload && reads ? mediaRedirect(reply) : null
  if (media) {
    await discardBody(reply)
    // Another host gets the wanted range and nothing else, and may not send us further.
    reply = await fetch(media, {
      method,
      headers: pickHeaders(request.headers, ['range', 'if-range']),
      redirect: 'error',
      signal,
    })
  }
  if (reply.status >= 300 && reply.status < 400) {
    await discardBody(reply)
    return failure('API 重定向未被允许')
  }
  return new Response(reply.body, { status: reply.status, headers: inertHeaders(reply, upload) })
}

/** A list, not one buffer: the HTTP client joins it without holding the host. */
async function bodyParts(request: Request): Promise<Uint8Array[]> {
  const parts: Uint8Array[] = []
  for await (const part of request.body ?? []) parts.push(part)
  return parts
}

function mediaRedirect({ status, headers }: Response): string | null {
  const location = headers.get('location') ?? ''
  if ((status !== 302 && status !== 307) || !URL.canParse(location)) return null
  const url = new URL(location)
  // The parser drops the default port, so an explicit one is looked for in the text.
  const explicitPort = url.port !== '' || /^[a-z]+:\/\/[^/?#]*:\d*(?:[/?#]|$)/iu.test(location)
  const allowed = url.protocol === 'https:' && !hasLogin(url) && !explicitPort
  return allowed && OSS_MEDIA_HOST.test(url.hostname) ? url.href : null
}

function pickHeaders(headers: Headers, names: readonly string[]): Headers {
  const picked = new Headers()
  for (const name of names) {
    const value = headers.get(name)
    if (value !== null) picked.set(name, value)
  }
  return picked
}

function inertHeaders(reply: Response, upload: boolean): Headers {
  const headers = new Headers(reply.headers)
  headers.delete('set-cookie')
  // The body arrives decoded, so neither its encoding nor its encoded length holds any more.
  if (headers.has('content-encoding') || !upload) headers.delete('content-length')
  headers.delete('content-encoding')
  headers.set('content-security-policy', INERT_CSP)
  headers.set('x-content-type-options', 'nosniff')
  return headers
}

function plain(status: number, text: string): Response {
  return new Response(text, { status, headers: { 'content-type': 'text/plain; charset=utf-8' } })
}

function failure(error: string): Response {
  return Response.json({ error }, { status: 502 })
}
