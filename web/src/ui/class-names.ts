/** Joins the class names that apply: `classNames('vyr-card', open && 'is-open')`. */
export function classNames(...names: (string | false | undefined)[]): string {
  return names.filter(Boolean).join(' ')
}
