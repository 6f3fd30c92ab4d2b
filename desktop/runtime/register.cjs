// Started with `node -r`, this lets the client's `electron` be the runtime of this folder.
const Module = require('node:module')
const { join, resolve } = require('node:path')
const { pathToFileURL } = require('node:url')

// VYR_RUNTIME names another build of it.
const runtime = resolve(
  process.env.VYR_RUNTIME ?? join(__dirname, '../../dist/runtime/electron.cjs'),
)

const resolveFilename = Module._resolveFilename
Module._resolveFilename = function (request, ...rest) {
  return request === 'electron' ? runtime : resolveFilename.call(this, request, ...rest)
}

// The same for ES modules, which ask elsewhere.
const url = JSON.stringify(pathToFileURL(runtime).href)
const hook = `export const resolve = async (name, context, next) =>
  name === 'electron' ? { url: ${url}, shortCircuit: true } : next(name, context)`
Module.register(`data:text/javascript,${encodeURIComponent(hook)}`)
