import { execFile } from 'node:child_process'
import { win32 } from 'node:path'
import { promisify } from 'node:util'
import { membersOf } from '../../core/foreign-data.ts'

/** Reads the signature of the file that the environment names: a path must never become code. */
const SCRIPT = `
$ErrorActionPreference = 'Stop'
$signature = Get-AuthenticodeSignature -LiteralPath $env:VYR_VERIFY_SIGNED_FILE
[pscustomobject]@{
  status = $signature.Status.ToString()
  thumbprint = $signature.SignerCertificate.Thumbprint
  timestamped = $null -ne $signature.TimeStamperCertificate
} | ConvertTo-Json -Compress
`
const THUMBPRINT = /^[0-9a-f]{40}$/iu

export interface WindowsSignature {
  status: 'Valid'
  thumbprint: string
  timestamped: true
}

/** The certificates whose installers may run, by thumbprint. */
export function trustedWindowsSigners(list: unknown): string[] {
  const valid =
    Array.isArray(list) &&
    list.length >= 1 &&
    list.length <= 4 &&
    list.every((signer) => typeof signer === 'string' && THUMBPRINT.test(signer))
  if (!valid) throw new Error('WINDOWS_SIGNER_REQUIRED')
  return [...new Set(list.map((signer: string) => signer.toUpperCase()))]
}

/** Runs a program to its end and answers what it printed. */
type RunProgram = (
  program: string,
  args: readonly string[],
  options: { env: NodeJS.ProcessEnv; windowsHide: true; timeout: number; maxBuffer: number },
) => Promise<{ stdout: string }>

/** Asks Windows who signed an installer. Fails unless a trusted signer did, with a timestamp. */
export async function verifyWindowsSignature(
  path: string,
  signers: readonly string[],
  platform: NodeJS.Platform = process.platform,
  run: RunProgram = promisify(execFile),
): Promise<WindowsSignature> {
  const trusted = trustedWindowsSigners(signers)
  if (platform !== 'win32' || !win32.isAbsolute(path)) {
    throw new Error('WINDOWS_SIGNATURE_UNAVAILABLE')
  }
  const { SystemRoot = 'C:\\Windows' } = process.env
  const folder = win32.join(SystemRoot, 'System32', 'WindowsPowerShell', 'v1.0')
  const script = Buffer.from(SCRIPT, 'utf16le').toString('base64')
  const { stdout } = await run(
    win32.join(folder, 'powershell.exe'),
    ['-NoLogo', '-NoProfile', '-NonInteractive', '-EncodedCommand', script],
    {
      env: {
        ...process.env,
        PSModulePath: win32.join(folder, 'Modules'),
        VYR_VERIFY_SIGNED_FILE: path,
      },
      windowsHide: true,
      timeout: 30_000,
      maxBuffer: 16 * 1024,
    },
  )
  return requireWindowsSignature(JSON.parse(stdout), trusted)
}

function requireWindowsSignature(found: unknown, trusted: readonly string[]): WindowsSignature {
  const { status, thumbprint, timestamped } = membersOf(found)
  const signer = typeof thumbprint === 'string' ? thumbprint.toUpperCase() : ''
  // Without a timestamp the signature ends with its certificate.
  if (status !== 'Valid' || !trusted.includes(signer) || timestamped !== true) {
    throw new Error('WINDOWS_SIGNATURE_INVALID')
  }
  return { status, thumbprint: signer, timestamped }
}
