import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'

/** Fails for a console that was built for development: it is slow, and names the builder's folders. */
export function requireProductionConsole(folder: string): void {
  const assets = join(folder, 'assets')
  const forDevelopment = readdirSync(assets)
    .filter((name) => name.endsWith('.js'))
    .find((name) => readFileSync(join(assets, name), 'utf8').includes('jsxDEV'))
  if (forDevelopment) throw new Error(`The console is a development build: see ${forDevelopment}`)
}
