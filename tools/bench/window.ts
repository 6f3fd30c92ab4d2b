import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { rolldown } from 'rolldown'
import { ZHIHU } from '../../desktop/electron/core/settings/platforms.ts'
import { startSites } from '../../sites/server.ts'
import { Client } from '../../tests/client/client.ts'
import type * as Work from './window-work.ts'
import { pageFunctions } from '../page-functions.ts'

const EDITOR = `<nav>${'<button>工具</button>'.repeat(40)}</nav><textarea placeholder="标题"></textarea>
  <div contenteditable="true">${'<p>文章的一段文字。</p>'.repeat(200)}</div>`

/** What a page command costs in the running client, beside the bare evaluation of its function. */
export async function commandCosts(api: string): Promise<Work.CommandCost[]> {
  const folder = mkdtempSync(join(tmpdir(), 'vyr-bench-'))
  const file = join(folder, 'window-work.cjs')
  const bundle = await rolldown({
    input: 'tools/bench/window-work.ts',
    platform: 'node',
    external: ['electron'],
    plugins: [pageFunctions()],
  })
  await bundle.write({ file, format: 'cjs' })
  await bundle.close()

  const headers = { 'content-type': 'text/html; charset=utf-8' }
  const fetch = () => new Response(EDITOR, { headers })
  const sites = await startSites([{ hosts: [ZHIHU.columnHost], fetch }])
  const client = await Client.start({ api, switches: sites.switches })
  try {
    return await client.evaluate((_electron, path) => {
      const load = process.getBuiltinModule('node:module').createRequire(path)
      return (load(path) as typeof Work).measureCommands()
    }, file)
  } finally {
    await client.stop()
    await sites.close()
    rmSync(folder, { recursive: true, force: true })
  }
}
