import {
  accountReturnAt,
  averageEntryCents,
  barCentsAt,
  entrySide,
  exitSide,
  lastReachableIndex,
  returnOfMove,
  toCents,
} from './position.ts'
import type { TrainingMessage } from './TrainingMessage.ts'
import type {
  EquityMark,
  ExitTrigger,
  FillBasis,
  FillNote,
  HaltReason,
  ScaleKind,
  TrainingEvent,
  TrainingRun,
} from './TrainingRun.ts'

/** Sizes are sums and differences of fractions, so a full position can differ from 1 by rounding. */
export const SIZE_TOLERANCE = 1e-9

/**
 * The copy of a run that one command changes. Events and marks are only ever appended, because the service sends the
 * page just the new ones.
 */
export interface RunDraft extends Omit<TrainingRun, 'events' | 'marks'> {
  events: TrainingEvent[]
  marks: EquityMark[]
}

export interface Fill {
  priceCents: number
  fillBasis: FillBasis
  message: TrainingMessage
  note?: FillNote | undefined
}

export function draftOf(run: TrainingRun): RunDraft {
  return { ...run, events: [...run.events], marks: [...run.marks] }
}

export function eventMessage(name: string): TrainingMessage {
  return { key: `miscUi.training.event.${name}` }
}

export function record(draft: RunDraft, event: Omit<TrainingEvent, 'sequence' | 'time'>): void {
  const { time } = draft.source.candles[draft.cursor]!
  draft.events.push({ sequence: draft.events.length + 1, time, ...event })
}

export function openPosition(draft: RunDraft, { note, ...fill }: Fill): void {
  const { side, stopCents, targetCents, size = 1 } = draft.plan!
  const units = size / fill.priceCents
  draft.entryOrder = null
  draft.position = { side, entryIndex: draft.cursor, stopCents, targetCents, size, baseSize: size, units }
  record(draft, { kind: 'fill', side: entrySide(side), size, ...fill, ...(note && { note }) })
}

/** `fraction` is a share of the account for "add", and of the position for "reduce". */
export function scalePosition(draft: RunDraft, scale: ScaleKind, fraction: number, { note, ...fill }: Fill): void {
  const position = draft.position!
  const { side, size, units } = position
  const change = scale === 'add' ? Math.min(fraction, 1 - size) : size * fraction
  // An addition by hand can have filled the position before a waiting one is reached.
  if (change < SIZE_TOLERANCE) return
  if (scale === 'add') {
    const newSize = size + change
    const baseSize = Math.max(position.baseSize, newSize)
    draft.position = { ...position, size: newSize, baseSize, units: units + change / fill.priceCents }
  } else {
    const gained = change * (returnOfMove(side, averageEntryCents(position), fill.priceCents) - draft.rules.feeRate)
    const realizedPnl = (position.realizedPnl ?? 0) + gained
    draft.position = { ...position, size: size - change, units: units * (1 - fraction), realizedPnl }
  }
  const orderSide = scale === 'add' ? entrySide(side) : exitSide(side)
  record(draft, { kind: 'fill', side: orderSide, scale, size: change, ...fill, ...(note && { note }) })
}

export function closePosition(draft: RunDraft, { note, ...fill }: Fill, trigger?: ExitTrigger): void {
  const position = draft.position!
  const { feeRate } = draft.rules
  const accountReturnRate = accountReturnAt(position, fill.priceCents) - position.size * feeRate
  const isPartial = position.baseSize !== 1 || position.realizedPnl !== undefined
  record(draft, {
    kind: trigger ? 'trigger' : 'fill',
    side: exitSide(position.side),
    returnRate: accountReturnRate / position.baseSize,
    ...(isPartial && { accountReturnRate, size: position.size }),
    ...(feeRate > 0 && { feeRate }),
    ...(trigger && { trigger }),
    ...fill,
    ...(note && { note }),
  })
  draft.position = null
  addMark(draft, accountReturnRate)
}

/** Notes what the account is worth at the cursor's close. */
export function markEquity(draft: RunDraft): void {
  const { source, cursor, position } = draft
  const closeCents = toCents(source.candles[cursor]!.close, source.priceScale)
  addMark(draft, position ? accountReturnAt(position, closeCents) : draft.marks.at(-1)!.returnRate)
}

export function halt(draft: RunDraft, haltReason: HaltReason, message: TrainingMessage): void {
  draft.status = 'finished'
  draft.haltReason = haltReason
  draft.entryOrder = null
  record(draft, { kind: 'finish', message })
}

/** An advance at the last bar: there is nothing left to play. */
export function settleAtEnd(draft: RunDraft): void {
  if (draft.position) {
    const isForced = draft.position.pendingExit?.reason === 'locked'
    closePosition(draft, {
      priceCents: barCentsAt(draft, lastReachableIndex(draft)).close,
      fillBasis: 'chart_close_simulation',
      message: eventMessage(isForced ? 'forcedAtEnd' : 'finishedPartial'),
      ...(isForced && { note: { kind: 'sample_end_forced' } }),
    })
  }
  if (draft.windowTruncated) halt(draft, 'window', eventMessage('sampleWindowEnded'))
  else halt(draft, 'end', eventMessage('sampleEnded'))
}

function addMark(draft: RunDraft, returnRate: number): void {
  const { time } = draft.source.candles[draft.cursor]!
  const last = draft.marks.at(-1)
  if (last?.time !== time || last.returnRate !== returnRate) draft.marks.push({ time, returnRate })
}
