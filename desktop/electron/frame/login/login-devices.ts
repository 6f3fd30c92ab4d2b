import { isRecord } from '#bridge/shapes.ts'
import { sha256 } from '../../core/digest.ts'

/** The service's name for this computer. It goes back to the service and nowhere else. */
export interface DeviceRegistration {
  id: string
  secret: string
  /** Kept and sent back as it came, whatever else it holds. */
  [member: string]: unknown
}

export interface LoginDevice {
  ownerId: string
  registration: DeviceRegistration
}

/** The registrations of this computer by account key. */
export type LoginDevices = Map<string, LoginDevice>

export function isDeviceRegistration(value: unknown): value is DeviceRegistration {
  return (
    isRecord(value) &&
    typeof value.id === 'string' &&
    /^[A-Za-z0-9-]{1,128}$/u.test(value.id) &&
    typeof value.secret === 'string' &&
    /^[A-Za-z0-9_-]{43}$/u.test(value.secret)
  )
}

/** People type their name with blanks and capitals as they please; it stays the same account. */
export function accountKey(name: string): string {
  return sha256(name.trim().toLowerCase())
}

export function parseLoginDevices(value: unknown): LoginDevices {
  if (!isRecord(value) || value.version !== 1 || !isRecord(value.entries)) {
    throw new Error('the stored registrations have another shape')
  }
  const devices: LoginDevices = new Map()
  for (const [key, entry] of Object.entries(value.entries)) {
    if (
      !isRecord(entry) ||
      typeof entry.ownerId !== 'string' ||
      !isDeviceRegistration(entry.registration)
    ) {
      throw new Error('a stored registration has another shape')
    }
    devices.set(key, { ownerId: entry.ownerId, registration: entry.registration })
  }
  return devices
}

export function storedLoginDevices(devices: LoginDevices): unknown {
  return { version: 1, entries: Object.fromEntries(devices) }
}
