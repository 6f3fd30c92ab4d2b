import { useState, useSyncExternalStore } from 'react'
import type { PublishingFacet } from '#bridge/publishing-channel.ts'
import { ConsoleApi } from '../../api/index.ts'
import { requireUserRecord } from '../../contracts/accounts/user-record.ts'
import type { ImagePolicy } from '../../contracts/publishing/creation-options.ts'
import { beijingDay } from '../../domain/time/beijing-time.ts'
import type { Step } from '../../session/session-scope.ts'
import { getSessionUser, onSessionChange, storeSessionUser } from '../../session/session-store.ts'
import type { PublishingMode } from '../publishing-queue/publishing-snapshots.ts'
import { usePublishingQueue } from '../publishing-queue/publishing-queue.tsx'
import type { QueueOptions } from '../publishing-queue/queue-link.ts'

export type AssistantChoices = ReturnType<typeof useAssistantSettings>

/**
 * How the assistant is to work. While the queue runs its own settings hold; what is chosen here
 * counts from the next start.
 */
export function useAssistantSettings({ automaticSubmission }: PublishingFacet) {
  const { state } = usePublishingQueue()
  const reviewRequired = useSyncExternalStore(onSessionChange, isReviewRequired)
  const [chosenMode, setMode] = useState<PublishingMode>(
    automaticSubmission ? 'automatic' : 'review',
  )
  const [chosenPolicy, setImagePolicy] = useState<ImagePolicy>('require-images')
  /** Undecided, the schedule that the host has saved goes on. */
  const [daily, setDaily] = useState<boolean>()
  const [startDate, setStartDate] = useState(() => beijingDay(1))

  const nextMode = reviewRequired ? 'review' : chosenMode
  const running = state?.enabled ? state : undefined
  const mode = running?.mode ?? nextMode
  const imagePolicy = running?.imagePolicy ?? chosenPolicy

  const followsSaved = running !== undefined || daily === undefined
  const chosenSchedule = daily ? { startDate } : null
  const schedule = followsSaved ? (state?.dailySchedule ?? null) : chosenSchedule
  const dailySchedule = mode === 'automatic' ? schedule : null

  /** An older host knows none of these settings, or not all of them. */
  const startOptions = (): QueueOptions | undefined => {
    if (!automaticSubmission) return undefined
    const options = { mode: nextMode, imagePolicy: chosenPolicy }
    return state?.canDailySchedule ? { ...options, dailySchedule } : options
  }

  return {
    reviewRequired,
    mode,
    imagePolicy,
    dailySchedule,
    startOptions,
    setMode,
    setImagePolicy,
    setDaily(wanted: boolean) {
      setDaily(wanted)
      if (wanted) setMode('automatic')
    },
    setStartDate(date: string) {
      setDaily(true)
      setStartDate(date)
    },
    /** The account demands a person's confirmation, or no longer. */
    applyReview(required: boolean) {
      setMode(required ? 'review' : 'automatic')
      if (required) setDaily(false)
    },
  }
}

const isReviewRequired = () => getSessionUser()?.manualPublishConfirm === true

/** Saves for the account, and so for all its computers, whether a person confirms each post. */
export async function saveReviewRequired(step: Step, required: boolean): Promise<void> {
  const user = getSessionUser()!
  await step(() => ConsoleApi.updateManagedAccount(user.id, { manualPublishConfirm: required }))
  // It is saved, whatever becomes of the reading after it.
  const read = () => ConsoleApi.me({ retainSession: true }).then(requireUserRecord)
  const saved = { ...user, manualPublishConfirm: required }
  storeSessionUser(await step(() => read().catch(() => saved)))
}
