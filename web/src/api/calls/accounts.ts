import { requireUserRecord } from '../../contracts/accounts/user-record.ts'
import { call, path } from '../call.ts'

/** The accounts of one role, as the pages for that role read and change them. */
export const accounts = {
  users: () => call('GET', '/auth/users'),
  createUser: (user: object) => call('POST', '/auth/users', { body: user }),
  updateUser: (userId: string, changes: object) =>
    call('PUT', path`/auth/users/${userId}`, { body: changes }),
  deleteUser: (userId: string) => call('DELETE', path`/auth/users/${userId}`),

  partners: () => call('GET', '/auth/partners'),
  createPartner: (partner: object) => call('POST', '/auth/partners', { body: partner }),
  updatePartner: (partnerId: string, changes: object) =>
    call('PUT', path`/auth/partners/${partnerId}`, { body: changes }).then(requireUserRecord),
  deletePartner: (partnerId: string) => call('DELETE', path`/auth/partners/${partnerId}`),
  partnerUsers: (partnerId: string) => call('GET', path`/auth/partners/${partnerId}/users`),

  clientUsers: () => call('GET', '/auth/client-users'),
  updateClientUser: (clientId: string, changes: object) =>
    call('PUT', path`/auth/client-users/${clientId}`, { body: changes }).then(requireUserRecord),

  agents: () => call('GET', '/auth/agents'),
  createAgent: (agent: object) => call('POST', '/auth/agents', { body: agent }),
  updateAgent: (agentId: string, changes: object) =>
    call('PUT', path`/auth/agents/${agentId}`, { body: changes }).then(requireUserRecord),
  deleteAgent: (agentId: string) => call('DELETE', path`/auth/agents/${agentId}`),
  agentAccounts: (agentId: string, signal?: AbortSignal) =>
    call('GET', path`/auth/agent-accounts?agentId=${agentId}`, { signal }),

  impersonate: (kind: 'agent' | 'partner' | 'user', accountId: string) =>
    call('POST', path`/auth/impersonate/${kind}/${accountId}`),
  endImpersonation: () => call('POST', '/auth/impersonation/end', { retainSession: true }),
}
