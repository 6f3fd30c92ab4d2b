import type { spawn } from 'node:child_process'
import { EventEmitter } from 'node:events'
import { expect, test } from 'vitest'
import { startOnX11 } from './x11-start.ts'

const CLIENT = '/opt/OrvaneVYR/trenlo-vyr-desktop'
const X11 = '--ozone-platform=x11'

test.each<[string, string, string[], NodeJS.ProcessEnv, string[] | undefined]>([
  ['installed on Wayland', 'wayland', ['--a=1'], { DISPLAY: ':0' }, [CLIENT, '--a=1', X11]],
  ['in an AppImage', 'wayland', [], { DISPLAY: ':0', APPIMAGE: '/VYR' }, ['/VYR', X11]],
  ['started anew', 'wayland', [X11], { DISPLAY: ':0' }, undefined],
  ['on a desktop without X11', 'wayland', [], {}, undefined],
  ['on X11', 'x11', [], { DISPLAY: ':0' }, undefined],
  ['on another system', '', [], {}, undefined],
])('a client %s begins anew where that helps', (_where, platform, args, env, expected) => {
  let started: string[] | undefined
  const start = (pid?: number) =>
    ((program: string, given: string[]) => {
      started = [program, ...given]
      return Object.assign(new EventEmitter(), { pid })
    }) as unknown as typeof spawn
  const process = { argv: [CLIENT, ...args], env, execArgv: [], execPath: CLIENT }
  expect(startOnX11(platform, process, start(7))).toBe(expected !== undefined)
  expect(started).toEqual(expected)
  // A client that can't begin anew goes on as it is.
  expect(startOnX11(platform, process, start())).toBe(false)
})
