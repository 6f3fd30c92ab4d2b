import { only, outermost } from '../../../page/elements.ts'
import { canonicalText } from '../../../page/page-text.ts'
import { showsOther, showsTitle, textMatch } from './text-match.ts'

export interface PublicParts {
  headings: HTMLElement[]
  /** A heading is one of the text's own when this is true, and counts only where there is no other. */
  isInText: (heading: HTMLElement) => boolean
  containers: HTMLElement[]
}

/** Looks for the article among a public page's parts. A second copy of it is no proof. */
export function findPublicArticle(
  { headings, isInText, containers }: PublicParts,
  { title, text }: { title: string; text: string },
) {
  const outsideText = headings.filter((candidate) => !isInText(candidate))
  const titles = outsideText.length > 0 ? outsideText : headings
  const heading = only(titles)
  const verdictOf = (container: HTMLElement) => {
    const shown = canonicalText(container.innerText)
    const own = heading && container.contains(heading) ? canonicalText(heading.innerText) : ''
    return textMatch(shown.replace(own, ''), text)
  }
  const matching = containers.filter(verdictOf)
  const bodies = outermost(matching)
  const body = only(bodies)
  return {
    heading,
    body,
    titles,
    matching,
    found: body !== undefined && showsTitle(heading, title),
    textMatch: body ? verdictOf(body) : '',
    ambiguous: titles.length > 1 || bodies.length > 1,
    isOther: showsOther(
      heading,
      containers.map(({ innerText }) => innerText),
      { title, text },
    ),
  }
}
