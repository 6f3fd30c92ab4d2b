import { Hono } from 'hono'
import { found, type ServiceEnv } from '../../http.ts'
import type { Store } from '../../store.ts'

/** A stored file. It lies here, or at the media host to which its address then leads. */
export type Upload = { type: string; bytes: Uint8Array<ArrayBuffer> } | { movedTo: string }

/** Files are public: their names can't be guessed. */
export function routes(store: Store) {
  const app = new Hono<ServiceEnv>()
  app.get('/:name', (c) => {
    const upload = found(store.uploads.get(c.req.param('name')))
    if ('movedTo' in upload) return c.redirect(upload.movedTo, 302)
    return c.body(upload.bytes, 200, { 'content-type': upload.type })
  })
  return app
}
