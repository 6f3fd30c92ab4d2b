import { vi } from 'vitest'

// As patient as the other waits of the tests, also where a test looks more often. Vitest has no setting
// for these.
type Patience = Parameters<typeof vi.waitFor>[1]
const patient = (options: Patience): Patience =>
  typeof options === 'number' ? options : { timeout: 30_000, ...options }

const waitFor = vi.waitFor.bind(vi)
vi.waitFor = (look, options) => waitFor(look, patient(options))
const waitUntil = vi.waitUntil.bind(vi)
vi.waitUntil = (look, options) => waitUntil(look, patient(options))
