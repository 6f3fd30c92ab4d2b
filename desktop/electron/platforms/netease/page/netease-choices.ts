/** Radio buttons and tick boxes, which the platform builds of inputs as well as of roles. */

/** What must be clicked for a label, or for an element that plays the control itself. */
export function controlOfChoice(choice: HTMLElement): HTMLElement | undefined {
  return (
    document.getElementById(choice.getAttribute('for') ?? '') ??
    choice.querySelector<HTMLElement>('input[type="radio"],input[type="checkbox"]') ??
    (choice.matches('[role="radio"],[role="checkbox"]') ? choice : undefined)
  )
}

export function isTicked(control: Element | undefined): boolean {
  return control?.matches(':checked,[aria-checked="true"]') === true
}
