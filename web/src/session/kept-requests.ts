import { readTabRecord, writeTabRecord } from './tab-storage.ts'

/**
 * What a tab keeps of requests that must not happen twice, from before they are sent until it is known
 * what became of them. It outlasts the page and a reload.
 */
export class KeptRequests<T> {
  private readonly storageKey: string
  private readonly parse: (stored: unknown) => T

  constructor(storageKey: string, parse: (stored: unknown) => T) {
    this.storageKey = storageKey
    this.parse = parse
  }

  /** As they stand now, whichever page has changed them. Nothing if there are none that can be read. */
  read(): T | undefined {
    return readTabRecord(this.storageKey, this.parse)
  }

  /** To be called before sending. A tab that can't keep them sends nothing: then this throws. */
  keep(requests: T): void {
    if (writeTabRecord(this.storageKey, requests)) return
    throw new Error('浏览器无法暂存本次操作，请求未发送，请检查存储设置后重试')
  }

  /** Leaves what is still open. One that can't be forgotten is only asked for once more. */
  settle(open?: T): void {
    writeTabRecord(this.storageKey, open)
  }
}
