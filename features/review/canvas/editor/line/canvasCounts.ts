// How many stocks enter each block, from whatever has counted them last: a sample of a filter, or a run.
import { createContext, use, useMemo, useState } from 'react'
import type { CanvasBlock } from '#packages/core/canvas/CanvasBlock.ts'
import type { ConditionSample, ReviewCanvasRun } from '#packages/core/canvas/ReviewCanvas.ts'
import { isSameJson } from '#packages/core/records/isSameJson.ts'

interface CanvasCounts {
  reportSample: (blocks: readonly CanvasBlock[], sample: ConditionSample) => void
}

export const CanvasCountsContext = createContext<CanvasCounts>({ reportSample: () => {} })

/** Where the screens inside the editor leave what they have counted. */
export function useCanvasCounts(): CanvasCounts {
  return use(CanvasCountsContext)
}

interface Count {
  /** The blocks that the stocks have passed. */
  way: readonly CanvasBlock[]
  /** The block that they enter then. */
  uid: string | undefined
  count: number
  /** Of a run that had ended before the canvas was opened, maybe days ago. */
  isOld: boolean
}

/** More than a line has blocks, so that the way back to an earlier draft still has its counts. */
const COUNTS_KEPT = 60

/** `counts` are those of the present line, and `countsStale` tells which of them belong to older blocks or days. */
export function useLineCounts(blocks: readonly CanvasBlock[]) {
  /** The newest first. */
  const [known, setKnown] = useState<readonly Count[]>([])
  const [reports] = useState(() => {
    const add = (counted: (Omit<Count, 'count' | 'isOld'> & { count: number | null })[], isOld = false) => {
      const added = counted.flatMap(({ count, ...one }): Count[] =>
        count !== null && one.way.length > 0 ? [{ ...one, count, isOld }] : [],
      )
      setKnown((known) => (isOld ? [...known, ...added] : [...added, ...known]).slice(0, COUNTS_KEPT))
    }
    return {
      reportSample: (way: readonly CanvasBlock[], { in: entered, out }: ConditionSample) =>
        add([
          { way: way.slice(0, -1), uid: way.at(-1)?.uid, count: entered },
          { way, uid: undefined, count: out },
        ]),
      reportRun: (run: Pick<ReviewCanvasRun, 'blocks' | 'steps'>, { isOld = false } = {}) =>
        add(
          run.blocks.map(({ uid }, index) => ({
            way: run.blocks.slice(0, index),
            uid,
            count: run.steps[index]?.in ?? null,
          })),
          isOld,
        ),
    }
  })
  const shown = useMemo(
    () =>
      blocks.map(({ uid }, index) => {
        const way = blocks.slice(0, index)
        const exact = known.find((one) => isSameJson(one.way, way))
        return { count: (exact ?? known.find((one) => one.uid === uid))?.count ?? null, isStale: !exact || exact.isOld }
      }),
    [blocks, known],
  )
  return {
    ...reports,
    counts: shown.map(({ count }) => count),
    countsStale: shown.map(({ isStale }) => isStale),
  }
}
