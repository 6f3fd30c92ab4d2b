import { isWhole } from '#bridge/shapes.ts'
import { asCount, asText } from '../lenient.ts'
import { asObject, ensure, listFromReply, readId, textOr } from '../readers.ts'
import { eachRecord, readCitationAttribution, recordsOf } from './monitor-records.ts'

/** One answer in which a source was cited or a competitor was named. */
export type Sighting = ReturnType<typeof readSighting>
export type CitationStats = ReturnType<typeof readCitationStats>
/** An address that answers to questions of one direction have cited. */
export type CitationSource = CitationStats['sources'][number]

const readSources = eachRecord({
  id: readId,
  title: asText,
  url: asText,
  records: readSightings,
})

export function readCitationStats(reply: unknown) {
  const summary = asObject(asObject(reply).summary)
  const groups = recordsOf(asObject(reply).groups)
  return {
    count: (counter: string) => asCount(summary[counter]),
    hasUnclassified: groups.some(({ direction }) => direction === 'unknown'),
    sources: groups.flatMap((group) =>
      readSources(group.items).map((source) => ({
        ...source,
        direction: asText(group.direction),
        directionName: asText(group.name),
      })),
    ),
  }
}

/** Fewer than were asked for is no failure: the others were gone already. */
export function checkDeletionReceipt(reply: unknown, asked: number): void {
  const { ok, deleted } = asObject(reply)
  ensure(ok === true && isWhole(deleted, 0, asked), '删除回执无效，请刷新列表核对')
}

export const readCompetitors = eachRecord({
  name: asText,
  mentionCount: asCount,
  questionCount: asCount,
  records: readSightings,
})
export type Competitor = ReturnType<typeof readCompetitors>[number]

export function readBlacklist(reply: unknown): string[] {
  return listFromReply(reply).flatMap((entry) => textOr(asObject(entry).name, []))
}

function readSightings(list: unknown) {
  return recordsOf(list).map(readSighting)
}

// Spelled out member by member, because one reply holds tens of thousands.
function readSighting(record: Record<string, unknown>) {
  return {
    id: readId(record.id),
    questionId: readId(record.questionId),
    engine: asText(record.engine),
    taskName: asText(record.taskName),
    keyword: asText(record.keyword),
    question: asText(record.question),
    title: asText(record.title),
    url: asText(record.url),
    observedAt: asText(record.observedAt),
    attribution: readCitationAttribution(record.attribution),
  }
}
