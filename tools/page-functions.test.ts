import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { runInNewContext } from 'node:vm'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { pageFunctionText } from './page-functions.ts'

let folder: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'vyr-page-'))
})
afterEach(() => rmSync(folder, { recursive: true, force: true }))

function write(files: Record<string, string>): string {
  for (const [name, text] of Object.entries(files)) writeFileSync(join(folder, name), text)
  return join(folder, 'count.page.ts')
}

test('a module becomes one function that brings all it needs and remembers nothing', async () => {
  const file = write({
    'words.ts': `export const words = (text: string) => text.split(' ').length`,
    'count.page.ts': `import { words } from './words.ts'
      let calls = 0
      /** Counts. */
      export default function count(text: string, more?: { by: number }) {
        calls += 1
        return [words(text) + (more?.by ?? 0), calls]
      }
      // The end.`,
  })
  const { text, files } = await pageFunctionText(file)
  expect(text).toMatch(/^function [\s\S]*\}$/u)
  expect(files.map((path) => path.slice(folder.length + 1)).toSorted()).toEqual([
    'count.page.ts',
    'words.ts',
  ])
  // As a page evaluates it, where nothing but the language exists.
  const call = `JSON.stringify((${text})('a b', { by: 2 }))`
  expect([runInNewContext(call), runInNewContext(call)]).toEqual(['[4,1]', '[4,1]'])
})

test.each([
  ['something of the host', `import { sep } from 'node:path'\nexport default () => sep`],
  ['no default export', `export const count = () => 1`],
])('%s can get into no page', async (_name, source) => {
  await expect(pageFunctionText(write({ 'count.page.ts': source }))).rejects.toThrow(
    'count.page.ts cannot become a page function',
  )
})
