import {
  EDITOR_PATHS,
  type EditorData,
  type PublishAnswer,
  type SentWriting,
  type Writing,
} from './kit/editor-contract.ts'
import type { Post, Upload } from './kit/platform-content.ts'
import { AnswerLost } from './kit/site.ts'
import type { PlatformModel } from './platform-model.ts'
import type { PlatformSite } from './platform-site.ts'

export interface EditorRules {
  host: string
  imageAddress: (upload: Upload) => string
  postAddress: (post: Post) => string
  /** What the platform says against a writing that has a title and a body, if anything. */
  objection?: (writing: Writing) => string | undefined
  /** For an editor that doesn't write HTML. */
  toPost?: (writing: Writing) => Writing
  /** For a platform whose own request is watched: its path, and what its answer says of the post. */
  ownRequest?: { path: string; tells: (post: Post) => object }
}

const OLD_DRAFT = { title: '上次没写完的草稿', body: '这是作者自己留下的文字。' }

/** What an editor's page starts from. `known` are the variants that this platform has. */
export function editorData(
  { content, variants }: PlatformModel,
  known: readonly string[],
  saved?: SentWriting,
): EditorData {
  // A test with a misspelt variant would pass without having met it.
  const unknown = [...variants].find((variant) => !known.includes(variant))
  if (unknown) throw new Error(`this platform has no variant "${unknown}"`)
  const { returnsDraft } = content
  const left = returnsDraft && !saved ? content.left : null
  const old = content.opensOldDraft ? OLD_DRAFT : { title: '', body: '' }
  return {
    draft: saved ?? (returnsDraft === 'at-once' ? left : null) ?? old,
    variants: [...variants],
    challenged: content.verification === 'on-opening',
    changesBeforeClick: content.changesBeforeClick,
    keepsDraft: content.keepsDraft,
    returnsDraft,
    left,
  }
}

/** Adds what stands behind every editor, obeying the switches of the platform's content. */
export function addEditorActions(
  site: PlatformSite,
  { content }: PlatformModel,
  rules: EditorRules,
): void {
  const { host, imageAddress, postAddress, objection, ownRequest } = rules
  const { toPost = (writing) => writing } = rules

  async function publish(
    accountId: string,
    { id, ...writing }: SentWriting,
  ): Promise<PublishAnswer> {
    if (content.verification !== 'none') return { outcome: 'challenged' }
    const written = writing.title.trim() && writing.body.trim()
    const message = content.refusal ?? (written ? objection?.(writing) : '请填写标题和正文')
    if (message) return { outcome: 'refused', message }
    const first = content.posts.find(({ title }) => title === writing.title)
    if (first?.url && content.refusesDuplicates) {
      return { outcome: 'duplicate', title: first.title, url: first.url }
    }
    const post = content.publish(accountId, toPost(writing), id)
    post.url = postAddress(post)
    await content.tempo?.whilePublishing(post.id)
    if (content.losesPublishAnswer) throw new AnswerLost()
    return { outcome: 'published', url: post.url, ...ownRequest?.tells(post) }
  }

  site.action(`/${host}${ownRequest?.path ?? EDITOR_PATHS.publish}`, async (c, { account }) =>
    c.json(await publish(account.id, await c.req.json<SentWriting>())),
  )
  site.action(`/${host}${EDITOR_PATHS.draft}`, async (c, { account }) => {
    const { id, ...writing } = await c.req.json<SentWriting>()
    return c.json(content.saveDraft(account.id, writing, id).id)
  })
  site.action(`/${host}${EDITOR_PATHS.image}`, async (c) => {
    const { image } = await c.req.parseBody()
    const upload = image instanceof File ? await content.upload(image) : undefined
    return upload ? c.json(imageAddress(upload)) : c.json('上传失败', 400)
  })
  site.routes.post(`/${host}${EDITOR_PATHS.left}`, async (c) => {
    content.left = await c.req.json<SentWriting | null>()
    return c.json(true)
  })
  site.routes.post(`/${host}${EDITOR_PATHS.challengePassed}`, (c) => {
    content.verification = 'none'
    return c.json(true)
  })
}
