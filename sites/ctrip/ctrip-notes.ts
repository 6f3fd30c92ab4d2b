/*
 * Registers the composer, the management list and the public pages for picture-text notes. The
 * composer's writing is checked, then turned into one HTML body with the gallery images first and
 * the text paragraphs after them. The desktop page prints that body whole, while the mobile page
 * splits it where the text begins, so it relies on this order. Variants of the model decide which
 * addresses images and posts get.
 */
import { html, raw } from 'hono/html'
import { CTRIP } from '../../desktop/electron/core/settings/platforms.ts'
import { beijingTime } from '../kit/beijing-time.ts'
import type { Writing } from '../kit/editor-contract.ts'
import { escapeHtml } from '../kit/escape-html.ts'
import type { Html, SitePage } from '../kit/page-look.ts'
import { SHORTEST_UPLOAD_ID, type Post } from '../kit/platform-content.ts'
import { REVIEW_WORDS } from '../kit/review-words.ts'
import { addEditorActions, editorData } from '../platform-editor.ts'
import type { PlatformModel } from '../platform-model.ts'
import type { PlatformSite } from '../platform-site.ts'

const { creatorHost, noteHost, mobileHost, previewImageHost, canonicalImageHost } = CTRIP
const MOBILE_NOTE = `/${mobileHost}/webapp/you/community/detail`
const MOST_TITLE_UNITS = 20

const VARIANTS = [
  'confirm-dialog',
  'entry-button',
  'preview-addresses',
  'success-panel',
  'opens-travel-note',
  'place-unknown',
  'place-twice',
]

/** Picture-text notes: their composer, the management list and both public forms. */
export function addNotes(site: PlatformSite, model: PlatformModel): void {
  const { content, variants } = model
  const travelNote = ({ id }: Post) => `https://${noteHost}/travels/china110000/${id}.html`
  // Decides where a card leads: to the public travel note in one variant, otherwise to the detail
  // page on the creator host.
  const opens = (post: Post) =>
    variants.has('opens-travel-note')
      ? travelNote(post)
      : `/publish/detail?articleId=${post.id}&articleType=1`

  site.memberRoute(`/${creatorHost}/publish/publishPictureText`, () => ({
    title: '写图文 - 携程内容中心',
    script: 'ctrip/page/composer.ts',
    data: editorData(model, VARIANTS),
  }))
  addEditorActions(site, model, {
    host: creatorHost,
    imageAddress({ id }) {
      // The image's name is the start of its id, cut to a fixed length. Both address forms carry
      // it at the start of their last segment, so toPost can recover it from either.
      const name = id.slice(0, SHORTEST_UPLOAD_ID)
      return variants.has('preview-addresses')
        ? `https://${previewImageHost}/target/${name}_W_800_10000_Q90.png`
        : `https://${canonicalImageHost}/images/${name}.png`
    },
    postAddress: (post) =>
      variants.has('opens-travel-note')
        ? travelNote(post)
        : `https:/${MOBILE_NOTE}?articleId=${post.id}`,
    objection,
    toPost,
  })
  site.uploadedFiles(`/${previewImageHost}/*`)
  site.uploadedFiles(`/${canonicalImageHost}/*`)

  // The cards are turned into strings because they travel as data for the page's script, not as
  // part of the body.
  site.memberRoute(`/${creatorHost}/publish/contentManagement`, (_c, { account }) => ({
    title: '内容管理 - 携程内容中心',
    body: html`<h1>内容管理</h1>`,
    script: 'ctrip/page/management.ts',
    data: content.postsOf(account.id).map((post) => String(card(post, opens(post)))),
  }))
  site.memberRoute(`/${creatorHost}/publish/detail`, (c, { account }) => {
    // Searches only the member's own posts, so another account's article id ends on the not-found
    // page.
    const post = content.postsOf(account.id).find(({ id }) => id === c.req.query('articleId'))
    return post ? notePage(post) : { title: '内容不存在', body: html`<h1>内容不存在</h1>` }
  })
  // The last path segment carries a file ending that isn't part of the id: 42.html looks up post
  // 42.
  site.postPages(`/${noteHost}/travels/:slug/:file`, notePage, (c) =>
    c.req.param('file')?.replace(/\.html$/u, ''),
  )
  site.postPages(MOBILE_NOTE, mobileNotePage, (c) => c.req.query('articleId'))
}

/**
 * Returns the first complaint, or undefined if the note may be published. The place check also
 * proves that fields exists, which the last line relies on.
 */
function objection({ title, fields }: Writing): string | undefined {
  // Length counts UTF-16 units, so many emoji take two. Twenty units pass and twenty-one are
  // refused.
  if (title.length > MOST_TITLE_UNITS) return `标题最多 ${MOST_TITLE_UNITS} 个字`
  if (!fields?.place) return '请添加地点'
  return fields.date ? undefined : '请选择拍摄时间'
}

/** A note is its gallery, followed by plain text. */
function toPost({ body, fields, ...writing }: Writing): Writing {
  // Needs a gallery array in fields, even if it is an empty one. The gallery is taken out here
  // because its images move into the body; the remaining facts stay with the post.
  const { gallery, ...facts } = fields as { gallery: string[] }
  const images = gallery.map((address) => {
    // If the fixed length were 4, abcd_W_800_10000_Q90.png and abcd.png would both give abcd, so
    // preview addresses end up on the canonical host.
    const name = address.split('/').at(-1)?.slice(0, SHORTEST_UPLOAD_ID)
    return `<img src="https://${canonicalImageHost}/images/${name}.png">`
  })
  // The pages print the body raw, so the text has to be escaped here. Even an empty text gives one
  // paragraph, which guarantees the mark that mobileNotePage searches for.
  const lines = body.split('\n').map((line) => `<p>${escapeHtml(line)}</p>`)
  return { ...writing, body: [...images, ...lines].join(''), fields: facts }
}

/**
 * The anchor has no href and leads nowhere by itself; its target is only noted in data-opens.
 */
function card({ title, review, publishedAt }: Post, opens: string): Html {
  const rejection = html`<div class="not-approved-bg"><span class="text">审核未通过</span></div>`
  return html`<div class="c-m-c-container post-card">
    <div class="right-container">
      <div class="top-title-bg"><a class="title" data-opens="${opens}">${title}</a></div>
      <div class="publish-status muted">
        <span class="date">${beijingTime(publishedAt)}</span>
        <span class="status">${REVIEW_WORDS[review]}</span>
      </div>
      ${review === 'rejected' ? rejection : ''}
    </div>
  </div>`
}

function notePage({ title, body }: Post): SitePage {
  return {
    title: `${title} - 携程攻略`,
    body: html`<h1>${title}</h1>
      <article>${raw(body)}</article>`,
  }
}

function mobileNotePage({ title, body }: Post): SitePage {
  // Everything before the first paragraph is gallery. In <img src="a"><p>Hi</p> the text starts at
  // 13, so the image goes left and the paragraph right.
  const textStart = body.indexOf('<p>')
  return {
    title: `${title} - 携程旅行`,
    head: html`<style>
      .detail-container {
        display: grid;
        grid-template-columns: 1fr 1fr;
        gap: 24px;
      }
      .flex-column {
        display: flex;
        flex-direction: column;
      }
      .user-name-title {
        font-size: 20px;
        font-weight: 700;
      }
    </style>`,
    body: html`<div class="detail-container">
      <div class="left">${raw(body.slice(0, textStart))}</div>
      <div class="right flex-column">
        <span class="user-name-title">${title}</span>
        <span class="content">${raw(body.slice(textStart))}</span>
      </div>
    </div>`,
  }
}
