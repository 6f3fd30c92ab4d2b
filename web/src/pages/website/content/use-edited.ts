import { useState, type FormEvent } from 'react'
import { listFromReply } from '../../../contracts/readers.ts'
import { swapped } from '../../../domain/swapped.ts'
import type { SaveRunner } from '../shell/panel.ts'

interface EditedOptions<T> {
  loaded: T
  /** What was loaded isn't there, or is out of date. */
  unavailable: boolean
  /** Sends the whole of it, and gives it as the service has saved it. */
  save: (value: T) => Promise<T>
  onSaved: SaveRunner
}

/** A local copy of something that is saved whole. Once changed, no reload replaces it. */
export function useEdited<T>({ loaded, unavailable, save, onSaved }: EditedOptions<T>) {
  const [edited, setEdited] = useState<T>()
  const [saving, setSaving] = useState(false)
  const value = edited ?? loaded

  const submit = (event: FormEvent) => {
    event.preventDefault()
    if (unavailable) return
    void onSaved(async (step) => {
      setSaving(true)
      try {
        setEdited(await step(() => save(value)))
      } finally {
        setSaving(false)
      }
    })
  }
  return { value, set: setEdited, submit, saving, locked: saving || unavailable }
}

export function useEditedList<Row>(options: EditedOptions<Row[]>) {
  const { value: items, set, ...form } = useEdited(options)
  return {
    ...form,
    items,
    add: (row: Row) => set([...items, row]),
    change: (index: number, changes: Partial<Row>) =>
      set(items.map((row, at) => (at === index ? { ...row, ...changes } : row))),
    move: (index: number, direction: -1 | 1) => set(swapped(items, index, index + direction)),
    remove: (index: number) => set(items.toSpliced(index, 1)),
  }
}

/** A reply without a list must not read as an empty one: the next save would delete everything. */
export function savedRows<Row>(reply: unknown, read: (row: unknown) => Row, sent: Row[]): Row[] {
  const rows = listFromReply(reply)
  return rows.length > 0 || Array.isArray(reply) ? rows.map(read) : sent
}
