/** How hard a symbol is to read: long runs, flat areas and false finders disturb a reader. */
export function qrPenalty(matrix: readonly boolean[][]): number {
  const rows = matrix.map(writeLine)
  const columns = matrix.map((_, column) => writeLine(matrix.map((row) => row[column]!)))
  const lines = [...rows, ...columns].map(linePenalty)
  return lines.reduce((sum, penalty) => sum + penalty) + areaPenalty(rows) + balancePenalty(rows)
}

const writeLine = (line: readonly boolean[]) => line.map(Number).join('')

function linePenalty(line: string): number {
  const runs = line.match(/0{5,}|1{5,}/gu) ?? []
  // Looked for without being consumed, since two of them may overlap.
  const finders = line.match(/(?=10111010000|00001011101)/gu) ?? []
  return runs.reduce((sum, run) => sum + run.length - 2, finders.length * 40)
}

/** Counts squares of four equal modules, which may overlap. */
function areaPenalty(rows: readonly string[]): number {
  let penalty = 0
  rows.slice(1).forEach((row, above) => {
    for (let column = 1; column < row.length; column += 1) {
      const square = rows[above]!.slice(column - 1, column + 1) + row.slice(column - 1, column + 1)
      if (square === '0000' || square === '1111') penalty += 3
    }
  })
  return penalty
}

function balancePenalty(rows: readonly string[]): number {
  const dark = rows.join('').replaceAll('0', '').length
  const below = Math.floor((dark * 20) / rows.length ** 2) * 5
  return 2 * Math.min(Math.abs(below - 50), Math.abs(below + 5 - 50))
}
