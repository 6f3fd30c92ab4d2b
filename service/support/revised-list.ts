import { sha256Hex } from './bytes.ts'
import type { ServiceContext } from '../http.ts'

/**
 * A long list in short rows, with a digest of them. A client that already holds this very list, as
 * its `knownRevision` tells, gets no rows again.
 */
export async function revisedList(
  c: ServiceContext,
  versions: Record<string, 1>,
  list: Record<string, readonly object[]>,
): Promise<Record<string, unknown>> {
  const revision = await sha256Hex(JSON.stringify(list))
  const notModified = c.req.query('knownRevision') === revision
  return { ...versions, revision, notModified, ...(!notModified && list) }
}
