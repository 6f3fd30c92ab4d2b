import { call, path, type Version } from '../call.ts'

/** Makes the website known to search engines. */
export const websitePromotion = {
  websitePromotion: () => call('GET', '/website/promotion/status'),
  savePromotion: (settings: object, idempotencyKey: string) =>
    call('PUT', '/website/promotion/settings', { body: settings, idempotencyKey }),
  promotionReceipt: (requestId: string) =>
    call('GET', path`/website/promotion/requests/${requestId}`),

  promoGenerate: (idempotencyKey?: string) =>
    call('POST', '/website/promotion/generate', { idempotencyKey }),
  promoCheck: (idempotencyKey: string | undefined, expectedVersion: Version) =>
    call('POST', '/website/promotion/check', { body: { expectedVersion }, idempotencyKey }),
  promoReadability: (idempotencyKey: string | undefined, expectedVersion: Version) =>
    call('POST', '/website/promotion/readability', { body: { expectedVersion }, idempotencyKey }),
  promoBaidu: (idempotencyKey: string | undefined, expectedVersion: Version, scope = 'new') =>
    call('POST', '/website/promotion/push-baidu', {
      body: { expectedVersion, scope },
      idempotencyKey,
    }),
  promoIndexNow: (idempotencyKey: string | undefined, expectedVersion: Version) =>
    call('POST', '/website/promotion/push-indexnow', { body: { expectedVersion }, idempotencyKey }),
}
