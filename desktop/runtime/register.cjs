// Started with `node -r`, this answers the client's `electron` with the runtime of this folder.
const { Module, register } = require('node:module')
const path = require('node:path')
const { pathToFileURL } = require('node:url')

// VYR_RUNTIME names another build of it.
const runtime = path.resolve(
  process.env.VYR_RUNTIME ?? path.join(__dirname, '../../dist/runtime/electron.cjs'),
)

// Node has no other way for CommonJS before version 22.
// oxlint-disable no-underscore-dangle
const resolveFilename = Module._resolveFilename
Module._resolveFilename = function (request, ...rest) {
  return request === 'electron' ? runtime : resolveFilename.call(this, request, ...rest)
}

const url = JSON.stringify(pathToFileURL(runtime).href)
const hook = `export const resolve = async (name, context, next) =>
  name === 'electron' ? { url: ${url}, shortCircuit: true } : next(name, context)`
register(`data:text/javascript,${encodeURIComponent(hook)}`)
