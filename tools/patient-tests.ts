import { vi } from 'vitest'

// As patient as the other waits of the tests. Vitest has no setting for this one.
const waitFor = vi.waitFor.bind(vi)
vi.waitFor = (look, options = 30_000) => waitFor(look, options)
