import { isRecord } from '#bridge/shapes.ts'
import { asObject, listFromReply, nameList, numberOr } from '../readers.ts'
import { ids, texts } from './monitor-records.ts'
import {
  readPublication,
  readRetestMetrics,
  readRetestRound,
  recordsOf,
} from './optimization-plans.ts'

/** What was done for one customer in one calendar month in Beijing. */
export type MonthlyReport = NonNullable<ReturnType<typeof readMonthlyReport>>
export type ReportCustomer = ReturnType<typeof readCustomer>

export function readReportCustomers(reply: unknown): ReportCustomer[] {
  return listFromReply(reply).map(readCustomer)
}

/** A reply without its figures is no report: zeros in their place would be taken for facts. */
export function readMonthlyReport(reply: unknown) {
  const report = asObject(reply)
  const { totals, metrics } = report
  if (!isRecord(totals) || !isRecord(metrics)) return null
  return {
    customer: readCustomer(report.customer),
    ...texts(report, ['month', 'startAt', 'endAt', 'asOf']),
    totals: {
      submittedQuestions: numberOr(totals.submittedQuestions, 0),
      validAnswers: numberOr(totals.validAnswers, 0),
      failedAnswers: numberOr(totals.failedAnswers, 0),
      monitorCost: numberOr(totals.monitorCost, 0),
      plansCreated: numberOr(totals.plansCreated, 0),
      linkedPlans: numberOr(totals.linkedPlans, 0),
      generatedArticles: numberOr(totals.generatedArticles, 0),
      publicationReceipts: numberOr(totals.publicationReceipts, 0),
    },
    metrics: readRetestMetrics(metrics),
    pendingRounds: numberOr(report.pendingRounds, 0),
    comparisons: recordsOf(report.comparisons).map((comparison) => ({
      ...ids(comparison, ['taskId']),
      ...texts(comparison, ['brandName', 'batchName']),
      round: readRetestRound(comparison.round),
    })),
    deliveries: recordsOf(report.deliveries).map((delivery) => ({
      ...texts(delivery, ['title', 'brandName', 'question', 'createdAt']),
      publications: listFromReply(delivery.publications).map(readPublication),
    })),
    notes: nameList(report.notes),
  }
}

function readCustomer(value: unknown) {
  const customer = asObject(value)
  return { ...ids(customer, ['id']), ...texts(customer, ['name']) }
}
