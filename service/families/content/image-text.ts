import { isRecord, isText, isWhole } from '#bridge/shapes.ts'
import { Hono } from 'hono'
import { found, readBody, Refusal, type ServiceContext, type ServiceEnv } from '../../http.ts'
import {
  paidProgress,
  paidRequestsOf,
  startPaidRequest,
  type PaidRequest,
} from '../funds/paid-requests.ts'
import { caller } from '../../sessions.ts'
import type { Store } from '../../store.ts'
import { addAlbumImage } from '../media/album.ts'
import { unitPrice } from '../funds/credit-costs.ts'

/** Every order becomes a work; both go by the order's request id. */
export const IMAGE_TEXT = '图文作品生成'

export function routes(store: Store) {
  const app = new Hono<ServiceEnv>()

  app.post('/image-text/generations', async (c) => {
    const account = caller(c, 'user')
    const { idempotencyKey: _key, ...request } = await readBody(c)
    const { imageCount } = request
    const title = readTitle(request)
    if (!isWhole(imageCount, 1, 4)) throw new Refusal(400, '生成张数须为 1～4')
    const paid = startPaidRequest(c, store, {
      kind: IMAGE_TEXT,
      request,
      unitCost: unitPrice(store, account, 'image_text'),
      total: imageCount,
      perform: (index) =>
        addAlbumImage(store, { ownerId: account.id, name: `${title} ${index + 1}` }, 'poster').id,
    })
    return c.json({ generation: generation(paid) }, 201)
  })

  app.get('/image-text/generations/:id', (c) =>
    c.json({ generation: generation(namedImageTextWork(c, store)) }),
  )

  app.get('/image-text/works', (c) =>
    c.json({ works: paidRequestsOf(c, store, IMAGE_TEXT).map(work) }),
  )

  app.get('/image-text/works/:id', (c) => {
    const paid = namedImageTextWork(c, store)
    return c.json({ work: work(paid), items: items(paid) })
  })

  return app
}

/** The caller's work that the route names. */
export function namedImageTextWork(c: ServiceContext, store: Store): PaidRequest {
  const id = c.req.param('id')
  return found(paidRequestsOf(c, store, IMAGE_TEXT).find(({ requestId }) => requestId === id))
}

export function imageTextTitle({ request }: PaidRequest): string {
  return readTitle(request)
}

/** What the images say below their title. */
export function imageTextLines({ request: { science, grid } }: PaidRequest): string[] {
  const texts = (isRecord(science) && science.points) || (isRecord(grid) && grid.captions)
  return Array.isArray(texts) ? texts.filter((text) => isText(text, 1, 200)) : []
}

function readTitle({ template, topic, science, grid }: Record<string, unknown>): string {
  const texts = template === 'science' ? science : grid
  const { title = topic } = isRecord(texts) ? texts : {}
  if (!isText(topic, 1, 2000) || !isRecord(texts) || !isText(title, 1, 2000)) {
    throw new Refusal(400, '请填写选题和成品文案')
  }
  return title
}

function generation(paid: PaidRequest) {
  const { createdAt, completedAt } = paid
  const { template, topic, imageCount } = paid.request
  return {
    id: paid.requestId,
    template,
    topic,
    imageCount,
    unitPrice: paid.unitCost,
    status: status(paid),
    items: items(paid),
    ...amounts(paid),
    createdAt,
    updatedAt: completedAt || createdAt,
  }
}

function work(paid: PaidRequest) {
  return {
    id: paid.requestId,
    generationId: paid.requestId,
    title: imageTextTitle(paid),
    template: paid.request.template,
    status: status(paid),
    coverImageId: paid.results[0] ?? null,
    imageIds: paid.results,
    ...amounts(paid),
    createdAt: paid.createdAt,
  }
}

function status(paid: PaidRequest): string {
  const { status: progress } = paidProgress(paid)
  return progress === 'pending' ? 'running' : progress
}

function amounts({ total, unitCost, results, completedAt }: PaidRequest) {
  const settled = results.length * unitCost
  const reserved = total * unitCost
  return { reserved, settled, refunded: completedAt ? reserved - settled : 0 }
}

function items(paid: PaidRequest) {
  const { requestId, unitCost, results, completedAt, createdAt } = paid
  return Array.from({ length: paid.total }, (_, index) => {
    const imageId = results[index] ?? null
    const hasFailed = !imageId && completedAt !== ''
    const next = index === results.length ? 'running' : 'pending'
    const receipt = imageId && `supplier-${requestId.slice(0, 8)}-${index + 1}`
    return {
      index,
      status: imageId ? 'succeeded' : hasFailed ? 'failed' : next,
      failureKind: hasFailed ? 'supplier_error' : null,
      reserved: unitCost,
      settled: imageId ? unitCost : 0,
      refunded: hasFailed ? unitCost : 0,
      supplierReceiptId: receipt,
      rawImageId: imageId,
      composedImageId: imageId,
      implicitLabel: imageId && {
        model: 'demo-image-1',
        supplierReceiptId: receipt,
        taskId: requestId,
        generatedAt: completedAt || createdAt,
      },
      explicitLabel: imageId !== null,
    }
  })
}
