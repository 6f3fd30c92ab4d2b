import { mkdirSync, statSync } from 'node:fs'
import { homedir, tmpdir } from 'node:os'
import { isAbsolute, join } from 'node:path'
import type * as Electron from 'electron'
import { application } from './application.ts'
import { commandLine } from './command-line.ts'

export type PathName = Parameters<Electron.App['getPath']>[0]

const chosen = new Map<PathName, string>()

const DEFAULTS: Partial<Record<PathName, () => string>> = {
  home: () => homedir(),
  appData: () => process.env.XDG_CONFIG_HOME || join(homedir(), '.config'),
  userData: () =>
    commandLine.getSwitchValue('user-data-dir') || join(getPath('appData'), application.name),
  sessionData: () => getPath('userData'),
  crashDumps: () => join(getPath('userData'), 'Crashpad'),
  temp: () => tmpdir(),
  exe: () => process.execPath,
  module: () => process.execPath,
  desktop: () => join(homedir(), 'Desktop'),
  documents: () => join(homedir(), 'Documents'),
  downloads: () => join(homedir(), 'Downloads'),
  music: () => join(homedir(), 'Music'),
  pictures: () => join(homedir(), 'Pictures'),
  videos: () => join(homedir(), 'Videos'),
}

export function getPath(name: PathName): string {
  if (name === 'logs' && !chosen.has(name)) setLogsPath()
  const path = chosen.get(name) ?? DEFAULTS[name]?.()
  if (path === undefined) throw new Error(`Failed to get '${name}' path`)
  return path
}

export function setPath(name: PathName, path: string): void {
  if (!isAbsolute(path)) throw new Error('Path must be absolute')
  if (!statSync(path, { throwIfNoEntry: false })) throw new Error(`Failed to set path: ${path}`)
  chosen.set(name, path)
}

export function setLogsPath(path = join(getPath('userData'), 'logs')): void {
  mkdirSync(path, { recursive: true })
  setPath('logs', path)
}
