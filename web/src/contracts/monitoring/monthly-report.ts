/*
 * Reads the list of customers and the monthly report of one of them. `readMonthlyReport` first
 * makes sure that the reply holds its figures, and only then passes it to the lenient
 * `readReport`, which fills gaps with defaults. Publications, metrics and rounds use the readers
 * of the optimization plans, so a change there shows here too.
 */
import { isRecord } from '#bridge/shapes.ts'
import { asCount, asText, eachOf, lenient } from '../lenient.ts'
import { asObject, nameList, readId } from '../readers.ts'
import { eachRecord } from './monitor-records.ts'
import { readPublication, readRetestMetrics, readRetestRound } from './optimization-plans.ts'

const readCustomer = lenient({ id: readId, name: asText })
export type ReportCustomer = ReturnType<typeof readCustomer>

export const readReportCustomers = eachOf(readCustomer)

/**
 * Being lenient, this reader can't tell a missing figure from a real zero, so go through
 * `readMonthlyReport`.
 */
const readReport = lenient({
  customer: readCustomer,
  month: asText,
  startAt: asText,
  endAt: asText,
  asOf: asText,
  totals: lenient({
    submittedQuestions: asCount,
    validAnswers: asCount,
    failedAnswers: asCount,
    monitorCost: asCount,
    plansCreated: asCount,
    linkedPlans: asCount,
    generatedArticles: asCount,
    publicationReceipts: asCount,
  }),
  metrics: readRetestMetrics,
  pendingRounds: asCount,
  comparisons: eachRecord({
    taskId: readId,
    brandName: asText,
    batchName: asText,
    round: readRetestRound,
  }),
  deliveries: eachRecord({
    title: asText,
    brandName: asText,
    question: asText,
    createdAt: asText,
    publications: eachOf(readPublication),
  }),
  notes: nameList,
})
/** What was done for one customer in one calendar month in Beijing. */
export type MonthlyReport = ReturnType<typeof readReport>

/** A reply without its figures is no report: zeros in their place would be taken for facts. */
export function readMonthlyReport(reply: unknown): MonthlyReport | null {
  const { totals, metrics } = asObject(reply)
  // Both must be records, whatever they contain; a reply with `totals` but no `metrics` gives
  // null.
  return isRecord(totals) && isRecord(metrics) ? readReport(reply) : null
}
