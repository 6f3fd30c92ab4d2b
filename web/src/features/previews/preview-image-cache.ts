const MAX_ENTRIES = 32
const MAX_CHARACTERS = 24 * 1024 * 1024

/** Data URLs of stored images by their path, so that an image read once shows at once elsewhere. */
export class PreviewImageCache {
  /** The oldest first. */
  private readonly entries = new Map<string, string>()
  private characters = 0

  get(path: string): string | undefined {
    return this.entries.get(path)
  }

  set(path: string, dataUrl: string): void {
    // One image must not push out all others.
    if (dataUrl.length > MAX_CHARACTERS / 2) return
    this.remove(path)
    for (const oldest of this.entries.keys()) {
      const full = this.entries.size >= MAX_ENTRIES
      if (!full && this.characters + dataUrl.length <= MAX_CHARACTERS) break
      this.remove(oldest)
    }
    this.entries.set(path, dataUrl)
    this.characters += dataUrl.length
  }

  private remove(path: string): void {
    this.characters -= this.entries.get(path)?.length ?? 0
    this.entries.delete(path)
  }
}

export const previewImageCache = new PreviewImageCache()
