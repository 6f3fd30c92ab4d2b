import type { CanonicalAddress } from '../article-address.ts'
import type { EditorWindowRules } from '../platform-window.ts'

/** Holds back every post, and while a click is permitted every way out of the editor. */
export function stagedGate(
  editorUrl: string,
  publicUrl: CanonicalAddress,
): Pick<EditorWindowRules<object>, 'editorUrl' | 'gates'> {
  const editor = new URL(editorUrl)
  return {
    editorUrl,
    gates: ({ href, hostname, pathname }, { armed }) =>
      publicUrl(href) !== null ||
      (armed && hostname === editor.hostname && !pathname.startsWith(editor.pathname)),
  }
}
