import { useRef, useState, type ChangeEvent } from 'react'
import { changedFields } from './account-list.ts'

type NamesOf<Values, Value> = {
  [Name in keyof Values]: Values[Name] extends Value ? Name : never
}[keyof Values]

/** The values of a form, with what binds a field or a switch to one of them. */
export function useFormValues<Values extends object>(initial: Values | (() => Values)) {
  const [values, setValues] = useState(initial)
  const change = (part: Partial<Values>) => setValues((last) => ({ ...last, ...part }))
  return {
    values,
    change,
    text: (name: NamesOf<Values, string>) => ({
      value: String(values[name]),
      onChange: ({ target }: ChangeEvent<HTMLInputElement | HTMLSelectElement>) =>
        setValues((last) => ({ ...last, [name]: target.value })),
    }),
    toggle: (name: NamesOf<Values, boolean>) => ({
      checked: Boolean(values[name]),
      onChange: (checked: boolean) => setValues((last) => ({ ...last, [name]: checked })),
    }),
  }
}

export type FormValues<Values extends object> = ReturnType<typeof useFormValues<Values>>

/**
 * Tells at each save what a form changes, by what it was filled with: what somebody else has changed
 * meanwhile is not taken back. A field that was sent stays among the changes. If no answer came, nobody
 * knows what the service holds, and the old value is a change as well.
 */
export function useChanges<Fields extends object>(filled: Fields) {
  const before = useRef<Partial<Fields>>(filled)
  return (fields: Fields): Partial<Fields> => {
    const changes = changedFields(fields, before.current)
    const unknown = Object.keys(changes).map((name) => [name, undefined])
    before.current = { ...before.current, ...Object.fromEntries(unknown) }
    return changes
  }
}
