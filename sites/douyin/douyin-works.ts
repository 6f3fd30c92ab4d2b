import { html, raw } from 'hono/html'
import { DOUYIN } from '../../desktop/electron/core/settings/platforms.ts'
import type { Writing } from '../kit/editor-contract.ts'
import { escapeHtml } from '../kit/escape-html.ts'
import type { SitePage } from '../kit/page-look.ts'
import type { Post, Review } from '../kit/platform-content.ts'
import { addEditorActions, editorData } from '../platform-editor.ts'
import type { Login, PlatformModel } from '../platform-model.ts'
import type { PlatformSite } from '../platform-site.ts'
import {
  COVER_PATH,
  CREATE_PATH,
  MANAGER_PATH,
  UPLOAD_PATH,
  WORK_LIST_PATH,
  type WorkFields,
} from './page/work-contract.ts'

const { creatorHost, workHost, contentDomains } = DOUYIN
const FILE_HOST = `p3-sign.${contentDomains[0]}`
/** Makes the nineteen digits of a work out of its post's id. No JSON number holds them. */
const ID_PREFIX = '7400000000'
const STATUS_VALUES: Record<Review, number> = {
  passed: 102,
  pending: 141,
  rejected: 144,
  removed: 140,
}

/** The ways to publish show only while the mouse is on their button. */
const HOME_LOOK = raw(`<style>
  .master-button { width: 160px }
  .master-button:not(:hover) > ul { display: none }
</style>`)

const VARIANTS = [
  'guide-popover',
  'two-file-inputs',
  'second-confirmation',
  'cover-required',
  'cover-tip',
  'transcoding-fails',
  'private',
  'redesigned',
  'result-link',
  'other-public-text',
]

/** The upload and its form, the content manager with its list, and the public works. */
export function addWorks(site: PlatformSite, model: PlatformModel): void {
  const { content, variants } = model
  const creatorPage = (script: string, { account }: Login): SitePage => ({
    title: '抖音创作者中心',
    body: html`<header>
        <div class="brand">抖音创作者中心</div>
        <nav><a href="${UPLOAD_PATH}">作品发布</a><a href="${MANAGER_PATH}">作品管理</a></nav>
        <p>当前账号：<b id="account">${account.name}</b></p>
      </header>
      <main></main>`,
    script: `douyin/page/${script}.ts`,
    data: editorData(model, VARIANTS),
  })

  site.memberRoute(`/${creatorHost}/creator-micro/home`, (_c, { account }) => ({
    title: '抖音创作者中心',
    head: HOME_LOOK,
    body: html`<div class="master-button">
        <button onclick="location.assign('${UPLOAD_PATH}')">高清发布</button>
        <ul>
          <li onclick="location.assign('${UPLOAD_PATH}?default-tab=3')">发布图文</li>
        </ul>
      </div>
      <nav><a href="/creator-micro/home">首页</a><a href="${MANAGER_PATH}">作品管理</a></nav>
      <p>当前账号：<b id="account">${account.name}</b></p>`,
  }))
  site.memberRoute(`/${creatorHost}${UPLOAD_PATH}`, (_c, login) => creatorPage('upload', login))
  // The form lives only in the document that took the files.
  site.routes.get(`/${creatorHost}/creator-micro/content/post/*`, (c) => c.redirect(UPLOAD_PATH))
  site.memberRoute(`/${creatorHost}${MANAGER_PATH}`, (_c, login) => creatorPage('manager', login))
  site.routes.get(`/${creatorHost}${WORK_LIST_PATH}`, (c) => {
    const { login } = c.var
    c.header('cache-control', 'no-store')
    if (!login) return c.json({ status_code: 8, status_msg: '用户未登录' })
    const works = content.postsOf(login.account.id)
    const isPrivate = variants.has('private')
    return c.json({ status_code: 0, aweme_list: works.map((post) => listed(post, isPrivate)) })
  })
  site.routes.get(`/${creatorHost}${COVER_PATH}`, (c) => c.json({ status_code: 0 }))
  addEditorActions(site, model, {
    host: creatorHost,
    imageAddress: ({ id }) => `https://${FILE_HOST}/tos-cn-i/${id}`,
    postAddress: (post) =>
      `https://${workHost}/${fieldsOf(post).kind === 'video' ? 'video' : 'note'}/${workId(post)}`,
    toPost,
    ownRequest: {
      path: CREATE_PATH,
      tells: (post) => ({ status_code: 0, aweme: { aweme_id: workId(post) } }),
    },
  })
  site.uploadedFiles(`/${FILE_HOST}/*`)
  for (const kind of ['note', 'video']) {
    site.postPages(
      `/${workHost}/${kind}/:id`,
      (post) => workPage(post, variants.has('other-public-text')),
      (c) => c.req.param('id')?.slice(ID_PREFIX.length),
    )
  }
}

const workId = ({ id }: Post) => ID_PREFIX + id
const NO_FIELDS: WorkFields = {
  kind: 'image',
  caption: '',
  gallery: [],
  video: '',
  cover: '',
  music: '',
}
const fieldsOf = ({ fields }: Writing): WorkFields => ({ ...NO_FIELDS, ...fields })

function toPost(writing: Writing): Writing {
  const { gallery, caption } = fieldsOf(writing)
  const images = gallery.map((address) => `<img src="${address}">`)
  const lines = caption.split('\n').map((line) => `<p>${escapeHtml(line)}</p>`)
  return { ...writing, body: [...images, ...lines].join('') }
}

function listed(post: Post, isPrivate: boolean): object {
  const { title, review, publishedAt } = post
  const { kind, caption, gallery } = fieldsOf(post)
  return {
    aweme_id: workId(post),
    aweme_type: kind === 'video' ? 4 : 68,
    create_time: Math.floor(publishedAt.getTime() / 1000),
    item_title: title,
    desc: caption ? `${title}。${caption}` : title,
    images: kind === 'video' ? null : gallery.map((address) => ({ url_list: [address] })),
    status_value: STATUS_VALUES[review],
    status: {
      in_reviewing: review === 'pending',
      reviewed: review === 'pending' ? 0 : 1,
      is_prohibited: review === 'rejected',
      is_delete: review === 'removed',
      is_private: isPrivate,
    },
  }
}

function workPage(post: Post, showsOtherText: boolean): SitePage {
  const { caption, gallery, video } = fieldsOf(post)
  // The platform sets the text anew: one line, with its own punctuation.
  const text = (showsOtherText ? '另一件作品的描述' : caption || post.title)
    .replaceAll('\n', ' ')
    .replaceAll('，', ',')
  return {
    title: `${post.title} - 抖音`,
    body: html`<h1>${post.title}</h1>
      <div data-e2e="detail-desc">${text}</div>
      ${video ? raw(`<video controls src="${video}"></video>`) : ''}
      ${gallery.map((address) => html`<img src="${address}" />`)}`,
  }
}
