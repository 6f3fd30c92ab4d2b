export const HOME_PAGE = 'home?t=home/index'
export const LIBRARY_PATH = '/cgi-bin/filepage'
export const HISTORY_PAGE = 'appmsgpublish?sub=list&begin=0&count=10'

/** Pages of the back office open only with the login's number in their address. */
export function backOfficePath(page: string, loginNumber: string): string {
  return `/cgi-bin/${page}&token=${loginNumber}&lang=zh_CN`
}
