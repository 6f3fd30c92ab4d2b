import type { EditorProps } from '@tiptap/pm/view'

/** Cancels a paste at once, but takes it into the document only after a while. */
export function latePaste(delayMs: number): EditorProps['handlePaste'] {
  return (view, _event, slice) => {
    const take = () =>
      view.dispatch(view.state.tr.replaceSelection(slice).setMeta('uiEvent', 'paste'))
    setTimeout(take, delayMs)
    return true
  }
}
