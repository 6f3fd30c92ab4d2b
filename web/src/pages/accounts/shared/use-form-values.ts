import { useState, type ChangeEvent } from 'react'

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
