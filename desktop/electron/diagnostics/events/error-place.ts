/** Of what kind an error is and where in the host's own program it was thrown; never its message. */
export function errorPlace(error: unknown): { failure: string; line?: number; column?: number } {
  if (!(error instanceof Error)) return { failure: 'Error' }
  const [, line, column] = /main\.cjs:(\d+):(\d+)/u.exec(error.stack ?? '') ?? []
  return { failure: error.name, ...(line && { line: Number(line), column: Number(column) }) }
}
