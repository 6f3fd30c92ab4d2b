import { make, part } from '../../kit/page/widgets.ts'
import { onTrusted } from '../../kit/page/page-kit.ts'

const STYLE = `.publish-page-publish-btn { display: flex; gap: 12px }
  .ce-btn { padding: 9px 24px; border: 1px solid #d0d4da; border-radius: 20px; font: inherit; cursor: pointer }
  .white { background: #fff }
  .bg-red { border-color: #ff2442; background: #ff2442; color: #fff }`

const STATE =
  'is-publish="true" is-save-draft="true" submit-disabled="false" submit-loading="false" save-disabled="false"'

/** Its buttons stand in a closed tree, out of which only the event "publish" comes. */
export function publishButton(): HTMLElement {
  const host = make(`<xhs-publish-btn ${STATE}></xhs-publish-btn>`)
  const root = host.attachShadow({ mode: 'closed' })
  root.innerHTML = `<style>${STYLE}</style><div data-v-app=""><div class="publish-page-publish-btn">
    <button type="button" class="ce-btn white">暂存离开</button>
    <button type="button" class="ce-btn bg-red" aria-disabled="false" aria-busy="false">发布</button>
  </div></div>`
  onTrusted(part(root, '.bg-red'), 'click', () =>
    host.dispatchEvent(new CustomEvent('publish', { bubbles: true, composed: true })),
  )
  return host
}
