import { onTrusted, pageData, renderLate } from '../../kit/page/page-kit.ts'
import { make, part } from '../../kit/page/widgets.ts'
import '../../kit/page/editor-kit.css'

renderLate(() => {
  for (const card of (pageData() as string[]).map(make)) {
    // The title is no link: only a click finds out where it leads.
    const title = part(card, '.title')
    const { opens = '' } = title.dataset
    delete title.dataset.opens
    title.style.cursor = 'pointer'
    onTrusted(title, 'click', () => location.assign(opens))
    document.body.append(card)
  }
})
