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
