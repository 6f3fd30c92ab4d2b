/*
 * Turns a choice of media into a priced quote, and a quote into an order. `/quotes` fixes the
 * prices and notes the versions of the article and of each medium. `/submit` takes only the
 * quote's id, checks that nothing noted has changed since, and hands the lines to `placeOrder`,
 * which freezes the money. A quote lasts ten minutes and is good for one order.
 */
import { isRecord, isText } from '#bridge/shapes.ts'
import { Hono } from 'hono'
import {
  found,
  isList,
  isName,
  readBody,
  Refusal,
  type ServiceContext,
  type ServiceEnv,
} from '../../http.ts'
import { caller } from '../../sessions.ts'
import type { Store } from '../../store.ts'
import { articlesOf, namedArticle } from '../content/articles.ts'
import { mediaBalances } from './media-orders.ts'
import type { Quote } from './media-records.ts'
import {
  amountText,
  articleReply,
  holds,
  itemReply,
  mediumReply,
  priceOf,
} from './media-replies.ts'
import { placeOrder, type OrderLine } from './order-life.ts'

const QUOTE_MS = 10 * 60 * 1000

export function routes(store: Store) {
  const app = new Hono<ServiceEnv>().basePath('/official-media')
  const { catalogue, quotes, settings } = store.officialMedia

  // Both quoting and submitting ask this, so switching off the account or the whole feature also
  // stops quotes that are already out.
  const buyer = (c: ServiceContext) => {
    const account = caller(c, 'user')
    if (!account.officialMediaEnabled) throw new Refusal(403, '当前账号未开通媒体投放', 'FORBIDDEN')
    if (!settings.enabled) throw new Refusal(403, '媒体投放当前未开启', 'MEDIA_DISABLED')
    return account
  }

  // Each medium must belong to the one category named in the request, so a quote never mixes
  // categories.
  const readLine = (mediaId: string, category: unknown, key: unknown): OrderLine => {
    const medium = catalogue.get(mediaId)
    if (!medium?.enabled || medium.category !== category) {
      throw new Refusal(409, '所选媒体已停用或不存在，请重新选择')
    }
    const offer = medium.placements.find((placement) => placement.key === key)
    // A key that matches nothing is refused, because `priceOf` would otherwise fall back to the
    // medium's base price. No key at all asks for that base price.
    if (key !== undefined && !offer) throw new Refusal(409, '所选投放版位已不存在，请重新选择')
    return { medium, cents: priceOf(medium, offer), placement: offer?.key }
  }

  app.get('/articles', (c) => {
    const articles = articlesOf(store, caller(c, 'user').id)
    const keyword = c.req.query('keyword')
    return c.json(articles.filter(({ title }) => holds(keyword, title)).map(articleReply))
  })

  app.post('/quotes', async (c) => {
    const account = buyer(c)
    const { category, contentId, mediaIds, placements } = await readBody(c)
    // A set drops repeats, so two equal ids give a size of 1 against a length of 2 and are
    // refused.
    if (!isList(mediaIds, isName, 1, 20) || new Set(mediaIds).size < mediaIds.length) {
      throw new Refusal(400, '每笔投稿须选择 1 至 20 个媒体')
    }
    const article = namedArticle(store, account, String(contentId))
    // Placement keys are looked up by medium id. A medium that isn't mentioned is quoted at its
    // base price.
    const chosen = isRecord(placements) ? placements : {}
    const lines = mediaIds.map((id) => readLine(id, category, chosen[id]))
    const quote: Quote = {
      id: crypto.randomUUID(),
      userId: account.id,
      articleId: article.id,
      articleUpdatedAt: article.updatedAt,
      media: lines.map(({ medium, ...line }) => ({
        ...line,
        mediaId: medium.id,
        version: medium.version,
      })),
      expiresAt: new Date(store.now().getTime() + QUOTE_MS).toISOString(),
      isUsed: false,
    }
    // Used quotes stay in the map, which lets a second submission be told that it was already
    // submitted.
    quotes.set(quote.id, quote)
    return c.json({
      id: quote.id,
      category,
      article: articleReply(article),
      media: lines.map(({ medium, cents, placement }) => ({
        ...mediumReply(medium, cents),
        selectedPlacement: placement,
      })),
      total: amountText(lines.reduce((sum, { cents }) => sum + cents, 0)),
      createdAt: store.now().toISOString(),
      expiresAt: quote.expiresAt,
      mode: 'manual',
    })
  })

  app.post('/submit', async (c) => {
    const account = buyer(c)
    if (!c.req.header('idempotency-key')) throw new Refusal(400, '缺少请求标识')
    const { quoteId, remark, sourceUrl = '' } = await readBody(c)
    if (!isText(remark, 0, 1000) || !isText(sourceUrl, 0, 2048)) {
      throw new Refusal(400, '投稿备注或素材链接无效')
    }
    // Another user's quote is treated as if it weren't there.
    const quote = found(quotes.get(String(quoteId)), ({ userId }) => userId === account.id)
    const createdAt = store.now().toISOString()
    if (quote.isUsed) throw new Refusal(409, '该报价已提交，请在投稿进度中查看')
    // Both are ISO strings in UTC from `toISOString`, so comparing them as text compares the
    // times. At exactly ten minutes the quote has expired.
    if (quote.expiresAt <= createdAt) throw new Refusal(409, '报价已过期，请重新获取报价')

    const changed = () => new Refusal(409, '稿件或媒体已变化，请重新报价', 'MEDIA_QUOTE_CHANGED')
    const article = store.articles.get(quote.articleId)
    // A deleted article gives undefined here, which differs from the noted time and so counts as
    // changed too.
    if (article?.updatedAt !== quote.articleUpdatedAt) throw changed()
    const lines = quote.media.map(({ mediaId, version, ...line }) => {
      const medium = catalogue.get(mediaId)
      // The quoted cents are used without being worked out again. That holds only as long as every
      // change to a medium's price raises its version.
      if (medium?.version !== version) throw changed()
      return { ...line, medium }
    })

    const order = {
      id: crypto.randomUUID(),
      userId: account.id,
      quoteId: quote.id,
      article: articleReply(article),
      remark,
      sourceUrl,
      createdAt,
    }
    const items = placeOrder(store, order, lines)
    // This comes after `placeOrder`, so an order that can't be paid leaves the quote usable.
    // Nothing is awaited between the check of `isUsed` and this line, so two submissions at once
    // can't both pass.
    quote.isUsed = true
    return c.json({
      success: true,
      mode: 'manual',
      providerState: 'not_sent',
      orderId: order.id,
      results: items.map(itemReply),
      ...mediaBalances(store, account.id),
    })
  })

  return app
}
