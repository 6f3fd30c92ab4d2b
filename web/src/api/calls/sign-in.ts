import { parseLoginReply } from '../../contracts/accounts/user-record.ts'
import { desktopDeviceId } from '../../session/session-store.ts'
import { call, type CallOptions, write } from '../call.ts'

export const signIn = {
  /** Without an answer nobody has been given a session: a sign-in only asks. */
  login: (username: string, password: string, options?: CallOptions) =>
    call('POST', '/auth/login', {
      ...options,
      body: { username, password },
      checksReply: true,
    }).then(parseLoginReply),

  loginClient: (username: string, password: string) =>
    call('POST', '/client-auth/login', {
      body: { username, password, desktopDeviceId: desktopDeviceId() },
      checksReply: true,
    }).then(parseLoginReply),

  me: (options?: CallOptions) => call('GET', '/auth/me', options),

  /** A wrong password is answered with 401, which must not sign the user out. */
  changePassword: (oldPassword: string, newPassword: string) =>
    write('PUT', '/auth/password', { body: { oldPassword, newPassword }, retainSession: true }),
}
