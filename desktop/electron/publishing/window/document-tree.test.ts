import type { Protocol } from 'devtools-protocol'
import { expect, test } from 'vitest'
import { startSites } from '../../../../sites/server.ts'
import { prepareWindows } from '../../accounts/window-testing.ts'
import { completeTree, TREE_PART } from './document-tree.ts'
import { EDITOR, openAt, smallSite } from './testing.ts'

const site = smallSite()
prepareWindows(() => startSites([site]))

/** The element's own names down to the deepest one, by the first way that leads on. */
function wayDown(node: Protocol.DOM.Node): string[] {
  const [next] = [...(node.shadowRoots ?? []), ...(node.children ?? [])].slice(-1)
  return [node.localName, ...(next ? wayDown(next) : [])]
}

test('a tree of any depth is read whole, closed shadow roots included', async () => {
  site.pages.set(
    EDITOR,
    `<body>${'<div>'.repeat(130)}<script>
      const host = document.currentScript.parentElement
      host.textContent = ''
      host.attachShadow({ mode: 'closed' }).innerHTML = '${'<b>'.repeat(90)}<i>end</i>'
    </script>`,
  )
  const browser = await openAt(EDITOR)
  const client = browser.window.webContents.debugger
  const { root } = (await client.sendCommand('DOM.getDocument', TREE_PART)) as {
    root: Protocol.DOM.Node
  }
  await completeTree(
    root,
    async (part) => (await client.sendCommand('DOM.describeNode', part)).node,
  )
  const way = wayDown(root)
  expect(way.filter((name) => name === 'div')).toHaveLength(130)
  expect(way.filter((name) => name === 'b')).toHaveLength(90)
  expect(way.slice(-2)).toEqual(['i', ''])
})
