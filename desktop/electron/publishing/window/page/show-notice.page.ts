import { all, readableDocument } from '../../../page/elements.ts'
import { HANDOFF_NOTICE_ID, type HandoffNotice } from '../command-contract.ts'

// Set through the style object, which no content security policy of a page forbids.
const NOTICE_STYLE = `all: initial; position: fixed; z-index: 2147483647;
  display: block; box-sizing: border-box; width: min(360px, calc(100vw - 32px)); max-height: 60vh;
  overflow: auto; overflow-wrap: anywhere; padding: 14px 16px; border: 1px solid #d9dde5;
  border-radius: 10px; background: #fff; box-shadow: 0 8px 28px rgb(15 23 42 / 18%); color: #1f2937;
  font: 13px/1.6 system-ui, 'Microsoft YaHei', sans-serif`
const CORNERS = ['top right', 'bottom right', 'top left', 'bottom left'] as const
const BUTTON_STYLE = `float: right; margin-left: 12px; padding: 0; border: 0; background: none;
  color: #2563eb; font: inherit; cursor: pointer`

/** Where a run ends before all images are placed, the others' places would be published as words. */
const MARKERS_LEFT = '正文里还有以“VYR配图”开头的占位文字，发布前请换成配图或删除。'

/** Tells the user why the window is theirs now, in a corner where it covers no button. */
export default function showNotice({
  deadline,
  ...notice
}: HandoffNotice & { deadline: number }): void {
  if (Date.now() >= deadline) return
  const aside = document.getElementById(HANDOFF_NOTICE_ID) ?? document.createElement('aside')
  aside.id = HANDOFF_NOTICE_ID
  aside.setAttribute('role', notice.role)
  aside.style.cssText = NOTICE_STYLE

  const close = element('button', BUTTON_STYLE, '收起')
  close.setAttribute('type', 'button')
  close.addEventListener('click', () => aside.remove())
  const details = element(
    'details',
    'margin: 6px 0',
    element('summary', 'color: #4b5563; cursor: pointer', '查看原因与处理方法'),
    element('p', 'margin: 6px 0', notice.text),
  )
  if (notice.code) details.append(element('small', 'color: #6b7280', `诊断信息：${notice.code}`))
  aside.replaceChildren(
    close,
    element('strong', 'font-size: 14px; font-weight: bold', notice.title),
    details,
    ...(holdsMarker() ? [element('p', 'margin: 0 0 6px; color: #b42318', MARKERS_LEFT)] : []),
    element('p', 'margin: 0', notice.nextStep),
  )
  if (!aside.isConnected) (document.body ?? document.documentElement).append(aside)
  const corner = CORNERS.find((place) => !coversButton(moveTo(aside, place))) ?? CORNERS[0]
  moveTo(aside, corner)
}

function holdsMarker(): boolean {
  const frames = all<HTMLIFrameElement>(document, 'iframe').map(readableDocument)
  return [document, ...frames].some((page) =>
    /VYR配图[\da-f]{32}_\d/u.test(page?.body?.innerText ?? ''),
  )
}

function moveTo(aside: HTMLElement, corner: (typeof CORNERS)[number]): HTMLElement {
  for (const side of ['top', 'right', 'bottom', 'left']) {
    aside.style.setProperty(side, corner.includes(side) ? '16px' : 'auto')
  }
  return aside
}

function coversButton(aside: HTMLElement): boolean {
  const own = aside.getBoundingClientRect()
  return [...document.querySelectorAll('button, [role=button]')].some((button) => {
    const { width, left, right, top, bottom } = button.getBoundingClientRect()
    const isUnder = left < own.right && right > own.left && top < own.bottom && bottom > own.top
    return width > 0 && isUnder && !aside.contains(button)
  })
}

function element(tag: string, style: string, ...children: (Node | string)[]): HTMLElement {
  const created = document.createElement(tag)
  created.style.cssText = style
  created.append(...children)
  return created
}
