/** Enough for any article; of a video the log keeps only the beginning. */
const MOST_BODY_BYTES = 1024 * 1024

export interface LoggedRequest {
  /** Like "GET www.zhihu.com/api/v4/me", as faults name it. */
  route: string
  method: string
  host: string
  path: string
  query: Record<string, string>
  headers: Record<string, string>
  body: string
  bodyBytes: number
}

export function routeOf({ method, url }: Request): string {
  const { hostname, pathname } = new URL(url)
  return `${method} ${hostname}${pathname}`
}

/** In a route, `*` stands for anything and `:name` for one part of the path. */
export function routePattern(route: string): RegExp {
  const pattern = route
    .replace(/[.+?()[\]{}|^$\\]/gu, '\\$&')
    .replace(/:\w+/gu, '[^/]+')
    .replaceAll('*', '.*')
  return new RegExp(`^${pattern}$`, 'u')
}

/** Every request that has reached the sites, also those that a fault then broke. */
export class RequestLog {
  private readonly entries: LoggedRequest[] = []

  /** Oldest first: all, or those of a route like "POST *.zhihu.com/*". */
  list(route = '*'): LoggedRequest[] {
    const pattern = routePattern(route)
    return this.entries.filter((entry) => pattern.test(entry.route))
  }

  clear(): void {
    this.entries.length = 0
  }

  async add(request: Request): Promise<void> {
    const { hostname, pathname, searchParams } = new URL(request.url)
    const body = Buffer.from(await request.clone().arrayBuffer())
    this.entries.push({
      route: routeOf(request),
      method: request.method,
      host: hostname,
      path: pathname,
      query: Object.fromEntries(searchParams),
      headers: Object.fromEntries(request.headers),
      body: body.toString('utf8', 0, MOST_BODY_BYTES),
      bodyBytes: body.length,
    })
  }
}
