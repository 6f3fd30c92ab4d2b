import { hasVariant } from '../../kit/page/editor-kit.ts'
import { element, onTrusted } from '../../kit/page/page-kit.ts'
import { make, part } from '../../kit/page/widgets.ts'

const CLOSE = `<svg class="close-btn" width="20" height="20" viewBox="0 0 20 20">
  <path d="M4 4l12 12M16 4L4 16" stroke="currentColor" stroke-width="2"/>
</svg>`

const PANELS = new Map([
  [
    'writing-assistant',
    `<div class="byte-drawer-wrapper ai-assistant-drawer"><div class="ai-assistant-panel">
      <h1 class="header">头条创作助手${CLOSE}</h1><p class="muted">告诉我主题，我来帮你写。</p>
    </div></div>`,
  ],
  [
    'side-panel',
    `<aside class="side-panel"><h2 class="header">创作灵感${CLOSE}</h2><p class="muted">今天还没有推荐的话题。</p></aside>`,
  ],
  ['covered-title', `<aside class="hint header">好的开头能带来更多阅读${CLOSE}</aside>`],
])

/** What lies over the fields until a person closes it. */
export function addPanels(): void {
  for (const [variant, markup] of PANELS) {
    if (!hasVariant(variant)) continue
    const panel = make(markup)
    onTrusted(part(panel, '.close-btn'), 'click', () => panel.remove())
    element('.editor-head').append(panel)
  }
}
