/** The debugger's tree of a final form, with a handle on each node that a test may spoil. */

interface RawNode {
  [member: string]: unknown
  backendNodeId: number
  attributes?: string[]
  children: RawNode[]
}

/**
 * Each call builds a fresh tree, so a test can spoil its nodes without touching another test. The
 * publish button starts enabled and idle, inside a closed shadow root.
 */
export function publishTree() {
  let lastId = 0
  // The two ids of a node differ by 1000, so code that mixes them up finds no match. Members in
  // `rest` come last and replace the defaults.
  const node = (nodeType: number, nodeName: string, rest: object = {}): RawNode => {
    const ids = { backendNodeId: ++lastId, nodeId: 1000 + lastId }
    return { ...ids, nodeType, nodeName, localName: '', nodeValue: '', children: [], ...rest }
  }
  const text = (nodeValue: string) => node(3, '#text', { nodeValue })
  const fragment = (rest: object) => node(11, '#document-fragment', rest)
  // Attributes become one flat list of names and values in turn: { type: 'button' } gives ['type',
  // 'button'].
  const tag = (localName: string, attributes: object = {}, ...children: RawNode[]) =>
    node(1, localName.toUpperCase(), {
      localName,
      attributes: Object.entries(attributes).flat(),
      children,
    })

  const states = { 'aria-disabled': 'false', 'aria-busy': 'false' }
  const button = tag(
    'button',
    { type: 'button', class: 'ce-btn bg-red', ...states },
    text(' 发布 '),
  )
  const save = tag('button', { type: 'button', class: 'ce-btn white' }, text('暂存离开'))
  const panel = tag('div', { class: 'publish-page-publish-btn' }, save, button)
  const children = [tag('style'), tag('div', { 'data-v-app': '' }, panel)]
  const shadow = fragment({ shadowRootType: 'closed', children })
  const host = tag('xhs-publish-btn', {
    'is-publish': 'true',
    'is-save-draft': 'true',
    'submit-disabled': 'false',
    'submit-loading': 'false',
  })
  // The shadow root hangs beside the host's children, not among them, so a walk over `children`
  // alone never reaches the button.
  host.shadowRoots = [shadow]
  const page = tag('div', { class: 'publish-page' }, host)
  const container = tag('div', { class: 'publish-page-container' }, page)
  const body = tag('body', {}, tag('div', { id: 'creator-publish-dom' }, container))
  const root = node(9, '#document', { children: [tag('html', {}, body)] })
  return { root, body, page, host, shadow, panel, save, button, tag, text, fragment }
}

export function setAttribute(node: RawNode, name: string, value: string): void {
  const attributes = (node.attributes ??= [])
  const index = attributes.indexOf(name)
  // Replaces an existing pair in place or appends a new one: on ['class', 'a'], setting class to b
  // gives ['class', 'b'], while setting id to x gives ['class', 'a', 'id', 'x'].
  attributes.splice(index < 0 ? attributes.length : index, 2, name, value)
}
