/** The steps of a draft that all staged platforms take alike. */
import type { AnyRun } from '../adapter-run.ts'
import type { EditorInspection } from '../common-commands.ts'
import { failForOlderDraft, findOlderDraft, noteDeclaring } from '../draft-steps.ts'
import type { DraftState } from './staged-commands.ts'
import { stagedPage, type StagedRun, type StagedTexts } from './staged-platform.ts'

/** Clears whatever the platform has restored, and writes only once nothing has come back. */
export async function replaceDraft(
  run: StagedRun & { waits: { draftClear: number } },
  texts: StagedTexts,
): Promise<void> {
  const page = stagedPage(run)
  const older = await findOlderDraft(run)
  if (older && ((await isMoreThanText(run, older)) || (await keepsCover(run)))) {
    failForOlderDraft(run)
  }
  const { cleared } = await page.command('clear')
  if (cleared !== true) run.fail(['DRAFT_CLEAR_FAILED', texts.clearRefused])
  let emptyReads = 0
  await run.wait(run.waits.draftClear, ['DRAFT_RESTORED', texts.draftNotEmpty], async () => {
    emptyReads = (await page.command('inspect')).empty === true ? emptyReads + 1 : 0
    return emptyReads >= 2
  })
  run.stage('writing')
  const { title, html } = run.content
  const { filled } = await page.command('fill', { title, html })
  if (filled !== true) run.fail(['FILL_FAILED', texts.fillRefused])
}

/**
 * Whether an older draft is more than its text, which is all that can be cleared: a question that only a person
 * may answer, or a declaration that would go out with this article.
 */
export async function isMoreThanText(
  run: AnyRun,
  { asksAboutDraft }: Partial<EditorInspection>,
): Promise<boolean> {
  if (asksAboutDraft || run.options.task.declareAI) return asksAboutDraft === true
  return (await stagedPage(run).command('ai', { write: false })).verified === true
}

/** Whether the older draft's cover would go out with this article. Not every platform can replace it. */
async function keepsCover(run: StagedRun): Promise<boolean> {
  const { ready, keys, slots = 0 } = await stagedPage(run).command('cover', { write: false })
  const isReplaced = run.content.images.length > 0 && (keys !== undefined || slots > 0)
  return !isReplaced && (keys ? keys.length > 0 : ready)
}

/** Who publishes by hand can still declare it, and the guard lets nothing pass before. */
export async function declareAi(run: StagedRun, texts: StagedTexts, budgetMs: number) {
  if (!run.options.task.declareAI) return
  noteDeclaring(run)
  const isDeclared = await run.poll(budgetMs, async () => {
    return (await stagedPage(run).command('ai', { write: true })).verified === true
  })
  if (!isDeclared && run.options.automatic) {
    run.fail(['AI_DECLARATION_UNSUPPORTED', texts.notDeclared])
  }
}

/** Whether the image of this marker stands in the body, as the last of `count`. */
export function showsImage(draft: Partial<DraftState>, marker: string, count: number): boolean {
  const { ready, markers, uploaded, pending } = draft
  return ready === true && !markers?.includes(marker) && uploaded === count && !pending
}
