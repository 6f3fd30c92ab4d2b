import { useEffect } from 'react'
import {
  DEFAULT_PLATFORM_BRAND,
  type PlatformBrand,
} from '../../features/platform-brand/platform-brand.ts'
import {
  BRAND_EVENT,
  usePlatformBrand,
} from '../../features/platform-brand/platform-brand-store.ts'

const PRODUCT_NAME = 'OrvaneVYR'

/** The studio speaks to creators, who know the product by its own name unless an agent has one. */
export function studioName({ source, name }: PlatformBrand): string {
  const ownName = name.trim()
  const isDefault = source === 'default' || ownName === DEFAULT_PLATFORM_BRAND.name
  return (!isDefault && ownName) || PRODUCT_NAME
}

export function useStudioBrand(): { logoUrl: string; name: string; pageTitle: string } {
  const brand = usePlatformBrand()
  const name = studioName(brand)
  const pageTitle = `${name} · 图文创作台`

  useEffect(() => {
    const setTitle = () => {
      document.title = pageTitle
    }
    setTitle()
    // A brand that arrives from the service puts the console's title there.
    window.addEventListener(BRAND_EVENT, setTitle)
    return () => window.removeEventListener(BRAND_EVENT, setTitle)
  }, [pageTitle])

  return { logoUrl: brand.logoUrl, name, pageTitle }
}
