import { call, path, write } from '../call.ts'

/** Who and what answer engines name beside the brand. */
export const monitorSources = {
  competitors: () => call('GET', '/monitor/competitors'),
  competitorsByQuestions: (questions: readonly string[]) =>
    call('POST', '/monitor/competitors/by-questions', { body: { questions } }),
  competitorBlacklist: () => call('GET', '/monitor/competitors/blacklist'),
  /** Deleting a competitor is what puts it on the blacklist. */
  addCompetitorBlacklist: (competitorName: string) =>
    write('DELETE', path`/monitor/competitors/${competitorName}`),
  removeCompetitorBlacklist: (competitorName: string) =>
    write('DELETE', path`/monitor/competitors/blacklist/${competitorName}`),

  citationStats: () => call('GET', '/monitor/citation-source-stats'),
  deleteCitationStats: (sourceIds: readonly string[], signal?: AbortSignal) =>
    write('DELETE', '/monitor/citation-source-stats', { body: { sourceIds }, signal }),
}
