import { isAbsolute, join, resolve } from 'node:path'
import { rendererDevUrl } from '../core/console-address.ts'
import { apiOrigin } from '../core/service-origin.ts'
import { COMMON_API } from '../core/settings/service.ts'
import { isInside } from './inside-folder.ts'

export const DESKTOP_APP_ID = 'com.trenlo.vyr.desktop'
/** Names the profile folder too, so it never changes: logins and stored accounts lie in there. */
export const PACKAGED_NAME = 'TRENLO VYR Desktop'
/** What users read; may change without touching their profiles. */
export const PACKAGED_DISPLAY_NAME = 'OrvaneVYR'
export const PACKAGED_SHORTCUT_NAME = PACKAGED_DISPLAY_NAME
export const PACKAGED_EXECUTABLE = 'trenlo-vyr-desktop'
/** Development runs keep browser data of their own. */
const DEVELOPMENT_NAME = 'VYR Desktop'

export interface DesktopConfiguration {
  readonly name: string
  readonly displayName: string
  readonly appId: string
  /** The client's own folder in the system's application data. */
  readonly profileRoot: string
  /** Where this run keeps its data: the profile root, or a folder that the environment names. */
  readonly userData: string
  readonly apiBase: string
  /** The console's development server; installed clients never have one. */
  readonly devUrl: string | undefined
  readonly logs: string
}

export interface ConfigurationInput {
  packaged: boolean
  appData: string
  environment?: NodeJS.ProcessEnv
}

/** Decides who this run is before any folder, session or service exists. */
export function desktopConfiguration({
  packaged,
  appData,
  environment = process.env,
}: ConfigurationInput): DesktopConfiguration {
  const name = packaged ? PACKAGED_NAME : DEVELOPMENT_NAME
  const profileRoot = resolve(appData, name)
  const userData = userDataFolder(environment.VYR_DESKTOP_USER_DATA, profileRoot, packaged)
  const { VYR_RENDERER_URL: renderer } = environment
  return Object.freeze({
    name,
    displayName: packaged ? PACKAGED_DISPLAY_NAME : name,
    appId: DESKTOP_APP_ID,
    profileRoot,
    userData,
    apiBase: serviceOrigin(environment.VYR_API, packaged),
    devUrl: !packaged && renderer ? rendererDevUrl(renderer) : undefined,
    logs: join(userData, 'logs'),
  })
}

function userDataFolder(named: string | undefined, profileRoot: string, packaged: boolean): string {
  if (!named) return profileRoot
  if (!isAbsolute(named)) throw new Error('VYR_DESKTOP_USER_DATA 必须为绝对路径')
  const userData = resolve(named)
  if (packaged && !isInside(userData, profileRoot)) {
    throw new Error('已安装客户端只允许使用自己的 TRENLO VYR Desktop 配置目录')
  }
  return userData
}

function serviceOrigin(named: string | undefined, packaged: boolean): string {
  const origin = apiOrigin(named || (packaged ? COMMON_API : undefined))
  if (packaged && origin !== COMMON_API && !origin.startsWith('http:')) {
    throw new Error(`已安装客户端的正式服务地址仅支持 ${COMMON_API}；隔离自检可使用本机 HTTP 地址`)
  }
  return origin
}
