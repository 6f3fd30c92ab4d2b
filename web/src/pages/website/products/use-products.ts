import { useState } from 'react'
import { flushSync } from 'react-dom'
import { ConsoleApi } from '../../../api/index.ts'
import { mayHaveHappened } from '../../../api/write-outcome.ts'
import { ensure } from '../../../contracts/readers.ts'
import {
  readProductKnowledge,
  readProducts,
  toProductPayload,
  type WebsiteProduct,
} from '../../../contracts/website/products.ts'
import { pause } from '../../../domain/time/deadline.ts'
import type { Step } from '../../../session/session-scope.ts'
import { type Action, useAction } from '../../../ui/hooks/use-action.ts'
import { useTickedResource } from '../../../ui/hooks/use-ticked-resource.ts'
import { loadAlbumView } from '../../../features/album/album-view.ts'
import type { PanelProps } from '../shell/panel.ts'
import { isSameContent } from '../shell/same-content.ts'
import { sendOrFind } from '../shell/send-or-find.ts'
import { checkProductNames, newProduct, PRODUCTS_MAX } from './product-rules.ts'

export interface BuildProgress {
  name: string
  percent: number
}

interface Edits {
  /** By the products' keys. */
  changes: Record<string, Partial<WebsiteProduct>>
  selected: string[]
  /** They were saved: the list takes their place once it has been read. */
  isDone?: boolean
}

const NO_EDITS: Edits = { changes: {}, selected: [] }
const BUILT_SHOWN_MS = 600
const SYNCED_SHOWN_MS = 450

/**
 * The edited product list and its writes. Each write sends the whole list. The edits stand above
 * whatever list was read last, so what a lost write has done shows at once and stays as it is.
 */
export function useProducts({ tick, busy, onSaved }: PanelProps) {
  const resource = useTickedResource('wprod', tick, loadProducts)
  const action = useAction([resource])
  const [edits, setEdits] = useState(NO_EDITS)
  const [progress, setProgress] = useState<BuildProgress>()
  const { products: loaded = [], knowledge = [], album } = resource.data ?? {}
  if (edits.isDone && !resource.locked) setEdits(NO_EDITS)
  const withEdits = (rows: readonly WebsiteProduct[]) =>
    rows.map((product) => ({ ...product, ...edits.changes[product.key] }))
  const products = withEdits(loaded)

  const run = (work: Action) => {
    if (!resource.unavailable) void action.run('操作失败', work)
  }

  /** Answers false when nobody knows how the write has ended, which the page has then said. */
  const persist = async (
    step: Step,
    failure: string,
    write: (step: Step) => Promise<void>,
  ): Promise<boolean> => {
    let isOpen = false
    const perform = async (next: Step) => {
      try {
        await write(next)
      } catch (error) {
        // Cut off, when the user has left the overlay without waiting any longer.
        isOpen = mayHaveHappened(error) || error instanceof DOMException
        // Some of the pages may have been built.
        resource.reload()
        throw error
      }
      setEdits((last) => ({ ...last, isDone: true }))
      resource.reload()
    }
    const isSaved = await step(() => onSaved(perform))
    ensure(isSaved || isOpen, failure)
    return isSaved
  }

  /** The whole list goes out, so it begins from what the service holds by now. */
  const sendList = async (step: Step, change: ListChange = (rows) => rows) =>
    sendProducts(step, change(withEdits(await step(readLatest))))

  const saveList = (step: Step, change: ListChange, label: string) => {
    checkProductNames(change(products))
    return persist(step, `${label}失败，请重试`, (next) => sendList(next, change))
  }

  /** A write can be left with the dialog that was there when it began. */
  const openOverlay = (begin: BuildProgress) => flushSync(() => setProgress(begin))

  /** Runs page builds under the overlay, which ends by showing `name` for a moment. */
  const build = async (
    step: Step,
    write: (step: Step) => Promise<void>,
    end: { failure: string; name: string; shownMs: number },
  ) => {
    try {
      if (!(await persist(step, end.failure, write))) return false
      setProgress({ name: end.name, percent: 100 })
      await step(() => pause(end.shownMs))
      return true
    } finally {
      setProgress(undefined)
    }
  }

  const generate = (product: WebsiteProduct) =>
    run(async (step) => {
      const name = product.name.trim()
      ensure(name !== '', '请先填写产品名称')
      ensure(product.knowledgeIds.length > 0, '请先勾选用于生成该产品页面的知识库')
      checkProductNames(products)
      openOverlay({ name, percent: 40 })
      const write = async (next: Step) => {
        await sendList(next)
        await buildPage(next, product)
      }
      await build(step, write, { failure: '生成失败，请重试', name, shownMs: BUILT_SHOWN_MS })
    })

  const sync = (stale: readonly WebsiteProduct[]) =>
    run(async (step) => {
      checkProductNames(products)
      const isKnown = (id: string) => knowledge.some((item) => item.id === id)
      const due = stale
        .map((product) => ({ ...product, knowledgeIds: product.knowledgeIds.filter(isKnown) }))
        .filter(({ knowledgeIds }) => knowledgeIds.length > 0)
      const count = due.length
      if (!due[0]) return undefined
      openOverlay({ name: due[0].name.trim(), percent: 20 })
      const write = async (next: Step) => {
        if (Object.keys(edits.changes).length > 0) await sendList(next)
        for (const [index, product] of due.entries()) {
          const name = `${product.name.trim()}（${index + 1}/${count}）`
          setProgress({ name, percent: Math.round(((index + 1) * 100) / (count + 1)) })
          await buildPage(next, product)
        }
      }
      const name = `已同步 ${count} 个产品`
      const end = { failure: '同步失败，请重试', name, shownMs: SYNCED_SHOWN_MS }
      if (!(await build(step, write, end))) return undefined
      return `已免费同步 ${count} 个产品的最新品牌知识库内容（0 算力），请前往「统一预览与发布」同步上线。`
    })

  const save = (label: string, change: ListChange = (rows) => rows) =>
    run(async (step) => {
      await saveList(step, change, label)
    })

  return {
    resource,
    action,
    products,
    knowledge,
    album,
    progress,
    closeOverlay: () => setProgress(undefined),
    locked: busy || action.busy || resource.unavailable,
    generate,
    sync,
    save,
    selected: keysOf(products).filter((key) => edits.selected.includes(key)),
    select: (selected: string[]) => setEdits({ ...edits, selected }),
    change: (key: string, change: Partial<WebsiteProduct>) =>
      setEdits(({ changes, ...others }) => ({
        ...others,
        changes: { ...changes, [key]: { ...changes[key], ...change } },
      })),
    setVisible: (keys: readonly string[], visible: boolean, label: string) =>
      save(label, changing(keys, { visible })),
    remove: (keys: readonly string[], label: string) =>
      save(label, (rows) => rows.filter(({ key }) => !keys.includes(key))),
    unlock: (key: string) =>
      run(async (step) => {
        if (!(await saveList(step, changing([key], { generated: false }), '解锁'))) return undefined
        return '已解锁，可重新选择知识库后生成更新'
      }),
    add: (name: string, onAdded: () => void) =>
      run(async (step) => {
        if (products.length >= PRODUCTS_MAX) return
        ensure(name.trim() !== '', '请输入产品名称')
        const added = newProduct(name, products)
        if (await saveList(step, (rows) => [...rows, added], '新增产品')) onAdded()
      }),
  }
}

async function loadProducts() {
  const [products, knowledge, album] = await Promise.all([
    ConsoleApi.websiteCategories().then(readProducts),
    ConsoleApi.availableCategories().then(readProductKnowledge),
    loadAlbumView(),
  ])
  return { products, knowledge, album }
}

type ListChange = (rows: WebsiteProduct[]) => WebsiteProduct[]

function changing(keys: readonly string[], change: Partial<WebsiteProduct>): ListChange {
  return (rows) => rows.map((row) => (keys.includes(row.key) ? { ...row, ...change } : row))
}

/** A reply without a list must not read as an empty one: the save on top of it would delete everything. */
async function readLatest(): Promise<WebsiteProduct[]> {
  const reply = await ConsoleApi.websiteCategories()
  const products = readProducts(reply)
  ensure(products.length > 0 || Array.isArray(reply), '产品列表暂时无法读取')
  return products
}

function sendProducts(step: Step, products: readonly WebsiteProduct[]): Promise<void> {
  const body = toProductPayload(products)
  return sendOrFind(
    step,
    () => ConsoleApi.saveWebsiteCategories(body),
    async () => {
      const stored = toProductPayload(readProducts(await ConsoleApi.websiteCategories()))
      return isSameContent(byKey(stored), byKey(body))
    },
  )
}

/** The service gives a new product its id, and lists all by their order in the menu. */
function byKey({ categories }: ReturnType<typeof toProductPayload>) {
  return Object.fromEntries(categories.map(({ id: _id, ...product }) => [product.key, product]))
}

function buildPage(step: Step, product: WebsiteProduct): Promise<void> {
  const { key, name, knowledgeIds, coverImageId, updatedAt } = product
  return sendOrFind(
    step,
    () => ConsoleApi.generateProductPage(key, name.trim(), knowledgeIds, coverImageId),
    async () => {
      const stored = readProducts(await ConsoleApi.websiteCategories())
      return stored.some((one) => one.key === key && one.generated && one.updatedAt !== updatedAt)
    },
  )
}

export function keysOf(products: readonly WebsiteProduct[]): string[] {
  return products.map(({ key }) => key)
}
