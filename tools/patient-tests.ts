import { vi } from 'vitest'

// As patient as the other waits of the tests. Vitest has no setting for these.
const waitFor = vi.waitFor.bind(vi)
vi.waitFor = (look, options = 30_000) => waitFor(look, options)
const waitUntil = vi.waitUntil.bind(vi)
vi.waitUntil = (look, options = 30_000) => waitUntil(look, options)
