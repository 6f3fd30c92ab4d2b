import { expect, test } from 'vitest'
import { readMonitorJob, readMonitorRow } from '../../../contracts/monitoring/monitor-records.ts'
import { groupResultsByRun, mentionRate } from '../shared/report/report-rows.ts'
import { groupCitationsByUrl } from './citation-groups.ts'
import { filterRows } from './report-filter.ts'
import { monitorResultsCsv } from './results-csv.ts'

const rows = (...records: object[]) => records.map(readMonitorRow)

test('the CSV quotes everything and disarms what a spreadsheet would run', () => {
  const csv = monitorResultsCsv(
    rows(
      {
        question: ' =1+1',
        engine: 'ernie',
        mentioned: true,
        rank: 2,
        position: 7,
        sentiment: 'positive',
        contactExposed: true,
        contactHits: [{ kind: 'phone' }, { kind: 'domain' }],
        ownCitationCount: 1,
        answerSnippet: '"好",\n是',
        observedAt: 'T',
      },
      { question: '\ufeff@a', engine: 'other', sentiment: 'odd', error: '超时' },
    ),
  )
  expect(csv.startsWith('\ufeff"提问词","引擎",')).toBe(true)
  expect(csv.split('\r\n').slice(1)).toEqual([
    `"' =1+1","文心一言","是","2","7","正面","是","phone|domain","1","0","""好"",\n是","T",""`,
    `"'\ufeff@a","other","否","'-","'-","","否","","0","0","","","超时"`,
    '',
  ])
})

test('runs are ordered by their newest answer, and failed engines do not lower the rate', () => {
  const groups = groupResultsByRun(
    rows(
      { runId: 'c', observedAt: '2' },
      { runId: 'b', observedAt: '2' },
      { runId: 'd', observedAt: '1', mentioned: true },
      { runId: 'd', observedAt: '3' },
      { runId: 'd', observedAt: '1', error: '超时' },
    ),
  )
  expect(groups.map((group) => [group.id, mentionRate(group.rows)])).toEqual([
    ['d', 50],
    ['b', 0],
    ['c', 0],
  ])
})

test.each([
  [{ engine: 'qwen' }, ['2']],
  [{ keywordId: 'k' }, ['1']],
  [{ search: ' ro ' }, ['1', '3']],
])('the filter %o', (filter, ids) => {
  const all = rows(
    { id: '1', jobId: 'j', question: 'RO 膜' },
    { id: '2', engine: 'qwen' },
    { id: '3', answerSnippet: 'Pro' },
  )
  const jobs = [readMonitorJob({ id: 'j', keywordId: 'k' })]
  expect(
    filterRows(all, jobs, { engine: 'all', keywordId: '', search: '', ...filter }).map(
      ({ id }) => id,
    ),
  ).toEqual(ids)
})

test('an address that any answer counts as own is own', () => {
  const cited = (title: string, ownership?: string) => ({
    citations: [{ title, url: 'u' }],
    citationOwnership: [ownership],
  })
  const [group] = groupCitationsByUrl(
    rows(cited('甲', 'third_party'), cited('乙', 'own'), cited('丙', 'third_party'), cited('丁')),
  )
  expect([group?.title, group?.ownership, group?.items.length]).toEqual(['甲', 'own', 4])
})
