import { call, path, type Version, write } from '../call.ts'

/** Makes the website known to search engines. */
export const websitePromotion = {
  websitePromotion: () => call('GET', '/website/promotion/status'),
  savePromotion: (settings: object, idempotencyKey: string) =>
    write('PUT', '/website/promotion/settings', { body: settings, idempotencyKey }),
  promotionReceipt: (requestId: string) =>
    call('GET', path`/website/promotion/requests/${requestId}`),

  promoGenerate: (idempotencyKey?: string) =>
    write('POST', '/website/promotion/generate', { idempotencyKey }),
  promoCheck: (idempotencyKey: string | undefined, expectedVersion: Version) =>
    write('POST', '/website/promotion/check', { body: { expectedVersion }, idempotencyKey }),
  promoReadability: (idempotencyKey: string | undefined, expectedVersion: Version) =>
    write('POST', '/website/promotion/readability', { body: { expectedVersion }, idempotencyKey }),
  promoBaidu: (idempotencyKey: string | undefined, expectedVersion: Version, scope = 'new') =>
    write('POST', '/website/promotion/push-baidu', {
      body: { expectedVersion, scope },
      idempotencyKey,
    }),
  promoIndexNow: (idempotencyKey: string | undefined, expectedVersion: Version) =>
    write('POST', '/website/promotion/push-indexnow', {
      body: { expectedVersion },
      idempotencyKey,
    }),
}
