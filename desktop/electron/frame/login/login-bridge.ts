/*
 * Takes sign-in and resume requests from the console over one channel, puts them to the service
 * and answers with a token and a user. A call is checked, waits for the one before it, loads the
 * stored registrations, asks the service, and stores a new registration if the reply brings one. A
 * shared counter tells which call is the newest; the check against it is repeated after waits,
 * before a password is sent again, a file is written or a token handed out. Failures meant for the
 * user are raised as UserFacingError and turned into plain errors at the channel.
 */
import { hostname } from 'node:os'
import { join } from 'node:path'
import type { IpcMain, IpcMainInvokeEvent } from 'electron'
import { channelError } from '#bridge/channel.ts'
import {
  isLoginUser,
  LOGIN_CHANNEL,
  LOGIN_FAILURES,
  parseLoginRequest,
  parseResume,
  parseSignIn,
  type ClientLoginResult,
} from '#bridge/login-channel.ts'
import { isRecord } from '#bridge/shapes.ts'
import { UserFacingError } from '#bridge/user-facing-error.ts'
import { isTrustedSender, type SenderRule } from '../../core/bridge-sender.ts'
import { findJson, membersOf } from '../../core/foreign-data.ts'
import { httpFetch, type HttpFetch } from '../../core/http.ts'
import {
  EncryptedFileTooLarge,
  readEncrypted,
  writeEncrypted,
  type StringEncryption,
} from '../../core/string-encryption.ts'
import { deadline } from '../../core/timers.ts'
import { createLoginDeviceStorage, type LoginDeviceStorage } from './login-device-storage.ts'
import {
  accountKey,
  isDeviceRegistration,
  parseLoginDevices,
  storedLoginDevices,
  type DeviceRegistration,
  type LoginDevices,
} from './login-devices.ts'

const LOGIN_MESSAGES = {
  LOGIN_SESSION_CHANGED: '登录操作已变化，请重试',
  LOGIN_STORAGE_UNAVAILABLE: '本机加密服务不可用，请稍后重试',
  LOGIN_STORAGE_UNREADABLE: '设备登记文件无法读取，已保留原文件，请联系管理员',
  LOGIN_STORAGE_UNWRITABLE: '无法保存本机的设备登记，请检查磁盘空间和文件夹权限后重试',
  LOGIN_CLOUD_UNAVAILABLE: '无法连接服务，请检查网络后重试',
  LOGIN_FAILED: '登录失败，请稍后重试',
  LOGIN_RESPONSE_INVALID: '登录响应无效，请稍后重试',
} as const

/**
 * The cause stays on this side: the error made for the page takes over the code and the message
 * only.
 */
function loginError(code: keyof typeof LOGIN_MESSAGES, cause?: unknown): UserFacingError {
  return new UserFacingError(code, LOGIN_MESSAGES[code], { cause })
}

const SERVICE_TIMEOUT_MS = 20_000
/**
 * Applies to writing as well as reading, so that a file once written can be read again.
 */
const DEVICES_LIMIT_BYTES = 256 * 1024

/** Only an error's text crosses to the page, so the code travels in it. */
export function loginChannelError({ code, message }: UserFacingError): Error {
  // A wrong password may arrive as "BAD_PASSWORD: 用户名或密码错误", from which the page can still take
  // the code.
  return Object.assign(new Error(`${code}: ${message}`), { code })
}

export interface LoginBridgeOptions extends SenderRule {
  ipc: Pick<IpcMain, 'handle' | 'removeHandler'>
  encryption: StringEncryption
  /** The user-data folder. */
  root: string
  apiBase: string
  fetch?: HttpFetch
  platform?: NodeJS.Platform
}

/**
 * The registration is for this process only; `finish` leaves it out of the answer to the page.
 */
interface ServiceReply extends ClientLoginResult {
  deviceRegistration?: DeviceRegistration
}

/** Offers the console to sign this client in, for as long as it isn't disposed. */
export function registerLoginBridge(options: LoginBridgeOptions): { dispose(): void } {
  const bridge = new LoginBridge(options)
  options.ipc.handle(LOGIN_CHANNEL, async (event, value: unknown) => {
    try {
      return await bridge.call(event, value)
    } catch (error) {
      // Other errors aren't worded for the user and go on unchanged.
      if (!(error instanceof UserFacingError)) throw error
      throw loginChannelError(error)
    }
  })
  return {
    dispose() {
      // Running and waiting calls are made outdated as well, since removing the handler would only
      // keep new ones away.
      bridge.dispose()
      options.ipc.removeHandler(LOGIN_CHANNEL)
    },
  }
}

/**
 * Signs in at the service and keeps this computer's registration, which the service gives to client
 * accounts. Calls run one after another, and the newest wins: an older one fails at its next step,
 * before it could write or answer anything.
 */
class LoginBridge {
  private readonly options: LoginBridgeOptions
  private readonly fetch: HttpFetch
  private readonly storage: LoginDeviceStorage
  private readonly devicesPath: string
  /**
   * The number of the latest call. It only grows, and disposing raises it too.
   */
  private newest = 0
  /**
   * The end of the queue. It never rejects, so the next call can simply be chained to it.
   */
  private last: Promise<unknown> = Promise.resolve()

  constructor(options: LoginBridgeOptions) {
    const { encryption, root, platform = process.platform } = options
    this.options = options
    this.fetch = options.fetch ?? httpFetch
    this.storage = createLoginDeviceStorage({ encryption, root, platform })
    this.devicesPath = join(root, 'login-devices.bin')
  }

  call(event: IpcMainInvokeEvent, value: unknown): Promise<ClientLoginResult> {
    // Checked before a number is taken: a foreign sender or a malformed request must not overtake
    // a valid sign-in.
    this.admit(event, value)
    // If calls 2 and 3 arrive while 1 is asking, the count is 3. Call 1 fails once its reply is
    // there, call 2 at the start of its turn, and only 3 gets through.
    const number = ++this.newest
    const assertNewest = (): void => {
      if (number !== this.newest) throw loginError('LOGIN_SESSION_CHANGED')
    }
    const result = this.last.then(() => {
      // The page may have gone elsewhere while the call waited for its turn.
      const { action, request } = this.admit(event, value)
      assertNewest()
      return action === 'signIn'
        ? this.signIn(request, assertNewest)
        : this.resume(request, assertNewest)
    })
    // The caller sees the failure through `result`. The queue must forget it, or each later call
    // would be skipped with the same error.
    this.last = result.catch(() => {})
    return result
  }

  dispose(): void {
    // No call holds the new number, so whatever is pending fails at its next check.
    this.newest++
  }

  private admit(event: IpcMainInvokeEvent, value: unknown): ReturnType<typeof parseLoginRequest> {
    if (!isTrustedSender(event, this.options)) throw channelError(LOGIN_FAILURES.sender)
    return parseLoginRequest(value)
  }

  private async signIn(
    request: Record<string, unknown>,
    assertNewest: () => void,
  ): Promise<ClientLoginResult> {
    // Comes first, so that locked or unreadable storage ends the sign-in before the password
    // leaves the computer.
    const devices = await this.loadDevices()
    const { username, password } = parseSignIn(request)
    const known = devices.get(accountKey(username))?.registration
    // Without a registration the member is undefined, and JSON leaves it out of the request.
    const send = (deviceRegistration?: DeviceRegistration): Promise<ServiceReply> =>
      this.ask('/client-auth/login', {
        username,
        password,
        deviceName: hostname(),
        deviceRegistration,
      })

    let reply: ServiceReply
    try {
      reply = await send(known)
    } catch (error) {
      const revoked = error instanceof UserFacingError && error.code === 'LOGIN_DEVICE_REVOKED'
      // If no registration was sent, a second try would be the same request again.
      if (!revoked || !known) throw error
      // The first try took time; an outdated call must not send the password once more.
      assertNewest()
      reply = await send()
      // The same registration is stored under several names of the account, and all of them have
      // to go. A Map allows deleting during its own iteration.
      for (const [key, { registration }] of devices) {
        if (registration.id === known.id) devices.delete(key)
      }
    }
    return this.finish(reply, username, devices, assertNewest)
  }

  private async resume(
    request: Record<string, unknown>,
    assertNewest: () => void,
  ): Promise<ClientLoginResult> {
    const devices = await this.loadDevices()
    const { token } = parseResume(request)
    const reply = await this.ask(
      '/auth/device-session',
      { deviceName: hostname() },
      { Authorization: `Bearer ${token}` },
    )
    if (reply.user.role !== 'client') throw loginError('LOGIN_RESPONSE_INVALID')
    // Nobody typed a name here, so the one from the reply takes its place.
    return this.finish(reply, signInName(reply.user), devices, assertNewest)
  }

  private async finish(
    { token, user, deviceRegistration }: ServiceReply,
    name: string,
    devices: LoginDevices,
    assertNewest: () => void,
  ): Promise<ClientLoginResult> {
    assertNewest()
    if (deviceRegistration) {
      // Taken as text before the change, because the map is altered in place and couldn't be
      // compared with itself afterwards.
      const before = JSON.stringify(storedLoginDevices(devices))
      const device = { ownerId: user.id, registration: deviceRegistration }
      // The name as typed, the login name and the user name each lead to the registration next
      // time. Names with the same key share one entry.
      for (const known of [name, signInName(user), user.username]) {
        devices.set(accountKey(known), device)
      }
      // Who is known here can sign in even while the disk is full.
      if (JSON.stringify(storedLoginDevices(devices)) !== before) {
        await this.saveDevices(devices, assertNewest)
        // A newer call may have come during the save, and then this one may not hand out its
        // token.
        assertNewest()
      }
    }
    return { token, user }
  }

  private async loadDevices(): Promise<LoginDevices> {
    if (!this.storage.isEncryptionAvailable()) throw loginError('LOGIN_STORAGE_UNAVAILABLE')
    try {
      const stored = await readEncrypted(this.devicesPath, {
        encryption: this.storage,
        limitBytes: DEVICES_LIMIT_BYTES,
      })
      // No file is the normal state before the first registration; only a file that can't be read
      // or parsed is an error.
      return stored === undefined ? new Map() : parseLoginDevices(stored)
    } catch (error) {
      // The file isn't touched, and the sign-in ends here, so no later save can replace it.
      throw loginError('LOGIN_STORAGE_UNREADABLE', error)
    }
  }

  private async saveDevices(devices: LoginDevices, assertNewest: () => void): Promise<void> {
    try {
      await writeEncrypted(
        this.devicesPath,
        storedLoginDevices(devices),
        { encryption: this.storage, limitBytes: DEVICES_LIMIT_BYTES },
        { guard: assertNewest },
      )
    } catch (error) {
      // A file too large to be read again would end every later sign-in. Without the new entry this
      // computer merely counts as a new device next time.
      if (error instanceof EncryptedFileTooLarge) return
      // This is the guard reporting a newer call, which must not be shown as a disk problem.
      if (error instanceof UserFacingError) throw error
      throw loginError('LOGIN_STORAGE_UNWRITABLE', error)
    }
  }

  private async ask(
    path: string,
    body: Record<string, unknown>,
    headers: Record<string, string> = {},
  ): Promise<ServiceReply> {
    let response: Response
    let text: string
    try {
      // Redirects aren't followed, so the password or token goes to the configured address alone.
      // A 302 comes back as not ok and ends as a refusal.
      response = await this.fetch(`${this.options.apiBase}/api${path}`, {
        method: 'POST',
        headers: { 'Content-Type': 'application/json', ...headers },
        body: JSON.stringify(body),
        redirect: 'manual',
        signal: deadline(SERVICE_TIMEOUT_MS),
      })
      // Belongs inside the try, as the connection can also break or run out of time while the body
      // arrives.
      text = await response.text()
    } catch (error) {
      throw loginError('LOGIN_CLOUD_UNAVAILABLE', error)
    }
    // Parsed before the status is looked at, because a refusal carries its code and words in the
    // body.
    const reply = findJson(text)
    if (!response.ok) throw refusal(reply)
    return parseServiceReply(reply)
  }
}

function signInName(user: ClientLoginResult['user']): string {
  // An empty login name falls back to the user name too, not only a missing one.
  return user.loginUsername || user.username
}

/** The one place where the service's own words reach the user: why it refused the sign-in. */
function refusal(reply: unknown): UserFacingError {
  // Each part has its own fallback: a body of null gives LOGIN_FAILED with the general message,
  // and a code without words keeps the code.
  const { code, error } = membersOf(reply)
  return new UserFacingError(
    typeof code === 'string' && code ? code : 'LOGIN_FAILED',
    typeof error === 'string' ? error : LOGIN_MESSAGES.LOGIN_FAILED,
  )
}

function parseServiceReply(value: unknown): ServiceReply {
  if (!isRecord(value) || typeof value.token !== 'string' || !isLoginUser(value.user)) {
    throw loginError('LOGIN_RESPONSE_INVALID')
  }
  // Only these three members are taken over; whatever else the service sends goes no further.
  const { token, user, deviceRegistration } = value
  if (deviceRegistration === undefined) return { token, user }
  // Only client accounts are bound to a computer.
  if (user.role !== 'client' || !isDeviceRegistration(deviceRegistration)) {
    throw loginError('LOGIN_RESPONSE_INVALID')
  }
  return { token, user, deviceRegistration }
}
