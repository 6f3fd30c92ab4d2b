/** One attempt: later callers share its outcome, whatever they pass. */
export function once<Input extends unknown[], Result>(
  attempt: (...input: Input) => Promise<Result>,
): (...input: Input) => Promise<Result> {
  let outcome: Promise<Result> | undefined
  return (...input) => (outcome ??= attempt(...input))
}
