import { setTimeout as sleep } from 'node:timers/promises'

const RUNS = 5

export function report(what: string, value: number, unit: string, aim: number): void {
  print(value < aim, `${what}: ${value.toFixed(0)} ${unit} (aim ${aim})`)
}

/** The client beside a bare browser that does the same. `aim` is how many times as much it may need. */
export function compare(
  what: string,
  unit: string,
  aim: number,
  { client, bare }: { client: number; bare: number },
): void {
  const times = client / bare
  const both = `${client.toFixed(0)} ${unit}, bare browser ${bare.toFixed(0)} ${unit}`
  print(times <= aim, `${what}: ${both}, ${times.toFixed(2)} times (aim ${aim.toFixed(2)})`)
}

export function print(reached: boolean, line: string): void {
  console.log(`${reached ? '✓' : '✗'} ${line}`)
}

export async function median(measure: () => Promise<unknown>): Promise<number> {
  const values = []
  for (let turn = 0; turn < RUNS; turn++) {
    values.push(Number(await measure()))
    await sleep(50)
  }
  return values.toSorted((a, b) => a - b)[Math.floor(RUNS / 2)] ?? NaN
}
