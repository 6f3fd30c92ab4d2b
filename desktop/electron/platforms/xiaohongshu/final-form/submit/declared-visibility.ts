import { must } from '../../shared/refused.ts'
import type { TreeNode } from './dom-tree.ts'

const HIDING = new Map([
  ['display', ['none']],
  ['visibility', ['hidden', 'collapse']],
  ['content-visibility', ['hidden']],
  ['pointer-events', ['none']],
])
const PLAIN_NUMBER = /^(?:\d+(?:\.\d*)?|\.\d+)%?$/u

/** By attributes and inline style alone. A style that only a CSS parser could judge is refused. */
export function mustBeDeclaredVisible({ attributes }: TreeNode): void {
  const isConcealed = attributes.has('hidden') || attributes.has('inert')
  must(!isConcealed && (attributes.get('aria-hidden') ?? 'false') === 'false', 'declared-hidden')
  const style = attributes.get('style') ?? ''
  must(!/\\|\/\*|\*\//u.test(style), 'visibility-unconfirmed')
  for (const declaration of style.toLowerCase().split(';')) {
    if (declaration.trim() !== '') checkDeclaration(declaration)
  }
}

function checkDeclaration(declaration: string): void {
  const colon = declaration.indexOf(':')
  must(colon >= 0, 'visibility-unconfirmed')
  const property = declaration.slice(0, colon).trim()
  const value = declaration
    .slice(colon + 1)
    .replace(/!\s*important\s*$/u, '')
    .trim()
  if (property === 'opacity') {
    must(PLAIN_NUMBER.test(value), 'visibility-unconfirmed')
    must(Number.parseFloat(value) > 0, 'declared-hidden')
  }
  const hiding = HIDING.get(property)
  must(!hiding?.includes(value), 'declared-hidden')
  must(!hiding || !/(?:var|calc)\s*\(/u.test(value), 'visibility-unconfirmed')
}
