/*
 * Checks how an installer's signature is judged without starting PowerShell: where a verification
 * gets as far as running the program, an injected runner answers with JSON on `stdout`. The cases
 * cover what the command carries, which answers are refused, and the checks of platform and signer
 * list that come before a process is started.
 */
import { expect, test } from 'vitest'
import { trustedWindowsSigners, verifyWindowsSignature } from './windows-signature.ts'

const SIGNER = 'ab'.repeat(20)
/**
 * The quote and `$(calc)` would take effect if the path were pasted into PowerShell source.
 */
const INSTALLER = "C:\\Users\\O'Neil\\$(calc).exe"
const valid = { status: 'Valid', thumbprint: SIGNER, timestamped: true }

test('the path of an installer reaches the script as data only', async () => {
  const result = verifyWindowsSignature(
    INSTALLER,
    [SIGNER],
    'win32',
    async (program, args, { env }) => {
      expect(program).toMatch(/System32\\WindowsPowerShell\\v1\.0\\powershell\.exe$/u)
      // `-EncodedCommand` takes base64 over UTF-16LE, so the script has to be decoded before it
      // can be searched.
      expect(Buffer.from(args.at(-1)!, 'base64').toString('utf16le')).not.toContain('calc')
      expect(env.VYR_VERIFY_SIGNED_FILE).toBe(INSTALLER)
      return { stdout: JSON.stringify(valid) }
    },
  )
  await expect(result).resolves.toEqual({ ...valid, thumbprint: SIGNER.toUpperCase() })
})

test.each([
  ['an unsigned installer', { status: 'NotSigned', thumbprint: null, timestamped: false }],
  ['a changed installer', { ...valid, status: 'HashMismatch' }],
  ['a stranger', { ...valid, thumbprint: 'cd'.repeat(20) }],
  ['a signature without a timestamp', { ...valid, timestamped: false }],
])('%s is not trusted', async (_what, found) => {
  const run = async () => ({ stdout: JSON.stringify(found) })
  await expect(verifyWindowsSignature(INSTALLER, [SIGNER], 'win32', run)).rejects.toThrow(
    'WINDOWS_SIGNATURE_INVALID',
  )
})

test('signatures are only known to Windows, and only with signers to trust', async () => {
  await expect(verifyWindowsSignature('/tmp/a.exe', [SIGNER], 'linux')).rejects.toThrow(
    'WINDOWS_SIGNATURE_UNAVAILABLE',
  )
  expect(trustedWindowsSigners([SIGNER, SIGNER.toUpperCase()])).toEqual([SIGNER.toUpperCase()])
  // The third list has 39 digits instead of 40. The last has five entries, over the limit of four,
  // which is checked before duplicates are dropped.
  for (const list of [undefined, [], [SIGNER.slice(1)], Array(5).fill(SIGNER)]) {
    expect(() => trustedWindowsSigners(list)).toThrow('WINDOWS_SIGNER_REQUIRED')
  }
})
