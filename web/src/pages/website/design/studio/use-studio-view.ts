import { useState } from 'react'
import type { OpeningPlace } from '../../preview/frame-document.ts'
import type { WebsiteDesign } from '../model/design.ts'

export type StudioView = ReturnType<typeof useStudioView>

interface PageView {
  slug: string
  /** By position, so that what is open stays put when modules change places. */
  openModules: number[]
  /** The knowledge that is shown beside a module. */
  compared?: { index: number; id: string }
  /** What was edited last: every new rendering opens there. */
  openAt?: OpeningPlace
}

/** Where in the draft the user is. What belongs to one page starts afresh with the next. */
export function useStudioView({ pages }: WebsiteDesign) {
  const [view, setView] = useState<PageView>({ slug: 'home', openModules: [0] })
  const [device, setDevice] = useState('computer')
  const page = pages.find(({ slug }) => slug === view.slug)
  const showPage = (slug: string, openModule = 0) => setView({ slug, openModules: [openModule] })
  if (!page && view.slug !== 'home') showPage('home')

  const change = (changes: Partial<PageView>) => setView((last) => ({ ...last, ...changes }))
  return {
    ...view,
    page: page ?? pages[0],
    device,
    setDevice,
    change,
    setSlug: (slug: string) => {
      if (slug !== view.slug) showPage(slug)
    },
    openModule: (slug: string, index: number) => {
      if (slug === view.slug) change({ openModules: [...view.openModules, index] })
      else showPage(slug, index)
    },
  }
}
