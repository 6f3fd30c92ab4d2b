import type { SendRequest } from '#bridge/channel.ts'
import { apiRequest, jsonBody, publicApiRequest } from '../../api/request.ts'

const DEVICE = { deviceName: '演示电脑' }

/** Signs in with the service, as the host does. The registration of the computer isn't kept. */
export function demoLogin(): SendRequest {
  return ({ action, username, password }) =>
    action === 'signIn'
      ? publicApiRequest('/client-auth/login', {
          method: 'POST',
          body: jsonBody({ username, password, ...DEVICE }),
        })
      : apiRequest('/auth/device-session', { method: 'POST', body: jsonBody(DEVICE) })
}
