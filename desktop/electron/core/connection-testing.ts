import { lookup } from 'node:dns'
import { openConnection, type OpenConnection } from './system-connection.ts'

/** A connection as it is without any proxy. */
export const openDirectly: OpenConnection = (url) =>
  openConnection(url, { resolveProxy: async () => 'DIRECT', lookup })
