/** How the platform's long-form editor draws itself, in the source editor and on the laid-out cards. */

export const EDITOR_BODY = '.tiptap.ProseMirror[contenteditable="true"]'
export const IMAGE_BLOCK = 'div[data-dom-type="image"]'
