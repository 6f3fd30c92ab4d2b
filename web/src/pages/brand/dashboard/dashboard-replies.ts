import {
  asObject,
  listFromReply,
  numberOr,
  readId,
  textOr,
  whole,
} from '../../../contracts/readers.ts'

// The dashboards only show: a member that is missing or odd gets its default, and the row stays.

const rowsOf = (reply: unknown) => listFromReply(reply).map(asObject)

export function readStats(reply: unknown): Record<string, unknown> {
  return asObject(asObject(reply).stats)
}

export function readKeywordTiles(reply: unknown) {
  return rowsOf(reply).map((row) => {
    const { longTailKeywords } = row
    const longTails = Array.isArray(longTailKeywords) ? longTailKeywords.length : row.longTailCount
    return {
      id: readId(row.id),
      keyword: textOr(row.keyword, ''),
      paused: row.status === 'paused' || row.status === 'inactive',
      questions: numberOr(row.questionCount, numberOr(longTails, 0)),
      contents: numberOr(row.contentCount, 0),
    }
  })
}

/** A day without answers has no visibility, which is not the same as 0 %. */
export function visibilityTrendRows(reply: unknown) {
  const days = rowsOf(reply)
  const answers = days.map(({ monitorResults }) => monitorResults)
  return {
    rows: days.map((day) => ({
      date: textOr(day.date, ''),
      visibility: day.monitorResults === 0 ? undefined : numberOr(day.visibility, undefined),
      citations: numberOr(day.citations, 0),
    })),
    /** Unknown where the service doesn't count the answers. */
    observedDates: answers.every(whole(0)) ? answers.filter(Boolean).length : undefined,
  }
}

export function readEngineShares(reply: unknown) {
  return rowsOf(reply).map((row) => ({
    name: textOr(row.name, textOr(row.engine, '')),
    value: numberOr(row.value, 0),
    color: textOr(row.color, undefined),
  }))
}

export function readClientDashboard(reply: unknown) {
  const { trend, platformStats } = asObject(reply)
  return {
    stats: readStats(reply),
    trend: rowsOf(trend).map((day) => ({
      date: textOr(day.date, '').replace(/^\d{4}-/u, ''),
      success: numberOr(day.success, 0),
      failed: numberOr(day.failed, 0),
    })),
    platforms: rowsOf(platformStats).map((row) => ({
      key: textOr(row.platformKey, ''),
      name: textOr(row.platformName, ''),
      succeeded: numberOr(row.successCount, 0),
      failed: numberOr(row.failedCount, 0),
    })),
  }
}
