/** What a window needs beyond the source editor: layout, cards, final form, submission and receipt. */
import { publishFail } from '../../publishing/publishing-error.ts'
import type { PublishingWindow } from '../../publishing/window/window-contract.ts'
import { attachXiaohongshuGenerationDiagnostics } from './cards/generation-observer.ts'
import { isOwnedXiaohongshuGenerationReceipt } from './cards/generation-receipt.ts'
import { createXiaohongshuFinalFieldWriter } from './final-form/final-field-writer.ts'
import {
  prepareXiaohongshuLongformFinalForm,
  type FinalFormOptions,
} from './final-form/final-workflow.ts'
import { FinalSubmission } from './final-form/submit/final-submission.ts'
import { awaitTransaction, type FinalContext } from './final-form/submit/hand-off.ts'
import { createXiaohongshuFinalNativeSubmitter } from './final-form/submit/native-submitter.ts'
import type { XiaohongshuLayoutEvidence } from './layout/layout-contract.ts'
import { prepareXiaohongshuLongformLayout, type LayoutOptions } from './layout/layout-workflow.ts'
import { createXiaohongshuSourcePreviewPreloader } from './layout/source-preview-workflow.ts'
import { attachXiaohongshuPublicationObserver } from './publication/publication-observer.ts'
import { createXiaohongshuCreatorVerifier } from './receipt/creator-verifier.ts'
import { clearOfImageGuide } from './source/declaration/ai-writer.ts'

/** Layout and final form share the one deadline. */
type PreparationOptions = LayoutOptions &
  Pick<FinalFormOptions, 'finalFields' | 'onVerifiedFinalForm'>

/** A note may be submitted only when all four flags are true. */
export interface PreparationResult {
  ready: boolean
  finalUiVerified?: boolean
  /** The request for the cards agreed with the layout. */
  officialGenerationInputVerified?: boolean
  /** Every card arrived, and the form is frozen in the window. */
  officialTransactionVerified?: boolean
  reason?: string
  /** Named when it ended before "下一步". */
  preparationStage?: 'layout'
  cardCount?: number
  allowPublish: false
}

interface LongFormOptions extends Pick<FinalFormOptions, 'writeAi'> {
  signal: AbortSignal
  dismissGuide: Parameters<typeof clearOfImageGuide>[1]
}

export type LongFormMethods = ReturnType<typeof attachLongForm>['methods']

/** The window's debugger must be observing the network already. */
export function attachLongForm(
  host: PublishingWindow,
  { signal, writeAi, dismissGuide }: LongFormOptions,
) {
  const contents = host.window.webContents
  const generation = attachXiaohongshuGenerationDiagnostics(contents)
  const verifier = createXiaohongshuCreatorVerifier(host, { signal })
  const formWindow = clearOfImageGuide(host, dismissGuide)
  const writeField = createXiaohongshuFinalFieldWriter(formWindow, { signal })
  const preloadSourcePreviews = createXiaohongshuSourcePreviewPreloader(host, { signal })
  const submitter = createXiaohongshuFinalNativeSubmitter(host, { signal })
  let finalContext: FinalContext | undefined
  const submission = new FinalSubmission({
    browser: host,
    signal,
    generation,
    finalContext: () => finalContext,
    submitter: {
      async inspect() {
        const target = await submitter.inspect()
        // The next look finds the button free.
        if (!target.ready && target.reason === 'button-obscured') await dismissGuide()
        return target
      },
      click: (order) => submitter.click(order),
    },
    attachObserver: (options) => attachXiaohongshuPublicationObserver(contents, options),
  })

  const prepareLongformLayout = (options: LayoutOptions) =>
    prepareXiaohongshuLongformLayout(host, { ...options, preloadSourcePreviews, signal })

  async function prepareLongformFinalForm(options: PreparationOptions): Promise<PreparationResult> {
    let evidence: XiaohongshuLayoutEvidence | undefined
    const layout = await prepareLongformLayout({
      ...options,
      async onVerifiedLayout(verified) {
        evidence = verified
        if (!(await generation.begin(verified, options.now)).started) {
          publishFail(
            'XHS_GENERATION_UNCONFIRMED',
            '小红书生成图片的观察未就绪，原稿已保留。请关闭此窗口后从 VYR 重试',
          )
        }
        await options.onVerifiedLayout?.(verified)
      },
    })
    if (!layout.ready) {
      return { ...layout, preparationStage: 'layout', finalUiVerified: false, allowPublish: false }
    }

    const form = await prepareXiaohongshuLongformFinalForm(formWindow, {
      ...options,
      evidence,
      writeField,
      writeAi,
      dismissGuide,
      signal,
      async onVerifiedFinalForm(review) {
        const transaction = await awaitTransaction(generation, { ...options, signal })
        if (transaction) {
          const { receipt } = transaction
          finalContext ??= Object.freeze({ review, receipt, transaction, href: host.url() })
        }
        await options.onVerifiedFinalForm?.(review)
      },
    })
    return {
      ...form,
      officialGenerationInputVerified: isOwnedXiaohongshuGenerationReceipt(generation.receipt()),
      officialTransactionVerified: finalContext !== undefined,
    }
  }

  return {
    methods: {
      prepareLongformLayout,
      prepareLongformFinalForm,
      submitLongformFinalForm: submission.submit.bind(submission),
      prepareManualLongformSubmission: submission.release.bind(submission),
      followLongformClick: submission.followClick.bind(submission),
      verifyLongformCreatorPublication: verifier.verify.bind(verifier),
      generationProofDiagnostics: () => generation.proofSnapshot(),
      longformPublicationDiagnostics: () => submission.observer?.snapshot(),
      longformPublicationResult: () => submission.observer?.getResult() ?? undefined,
      longformPublicationReadbackCandidate: () =>
        submission.observer?.getReadbackCandidate() ?? undefined,
    },
    diagnostic: () => submission.targetObservation,
    /** Lifts the creator centre's write barrier, so never call it for a window that the person keeps. */
    dispose(): void {
      verifier.dispose()
      generation.dispose()
      submission.dispose()
      finalContext = undefined
    },
  }
}
