// Started with `node -r`, this answers the client's `electron` with the runtime of this folder.
const { Module } = require('node:module')
const path = require('node:path')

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
