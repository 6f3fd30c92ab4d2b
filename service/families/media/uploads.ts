import { Hono } from 'hono'
import { found, type ServiceEnv } from '../../http.ts'
import type { Store } from '../../store.ts'

/** A stored file. It lies here, or at the media host to which its address then leads. */
export type Upload = { type: string; bytes: Uint8Array<ArrayBuffer> } | { movedTo: string }

/** Files are public: their names can't be guessed. */
export function routes(store: Store) {
  const app = new Hono<ServiceEnv>()
  app.get('/:name{.+}', (c) => {
    const upload = found(store.uploads.get(c.req.param('name')))
    if ('movedTo' in upload) return c.redirect(upload.movedTo, 302)
    const { type, bytes } = upload
    // A player can seek only in a file that it gets in ranges.
    const [, from, to] = /^bytes=(\d+)-(\d*)$/u.exec(c.req.header('range') ?? '') ?? []
    const part = bytes.subarray(Number(from ?? 0), to ? Number(to) + 1 : undefined)
    const headers = { 'content-type': type, 'content-length': String(part.length) }
    if (from === undefined) return c.body(part, 200, headers)
    if (part.length === 0) return c.body(null, 416)
    const range = `bytes ${from}-${Number(from) + part.length - 1}/${bytes.length}`
    return c.body(part, 206, { ...headers, 'content-range': range })
  })
  return app
}
