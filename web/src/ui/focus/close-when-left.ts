import type { FocusEvent } from 'react'

/**
 * For `onBlur` of what holds a button and its panel: closes the panel once the focus goes on to another
 * control. The browser does that for a click, but not for Tab.
 */
export function closeWhenLeft({ currentTarget, relatedTarget }: FocusEvent<HTMLElement>): void {
  // Without a next control the window itself was left, or something plain in the panel was clicked.
  if (!relatedTarget || currentTarget.contains(relatedTarget)) return
  currentTarget.querySelector<HTMLElement>(':popover-open')?.hidePopover()
  // In older browsers that gives the focus back to the button.
  const isTakenBack = currentTarget.contains(document.activeElement)
  if (isTakenBack && relatedTarget instanceof HTMLElement) relatedTarget.focus()
}
