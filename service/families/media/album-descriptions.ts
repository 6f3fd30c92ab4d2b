import { Hono } from 'hono'
import { found, isList, isName, readBody, Refusal, type ServiceEnv } from '../../http.ts'
import {
  namedPaidRequest,
  paidProgress,
  paidRequestsOf,
  startPaidRequest,
  type PaidRequest,
} from '../funds/paid-requests.ts'
import { caller } from '../../sessions.ts'
import type { Store } from '../../store.ts'
import { confirmedPrice } from '../funds/credit-costs.ts'
import { changeImage } from './album-images.ts'

const KIND = '图片描述'

export function routes(store: Store) {
  const app = new Hono<ServiceEnv>()

  app.get('/album/descriptions/requests', (c) => c.json(paidRequestsOf(c, store, KIND).map(reply)))

  app.get('/album/descriptions/requests/:requestId', (c) =>
    c.json(reply(namedPaidRequest(c, store, KIND))),
  )

  app.post('/album/descriptions', async (c) => {
    const account = caller(c, 'user')
    const { ids, expectedUnitCost } = await readBody(c)
    if (!isList(ids, isName, 1, 200) || new Set(ids).size < ids.length) {
      throw new Refusal(400, '请选择 1～200 张不重复的图片')
    }
    const images = ids.map((id) =>
      found(store.albumImages.get(id), ({ ownerId }) => ownerId === account.id),
    )
    if (paidRequestsOf(c, store, KIND).some(({ completedAt }) => !completedAt)) {
      throw new Refusal(409, '已有图片描述任务正在处理', 'ALBUM_DESCRIPTION_BUSY')
    }
    const paid = startPaidRequest(c, store, {
      kind: KIND,
      request: { ids },
      unitCost: confirmedPrice(store, account, 'album_description', expectedUnitCost),
      total: images.length,
      perform: (index) => {
        const image = images[index]!
        const description = `${image.name}：浅色背景下的净水产品画面，主体清晰，适合作为文章配图。`
        changeImage(store, image, { description })
        return image.id
      },
    })
    return c.json(reply(paid), 202)
  })

  return app
}

function reply(paid: PaidRequest) {
  return { ...paidProgress(paid), completedIds: paid.results }
}
