import { randomUUID } from 'node:crypto'
import { isDeepStrictEqual } from 'node:util'
import type { ImageUploadFailure, ImageUploadResult } from '../window-contract.ts'
import { DocumentWatch, type DocumentEvent } from './document-watch.ts'
import type { DocumentIdentity, EditorDocument } from './editor-document.ts'
import type { ImageFile } from './image-file.ts'
import { UploadFault } from './upload-fault.ts'

/** One image that is meant for one document, from its arming until its result is fixed. */
export class ArmedImage {
  /** Names the image towards the page. */
  readonly uploadId = randomUUID()
  readonly file: ImageFile
  /** Resolves with the first result. */
  readonly settled: Promise<void>

  private readonly document: EditorDocument
  private bound: { identity: DocumentIdentity; watch: DocumentWatch } | undefined
  private outcome: ImageUploadResult | undefined
  private revocation: ImageUploadFailure | undefined
  private resolve!: () => void

  constructor(file: ImageFile, document: EditorDocument) {
    this.file = file
    this.document = document
    this.settled = new Promise((resolve) => {
      this.resolve = resolve
    })
  }

  /** Undefined while it is open. A revocation overrules even a delivery. */
  get result(): ImageUploadResult | undefined {
    return this.revocation ? { uploaded: false, reason: this.revocation } : this.outcome
  }

  get isRevoked(): boolean {
    return this.revocation !== undefined
  }

  get identity(): DocumentIdentity | undefined {
    return this.bound?.identity
  }

  /** Takes the document that the window shows now as the image's. */
  async bind(historyLimitMs: number | undefined): Promise<void> {
    const { identity } = await this.document.batch(() => this.document.readIdentity())
    const onChanged = () => this.revoke('document-changed')
    this.bound = { identity, watch: new DocumentWatch({ identity, historyLimitMs, onChanged }) }
    this.check()
  }

  hear(method: string, event: DocumentEvent): void {
    if (!this.isRevoked) this.bound?.watch.hear(method, event)
  }

  navigationStarted(address: string, inPlace: boolean): void {
    this.bound?.watch.navigationStarted(address, inPlace)
  }

  settle(result: ImageUploadResult): void {
    this.outcome ??= result
    this.resolve()
  }

  revoke(reason: ImageUploadFailure): void {
    this.revocation ??= reason
    this.bound?.watch.endCycle()
    this.resolve()
  }

  /** Fails unless the image may go into the page at this very moment. */
  check(): void {
    if (this.revocation) throw new UploadFault(this.revocation)
    if (this.bound?.watch.isUndecided) throw new UploadFault('document-changed')
  }

  /** As `check`, once it is known what the page's change of its history was. */
  async checkWhenDecided(): Promise<void> {
    await this.bound?.watch.decided()
    if (this.revocation) throw new UploadFault(this.revocation)
  }

  /** Runs queries in the image's own document; they get the id of its root. */
  inDocument<T>(queries: (documentNodeId: number) => Promise<T>): Promise<T> {
    return this.document.batch(async () => {
      await this.checkWhenDecided()
      const { identity, nodeId } = await this.document.readIdentity()
      if (!isDeepStrictEqual(identity, this.identity)) this.revoke('document-changed')
      await this.checkWhenDecided()
      return queries(nodeId)
    })
  }

  /** Asks the browser whether the window still shows the image's document. */
  verify(): Promise<void> {
    return this.inDocument(async () => {})
  }
}
