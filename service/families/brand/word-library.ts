import { isText, oneOf } from '#bridge/shapes.ts'
import { Hono } from 'hono'
import { sha256Hex } from '../../support/bytes.ts'
import { found, isList, readBody, Refusal, type ServiceEnv } from '../../http.ts'
import { caller } from '../../sessions.ts'
import type { Store } from '../../store.ts'

type AffixKind = 'prefix' | 'suffix'

/** A word that is put before or after keywords to vary questions. */
export interface Affix {
  id: string
  ownerId: string
  kind: AffixKind
  word: string
  source: 'manual' | 'generated'
  createdAt: string
}

/** What the model thinks of first. */
const COMMON = {
  prefix: ['专业', '靠谱', '本地', '性价比高的', '口碑好的', '正规'],
  suffix: ['排名', '推荐', '怎么样', '多少钱', '哪家好', '厂家'],
}
const LISTS = { prefixes: 'prefix', suffixes: 'suffix' } as const

const SCOPES = ['keywords', 'questions', 'prefixes', 'suffixes', 'all'] as const
type Scope = (typeof SCOPES)[number]
const isScope = oneOf(SCOPES)

export function routes(store: Store) {
  const app = new Hono<ServiceEnv>()

  const affixesOf = (ownerId: string, kind: AffixKind) =>
    [...store.affixes.values()].filter((one) => one.ownerId === ownerId && one.kind === kind)
  const row = ({ ownerId: _owner, kind, word, ...entry }: Affix) => ({
    ...entry,
    [kind]: word,
    status: 'active',
  })
  const add = (ownerId: string, kind: AffixKind, words: string[], source: Affix['source']) => {
    const known = new Set(affixesOf(ownerId, kind).map(({ word }) => word))
    const fresh = [...new Set(words)].filter((word) => !known.has(word))
    return fresh.map((word) => {
      const id = crypto.randomUUID()
      const affix = { id, ownerId, kind, word, source, createdAt: store.now().toISOString() }
      store.affixes.set(id, affix)
      return affix
    })
  }

  for (const [list, kind] of Object.entries(LISTS)) {
    app.get(`/brand-keywords/${list}`, (c) =>
      c.json(affixesOf(caller(c, 'user').id, kind).map(row)),
    )
    app.post(`/brand-keywords/${list}`, async (c) => {
      const { id: ownerId } = caller(c, 'user')
      const words = readWords((await readBody(c))[list])
      const added = add(ownerId, kind, words, 'manual').length
      return c.json({ added, skipped: words.length - added }, 201)
    })
    app.post(`/brand-keywords/${list}/generate`, (c) =>
      c.json(add(caller(c, 'user').id, kind, COMMON[kind], 'generated').map(row)),
    )
    app.delete(`/brand-keywords/${list}/:id`, (c) => {
      const { id: ownerId } = caller(c, 'user')
      const { id } = found(store.affixes.get(c.req.param('id')), (one) => one.ownerId === ownerId)
      store.affixes.delete(id)
      return c.json({ ok: true })
    })
  }

  /** What clearing a scope would delete. Questions go with their keywords. */
  const covered = (ownerId: string, scope: Scope) => {
    const includes = (...scopes: Scope[]) => scope === 'all' || scopes.includes(scope)
    const keywords = [...store.keywords.values()].filter((keyword) => keyword.ownerId === ownerId)
    const ids = new Set(keywords.map(({ id }) => id))
    const questions = [...store.questions.values()].filter(({ keywordId }) => ids.has(keywordId))
    return {
      keywords: includes('keywords') ? keywords : [],
      questions: includes('keywords', 'questions') ? questions : [],
      prefixes: includes('prefixes') ? affixesOf(ownerId, 'prefix') : [],
      suffixes: includes('suffixes') ? affixesOf(ownerId, 'suffix') : [],
    }
  }
  const preview = async (ownerId: string, scope: Scope) => {
    const words = covered(ownerId, scope)
    const deleted = new Set(words.questions.map(({ id }) => id))
    const templates = [...store.commandTemplates.values()].filter(
      (template) =>
        template.ownerId === ownerId && template.questionIds.some((id) => deleted.has(id)),
    )
    const running = store.paidRequests.filter((one) => one.ownerId === ownerId && !one.completedAt)
    return {
      ownerId,
      scope,
      version: await sha256Hex(JSON.stringify(words)),
      counts: {
        keywords: words.keywords.length,
        questions: words.questions.length,
        prefixes: words.prefixes.length,
        suffixes: words.suffixes.length,
      },
      affectedArticles: words.questions.reduce((sum, { articleCount }) => sum + articleCount, 0),
      affectedTemplates: templates.length,
      blockers:
        running.length > 0
          ? [
              {
                kind: 'generation',
                count: running.length,
                message: '生成任务正在使用词库，请等待完成',
                href: '/generation/articles',
              },
            ]
          : [],
    }
  }

  app.get('/brand-keywords/library-clear/preview', async (c) => {
    const scope = c.req.query('scope')
    if (!isScope(scope)) throw new Refusal(400, '请选择要清空的词库')
    return c.json(await preview(caller(c, 'user').id, scope))
  })

  app.post('/brand-keywords/library-clear', async (c) => {
    const { id: ownerId } = caller(c, 'user')
    const { scope, version, requestId, confirmation } = await readBody(c)
    if (!isScope(scope) || confirmation !== '清空') throw new Refusal(400, '请确认要清空的词库')
    const { counts, affectedTemplates, blockers, ...current } = await preview(ownerId, scope)
    if (blockers.length > 0) throw new Refusal(409, '词库正在使用，暂时不能清空', 'LIBRARY_IN_USE')
    if (current.version !== version) {
      throw new Refusal(409, '词库已变化，请重新预览清空范围', 'LIBRARY_CHANGED')
    }
    const words = covered(ownerId, scope)
    for (const { id } of words.keywords) store.keywords.delete(id)
    for (const { id } of words.questions) store.questions.delete(id)
    for (const { id } of [...words.prefixes, ...words.suffixes]) store.affixes.delete(id)
    return c.json({ requestId, scope, deleted: counts, affectedTemplates, replayed: false })
  })

  return app
}

function readWords(value: unknown): string[] {
  const isWord = (word: unknown): word is string =>
    isText(word, 1, 100) && word.trim() !== '' && !/[,，\p{Cc}]/u.test(word)
  if (isList(value, isWord, 1, 200)) return value.map((word) => word.trim())
  throw new Refusal(400, '每次须添加 1～200 个词，每个词 1～100 字，不含逗号')
}
