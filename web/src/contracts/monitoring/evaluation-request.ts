/**
 * Turns what a form holds into an evaluation request, and typed competitor names into a list.
 */
interface EvaluationForm {
  brandName: string
  companyName: string
  product: string
  competitors: readonly string[]
  engines: readonly string[]
  idempotencyKey: string
}

export type EvaluationRequest = Pick<EvaluationForm, 'brandName' | 'engines' | 'idempotencyKey'> &
  Partial<EvaluationForm>

export function buildEvaluationRequest(form: EvaluationForm): EvaluationRequest {
  const companyName = form.companyName.trim()
  const product = form.product.trim()
  // Spreading '' or false adds no member, so a blank company, a blank product or an empty
  // competitor list is absent from the request instead of being sent empty.
  return {
    brandName: form.brandName.trim(),
    ...(companyName && { companyName }),
    ...(product && { product }),
    ...(form.competitors.length > 0 && { competitors: form.competitors }),
    engines: form.engines,
    idempotencyKey: form.idempotencyKey,
  }
}

/** The names in a text that separates them by commas, semicolons or line breaks. */
export function splitCompetitors(names: string): string[] {
  const trimmed = names.split(/[,，、;；\n]/u).map((name) => name.trim())
  // Names are trimmed before the set compares them, so '甲' and ' 甲' count as one. The set keeps
  // the order of first appearance.
  return [...new Set(trimmed)].filter((name) => name !== '')
}
