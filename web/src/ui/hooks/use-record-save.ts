import { useRef, useState } from 'react'
import { isOutdated, mayHaveHappened } from '../../api/write-outcome.ts'
import type { Step } from '../../session/session-scope.ts'

export interface RecordSave<R> {
  /** Sends what the user typed, on top of this version of the record. */
  send: (base: R) => Promise<unknown>
  /** Whether the record says what the user typed. */
  holds: (stored: R) => boolean
}

interface RecordRules<R> {
  /** The record as the form was opened on it. */
  record: R
  /** Reads it as it is now; undefined when it has gone. */
  read: () => Promise<R | undefined>
  version: (record: R) => unknown
}

/**
 * For saving a record that the service only changes from the version that the user saw. After a lost
 * answer, or a refusal as outdated, the record is read: a save that has worked is done, and after one
 * of our own the next goes on from there. What somebody else has written is never overwritten unseen:
 * it stands in `newer` until the user has decided, and what was typed stays.
 */
export function useRecordSave<R>({ record, read, version }: RecordRules<R>) {
  const base = useRef(record)
  const sent = useRef<RecordSave<R>['holds'][]>([])
  const [newer, setNewer] = useState<R>()

  const save = async (step: Step, { send, holds }: RecordSave<R>): Promise<void> => {
    try {
      await step(() => send(base.current))
    } catch (failure) {
      if (!mayHaveHappened(failure) && !isOutdated(failure)) throw failure
      sent.current.push(holds)
      // Its own failure says less than that of the save.
      const stored = await step(() => read().catch(() => undefined))
      if (stored === undefined) throw failure
      if (!holds(stored)) {
        if (version(stored) === version(base.current)) throw failure
        // An earlier save of this form, whose answer was lost, has arrived.
        const isOurs = sent.current.some((held) => held(stored))
        base.current = stored
        if (isOurs) return save(step, { send, holds })
        setNewer(stored)
        throw new Error('内容已在别处修改，尚未保存。请核对最新内容，再决定是否保存自己的修改', {
          cause: failure,
        })
      }
      base.current = stored
    }
    sent.current = []
    setNewer(undefined)
  }

  return {
    save,
    /** A form that stays open has been filled anew from this record. */
    restart(from: R) {
      base.current = from
      sent.current = []
      setNewer(undefined)
    },
    /** What somebody else has saved meanwhile. The next save replaces it, since the user has seen it. */
    newer,
  }
}
