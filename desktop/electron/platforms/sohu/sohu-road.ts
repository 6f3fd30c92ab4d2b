import { handOverDraft, type PreparedDraft } from '../kit/draft-hand-over.ts'
import { contentMatches } from '../kit/draft-steps.ts'
import { ListedRoad } from '../kit/listed-road.ts'
import type { Road } from '../kit/run-adapter.ts'
import {
  creatorPath,
  isAmongArticles,
  isEditorPath,
  LIST_PATH,
  obstacleAt,
  SOHU_LIST,
} from './sohu-addresses.ts'
import { wantedDeclaration } from './sohu-commands.ts'
import { prepareSohuDraft } from './sohu-draft-steps.ts'
import { SOHU_RECHECK } from './sohu-recheck.ts'
import type { SohuRun } from './sohu-run.ts'
import { DRAFT_NOTICE, FAILURES, FOREIGN_POST } from './sohu-texts.ts'
import { probeSohuPublic } from './sohu-window.ts'

/** For so long the platform may take the window to a result by itself. */
const RESULT_PATIENCE_MS = 6000
/** A run with less time than this could not read the list anyway. */
const LIST_READING_MS = 60_000

export interface SohuRoadOptions {
  probePublic?: typeof probeSohuPublic
}

export function sohuRoad(run: SohuRun, options: SohuRoadOptions): Road {
  let hasLeftForList = false
  return new ListedRoad(run, {
    row: SOHU_RECHECK,
    isAmongArticles,
    isList: (address) => creatorPath(address) === LIST_PATH,
    foreignPost: FOREIGN_POST,
    resultLinkChanged: FAILURES.resultLinkChanged,
    probePublic: options.probePublic ?? probeSohuPublic,
    makeDraft: () => prepareSohuDraft(run),
    draftStage: () => draftStage(run),
    async leaveForList(submittedAt) {
      const isDue =
        Date.now() - submittedAt >= RESULT_PATIENCE_MS && run.timing.timeoutMs >= LIST_READING_MS
      if (hasLeftForList || !isDue || !mayBeLeft(run.browser.url())) return false
      hasLeftForList = true
      await run.browser.load(SOHU_LIST)
      return true
    },
  })
}

/** Ends where a publication would begin, and hands the window over with its guard closed. */
export function sohuDraftRoad(run: SohuRun): Road<PreparedDraft> {
  return {
    async publish() {
      await prepareSohuDraft(run)
      const imageCount = run.content.images.length
      return handOverDraft(run, {
        imageCount,
        draftDiffers: FAILURES.draftChanged,
        notice: { title: DRAFT_NOTICE.title, text: DRAFT_NOTICE.text(imageCount) },
      })
    },
    allowNavigation: async (address) => !isAmongArticles(new URL(address)),
  }
}

async function draftStage(run: SohuRun) {
  const { browser, options } = run
  if (!(await contentMatches(run))) return 'content-changed'
  const declaration = wantedDeclaration(options.task)
  const isComplete =
    (await browser.command('fields', { write: false })).ready &&
    (!declaration || (await browser.command('ai', { declaration, write: false })).verified === true)
  return isComplete ? 'platform-review' : 'platform-fields'
}

/** The editor may still be sending the article, and a person may be busy with a sign-in. */
function mayBeLeft(address: string): boolean {
  const path = creatorPath(address)
  if (path === undefined || obstacleAt(address)) return false
  return !isEditorPath(path) && !`${path}/`.includes('/contentManagement/first/page/')
}
