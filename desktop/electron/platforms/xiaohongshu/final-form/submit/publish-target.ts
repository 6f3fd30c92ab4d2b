/** How the platform builds its publish button, inside the closed shadow root of `xhs-publish-btn`. */
import { must, mustBeOne, reasonOf } from '../../shared/refused.ts'
import { mustBeDeclaredVisible } from './declared-visibility.ts'
import { isElement, NODE, readDomTree, type TreeNode } from './dom-tree.ts'

const HOST_TAG = 'xhs-publish-btn'
/**
 * Measured on the joined text before trimming, so padding counts too.
 */
const MAX_LABEL_LENGTH = 80
/**
 * Attributes that bear on visibility and use. They are allowed by name here, while
 * `mustBeDeclaredVisible` judges the node they stand on.
 */
const PRESENTATION = ['style', 'hidden', 'inert', 'aria-hidden']
const BUTTON_ATTRIBUTES = [...PRESENTATION, 'type', 'class', 'disabled']

type XiaohongshuFinalPublishTarget =
  | { ready: true; hostBackendNodeId: number; buttonBackendNodeId: number; buttonNodeId?: number }
  | { ready: false; reason: string }

/** Names a candidate only: whether it can be seen and hit, and may be clicked, is proved elsewhere. */
export function resolveXiaohongshuFinalPublishDomTarget(
  root: unknown,
): XiaohongshuFinalPublishTarget {
  // The helpers throw at the first thing that doesn't fit, so the reason names the earliest failed
  // check. An error that carries no reason of its own becomes `tree-invalid`.
  try {
    const host = findHost(readDomTree(root))
    const button = findPublishButton(host, findPanel(host))
    return {
      ready: true,
      hostBackendNodeId: host.backendNodeId,
      buttonBackendNodeId: button.backendNodeId,
      buttonNodeId: button.nodeId,
    }
  } catch (error) {
    return { ready: false, reason: reasonOf(error, 'tree-invalid') }
  }
}

function findHost(nodes: TreeNode[]): TreeNode {
  // The form is sought in the light tree only, but hosts in every node that was read. A second
  // host inside a shadow root thus makes the result ambiguous instead of going unnoticed.
  const page = findPublishPage(nodes.filter(({ isLight }) => isLight))
  // Either spelling of the name is enough to count as a host here; the strict test follows once
  // there is exactly one.
  const hosts = nodes.filter(
    ({ type, name, localName }) =>
      type === NODE.element && [localName, name.toLowerCase()].includes(HOST_TAG),
  )
  const host = mustBeOne(hosts, 'host-missing', 'host-ambiguous')
  must(host.isLight && isElement(host, HOST_TAG) && liesIn(host, page), 'host-outside-root')
  // All three must be written out: a missing `submit-loading` is undefined, not 'false', and is
  // refused.
  const state = { 'is-publish': 'true', 'submit-disabled': 'false', 'submit-loading': 'false' }
  const isReady = Object.entries(state).every(
    ([name, value]) => host.attributes.get(name) === value,
  )
  must(isReady, 'host-state-unconfirmed')
  // One hidden or disabled ancestor is enough to refuse, because its state covers the button as
  // well. Those that say nothing about `aria-disabled` or `aria-busy` pass.
  for (const node of [host, ...ancestorsOf(host)]) {
    mustBeDeclaredVisible(node)
    mustBeUsable(node, { unstated: 'false' })
  }
  return host
}

function findPublishPage(light: TreeNode[]): TreeNode {
  const html = mustBeOne(
    light.filter((node) => isElement(node, 'html')),
    'document-invalid',
  )
  const body = mustBeOne(
    light.filter((node) => isElement(node, 'body') && liesIn(node, html)),
    'document-invalid',
  )
  // Uniqueness is tested before tag and place, so a second match of another tag or in another spot
  // refuses the page and isn't just skipped.
  const divIn = (outer: TreeNode, candidates: TreeNode[]) => {
    const found = mustBeOne(candidates, 'root-unconfirmed')
    must(isElement(found, 'div') && liesIn(found, outer), 'root-unconfirmed')
    return found
  }
  const withClass = (outer: TreeNode, name: string) =>
    light.filter((node) => classesOf(node).includes(name) && liesIn(node, outer))
  // Sought in the whole light tree and not only in the body, so a stray duplicate of the id is
  // noticed.
  const apps = light.filter(({ attributes }) => attributes.get('id') === 'creator-publish-dom')
  const app = divIn(body, apps)
  const container = divIn(app, withClass(app, 'publish-page-container'))
  return divIn(container, withClass(container, 'publish-page'))
}

function findPanel(host: TreeNode): TreeNode {
  // Children of the host outside its shadow root are refused, apart from comments and blank text.
  must(ordinaryChildren(host).length === 0, 'shadow-structure')
  const shadow = mustBeOne(host.shadowRoots, 'shadow-unconfirmed')
  const isClosed = shadow.name === '#document-fragment' && shadow.shadowRootType === 'closed'
  must(isClosed, 'shadow-unconfirmed')

  // The third name exists to catch a surplus child: exactly a style and a mount are accepted.
  const [style, mount, extra] = ordinaryChildren(shadow)
  must(style && mount && !extra, 'shadow-structure')
  must(isElement(style, 'style') && holdsOnlyText(style), 'shadow-structure')
  // `data-v-app` may be absent or empty; any value is refused.
  must(isPlainDiv(mount, 'data-v-app') && !mount.attributes.get('data-v-app'), 'shadow-structure')
  mustBeDeclaredVisible(mount)

  const panel = mustBeOne(ordinaryChildren(mount), 'shadow-structure')
  must(isPlainDiv(panel, 'class'), 'shadow-structure')
  must(hasJustClasses(panel, 'publish-page-publish-btn'), 'shadow-structure')
  mustBeDeclaredVisible(panel)
  return panel
}

function findPublishButton(host: TreeNode, panel: TreeNode): TreeNode {
  const buttons = ordinaryChildren(panel)
  const areButtons = buttons.every((node) => isElement(node, 'button'))
  // `every` is true for an empty list, so the length needs its own test.
  must(buttons.length > 0 && areButtons, 'button-unconfirmed')
  // Matches buttons with further classes too, so that a near copy counts as a rival. The one that
  // remains must have just these two classes, as tested below.
  const publish = mustBeOne(
    buttons.filter((node) => hasClasses(node, 'ce-btn', 'bg-red')),
    'button-ambiguous',
  )
  // The publish button is last, with at most one before it. With a single button `at(-2)` is
  // undefined, which means no save button.
  must(buttons.length <= 2 && buttons.at(-1) === publish, 'button-unconfirmed')
  const save = buttons.at(-2)
  must(!save || hasJustClasses(save, 'ce-btn', 'white'), 'button-unconfirmed')
  const hasSave = String(save !== undefined)
  // The host's word must match what is there: 'true' with one button gives 'true' against 'false'
  // and is refused. A host without the attribute is taken to agree.
  must((host.attributes.get('is-save-draft') ?? hasSave) === hasSave, 'shadow-structure')
  if (save) {
    // The save button may be disabled, since it isn't the one to be clicked.
    must(isButton(save, '暂存离开') && hasOnly(save, BUTTON_ATTRIBUTES), 'button-unconfirmed')
  }

  must(hasJustClasses(publish, 'ce-btn', 'bg-red'), 'button-unconfirmed')
  must(isButton(publish, '发布'), 'button-unconfirmed')
  // With nothing to stand in for a missing attribute, the publish button must say 'false' itself
  // for both `aria-disabled` and `aria-busy`.
  mustBeUsable(publish, { unstated: undefined })
  mustBeDeclaredVisible(publish)
  must(hasOnly(publish, [...BUTTON_ATTRIBUTES, 'aria-disabled', 'aria-busy']), 'button-unconfirmed')
  return publish
}

/** The button states that it is neither disabled nor busy; what surrounds it may be silent. */
function mustBeUsable({ attributes }: TreeNode, { unstated }: { unstated?: 'false' }): void {
  // For a missing attribute, 'false' stands in on the host and its ancestors and the test passes;
  // on the button undefined is compared with 'false' and it fails. The plain `disabled` attribute
  // refuses by its presence, even when empty.
  const denies = (name: string) => (attributes.get(name) ?? unstated) === 'false'
  must(!attributes.has('disabled') && denies('aria-disabled'), 'button-disabled')
  must(denies('aria-busy'), 'button-loading')
}

/**
 * A wrong type or label answers false and leaves the reason to the caller, but foreign content
 * throws `button-loading` itself.
 */
function isButton(node: TreeNode, label: string): boolean {
  if (node.attributes.get('type') !== 'button') return false
  // Whatever else it holds is a spinner.
  must(holdsOnlyText(node), 'button-loading')
  // A label may be split over several text nodes, so they are joined before the comparison;
  // comments are left out.
  const texts = node.children.filter(({ type }) => type === NODE.text)
  const text = texts.map(({ value }) => value).join('')
  return text.length <= MAX_LABEL_LENGTH && text.trim() === label
}

/**
 * Drops comments and blank text, which carry no structure. Other text stays in the list, so it
 * upsets the counts of the callers. Pseudo-elements can draw content that no child shows, so one
 * is enough to refuse.
 */
function ordinaryChildren({ children, pseudoElements }: TreeNode): TreeNode[] {
  must(pseudoElements.length === 0, 'shadow-structure')
  return children.filter(
    ({ type, value }) => type !== NODE.comment && !(type === NODE.text && value.trim() === ''),
  )
}

function holdsOnlyText({ children, shadowRoots, pseudoElements }: TreeNode): boolean {
  const areTexts = children.every(({ type }) => type === NODE.text || type === NODE.comment)
  return areTexts && shadowRoots.length === 0 && pseudoElements.length === 0
}

function isPlainDiv(node: TreeNode, ownAttribute: string): boolean {
  const isBare = node.shadowRoots.length === 0 && hasOnly(node, [...PRESENTATION, ownAttribute])
  return isElement(node, 'div') && isBare
}

/**
 * A list of what is allowed, so an attribute unknown to this code leads to a refusal. A node
 * without attributes passes.
 */
function hasOnly({ attributes }: TreeNode, allowed: readonly string[]): boolean {
  return [...attributes.keys()].every((name) => allowed.includes(name))
}

/**
 * Splits at the whitespace that HTML itself uses between classes. A missing or blank attribute
 * gives an empty list.
 */
function classesOf({ attributes }: TreeNode): string[] {
  return attributes.get('class')?.match(/[^\t\n\f\r ]+/gu) ?? []
}

function hasClasses(node: TreeNode, ...names: string[]): boolean {
  return names.every((name) => classesOf(node).includes(name))
}

/**
 * Comparing the counts rules out extra classes and repeated ones: 'ce-btn white white' has three
 * entries against two names.
 */
function hasJustClasses(node: TreeNode, ...names: string[]): boolean {
  return hasClasses(node, ...names) && classesOf(node).length === names.length
}

/**
 * Compares node objects by identity, and a node doesn't lie in itself.
 */
function liesIn(node: TreeNode, outer: TreeNode): boolean {
  return ancestorsOf(node).includes(outer)
}

/**
 * Nearest parent first, ending with the root, whose own list is empty.
 */
function ancestorsOf({ parent }: TreeNode): TreeNode[] {
  return parent ? [parent, ...ancestorsOf(parent)] : []
}
