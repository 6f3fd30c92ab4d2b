import type { PublishingContext } from './publishing-context.ts'

/**
 * A request that is sent again and again under one login. Long lists hardly ever change: what was read
 * from the latest reply stands for as long as the very same bytes come.
 */
export class RepeatedRequest<Reading = unknown> {
  private readonly read: (reply: unknown) => Reading
  private latest: { digest: string; reading: Reading } | undefined

  /** Nobody may change what `read` answers. */
  constructor(read: (reply: unknown) => Reading) {
    this.read = read
  }

  async send({ request }: Pick<PublishingContext, 'request'>, path: string): Promise<Reading> {
    const { latest } = this
    let digest = ''
    const reply = await request(path, {
      recall(received) {
        digest = received
        return latest?.digest === received ? latest : undefined
      },
    })
    if (latest && reply === latest) return latest.reading
    const reading = this.read(reply)
    this.latest = { digest, reading }
    return reading
  }
}
