import { call, path, type Version, write } from '../call.ts'

/** The brand's website and what stands on it. */
export const website = {
  websiteStatus: () => call('GET', '/website/status'),
  websiteCapacity: () => call('GET', '/website/capacity'),
  websiteAnalytics: () => call('GET', '/website/analytics?days=30'),

  websiteProfile: () => call('GET', '/website/company-profile'),
  saveWebsiteProfile: (content: string, expectedVersion: Version, idempotencyKey: string) =>
    write('PUT', '/website/company-profile', {
      body: { content, expectedVersion },
      idempotencyKey,
    }),
  generateProfile: (expectedVersion: Version, idempotencyKey: string, expectedCost?: number) =>
    write('POST', '/website/generate-profile', {
      body: { expectedVersion, expectedCost },
      idempotencyKey,
    }),
  websiteProfileRequest: (requestId: string) =>
    call('GET', path`/website/profile-requests/${requestId}`),

  websiteBanners: () => call('GET', '/website/banners'),
  saveBanners: (banners: readonly object[]) =>
    write('PUT', '/website/banners', { body: { banners } }),
  websiteLinks: () => call('GET', '/website/links'),
  saveLinks: (links: readonly object[]) => write('PUT', '/website/links', { body: { links } }),

  websiteCategories: () => call('GET', '/website/categories'),
  availableCategories: () => call('GET', '/website/available-categories'),
  saveWebsiteCategories: (payload: object) =>
    write('PUT', '/website/categories', { body: payload }),
  generateProductPage: (
    categoryKey: string,
    categoryName: string,
    knowledgeIds?: readonly string[],
    coverImageId?: string,
  ) =>
    write('POST', '/website/generate-product-page', {
      body: { categoryKey, categoryName, knowledgeIds, coverImageId: coverImageId || undefined },
    }),

  websiteGallery: () => call('GET', '/website/gallery-albums'),
  galleryConfig: () => call('GET', '/website/gallery-config'),
  saveGallery: (config: object) => write('PUT', '/website/gallery-config', { body: config }),
  websiteVideos: () => call('GET', '/website/videos'),
  saveWebsiteVideos: (videos: readonly object[]) =>
    write('PUT', '/website/videos', { body: { videos } }),
}
