import type { CitationSource, Sighting } from '../../../contracts/monitoring/answer-sources.ts'
import { engineLabel } from '../../../domain/monitor-engines.ts'

/** Each member is empty when it lets everything pass. */
export type CitationFilter = typeof NO_FILTER

export const NO_FILTER = { search: '', direction: '', engine: '', questionId: '' }

/**
 * Answers which sources pass a filter, each with only those of its records that do: that is what
 * is shown, and what a deletion takes. The texts are prepared once, not at every key.
 */
export function citationFilterOver(sources: readonly CitationSource[]) {
  const prepared = sources.map((source) => ({
    source,
    texts: source.records.map((record) =>
      searchText(record.title, record.url, ...sightingTexts(record)),
    ),
  }))
  return ({ search, direction, engine, questionId }: CitationFilter): CitationSource[] => {
    const term = searchText(search.trim())
    return prepared.flatMap(({ source, texts }) => {
      if (direction !== '' && source.direction !== direction) return []
      const records = source.records.filter(
        (record, index) =>
          (engine === '' || record.engine === engine) &&
          (questionId === '' || record.questionId === questionId) &&
          texts[index]?.includes(term),
      )
      return records.length > 0 ? { ...source, records } : []
    })
  }
}

export function sightingTexts({ question, keyword, taskName, engine }: Sighting): string[] {
  return [question, keyword, taskName, engine, engineLabel(engine)]
}

/** No search field takes a line break, so no match reaches from one text into the next. */
export function searchText(...texts: string[]): string {
  return texts.join('\n').toLocaleLowerCase()
}

/** By id, in the order in which they first appear. */
export function questionOptions(sources: readonly CitationSource[]): Map<string, string> {
  const records = sources.flatMap((source) => source.records).filter(({ questionId }) => questionId)
  return new Map(
    records.map(({ questionId, keyword, question }) => [questionId, `${keyword} - ${question}`]),
  )
}

/** A record that stands under two sources is named once. */
export function recordIdsOf(sources: readonly CitationSource[]): string[] {
  const ids = new Set<string>()
  for (const { records } of sources) {
    for (const { id } of records) ids.add(id)
  }
  return [...ids]
}
