import { isWhole } from '#bridge/shapes.ts'
import { asObject, ensure, listFromReply, numberOr, readId, textOr } from '../readers.ts'
import { ids, readCitationAttribution, texts } from './monitor-records.ts'
import { recordsOf } from './optimization-plans.ts'

/** One answer in which a source was cited or a competitor was named. */
export type Sighting = ReturnType<typeof readSighting>
export type CitationStats = ReturnType<typeof readCitationStats>
/** An address that answers to questions of one direction have cited. */
export type CitationSource = CitationStats['sources'][number]
export type Competitor = ReturnType<typeof readCompetitors>[number]

export function readCitationStats(reply: unknown) {
  const summary = asObject(asObject(reply).summary)
  const groups = recordsOf(asObject(reply).groups)
  return {
    count: (counter: string) => numberOr(summary[counter], 0),
    hasUnclassified: groups.some(({ direction }) => direction === 'unknown'),
    sources: groups.flatMap((group) =>
      recordsOf(group.items).map((source) => ({
        ...ids(source, ['id']),
        ...texts(source, ['title', 'url']),
        direction: textOr(group.direction, ''),
        directionName: textOr(group.name, ''),
        records: recordsOf(source.records).map(readSighting),
      })),
    ),
  }
}

/** Fewer than were asked for is no failure: the others were gone already. */
export function checkDeletionReceipt(reply: unknown, asked: number): void {
  const { ok, deleted } = asObject(reply)
  ensure(ok === true && isWhole(deleted, 0, asked), '删除回执无效，请刷新列表核对')
}

export function readCompetitors(reply: unknown) {
  return recordsOf(reply).map((competitor) => ({
    ...texts(competitor, ['name']),
    mentionCount: numberOr(competitor.mentionCount, 0),
    questionCount: numberOr(competitor.questionCount, 0),
    records: recordsOf(competitor.records).map(readSighting),
  }))
}

export function readBlacklist(reply: unknown): string[] {
  return listFromReply(reply).flatMap((entry) => textOr(asObject(entry).name, []))
}

// Spelled out member by member, because one reply holds tens of thousands.
function readSighting(record: Record<string, unknown>) {
  return {
    id: readId(record.id),
    questionId: readId(record.questionId),
    engine: textOr(record.engine, ''),
    taskName: textOr(record.taskName, ''),
    keyword: textOr(record.keyword, ''),
    question: textOr(record.question, ''),
    title: textOr(record.title, ''),
    url: textOr(record.url, ''),
    observedAt: textOr(record.observedAt, ''),
    attribution: readCitationAttribution(record.attribution),
  }
}
