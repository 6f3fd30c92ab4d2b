import type { PromotionStatus } from '../../../contracts/website/promotion.ts'
import { isSameContent } from '../shell/same-content.ts'

export type PromotionSettingsForm = ReturnType<typeof promotionFormFromStatus>

export function promotionFormFromStatus(status: PromotionStatus) {
  return {
    baiduSite: status.baiduSite || status.domain,
    /** The saved one is never shown; an empty one leaves it as it is. */
    baiduToken: '',
    indexNowKey: status.indexNowKey,
    verificationFiles: withKeys(status.verificationFiles),
    verificationMetaTags: withKeys(status.verificationMetaTags.map((value) => ({ value }))),
    dnsTxtRecords: withKeys(status.dnsTxtRecords),
  }
}

export function promotionSettingsPayload(form: PromotionSettingsForm, expectedVersion?: string) {
  return {
    ...form,
    expectedVersion,
    verificationFiles: form.verificationFiles.map(({ _key, ...file }) => file),
    verificationMetaTags: form.verificationMetaTags.map(({ value }) => value),
    dnsTxtRecords: form.dnsTxtRecords.map(({ _key, ...record }) => record),
  }
}

/** The service never shows the token, so nobody can compare it. */
export function isSameSettings(one: PromotionSettingsForm, other: PromotionSettingsForm): boolean {
  const shown = (form: PromotionSettingsForm) =>
    promotionSettingsPayload({ ...form, baiduToken: '' })
  return isSameContent(shown(one), shown(other))
}

/** Saved rows are known by their place, so that a poll doesn't replace the field with the focus. */
function withKeys<Row>(rows: readonly Row[]) {
  return rows.map((row, index) => ({ ...row, _key: `saved-${index}` }))
}
