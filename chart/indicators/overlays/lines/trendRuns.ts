import type { IndexRange } from '#chart/indicators/strokes/seriesValues.ts'

interface TrendRun extends IndexRange {
  isUp: boolean
}

/**
 * Splits a range into runs of one trend; `isUpAt` returns null at a bar without a value. A `joined` run goes on to the
 * first bar of the next, so that a turn leaves no gap.
 */
export function trendRuns(
  { startIndex, endIndex }: IndexRange,
  isUpAt: (index: number) => boolean | null,
  { joined }: { joined: boolean },
): TrendRun[] {
  const runs: TrendRun[] = []
  let runStart = startIndex
  let runIsUp: boolean | null = null
  for (let i = startIndex; i <= endIndex + 1; i++) {
    const isUp = i <= endIndex ? isUpAt(i) : null
    if (isUp === runIsUp) continue
    if (runIsUp !== null)
      runs.push({ startIndex: runStart, endIndex: joined && isUp !== null ? i : i - 1, isUp: runIsUp })
    runStart = i
    runIsUp = isUp
  }
  return runs
}
