import { useRef, useState } from 'react'
import type { UpdateFacet, UpdateSnapshot } from '#bridge/update-channel.ts'
import { usePolling } from '../../ui/hooks/use-polling.ts'
import { UNKNOWN_UPDATE, type CommandState, type UpdateCommand } from './update-status.ts'

const POLL_MS = 1500

/** Follows the host's updater and passes on what the user asks of it, one command at a time. */
export function useUpdates(updates: UpdateFacet) {
  const [snapshot, setSnapshot] = useState(UNKNOWN_UPDATE)
  const [command, setCommand] = useState<CommandState>({ error: '' })
  const running = useRef(false)

  // After a failure the last snapshot stays; the next look comes soon.
  usePolling(
    async (step) => {
      const reply = await step(() => updates.status())
      if (reply.ok) setSnapshot(complete(reply.data))
    },
    { everyMs: POLL_MS, atOnce: true },
  )

  const run = async (name: UpdateCommand) => {
    if (running.current) return
    running.current = true
    setCommand({ pending: name, error: '' })
    let error = ''
    try {
      const reply = await updates[name]()
      if (reply.ok) setSnapshot(complete(reply.data))
      else error = reply.message
    } catch {
      error = '更新操作未完成，请重试'
    }
    running.current = false
    setCommand({ error })
  }

  return { snapshot, command, run }
}

/** The entry stands on every page: a host that leaves something out must not break them. */
function complete(snapshot: Partial<UpdateSnapshot>): UpdateSnapshot {
  return { ...UNKNOWN_UPDATE, ...snapshot }
}
