import { basename } from 'node:path'
import { rolldown, type Plugin } from 'rolldown'
import { minifySync } from 'rolldown/utils'

const SUFFIX = '.page.ts?page'

/**
 * Lets the host import the text of a page function: `import source from './page/editor.page.ts?page'`.
 * The module's default export, with all that it imports, becomes one self-contained function that
 * can be evaluated inside an outside page, where nothing of the host exists.
 */
export function pageFunctions(): Plugin {
  return {
    name: 'page-functions',
    async resolveId(source, importer) {
      if (!source.endsWith(SUFFIX)) return null
      const file = await this.resolve(source.slice(0, -'?page'.length), importer, {
        skipSelf: true,
      })
      return file ? `${file.id}?page` : null
    },
    async load(id) {
      if (!id.endsWith(SUFFIX)) return null
      const { text, files } = await pageFunctionText(id.slice(0, -'?page'.length))
      for (const file of files) this.addWatchFile(file)
      return { code: `export default ${JSON.stringify(text)};`, moduleType: 'js' }
    },
  }
}

export async function pageFunctionText(file: string): Promise<{ text: string; files: string[] }> {
  const bundle = await rolldown({
    input: file,
    platform: 'browser',
    transform: { target: 'chrome130' },
    // What can't stand in a page fails below, with the file's name.
    logLevel: 'silent',
  })
  try {
    const { output } = await bundle.generate({ format: 'esm' })
    const [{ code, imports, moduleIds }] = output
    const name = /export \{ ([\w$]+) as default \};\s*$/u.exec(code)?.[1]
    // Ids that begin with NUL are the bundler's own helpers, which the page must never depend on.
    const helper = moduleIds.find((id) => id.startsWith('\0'))
    if (!name || imports.length > 0 || helper) {
      throw new Error(
        `${basename(file)} cannot become a page function: ` +
          (name ? `it needs ${helper ?? imports.join(', ')}` : 'it has no default export'),
      )
    }
    const body = code.slice(0, code.lastIndexOf('export {'))
    const text = `function ${name}() {\n"use strict";\n${body}return ${name}.apply(this, arguments);\n}`
    return { text: shortened(file, text), files: moduleIds }
  } finally {
    await bundle.close()
  }
}

/**
 * The text travels to every document and is parsed there, and some are fifty thousand characters long.
 * Only comments, blanks and inner names go; no statement is rewritten.
 */
function shortened(file: string, text: string): string {
  const { code, errors } = minifySync(`${file}.js`, text, {
    compress: false,
    mangle: { toplevel: false },
  })
  if (errors[0]) throw new Error(`${basename(file)} cannot be shortened: ${errors[0].message}`)
  return code
}
