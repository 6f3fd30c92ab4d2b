import type * as Electron from 'electron'
import { settings } from '../settings.ts'

/** `name` or `name=value`, without the dashes. */
export type Switch = [name: string, value: string]

type CommandLine = Pick<Electron.CommandLine, keyof Electron.CommandLine>

const switches = new Map<string, string>()

// The first two are Node and the script, as they are Electron and the application there.
for (const argument of process.argv.slice(2)) {
  if (argument === '--') break
  const [, name, value = ''] = /^--?([^=]+)(?:=(.*))?$/su.exec(argument) ?? []
  if (name !== undefined) switches.set(name, value)
}

// Electron has chosen before it reads the application. Windows that can be seen are on a real desktop.
if (!settings.headed && !switches.has('ozone-platform')) {
  switches.set('ozone-platform', settings.wayland ? 'wayland' : 'x11')
}

/** The browser's switches: those that the process was started with and those that the host adds. */
export const commandLine = {
  /** The browser would take it for an address to open. */
  appendArgument: () => {},
  appendSwitch: (name, value = '') => void switches.set(name, value),
  getSwitchValue: (name) => switches.get(name) ?? '',
  hasSwitch: (name) => switches.has(name),
  removeSwitch: (name) => void switches.delete(name),
} satisfies CommandLine

// A browser heeds only the last of two equal switches, so lists are joined instead.
const LISTS = new Set([
  'disable-features',
  'enable-features',
  'disable-blink-features',
  'enable-blink-features',
  'host-resolver-rules',
])

/** This runtime's own switches with those of the command line, which win where they differ. */
export function mergeSwitches(own: readonly Switch[]): string[] {
  const merged = new Map<string, string>()
  for (const [name, value] of [...own, ...switches]) {
    const before = merged.get(name)
    merged.set(name, before && LISTS.has(name) ? `${before},${value}` : value)
  }
  // The profile is the application's business; see paths.ts.
  merged.delete('user-data-dir')
  return Array.from(merged, ([name, value]) => (value ? `--${name}=${value}` : `--${name}`))
}
