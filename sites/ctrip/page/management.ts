import { onTrusted, pageData, renderLate } from '../../kit/page/page-kit.ts'
import { make, part } from '../../kit/page/widgets.ts'
import '../../kit/page/editor-kit.css'

/** More come as one scrolls. */
const NOTES_AT_ONCE = 10

renderLate(() => {
  const cards = pageData() as string[]
  const showMore = () => document.body.append(...cards.splice(0, NOTES_AT_ONCE).map(noteCard))
  showMore()
  document.addEventListener('scroll', showMore)
})

/** The title is no link: only a click finds out where it leads. */
function noteCard(markup: string): HTMLElement {
  const card = make(markup)
  const title = part(card, '.title')
  const { opens = '' } = title.dataset
  delete title.dataset.opens
  title.style.cursor = 'pointer'
  onTrusted(title, 'click', () => location.assign(opens))
  return card
}
