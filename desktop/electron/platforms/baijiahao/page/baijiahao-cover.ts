import { only } from '../../../page/elements.ts'
import { canonicalText } from '../../../page/page-text.ts'
import { allVisible } from '../../../page/visibility.ts'
import { SHOWN } from '../../kit/page/page-basics.ts'
import {
  findPickers,
  guessCoverAreas,
  readCoverAreas,
  standsApart,
} from '../../kit/staged/page/upload-areas.ts'
import type { CoverRequest, CoverState } from '../../kit/staged/staged-commands.ts'
import { BAIJIAHAO_DRAFT, firstFields } from './baijiahao-fields.ts'

/** The cover area that picks from the body's images. */
export const NEWS_COVER = '#bjhNewsCover'

const COVER_DEMANDED = /请添加封面|请上传封面|封面不能为空/u

export function pickers(): HTMLElement[] {
  return findPickers(BAIJIAHAO_DRAFT.fields().bodies[0])
}

export function coverAreas(): HTMLElement[] {
  const [fields, open] = [firstFields(), pickers()]
  const named = allVisible(document, NEWS_COVER, SHOWN).filter((area) =>
    standsApart(area, fields, open),
  )
  return named.length > 0 ? named : guessCoverAreas(fields, open)
}

/** The platform publishes no article without a cover. Whoever publishes by hand may choose three pictures. */
export function readCover({ coverKey, automatic }: CoverRequest): CoverState {
  const areas = coverAreas()
  const { current, uploaded, ...state } = readCoverAreas(areas, BAIJIAHAO_DRAFT.imageKey, coverKey)
  const isChosen = current || (automatic === false && uploaded)
  return {
    ...state,
    fromBody: only(areas)?.matches(NEWS_COVER) === true,
    required: true,
    ready: isChosen && !COVER_DEMANDED.test(canonicalText(document.body.innerText)),
  }
}
