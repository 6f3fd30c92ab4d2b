import type { Sighting } from '../../../contracts/monitoring/answer-sources.ts'
import { localTime } from '../../../domain/time/local-time.ts'
import { engineLabel } from '../../../domain/monitor-engines.ts'
import { dotted } from '../../../domain/text/phrases.ts'
import { PagerBar, useLocalPaging } from '../../../ui/lists/ListPagination.tsx'
import { CitationAttribution } from '../shared/evidence/citation-attribution.tsx'

const PAGE_SIZE = 20

/** The answers behind a source or a competitor. A popular one has thousands. */
export function Sightings({ records }: { records: readonly Sighting[] }) {
  const paging = useLocalPaging(records, '', PAGE_SIZE)
  return (
    <div className="vyr-evidence dense py-1">
      <ul className="divide-y divide-line">
        {paging.items.map(
          ({ engine, taskName, keyword, question, observedAt, attribution }, index) => (
            <li key={index} className="vyr-actions py-1.5">
              <div className="mr-auto min-w-0">
                <p>{dotted(engineLabel(engine), taskName, keyword, question)}</p>
                <p className="cap muted num">{localTime(observedAt)}</p>
              </div>
              <CitationAttribution attribution={attribution} />
            </li>
          ),
        )}
      </ul>
      {paging.totalPages > 1 && (
        <PagerBar {...paging} compact label="记录分页" onPageChange={paging.setPage} />
      )}
    </div>
  )
}
