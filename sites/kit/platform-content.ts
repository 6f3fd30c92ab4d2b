import { createHash } from 'node:crypto'
import type { DraftReturn, SentWriting, Verification, Writing } from './editor-contract.ts'
import { readBody, type PostBody } from './post-body.ts'
import type { SiteTempo } from './site-tempo.ts'

export const SHORTEST_UPLOAD_ID = 21
const OLDER_MS = 40 * 24 * 60 * 60 * 1000

export interface Draft extends Writing {
  /** Digits only. */
  readonly id: string
  readonly accountId: string
  savedAt: Date
}

export type Review = 'pending' | 'passed' | 'rejected' | 'removed'

export interface Post extends Writing {
  /** Digits only; the draft's, where there was one. */
  readonly id: string
  readonly accountId: string
  readonly publishedAt: Date
  /** The public sees it only once it has passed. A test decides by setting this. */
  review: Review
  /** Its public page, in the canonical form. */
  url?: string
}

/** A post in the one form in which tests read those of all platforms. */
export interface PublishedPost extends PostBody {
  url: string | undefined
  title: string
  declaredAI: boolean
  review: Review
  fields: Record<string, unknown>
}

export interface Upload {
  /** 32 hexadecimal digits. The same file gets another one each time. */
  readonly id: string
  readonly name: string
  readonly type: string
  readonly bytes: Uint8Array<ArrayBuffer>
}

/** What was saved and published on a platform. Tests believe this, and never the page. */
export class PlatformContent {
  readonly drafts = new Map<string, Draft>()
  /** Oldest first. What was published twice stands here twice. */
  readonly posts: Post[] = []
  readonly uploads: Upload[] = []
  /** Clicks on a button that publishes, also those that led to nothing. */
  publishClicks = 0
  /** Every request that would change something, like "POST host/path", also the refused ones. */
  readonly writingRequests: string[] = []

  /** How posts begin from now on. */
  review: Review = 'passed'
  /** An author sees the text of a post that hasn't passed, and not only a notice. */
  showsUnreviewedToAuthor = false
  refusesUploads = false
  /** A new editor opens with what somebody left in it. */
  opensOldDraft = false
  /** Whoever loads an editor again finds what they had written, unless its page knows that it is out. */
  keepsDraft = false
  /** Whatever is written is saved, and comes back like this into the next editor, in any browser. */
  returnsDraft: DraftReturn | undefined
  /** What was left unsent. */
  left: SentWriting | null = null
  /** When a challenge comes. Once a person has passed it, this is 'none' again. */
  verification: Verification = 'none'
  /** The page adds a sentence to the body when the mouse goes down on the button that publishes. */
  changesBeforeClick = false
  /** What whoever publishes is told, and no post goes out. */
  refusal: string | undefined
  /** The post goes out, but its editor never hears of it. */
  losesPublishAnswer = false
  /** Whoever posts a title again is led to the first post. */
  refusesDuplicates = false
  /** Without it the platform answers at once, and lists what it has published. */
  tempo: SiteTempo | undefined

  /** Titles of what every account wrote long ago. Only management lists show these posts. */
  readonly olderTitles: string[] = []

  private readonly clock: () => number
  private lastId = 700_000_000

  constructor(clock: () => number) {
    this.clock = clock
  }

  saveDraft(accountId: string, writing: Writing, id = this.nextId()): Draft {
    const draft = { ...writing, id, accountId, savedAt: new Date(this.clock()) }
    this.drafts.set(id, draft)
    return draft
  }

  publish(accountId: string, writing: Writing, id = this.nextId()): Post {
    const { review } = this
    const post = { ...writing, id, accountId, publishedAt: new Date(this.clock()), review }
    this.posts.push(post)
    this.drafts.delete(id)
    this.left = null
    return post
  }

  /** Oldest first. Images stand as the SHA-256 of the bytes that were uploaded. */
  published(): PublishedPost[] {
    const identify = (address: string) => {
      const upload = this.findUpload(address)
      return upload ? createHash('sha256').update(upload.bytes).digest('hex') : address
    }
    return this.posts.map(({ url, title, body, declaredAI = false, review, fields = {} }) => ({
      url,
      title,
      ...readBody(body, identify),
      declaredAI,
      review,
      fields,
    }))
  }

  /** Newest first, as management lists show them. */
  postsOf(accountId: string): Post[] {
    const publishedAt = new Date(this.clock() - OLDER_MS)
    const older = this.olderTitles.map((title, index): Post => {
      const body = `<p>${title}</p>`
      return {
        id: String(600_000_000 + index),
        accountId,
        title,
        body,
        publishedAt,
        review: 'passed',
      }
    })
    const own = this.posts.filter((post) => post.accountId === accountId && this.isListed(post))
    return [...own.toReversed(), ...older]
  }

  private isListed(post: Post): boolean {
    return this.clock() - post.publishedAt.getTime() >= (this.tempo?.listingMs(post.id) ?? 0)
  }

  /** An upload's addresses hold its id, or as much of it as the platform has room for. */
  findUpload(address: string): Upload | undefined {
    return this.uploads.find(({ id }) => address.includes(id.slice(0, SHORTEST_UPLOAD_ID)))
  }

  findPost(id: string): Post | undefined {
    return this.posts.findLast((post) => post.id === id)
  }

  /** Undefined while the platform refuses uploads. */
  async upload(file: File): Promise<Upload | undefined> {
    if (this.refusesUploads) return undefined
    const bytes = new Uint8Array(await file.arrayBuffer())
    const id = createHash('md5').update(this.nextId()).digest('hex')
    const upload = { id, name: file.name, type: file.type, bytes }
    this.uploads.push(upload)
    return upload
  }

  /** An id for a platform whose own have another shape can be made from this one. */
  nextId(): string {
    this.lastId += 1
    return String(this.lastId)
  }
}
