/*
 * Reads and saves the platform brand and the brand profile, and uploads a logo or QR image as a
 * form with one file under `file`.
 */
import { call, type CallOptions, filesForm, write } from '../call.ts'

/** How the console presents itself on one host. */
interface PlatformBrandChange {
  title: string
  logoUrl: string
  name: string
  brandMark: string
}

/**
 * Leaves out `retainSession`, so callers of the brand methods can cancel a request but not choose
 * how the session is treated.
 */
type Options = Pick<CallOptions, 'signal'>

export const brand = {
  platformBrand: () => call('GET', '/settings/platform-brand', { retainSession: true }),
  savePlatformBrand: (change: PlatformBrandChange) =>
    write('PUT', '/settings/platform-brand', { body: change }),

  brand: (options?: Options) => call('GET', '/settings/brand', options),
  saveBrand: (profile: object, options?: Options) =>
    write('PUT', '/settings/brand', { ...options, body: profile }),

  uploadBrandLogo: (file: File, idempotencyKey: string, options?: Options) =>
    write('POST', '/settings/brand-logo', {
      ...options,
      body: filesForm('file', [file]),
      idempotencyKey,
    }),
  uploadBrandWechatQr: (file: File, idempotencyKey: string, options?: Options) =>
    write('POST', '/settings/brand-wechat-qr', {
      ...options,
      body: filesForm('file', [file]),
      idempotencyKey,
    }),
}
