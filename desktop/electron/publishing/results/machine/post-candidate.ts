import type { PublicAddressRule } from '../result-source.ts'

/** How long after its click a row may take to open its post. */
export const OPENING_MS = 10_000

export interface PostCandidateOptions {
  knownUrl: string | undefined
  publicUrl: PublicAddressRule
  detail: PublicAddressRule | undefined
  verify: () => unknown
  now: () => number
}

/**
 * The one public address that may prove the post. The page itself can bring up another only just
 * after our click on the post's row: a link, a redirect or a person leads to other people's posts.
 */
export class PostCandidate {
  url: string | undefined

  private readonly options: PostCandidateOptions
  /** What the detail route stands for that the gate has let through. */
  private detailUrl: string | undefined
  private openingUntil = 0

  constructor(options: PostCandidateOptions) {
    this.options = options
    this.url = options.knownUrl
  }

  get isOpening(): boolean {
    return this.options.now() < this.openingUntil
  }

  beginOpening(): void {
    this.openingUntil = this.options.now() + OPENING_MS
  }

  endOpening(): void {
    this.openingUntil = 0
  }

  isShownAt(address: string): boolean {
    return this.options.publicUrl(address) === this.url
  }

  /**
   * A post that proves nothing: it isn't the row's, has come up too long after our click to be taken for
   * it, or somebody else has opened it.
   */
  isStrayAt(address: string): boolean {
    return this.isGated(address) && !this.isShownAt(address)
  }

  /** With `admits`, the navigation gate of a window of our own. */
  isGated(address: string): boolean {
    const { publicUrl, detail } = this.options
    return Boolean(publicUrl(address) ?? detail?.(address))
  }

  async admits(address: string): Promise<boolean> {
    const { publicUrl, detail, verify } = this.options
    const detailUrl = detail?.(address)
    if (detailUrl && this.isOpening) {
      await verify()
      this.detailUrl = detailUrl
      return true
    }
    const url = publicUrl(address)
    if (!url || (url !== this.url && !this.isOpening)) return false
    await verify()
    this.url = url
    return true
  }

  /** An adapter's window asks its own gate, so here we only see where our click has led. */
  noteArrival(address: string): void {
    if (!this.isOpening) return
    this.url ??= this.options.publicUrl(address) ?? undefined
    this.detailUrl = this.options.detail?.(address) ?? undefined
  }

  /** The public address behind a detail route that our click has opened. */
  behindDetail(address: string): string | undefined {
    return this.options.detail?.(address) === this.detailUrl ? this.detailUrl : undefined
  }

  /** The post is another task's. Only the list can lead to ours. */
  refuse(): void {
    this.url = undefined
    this.endOpening()
  }

  adopt(url: string): void {
    this.url = url
    this.detailUrl = undefined
  }
}
