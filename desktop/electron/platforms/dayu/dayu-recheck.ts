import type { PageResultSource } from '../../publishing/results/result-source.ts'
import { DAYU_LIST, publicDayuUrl } from './dayu-addresses.ts'
import { prepareDayuContent } from './dayu-content.ts'
import { DAYU_PAGES } from './dayu-window.ts'

export const DAYU_RECHECK = {
  pages: DAYU_PAGES,
  publicUrl: publicDayuUrl,
  prepare: (article) => ({ content: prepareDayuContent(article) }),
  manager: { url: DAYU_LIST },
} satisfies PageResultSource
