import { allVisible } from '../../../page/visibility.ts'
import { findPublicArticle } from '../../kit/page/public-article.ts'
import { wholeBox } from '../../kit/staged/page/publish-controls.ts'
import {
  offerArticleLink,
  overHttps,
  refuseResult,
  resultTarget,
} from '../../kit/staged/page/result-links.ts'
import type { ResultRequest, ResultTarget, StagedSpec } from '../../kit/staged/staged-commands.ts'
import { publicDayuUrl } from '../dayu-addresses.ts'
import type { DayuCommands } from '../dayu-commands.ts'
import { DAYU_GUARD } from './dayu-guard.ts'

const TEXT = 'article,.article-content,.article-body'
const CONTAINERS = `${TEXT},[class*="articleSummary"],[class*="articleContent"],[class*="articleBody"]`

export function resultTargetOf(request: ResultRequest): ResultTarget {
  return (
    refuseResult(DAYU_GUARD, request) ??
    offerArticleLink(
      (href) => publicDayuUrl(overHttps(href)),
      (link, url) => resultTarget(wholeBox(link), 'result', url),
    )
  )
}

export function checkPublicPage(
  spec: StagedSpec,
  address: string,
): DayuCommands['public']['answer'] {
  const url = publicDayuUrl(address) ?? ''
  const containers = allVisible(document, CONTAINERS)
  const { found, ambiguous, isOther } = findPublicArticle(
    {
      headings: allVisible(document, 'h1,.article-title'),
      isInText: (heading) => heading.closest(TEXT) !== null,
      containers,
    },
    spec,
  )
  // A summary beside the text could stand in for an article that says something else.
  const lieApart = containers.some((one) =>
    containers.some((other) => !one.contains(other) && !other.contains(one)),
  )
  return {
    matches: url !== '' && found && !lieApart,
    ambiguous: ambiguous || lieApart,
    url,
    isOther,
  }
}
