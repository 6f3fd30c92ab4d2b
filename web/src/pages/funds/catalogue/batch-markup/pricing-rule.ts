import { trimMarkup } from '../resource-draft.ts'

/** The filters of the catalogue that a percentage applies to. */
export interface PricingScope {
  category: string
  area: string
  enabled: string
}

export const NEW_TIER = { min: '0.00', max: '', mode: 'percent', value: '20' }
export const NEW_PROVINCE = { area: '', percent: '0', fixed: '0' }

/** All three kinds keep what was typed while another one is shown. */
export const NEW_RULE_FORM = {
  kind: 'percent',
  percent: '20',
  tiers: [NEW_TIER],
  provinces: [NEW_PROVINCE],
}
export type RuleForm = typeof NEW_RULE_FORM

/** The rule as it is sent. Overlaps and number formats are the service's to judge. */
export function buildPricingRule(form: RuleForm, scope: PricingScope): object {
  const { kind } = form
  if (kind === 'percent') return { kind, scope, percent: form.percent.trim() || '0' }
  if (kind === 'tiers') {
    const tiers = form.tiers.map(({ min, max, mode, value }) => ({
      min: min.trim(),
      max: max.trim(),
      mode,
      value: value.trim(),
    }))
    return { kind, tiers }
  }
  const provinces = form.provinces.map((row) => ({ area: row.area.trim(), ...trimMarkup(row) }))
  return { kind, provinces }
}
