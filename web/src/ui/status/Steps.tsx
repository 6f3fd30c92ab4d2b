import { Icon } from '../Icon.tsx'

interface StepsProps {
  label: string
  steps: readonly string[]
  /** Counted from 0. The steps before it are done. */
  current: number
}

/** Where the user stands in a form of several steps. */
export function Steps({ label, steps, current }: StepsProps) {
  return (
    <ol className="vyr-steps" aria-label={label}>
      {steps.map((step, index) => (
        <li
          key={step}
          className={index < current ? 'is-done' : undefined}
          aria-current={index === current ? 'step' : undefined}
        >
          <i aria-hidden="true">{index < current ? <Icon name="check" size={14} /> : index + 1}</i>
          {step}
        </li>
      ))}
    </ol>
  )
}

/** How many of a few things are done, as one dash each. The numbers belong beside it as text. */
export function StepDashes({ done, total }: { done: number; total: number }) {
  return (
    <span className="vyr-dashes" aria-hidden="true">
      {Array.from({ length: total }, (_, index) => (
        <i key={index} className={index < done ? 'is-done' : undefined} />
      ))}
    </span>
  )
}
