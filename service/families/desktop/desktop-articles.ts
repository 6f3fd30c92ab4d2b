import { Hono } from 'hono'
import type { ServiceEnv } from '../../http.ts'
import { revisedList } from '../../support/revised-list.ts'
import type { Store } from '../../store.ts'
import { articlesOf, type Article } from '../content/articles.ts'
import { articleKeyOwner, articleOwner } from './desktop-sources.ts'

export function routes(store: Store) {
  const app = new Hono<ServiceEnv>()

  const confirmed = (ownerId: string) =>
    articlesOf(store, ownerId).filter(({ clientConfirmed }) => clientConfirmed)

  app.get('/client-sync/articles', (c) =>
    c.json({ articles: confirmed(articleKeyOwner(c, store)) }),
  )

  // Clients see what a web account has confirmed for them: in short, or whole by id.
  app.get('/desktop/articles', async (c) => {
    const articles = confirmed(articleOwner(c, store))
    if (c.req.query('summary')) {
      const rows = articles.map(catalogueRow)
      return c.json(await revisedList(c, { articleIndexVersion: 1 }, { articles: rows }))
    }
    const ids = c.req.queries('articleId')
    return c.json({ articles: ids ? articles.filter(({ id }) => ids.includes(id)) : articles })
  })

  return app
}

function catalogueRow({ id, title, createdAt, updatedAt, via, templateIds }: Article) {
  return { id, title, createdAt, updatedAt, via, templateIds }
}
