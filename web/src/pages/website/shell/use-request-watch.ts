import { useEffect, useEffectEvent } from 'react'
import { ApiError } from '../../../api/request.ts'
import { asText, lenient } from '../../../contracts/lenient.ts'
import { asObject } from '../../../contracts/readers.ts'
import { useResource } from '../../../ui/hooks/use-resource.ts'

const readState = lenient({ status: asText, error: asText, result: asObject })
type RequestState = ReturnType<typeof readState>

interface RequestWatchOptions {
  /** Empty while there is nothing to ask about. */
  requestId: string
  everyMs: number
  read: (requestId: string) => Promise<unknown>
  isRunning: (status: string) => boolean
  onSettled: (state: RequestState) => void
  /** Nothing more is asked until the user says so. */
  onFailure: (error: unknown, isUnknownRequest: boolean) => void
}

/** Follows a paid request whose reply never came. Gives the function that asks again at once. */
export function useRequestWatch(options: RequestWatchOptions): () => void {
  const { requestId, everyMs, read, isRunning, onSettled, onFailure } = options
  const { data: look, reload } = useResource<{ state?: RequestState; error?: unknown }>(
    `paid-request ${requestId}`,
    () =>
      read(requestId).then(
        (reply) => ({ state: readState(reply) }),
        (error: unknown) => ({ error }),
      ),
    {
      enabled: requestId !== '',
      poll: { everyMs, while: ({ state }) => state !== undefined && isRunning(state.status) },
    },
  )

  const report = useEffectEvent(({ state, error }: NonNullable<typeof look>) => {
    if (!state) onFailure(error, error instanceof ApiError && error.status === 404)
    else if (!isRunning(state.status)) onSettled(state)
  })
  useEffect(() => {
    if (look) report(look)
  }, [look])
  return reload
}

/** The id of the generation that a reply says is running; else empty. */
export function runningRequestId(generation: unknown): string {
  const { status, requestId } = asObject(generation)
  return status === 'pending' ? asText(requestId) : ''
}
