import type { Role, UserRecord } from '../../contracts/accounts/user-record.ts'
import { roleMenu } from './menus.ts'

/** Whether a path is a page or lies below it. "/" covers itself only. */
function isWithin(path: string, area: string): boolean {
  return path === area || (area !== '/' && path.startsWith(`${area}/`))
}

/** Pages of the monitoring area that belong to web users, whatever a menu says of "/monitor". */
const USER_ONLY_AREAS = ['/monitor/plans', '/competitors', '/citation-sources']

/** Pages that a role may open although its sidebar has no entry for them. */
const PAGES_BESIDE_MENU: Partial<Record<string, readonly Role[]>> = {
  '/official-media/progress': ['user'],
  '/media-balance': ['user', 'agent', 'partner'],
  '/agent-management': ['platform'],
  '/guide': ['user', 'client'],
}

/** Which console pages a signed-in user may open. The first rule that applies decides. */
function canAccessRoute(path: string, user: UserRecord): boolean {
  const { role } = user
  if (isWithin(path, '/monitor/training')) return role === 'agent' || role === 'partner'
  if (path === '/monitor/monthly') return role !== 'client'
  if (path === '/profile') return true
  if (USER_ONLY_AREAS.some((area) => isWithin(path, area))) return role === 'user'
  if (PAGES_BESIDE_MENU[path]?.includes(role)) return true
  if (isWithin(path, '/studio') && role === 'user') return true
  return roleMenu(role, user.officialMediaEnabled, user).some(({ to }) => opens(role, to, path))
}

function opens(role: Role, entryPath: string, path: string): boolean {
  // Clients open the tasks below "/monitor", but not the pages that web users have there.
  if (role === 'client' && /^\/monitor\/(?:evaluation|plans)/u.test(path)) return false
  return isWithin(path, entryPath)
}

/** As `canAccessRoute`, with article previews, which other pages open in a window of their own. */
export function canOpenPage(path: string, user: UserRecord): boolean {
  // To the router, "/Profile/" and "/%70rofile" are "/profile" as well.
  const page = decodePath(path)
    .toLowerCase()
    .replace(/(?<=.)\/+$/u, '')
  return canAccessRoute(page.startsWith('/content-preview/') ? '/generation' : page, user)
}

/** As the router does it: an escaped slash divides nothing, and a malformed path stays as it is. */
function decodePath(path: string): string {
  try {
    const segments = path.split('/').map((segment) => decodeURIComponent(segment))
    return segments.map((segment) => segment.replaceAll('/', '%2F')).join('/')
  } catch {
    return path
  }
}

/** Whether a path lights a sidebar entry. */
export function isInMenuArea(role: Role, entryPath: string, path: string): boolean {
  if (entryPath === '/monitor' && role === 'user') {
    // Brand evaluation lies below "/monitor" but has an entry of its own.
    if (isWithin(path, '/monitor/evaluation')) return false
    return ['/monitor', '/competitors', '/citation-sources'].some((area) => isWithin(path, area))
  }
  return isWithin(path, entryPath)
}
