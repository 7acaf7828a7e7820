import { lastIndexWhere } from '#packages/core/math/lastIndexWhere.ts'
import { setScaleOrder } from './playNextBar.ts'
import { closePosition, markEquity, openPosition, scalePosition, type Fill, type RunDraft } from './RunDraft.ts'
import { TRAINING_SCHEMA_VERSION, type TrainingEvent, type TrainingSource } from './TrainingRun.ts'

/** What is left of a round that has ended. */
interface RecordedRound {
  startTime: number
  endTime: number
  events: readonly TrainingEvent[]
}

/**
 * Lets a recorded round happen again. `onBar` sees the run after each of its bars, as it was while it was played. The run
 * changes from bar to bar, so read what you need of it at once.
 */
export function replayTrainingRound(
  source: TrainingSource,
  feeRate: number,
  { startTime, endTime, events }: RecordedRound,
  onBar: (run: Readonly<RunDraft>, index: number) => void,
): void {
  const { candles } = source
  const indexOf = (time: number) => lastIndexWhere(candles.length, (index) => candles[index]!.time < time) + 1
  // A plan that was withdrawn can lie before the bar on which the round's last plan was made.
  const firstIndex = indexOf(Math.min(startTime, events[0]?.time ?? startTime))
  const lastIndex = indexOf(endTime)
  if (lastIndex >= candles.length) return
  const draft = draftAt(source, feeRate, firstIndex)
  let next = 0
  for (let index = firstIndex; index <= lastIndex; index++) {
    const { time } = candles[index]!
    draft.cursor = index
    for (; events[next] && events[next]!.time <= time; next++) apply(draft, events[next]!)
    if (draft.status === 'active') markEquity(draft)
    onBar(draft, index)
  }
}

function draftAt(source: TrainingSource, feeRate: number, startIndex: number): RunDraft {
  return {
    schemaVersion: TRAINING_SCHEMA_VERSION,
    id: 'replay',
    owner: 'replay',
    source,
    mode: 'manual',
    rules: { feeRate },
    startIndex,
    cursor: startIndex,
    sequence: 0,
    status: 'active',
    windowTruncated: false,
    plan: null,
    entryOrder: null,
    position: null,
    events: [],
    receipts: {},
    marks: [{ time: source.candles[startIndex]!.time, returnRate: 0 }],
  }
}

function apply(draft: RunDraft, event: TrainingEvent): void {
  const { kind, plan, scale, priceCents, size, note, time } = event
  const { position } = draft
  switch (kind) {
    case 'plan':
      draft.plan = plan!
      return
    case 'clear':
      draft.plan = null
      return
    case 'amend':
      if (position) draft.position = { ...position, stopCents: event.stopCents!, targetCents: event.targetCents! }
      return
    case 'order':
      if (!position) return
      return setScaleOrder(
        draft,
        scale!,
        priceCents === undefined ? undefined : { priceCents, waitsFor: 'rise', fraction: size! },
      )
    case 'fill':
    case 'trigger':
      return fill(draft, event)
    case 'unfilled':
      if (position && note?.kind === 'limit_pending') {
        const { trigger, lock } = note
        draft.position = { ...position, pendingExit: { reason: 'locked', trigger, lock, triggerTime: time } }
      }
      return
    case 'finish':
      draft.status = 'finished'
      return
    case 'constraint':
  }
}

function fill(draft: RunDraft, event: TrainingEvent): void {
  const { scale, size = 1, trigger, returnRate } = event
  const order = event as Fill
  if (returnRate !== undefined) return closePosition(draft, order, trigger)
  if (!scale) {
    draft.plan = { ...draft.plan!, size }
    return openPosition(draft, order)
  }
  // Only what is done by hand fills at the close, and leaves a resting order where it is.
  if (event.fillBasis !== 'chart_close_simulation') setScaleOrder(draft, scale, undefined)
  scalePosition(draft, scale, scale === 'add' ? size : size / draft.position!.size, order)
}
