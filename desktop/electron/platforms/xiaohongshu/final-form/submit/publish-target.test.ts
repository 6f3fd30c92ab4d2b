/*
 * Checks which DOM trees the resolver accepts as holding the publish button, with no browser and
 * no layout. `publishTree` builds a valid tree and hands out its nodes; each refusal spoils one
 * thing in a fresh tree and expects one exact reason.
 */
import { expect, test } from 'vitest'
import { resolveXiaohongshuFinalPublishDomTarget } from './publish-target.ts'
import { publishTree, setAttribute } from './testing.ts'

type Tree = ReturnType<typeof publishTree>

test('the button is found beside filled templates, frames and members of a newer protocol', () => {
  const { root, body, host, button, tag, fragment } = publishTree()
  // Claims one child but lists none. The same gap in the body is refused as `tree-invalid`; inside
  // a template it must not matter.
  const content = fragment({ childNodeCount: 1, children: undefined })
  // The frame holds a whole second form, which must make neither the form nor the host ambiguous.
  body.children.push(
    { ...tag('template'), templateContent: content },
    { ...tag('iframe'), contentDocument: publishTree().root, adProvenance: {} },
  )
  expect(resolveXiaohongshuFinalPublishDomTarget(root)).toEqual({
    ready: true,
    hostBackendNodeId: host.backendNodeId,
    buttonBackendNodeId: button.backendNodeId,
    buttonNodeId: button.nodeId,
  })
})

// Each row is the trouble, the reason and the change that causes it. The order of the checks
// matters: removing the save button leaves a valid publish button, but the host still promises
// two, so the structure is blamed. The transparent ancestor also tries a capital letter, a
// percentage and `!important`.
test.each<[string, string, (tree: Tree) => unknown]>([
  ['children that were left out', 'tree-invalid', ({ body }) => (body.childNodeCount = 2)],
  [
    'an id met twice',
    'identity-invalid',
    ({ page, save }) => (save.backendNodeId = page.backendNodeId),
  ],
  [
    'too many nodes',
    'tree-limit',
    ({ body, text }) => body.children.push(...Array.from({ length: 19_999 }, () => text('字'))),
  ],
  [
    'a second form',
    'root-unconfirmed',
    ({ page, tag }) => page.children.push(tag('div', { class: 'publish-page' })),
  ],
  [
    'a second host in a shadow root',
    'host-ambiguous',
    ({ body, tag, fragment }) =>
      (body.shadowRoots = [fragment({ children: [tag('xhs-publish-btn')] })]),
  ],
  [
    'a host beside the form',
    'host-outside-root',
    ({ body, page }) => body.children.push(...page.children.splice(0)),
  ],
  [
    'a host that is loading',
    'host-state-unconfirmed',
    ({ host }) => setAttribute(host, 'submit-loading', 'true'),
  ],
  [
    'a transparent ancestor',
    'declared-hidden',
    ({ page }) => setAttribute(page, 'style', 'top:0; Opacity: 0% !important'),
  ],
  [
    'a computed display',
    'visibility-unconfirmed',
    ({ panel }) => setAttribute(panel, 'style', 'display: var (--shown)'),
  ],
  ['an open shadow root', 'shadow-unconfirmed', ({ shadow }) => (shadow.shadowRootType = 'open')],
  [
    'a save button that is promised but missing',
    'shadow-structure',
    ({ panel }) => panel.children.shift(),
  ],
  [
    'two red buttons',
    'button-ambiguous',
    ({ save }) => setAttribute(save, 'class', 'ce-btn bg-red'),
  ],
  [
    'another label',
    'button-unconfirmed',
    ({ button, text }) => (button.children = [text('定时发布')]),
  ],
  ['a spinner', 'button-loading', ({ button, tag }) => button.children.push(tag('i'))],
  [
    'a disabled button',
    'button-disabled',
    ({ button }) => setAttribute(button, 'aria-disabled', 'true'),
  ],
])('%s: %s', (_trouble, reason, spoil) => {
  // A fresh tree for each row, since the change is made in place.
  const tree = publishTree()
  spoil(tree)
  // `toEqual` also rules out that ids are handed out along with a refusal.
  expect(resolveXiaohongshuFinalPublishDomTarget(tree.root)).toEqual({ ready: false, reason })
})
