/*
 * Turns account management under `/auth` into HTTP requests: reads and the switch into another
 * account use `call`, changes use `write`. An id goes through `path`, which encodes it, so one
 * holding a slash stays a single segment. Replies are handed on unparsed unless
 * `requireUserRecord` is given as the parser.
 */
import { requireUserRecord } from '../../contracts/accounts/user-record.ts'
import { call, path, write } from '../call.ts'

/** The accounts of one role, as the pages for that role read and change them. */
export const accounts = {
  users: () => call('GET', '/auth/users'),
  createUser: (user: object) => write('POST', '/auth/users', { body: user }),
  updateUser: (userId: string, changes: object) =>
    write('PUT', path`/auth/users/${userId}`, { body: changes }),
  // Has no parser, so `write` resolves with undefined when the user is already missing instead of
  // throwing.
  deleteUser: (userId: string) => write('DELETE', path`/auth/users/${userId}`),

  partners: () => call('GET', '/auth/partners'),
  createPartner: (partner: object) => write('POST', '/auth/partners', { body: partner }),
  // The parser runs inside the `try` of `write`, so a reply that `requireUserRecord` throws on is
  // noted as a failed write.
  updatePartner: (partnerId: string, changes: object) =>
    write('PUT', path`/auth/partners/${partnerId}`, { body: changes }, requireUserRecord),
  deletePartner: (partnerId: string) => write('DELETE', path`/auth/partners/${partnerId}`),
  partnerUsers: (partnerId: string) => call('GET', path`/auth/partners/${partnerId}/users`),

  clientUsers: () => call('GET', '/auth/client-users'),
  updateClientUser: (clientId: string, changes: object) =>
    write('PUT', path`/auth/client-users/${clientId}`, { body: changes }, requireUserRecord),

  agents: () => call('GET', '/auth/agents'),
  createAgent: (agent: object) => write('POST', '/auth/agents', { body: agent }),
  updateAgent: (agentId: string, changes: object) =>
    write('PUT', path`/auth/agents/${agentId}`, { body: changes }, requireUserRecord),
  deleteAgent: (agentId: string) => write('DELETE', path`/auth/agents/${agentId}`),
  // `path` encodes the id in the query too: `a&b` is sent as `agentId=a%26b` and adds no
  // parameter.
  agentAccounts: (agentId: string, signal?: AbortSignal) =>
    call('GET', path`/auth/agent-accounts?agentId=${agentId}`, { signal }),

  /** A sign-in, and so no write. */
  impersonate: (kind: 'agent' | 'partner' | 'user', accountId: string) =>
    call('POST', path`/auth/impersonate/${kind}/${accountId}`),
  endImpersonation: () => write('POST', '/auth/impersonation/end', { retainSession: true }),
}
