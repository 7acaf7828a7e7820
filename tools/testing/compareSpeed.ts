type Work = () => unknown

export interface Comparison {
  name: string
  /** The highest acceptable ratio of `subject` to `baseline`. */
  goal: number
  subject: Work
  /** The least work that could do the same. */
  baseline: Work
}

const ROUNDS = 9
const ROUND_MS = 40

/** Results end here, so that the compiler cannot drop the work that made them. */
export let lastResult: unknown

/** Times both sides in turns, so that a busy machine slows them alike, and prints the median ratio beside its goal. */
export async function compareSpeed({ name, goal, subject, baseline }: Comparison): Promise<void> {
  const subjectMs: number[] = []
  const baselineMs: number[] = []
  // The first round only warms the compiler up.
  for (let round = 0; round <= ROUNDS; round++) {
    const pair = [await timeOneCall(subject), await timeOneCall(baseline)] as const
    if (round === 0) continue
    subjectMs.push(pair[0])
    baselineMs.push(pair[1])
  }
  const ratio = median(subjectMs.map((ms, round) => ms / baselineMs[round]!))
  const times = `${formatMs(median(subjectMs))} against ${formatMs(median(baselineMs))}`
  reportFigure({ name: `${name} (${times})`, value: ratio, goal, unit: '×' })
}

/** Prints a measured figure whose goal is an upper bound. */
export function reportFigure({
  name,
  value,
  goal,
  unit,
}: {
  name: string
  value: number
  goal: number
  unit: string
}): void {
  console.log(`  ${value <= goal ? '✓' : '✗'} ${value.toFixed(2).padStart(8)} ${unit}  goal ${goal} ${unit}  ${name}`)
}

export function median(values: readonly number[]): number {
  return values.toSorted((a, b) => a - b)[values.length >> 1] ?? NaN
}

async function timeOneCall(work: Work): Promise<number> {
  const startMs = performance.now()
  let calls = 0
  // Batches double, so that reading the clock does not count against very short work.
  for (let batch = 1; performance.now() - startMs < ROUND_MS; batch *= 2) {
    for (let i = 0; i < batch; i++) {
      const result = work()
      lastResult = result instanceof Promise ? await result : result
    }
    calls += batch
  }
  const ms = (performance.now() - startMs) / calls
  await new Promise((resolve) => setTimeout(resolve))
  return ms
}

function formatMs(ms: number): string {
  return ms >= 0.1 ? `${ms.toFixed(2)} ms` : `${(ms * 1000).toFixed(2)} µs`
}
