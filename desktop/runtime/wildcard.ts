/** Matches a whole text in any letter case; `*` stands for any part of it. */
export function wildcard(pattern: string): RegExp {
  const parts = pattern.split('*').map((part) => part.replaceAll(/[\\^$.+?()[\]{}|/]/gu, '\\$&'))
  return new RegExp(`^${parts.join('.*')}$`, 'isu')
}
