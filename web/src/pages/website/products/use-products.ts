import { useState } from 'react'
import { ConsoleApi } from '../../../api/index.ts'
import { ensure } from '../../../contracts/readers.ts'
import {
  readProductKnowledge,
  readProducts,
  toProductPayload,
  type WebsiteProduct,
} from '../../../contracts/website/products.ts'
import { pause } from '../../../domain/time/deadline.ts'
import type { Step } from '../../../session/session-scope.ts'
import { type Action, NOT_SAID, useAction } from '../../../ui/hooks/use-action.ts'
import { loadAlbumView } from '../../../features/album/album-view.ts'
import { useTickedResource, type PanelProps } from '../shell/panel.ts'
import { checkProductNames, newProduct, PRODUCTS_MAX, withBuiltPages } from './product-rules.ts'

export interface BuildProgress {
  name: string
  percent: number
}

interface Edits {
  rows: WebsiteProduct[]
  /** The list that they were made on. A newer one replaces them. */
  base: WebsiteProduct[] | undefined
  /** A build has failed part-way: of a newer list only the built pages are taken. */
  awaitsPages?: boolean
}

const BUILT_SHOWN_MS = 600
const SYNCED_SHOWN_MS = 450

/** The edited product list and its writes. Each write sends the whole list. */
export function useProducts({ tick, onSaved }: PanelProps) {
  const resource = useTickedResource('wprod', tick, loadProducts)
  const action = useAction(NOT_SAID)
  const [edits, setEdits] = useState<Edits>()
  const [progress, setProgress] = useState<BuildProgress>()
  const { products: loaded, knowledge = [], album } = resource.data ?? {}
  if (edits && loaded && edits.base !== loaded) {
    setEdits(
      edits.awaitsPages ? { rows: withBuiltPages(edits.rows, loaded), base: loaded } : undefined,
    )
  }
  const products = edits?.rows ?? loaded ?? []
  const edit = (rows: WebsiteProduct[]) => setEdits({ rows, base: loaded })

  const run = (work: Action) => {
    if (!resource.unavailable) void action.run('操作失败', work)
  }

  const saveList = async (step: Step, rows: WebsiteProduct[], label: string) => {
    checkProductNames(rows)
    const isSaved = await step(() => onSaved(() => sendList(rows)))
    ensure(isSaved, `${label}失败，请重试`)
  }

  /** Runs page builds under the overlay, which ends by showing `done` for a moment. */
  const build = async (
    step: Step,
    write: (step: Step) => Promise<void>,
    end: { failure: string; name: string; shownMs: number },
  ) => {
    try {
      if (!(await step(() => onSaved(write)))) {
        setEdits((last) => last && { ...last, awaitsPages: true })
        resource.reload()
        throw new Error(end.failure)
      }
      setProgress({ name: end.name, percent: 100 })
      await step(() => pause(end.shownMs))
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
      setProgress({ name, percent: 40 })
      const write = async (next: Step) => {
        await next(() => sendList(products))
        await next(() => buildPage(product))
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
      setProgress({ name: due[0].name.trim(), percent: 20 })
      const write = async (next: Step) => {
        if (edits) await next(() => sendList(products))
        for (const [index, product] of due.entries()) {
          const name = `${product.name.trim()}（${index + 1}/${count}）`
          setProgress({ name, percent: Math.round(((index + 1) * 100) / (count + 1)) })
          await next(() => buildPage(product))
        }
      }
      const name = `已同步 ${count} 个产品`
      await build(step, write, { failure: '同步失败，请重试', name, shownMs: SYNCED_SHOWN_MS })
      return `已免费同步 ${count} 个产品的最新品牌知识库内容（0 算力），请前往「统一预览与发布」同步上线。`
    })

  const changed = (keys: readonly string[], change: Partial<WebsiteProduct>) =>
    products.map((product) => (keys.includes(product.key) ? { ...product, ...change } : product))
  const save = (label: string, rows = products) => run((step) => saveList(step, rows, label))

  return {
    resource,
    action,
    products,
    knowledge,
    album,
    progress,
    locked: action.busy || resource.unavailable,
    generate,
    sync,
    save,
    change: (key: string, change: Partial<WebsiteProduct>) => edit(changed([key], change)),
    setVisible: (keys: readonly string[], visible: boolean, label: string) =>
      save(label, changed(keys, { visible })),
    remove: (keys: readonly string[], label: string) =>
      save(
        label,
        products.filter(({ key }) => !keys.includes(key)),
      ),
    unlock: (key: string) =>
      run(async (step) => {
        await saveList(step, changed([key], { generated: false }), '解锁')
        return '已解锁，可重新选择知识库后生成更新'
      }),
    add: (name: string, onAdded: () => void) =>
      run(async (step) => {
        if (products.length >= PRODUCTS_MAX) return
        ensure(name.trim() !== '', '请输入产品名称')
        await saveList(step, [...products, newProduct(name, products)], '新增产品')
        onAdded()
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

function sendList(products: readonly WebsiteProduct[]): Promise<unknown> {
  return ConsoleApi.saveWebsiteCategories(toProductPayload(products))
}

function buildPage({ key, name, knowledgeIds, coverImageId }: WebsiteProduct): Promise<unknown> {
  return ConsoleApi.generateProductPage(key, name.trim(), knowledgeIds, coverImageId)
}
