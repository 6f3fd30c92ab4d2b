import type { IconName } from '../../../ui/Icon.tsx'

/** One feature in the guide. */
export interface GuideSection {
  /** Also its anchor on the page. */
  id: string
  title: string
  menu: string
  icon: IconName
  badge: string
  description: string
  steps: readonly {
    title: string
    detail: string
    /** Each is "kind：name". The name must stand on the step's page: a test looks for it there. */
    controls: readonly string[]
  }[]
  tips: readonly string[]
  visual: { title: string; lines: readonly string[]; action: string }
}
