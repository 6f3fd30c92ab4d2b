/*
 * Reads an untyped value from the service into an `EvaluationDiagnosis`. `parseDiagnosis` tries
 * the newer and older member names, then hands the dimensions and findings to readers that skip
 * unusable entries, so one bad entry doesn't cost the others. When no score, dimension or finding
 * is left, the result is null, whatever else the value holds.
 */
import { isRecord } from '#bridge/shapes.ts'
import { EVALUATION_DIMENSION_LABELS } from '../../domain/monitoring.ts'
import { asObject, isNumber, text, textOr } from '../readers.ts'

/** The service's verdict on a brand. Its members have had several names over time. */
export interface EvaluationDiagnosis {
  score: number | null
  dimensions: EvaluationDimension[]
  findings: EvaluationFinding[]
  computedAt: string
}

export interface EvaluationDimension {
  key: string
  label: string
  score: number
  detail: string
}

interface EvaluationFinding {
  level: string
  text: string
}

/** A diagnosis that says nothing is none. */
export function parseDiagnosis(value: unknown): EvaluationDiagnosis | null {
  if (!isRecord(value)) return null
  // The first name that holds a number wins, so a newer name with an unusable value doesn't hide
  // an older one. A score of 0 is kept, as `??` replaces only null and undefined.
  const score = [value.score, value.totalScore, value.overallScore].find(isNumber) ?? null
  // Only null or undefined leads to the older name: an empty `dimensions` list still wins over a
  // filled `dimensionScores`.
  const dimensions = readDimensions(value.dimensions ?? value.dimensionScores)
  const findings = readFindings(value.findings ?? value.conclusions)
  if (score === null && dimensions.length === 0 && findings.length === 0) return null
  return { score, dimensions, findings, computedAt: textOr(value.computedAt, '') }
}

/** Dimensions come as a list, or as an object by key whose members may be bare scores. */
function readDimensions(value: unknown): EvaluationDimension[] {
  if (Array.isArray(value)) {
    return value
      .filter(isRecord)
      .flatMap((entry) => readDimension(textOr(entry.key, entry.name), entry))
  }
  // A bare score is wrapped so that both forms share one reader: `{ mentionRate: 66.5 }` is read
  // as `{ score: 66.5 }` and rounds to 67.
  return Object.entries(asObject(value)).flatMap(([key, entry]) =>
    readDimension(key, isRecord(entry) ? entry : { score: entry }),
  )
}

function readDimension(key: unknown, entry: Record<string, unknown>): EvaluationDimension[] {
  const score = [entry.score, entry.value].find(isNumber)
  // The empty list makes the callers' `flatMap` drop the entry.
  if (!text(1)(key) || score === undefined) return []
  return [
    {
      key,
      label: textOr(entry.label, textOr(EVALUATION_DIMENSION_LABELS[key], key)),
      score: Math.round(score),
      detail: textOr(entry.detail, ''),
    },
  ]
}

function readFindings(value: unknown): EvaluationFinding[] {
  if (!Array.isArray(value)) return []
  return value.flatMap((entry: unknown) => {
    const finding = isRecord(entry) ? entry : { text: entry }
    const said = [finding.text, finding.message, finding.title, finding.detail].find(text(1))
    const level = textOr(finding.level, textOr(finding.severity, 'info'))
    return said === undefined ? [] : [{ level, text: said }]
  })
}
