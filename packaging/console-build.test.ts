import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../desktop/electron/core/testing.ts'
import { requireProductionConsole } from './console-build.ts'

test('a console is refused once one of its scripts was built for development', () => {
  const folder = temporaryFolder()
  mkdirSync(join(folder, 'assets'))
  writeFileSync(join(folder, 'assets/Button.js'), '(0,n.jsx)(`button`,{})')
  expect(() => requireProductionConsole(folder)).not.toThrow()

  writeFileSync(join(folder, 'assets/Facts.js'), '(0,n.jsxDEV)(`dl`,{},void 0,!1,{fileName:r})')
  expect(() => requireProductionConsole(folder)).toThrow('Facts.js')
})
