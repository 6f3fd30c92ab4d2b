import { call, path } from './call.ts'

export const accounts = {
  impersonate: (kind: 'agent' | 'partner' | 'user', accountId: string) =>
    call('POST', path`/auth/impersonate/${kind}/${accountId}`),

  endImpersonation: () => call('POST', '/auth/impersonation/end', { retainSession: true }),
}
