import { afterEach, expect, test } from 'vitest'
import { detectRuntimeFrom, isDesktopMode, persistRuntimeMode } from './runtime-mode.ts'

const capabilities = { platformAuth: true, credentials: true, monitoring: false, publishing: true }
const bridge = { protocolVersion: 1, capabilities: { ...capabilities, future: true } }
const none = { platformAuth: false, credentials: false, monitoring: false, publishing: false }

const browser = { userAgent: 'Chrome/140', search: '', storedMode: null, bridge: undefined }

test.each([
  [
    'the bridge decides against everything else',
    { ...browser, bridge, search: '?vyr_runtime=web', storedMode: 'web' },
    { mode: 'desktop', source: 'bridge', capabilities },
  ],
  [
    'a bridge of another protocol is none',
    { ...browser, bridge: { ...bridge, protocolVersion: 2 } },
    { mode: 'web', source: 'default', capabilities: none },
  ],
  [
    'a bridge that leaves a capability open is none',
    { ...browser, bridge: { protocolVersion: 1, capabilities: { publishing: true } } },
    { mode: 'web', source: 'default', capabilities: none },
  ],
  [
    'the user agent comes before the address',
    { ...browser, userAgent: 'VYR Electron/45', search: '?vyr_runtime=web' },
    { mode: 'desktop', source: 'user-agent', capabilities: none },
  ],
  [
    'the address comes before what was stored',
    { ...browser, search: '?a=1&vyr_runtime=desktop', storedMode: 'web' },
    { mode: 'desktop', source: 'query', capabilities: none },
  ],
  [
    'an unknown mode in the address is ignored',
    { ...browser, search: '?vyr_runtime=Desktop', storedMode: 'desktop' },
    { mode: 'desktop', source: 'storage', capabilities: none },
  ],
])('%s', (_rule, inputs, runtime) => {
  expect(detectRuntimeFrom(inputs)).toEqual(runtime)
})

const address = location.href
afterEach(() => {
  history.replaceState(null, '', address)
  localStorage.clear()
})

test('choosing a mode corrects the address in place and leaves a clean one alone', () => {
  const entries = history.length
  history.replaceState({ from: '/x' }, '', '?tab=a&vyr_runtime=desktop#end')
  persistRuntimeMode('web')
  expect(location.search + location.hash).toBe('?tab=a&vyr_runtime=web#end')
  expect(history.state).toEqual({ from: '/x' })
  expect(isDesktopMode()).toBe(false)

  history.replaceState(null, '', '?tab=a')
  persistRuntimeMode('desktop')
  expect(location.search).toBe('?tab=a')
  expect(isDesktopMode()).toBe(true)
  expect(history.length).toBe(entries)
})
