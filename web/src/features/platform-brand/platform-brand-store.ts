import { useEffect, useState } from 'react'
import { ConsoleApi } from '../../api/index.ts'
import { pageAddress } from '../../session/page-address.ts'
import { onSessionChange } from '../../session/session-store.ts'
import {
  DEFAULT_PLATFORM_BRAND,
  normalizePlatformBrand,
  type PlatformBrand,
} from './platform-brand.ts'

/** Comes after the brand has put its title on the document. */
export const BRAND_EVENT = 'vyr-platform-brand-updated'

/** Brands differ by the host under which the console is opened. */
const platformBrandCacheKey = (): string => `vyr_platform_brand:${new URL(pageAddress()).host}`

/**
 * Holds the brand that the page shows now. The service is asked again whenever the session changes;
 * of several questions under way only the newest one's answer counts.
 */
export class PlatformBrandStore {
  private readonly load: () => Promise<unknown>
  private brand: PlatformBrand | undefined
  private newest: Promise<PlatformBrand> | undefined

  constructor(load: () => Promise<unknown>) {
    this.load = load
  }

  current(): PlatformBrand {
    this.brand ??= readCachedPlatformBrand() ?? DEFAULT_PLATFORM_BRAND
    return this.brand
  }

  apply(record: unknown): PlatformBrand {
    // The answer to a question still under way would bring the old one back.
    this.newest = undefined
    const brand = normalizePlatformBrand(record)
    storePlatformBrand(brand)
    this.brand = brand
    document.title = brand.title
    window.dispatchEvent(new Event(BRAND_EVENT))
    return brand
  }

  /** Never fails: without an answer the brand stays as it is. */
  refresh(force = false): Promise<PlatformBrand> {
    if (this.newest && !force) return this.newest
    const fetching: Promise<PlatformBrand> = this.load()
      .then(
        (record) => (this.newest === fetching ? this.apply(record) : this.current()),
        () => this.current(),
      )
      .finally(() => {
        if (this.newest === fetching) this.newest = undefined
      })
    this.newest = fetching
    return fetching
  }
}

function readCachedPlatformBrand(): PlatformBrand | undefined {
  try {
    const cached = localStorage.getItem(platformBrandCacheKey())
    return cached === null ? undefined : normalizePlatformBrand(JSON.parse(cached))
  } catch {
    return undefined
  }
}

function storePlatformBrand(brand: PlatformBrand): void {
  try {
    if (brand.source === 'default') localStorage.removeItem(platformBrandCacheKey())
    else localStorage.setItem(platformBrandCacheKey(), JSON.stringify(brand))
  } catch {
    // Without a cache the next page load starts from the default brand.
  }
}

const platformBrand = new PlatformBrandStore(() => ConsoleApi.platformBrand())

/** Makes a record that the service returned after a save the brand of every view. */
export const applyPlatformBrand = (record: unknown): PlatformBrand => platformBrand.apply(record)

/** The brand in every view, for whatever may have changed it. */
export const SHOWN_BRAND = { reload: () => void platformBrand.refresh(true) }

export function usePlatformBrand(): PlatformBrand {
  const [brand, setBrand] = useState(() => platformBrand.current())

  useEffect(() => {
    const takeCurrent = () => setBrand(platformBrand.current())
    window.addEventListener(BRAND_EVENT, takeCurrent)
    const stopListening = onSessionChange((why) => {
      if (why !== 'storage') void platformBrand.refresh(true)
    })
    void platformBrand.refresh()
    return () => {
      window.removeEventListener(BRAND_EVENT, takeCurrent)
      stopListening()
    }
  }, [])

  return brand
}
