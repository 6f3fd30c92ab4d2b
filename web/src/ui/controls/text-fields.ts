type TextMember<Form> = { [K in keyof Form]: Form[K] extends string ? K : never }[keyof Form]

/** Ties controls to the texts of a form: `<Input {...field('name')} />`. */
export function textFields<Form extends object>(form: Form, onChange: (form: Form) => void) {
  return <Name extends TextMember<Form>>(name: Name) => ({
    value: form[name],
    onChange: ({ target }: { target: { value: string } }) =>
      onChange({ ...form, [name]: target.value }),
  })
}
