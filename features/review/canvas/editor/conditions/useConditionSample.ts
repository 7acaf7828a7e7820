/*
 * Counts what the filter `uid` lets through, asking again as the blocks change. The blocks up to
 * the filter become a question, whose JSON text is both the effect's dependency and the mark on
 * its answer. After a pause the effect sends it, stores the outcome in `last` and passes a good
 * sample on to the canvas counts. The status is never stored: it follows from comparing the key of
 * `last` with the present key.
 */
import { useEffect, useMemo, useState } from 'react'
import { reviewCanvasApi } from '#features/review/canvas/reviewCanvasApi.ts'
import { useCanvasCounts } from '#features/review/canvas/editor/line/canvasCounts.ts'
import type { CanvasBlock } from '#packages/core/canvas/CanvasBlock.ts'
import type { FieldRef } from '#packages/core/canvas/conditions.ts'
import type { ConditionSample } from '#packages/core/canvas/ReviewCanvas.ts'

/** Changes within this time are asked about together. */
const ASK_DELAY_MS = 350

export interface SampleState {
  status: 'idle' | 'loading' | 'ready' | 'error'
  sample: ConditionSample | null
  /** It answers an earlier question. */
  stale: boolean
}

interface SampleOptions {
  canvasId: string
  blocks: readonly CanvasBlock[]
  /** The filter. */
  uid: string
  distributions: readonly FieldRef[]
  enabled: boolean
}

/** How many stocks a filter lets through, while it is edited. The old counts stay until the new ones arrive. */
export function useConditionSample({ canvasId, blocks, uid, distributions, enabled }: SampleOptions): SampleState {
  const { reportSample } = useCanvasCounts()
  const at = blocks.findIndex((block) => block.uid === uid)
  // Blocks after the filter are cut off: for a filter at index 2 of five, only blocks 0 to 2 are
  // sent, and editing the last two asks nothing new.
  const question = enabled && at >= 0 ? { canvasId, blocks: blocks.slice(0, at + 1), uid, distributions } : undefined
  const key = question && JSON.stringify(question)
  const [last, setLast] = useState<{ uid: string; key: string; sample: ConditionSample | null; failed: boolean }>()

  useEffect(() => {
    if (!key) return undefined
    const asked = JSON.parse(key) as NonNullable<typeof question>
    const asking = new AbortController()
    const timer = setTimeout(() => {
      reviewCanvasApi.sample({ ...asked, distributions: [...asked.distributions] }, asking.signal).then(
        (sample) => {
          // The clean-up may come while an answer is on its way, and a late one must not replace
          // that of a newer question.
          if (asking.signal.aborted) return
          setLast((known) => ({ uid, key, sample: sample ?? known?.sample ?? null, failed: !sample }))
          if (sample) reportSample(asked.blocks, sample)
        },
        () => {
          if (asking.signal.aborted) return
          setLast((known) => ({ uid, key, sample: known?.uid === uid ? known.sample : null, failed: true }))
        },
      )
    }, ASK_DELAY_MS)
    return () => {
      clearTimeout(timer)
      asking.abort()
    }
  }, [key, uid, reportSample])

  return useMemo((): SampleState => {
    const sample = last?.uid === uid ? last.sample : null
    const isAnswered = last?.key === key
    // A missing key is tested first, since before any answer both keys are undefined and would
    // count as equal.
    const status = !key ? 'idle' : !isAnswered ? 'loading' : last?.failed ? 'error' : 'ready'
    return { status, sample, stale: sample !== null && status !== 'ready' }
  }, [last, uid, key])
}
