import { call, path, type Version, write } from '../call.ts'

/** Client accounts that sign in with the name and password of one web user. */
interface LoginGroupChange {
  revision: Version
  clientAccountIds: readonly string[]
  defaultClientAccountId: string
  platformAccountLimit: number
}

interface LoginDeviceAssignment {
  revision: Version
  clientAccountId: string
  status: string
}

/** `accountId` is that of the web user. */
export const loginGroups = {
  loginGroup: (accountId: string, signal?: AbortSignal) =>
    call('GET', path`/auth/accounts/${accountId}/login-group`, { signal }),

  saveLoginGroup: (accountId: string, group: LoginGroupChange) =>
    write('PUT', path`/auth/accounts/${accountId}/login-group`, { body: group }),

  assignLoginDevice: (accountId: string, deviceId: string, assignment: LoginDeviceAssignment) =>
    write('PATCH', path`/auth/accounts/${accountId}/login-group/devices/${deviceId}`, {
      body: assignment,
    }),

  desktopCommand: (accountId: string, deviceId: string, command: object, signal?: AbortSignal) =>
    write('POST', path`/auth/accounts/${accountId}/login-group/devices/${deviceId}/commands`, {
      body: command,
      signal,
    }),

  clientMonitoring: (accountId: string, signal?: AbortSignal) =>
    call('GET', path`/auth/accounts/${accountId}/client-monitoring`, { signal }),
}
