/** Identifiers that host, console and service exchange, each by its own rule. */

const UUID = /^[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}$/iu
const STANDARD_UUID = /^[0-9a-f]{8}-[0-9a-f]{4}-[1-8][0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/iu
const UUID_4 = /^[0-9a-f]{8}-[0-9a-f]{4}-4[0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/iu

const matching =
  (pattern: RegExp) =>
  (value: unknown): value is string =>
    typeof value === 'string' && pattern.test(value)

/** Whatever its version. */
export const isUuid = matching(UUID)
/** As the usual generators make it. */
export const isStandardUuid = matching(STANDARD_UUID)
export const isUuid4 = matching(UUID_4)
/** A SHA-256 digest in lower-case hexadecimal. */
export const isSha256 = matching(/^[0-9a-f]{64}$/u)
/** A source revision in lower-case hexadecimal. */
export const isRevision = matching(/^[0-9a-f]{40}$/u)
/** Owners, accounts and operations of platform accounts. */
export const isAccountId = matching(/^[A-Za-z0-9][A-Za-z0-9_.:@-]{0,127}$/u)
/** Owners, tasks, accounts, leases and devices of publishing. */
export const isPublishId = matching(/^[A-Za-z0-9][A-Za-z0-9_.:@-]{0,199}$/u)
