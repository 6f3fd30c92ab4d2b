export const EDITOR_PATH = '/profile_v4/graphic/publish'
export const LIST_PATH = '/profile_v4/graphic/articles'

/** The form in which the back office links to an article. */
export function itemAddress(articleAddress: string): string {
  return `${articleAddress.replace('/article/', '/item/')}/`
}
