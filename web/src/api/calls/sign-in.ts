import { parseLoginReply } from '../../contracts/accounts/user-record.ts'
import { desktopDeviceId } from '../../session/session-store.ts'
import { call, type CallOptions, write } from '../call.ts'

export const signIn = {
  login: (username: string, password: string, options?: CallOptions) =>
    write(
      'POST',
      '/auth/login',
      {
        ...options,
        body: { username, password },
        checksReply: true,
      },
      parseLoginReply,
    ),

  loginClient: (username: string, password: string) =>
    write(
      'POST',
      '/client-auth/login',
      {
        body: { username, password, desktopDeviceId: desktopDeviceId() },
        checksReply: true,
      },
      parseLoginReply,
    ),

  me: (options?: CallOptions) => call('GET', '/auth/me', options),

  /** A wrong password is answered with 401, which must not sign the user out. */
  changePassword: (oldPassword: string, newPassword: string) =>
    write('PUT', '/auth/password', { body: { oldPassword, newPassword }, retainSession: true }),
}
