/* oxlint-disable no-control-regex -- these rules are about control characters */

/** What a single-line text must not hold. Some fields refuse the delete character as well. */
export const CONTROL = /[\0-\x1f]/u
export const CONTROL_OR_DELETE = /[\0-\x1f\x7f]/u

/** What a text of several lines must not hold: tabs and line breaks are fine there. */
export const CONTROL_BUT_LINES = /[\0-\x08\v\f\x0e-\x1f]/u

/** Half a character, as a cut through an emoji leaves it. */
export const LONE_SURROGATE = /\p{Surrogate}/u

/** Whether there is anything to see: white space and zero-width characters are nothing. */
export function isVisible(text: string): boolean {
  return text.normalize('NFC').replace(/[\s\u200b-\u200d\ufeff]/gu, '') !== ''
}
