/** What only the vendor knows of a build that ships: its service and its keys. */
import { spawnSync } from 'node:child_process'
import { createPublicKey } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { resolve } from 'node:path'
import { isRecord, isText } from '../bridge/shapes.ts'
import {
  MONITOR_PACK_KEYS,
  PUBLISHING_PACK_KEYS,
  RELEASE_KEYS,
} from '../desktop/electron/core/settings/public-keys.ts'
import { trustedWindowsSigners } from '../desktop/electron/update/installer/windows-signature.ts'

export interface Vendor {
  origin: string
  mediaHost: string
  /** As a Debian package names it: "Name <address>". */
  maintainer: string
  /** The public halves, as PEM texts, by key id. */
  keys: Record<string, string>
  /** Thumbprints of the certificates that sign the Windows installers, if any do. */
  trustedSigners?: readonly string[]
}

export const PLACEHOLDER_KEYS = { ...RELEASE_KEYS, ...PUBLISHING_PACK_KEYS, ...MONITOR_PACK_KEYS }

const HOST_NAME = /^(?:[a-z\d-]+\.)+[a-z][a-z\d-]+$/u
const RESERVED_NAME = /(?:^|\.)(?:example(?:\.(?:com|net|org))?|test|invalid|localhost|local)$/u

/** Fails, saying why, for anything that would give users a client which can't do its work. */
export function readVendor(file: string): Vendor {
  const described: unknown = JSON.parse(readFileSync(file, 'utf8'))
  const { origin, mediaHost, maintainer, keys, trustedSigners } = isRecord(described)
    ? described
    : {}
  if (typeof origin !== 'string' || !isRealHost(origin.match(/^https:\/\/(.*)$/u)?.[1])) {
    throw new Error('"origin" must be "https://" and the real host of the service')
  }
  if (!isRealHost(mediaHost)) throw new Error('"mediaHost" must be a real host')
  if (!isText(maintainer, 1, 200) || !/^.+ <\S+@\S+>$/u.test(maintainer)) {
    throw new Error('"maintainer" must read "Name <address>"')
  }
  const keyIds = Object.keys(PLACEHOLDER_KEYS)
  return {
    origin,
    mediaHost,
    maintainer,
    keys: Object.fromEntries(
      keyIds.map((id) => [id, ownKey(id, isRecord(keys) && keys[id], file)]),
    ),
    trustedSigners:
      trustedSigners === undefined ? undefined : trustedWindowsSigners(trustedSigners),
  }
}

/** The one line of an Ed25519 key between the two marks of its PEM text. */
export function keyLine(pem: string): string {
  return pem.split(/\r?\n/u)[1] ?? ''
}

function isRealHost(name: unknown): name is string {
  return typeof name === 'string' && HOST_NAME.test(name) && !RESERVED_NAME.test(name)
}

function ownKey(id: string, pem: unknown, vendorFile: string): string {
  if (typeof pem !== 'string' || !isPublicKey(pem)) {
    throw new Error(`"keys" must hold "${id}" as the PEM text of a public Ed25519 key`)
  }
  const source = filesHolding(keyLine(pem)).find((file) => resolve(file) !== resolve(vendorFile))
  if (source) throw new Error(`"${id}" is a placeholder or a test key: it stands in ${source}`)
  return pem
}

/** A private key would be read just as well, but has another line. */
function isPublicKey(pem: string): boolean {
  try {
    const key = createPublicKey(pem)
    const line = key.export({ type: 'spki', format: 'der' }).toString('base64')
    return key.asymmetricKeyType === 'ed25519' && line === keyLine(pem)
  } catch {
    return false
  }
}

function filesHolding(text: string): string[] {
  const search = ['grep', '--no-index', '--exclude-standard', '-lF', '-e', text]
  const { status, stdout } = spawnSync('git', search, { encoding: 'utf8' })
  // It ends with 1 when it finds nothing.
  if (status !== 0 && status !== 1) throw new Error("git couldn't search the sources")
  return stdout.split('\n').filter(Boolean)
}
