/*
 * Turns the state of a round into message keys and values for display, without changing the round.
 * describeTrainingOutcome splits on status: a running round is judged by its position, cursor and
 * plan, an ended one by its halt reason and recorded events. explainLastFill is a separate way in
 * that walks the events from the newest back to the note that explains a price. Prices in both
 * pass through centsText with the price scale of the run's source.
 */
import { centsText, lastReachableIndex } from './position.ts'
import type { TrainingMessage } from './TrainingMessage.ts'
import type { ExitTrigger, FillNote, TrainingEvent, TrainingRun } from './TrainingRun.ts'

/**
 * A running round yields holding, planning, waiting_entry or unfilled_end, the last when no
 * further bar can be reached. An ended round can yield unfilled_end too, but none of the other
 * three.
 */
export type OutcomeKind =
  | 'holding'
  | 'planning'
  | 'waiting_entry'
  | 'stop'
  | 'target'
  | 'void'
  | 'window'
  | 'manual'
  | 'abandoned'
  | 'unfilled_end'
  | 'open_end'

export interface TrainingOutcome {
  kind: OutcomeKind
  title: TrainingMessage
  detail: TrainingMessage
}

/** How a round stands, or how it ended. */
export function describeTrainingOutcome(run: TrainingRun): TrainingOutcome {
  return run.status === 'active' ? describeRunning(run) : describeEnded(run)
}

function describeRunning(run: TrainingRun): TrainingOutcome {
  const { plan, position, cursor } = run
  // Asked before the cursor, so a position still open on the last reachable bar is described as
  // held and not as unfilled.
  if (position)
    return outcome('holding', 'holdingTitle', position.pendingExit ? 'holdingDetailPending' : 'holdingDetail')
  // Comes before the plan is looked at, since neither planning nor waiting can lead to a fill once
  // no bar follows.
  if (cursor >= lastReachableIndex(run)) return outcome('unfilled_end', 'noNextTitle', 'noNextDetail')
  if (!plan) return outcome('planning', 'planningTitle', 'planningDetail')
  const detail = plan.entryMode === 'next_open' ? 'waitingDetailNextOpen' : 'waitingDetail'
  return outcome('waiting_entry', 'waitingTitle', detail, entryOf(run))
}

function describeEnded(run: TrainingRun): TrainingOutcome {
  const { haltReason, events, plan } = run
  // An event with a returnRate marks a close. The comparison is with undefined, so a trade that
  // returned exactly 0 still counts.
  const closing = events.findLast(({ returnRate }) => returnRate !== undefined)
  const hasNote = (kind: FillNote['kind']) => events.some(({ note }) => note?.kind === kind)
  switch (haltReason) {
    case 'stop':
      return outcome('stop', 'stopTitle', 'stopDetail')
    case 'target':
      return outcome('target', 'targetTitle', 'targetDetail')
    case 'void': {
      const note = events.find((event) => event.note?.kind === 'void')?.note as Note<'void'> | undefined
      return outcome('void', 'voidTitle', note?.against === 'target' ? 'voidDetailTarget' : 'voidDetailStop')
    }
    case 'window':
      return outcome('window', 'windowTitle', 'windowDetail')
    case 'manual':
      // Without a closing event the user finished before any trade was closed, as when a plan is
      // set and the round is then finished at once.
      if (!closing) return outcome('abandoned', 'abandonTitle', 'abandonDetail')
      return outcome('manual', 'manualCloseTitle', manualDetail(closing))
    // Reached when the round ended for no reason listed above, for instance because the bars ran
    // out. Any fill among the events then separates an open end from a round that never got in.
    default:
      if (events.some(({ kind }) => kind === 'fill')) {
        return outcome(
          'open_end',
          'openEndTitle',
          hasNote('sample_end_forced') ? 'openEndDetailForced' : 'openEndDetail',
        )
      }
      // entryOf reads the plan without a check, so it may only be called where a plan exists.
      return plan
        ? outcome('unfilled_end', 'noFillTitle', 'noFillDetailWithPlan', entryOf(run))
        : outcome('unfilled_end', 'noFillTitle', 'noFillDetail')
  }
}

function manualDetail({ note, fillBasis }: TrainingEvent): string {
  // The forced close at the end of the sample is tested first, because its note says more than the
  // fillBasis the same event may carry.
  if (note?.kind === 'sample_end_forced') return 'manualCloseForcedDetail'
  if (fillBasis === 'chart_limit_simulation') return 'manualCloseOrderDetail'
  return fillBasis === 'gap_open_simulation' ? 'manualCloseDeferredDetail' : 'manualCloseDetail'
}

function outcome(
  kind: OutcomeKind,
  title: string,
  detail: string,
  values?: TrainingMessage['values'],
): TrainingOutcome {
  const key = (name: string) => `miscUi.training.outcome.${name}`
  return { kind, title: { key: key(title) }, detail: { key: key(detail), ...(values && { values }) } }
}

function entryOf({ plan, source }: TrainingRun) {
  return { entry: centsText(plan!.entryCents, source.priceScale) }
}

type Note<Kind extends FillNote['kind']> = Extract<FillNote, { kind: Kind }>

/**
 * Says by which rule the latest simulated fill got its price. Null when none was needed. `dateOf` writes a bar's time as
 * the chart does.
 */
export function explainLastFill(run: TrainingRun, dateOf: (time: number) => string): TrainingMessage | null {
  // Turns true at the newest event with a returnRate and stays so for all older ones. It is
  // updated before the note is tested, so the closing event itself counts. If a held-back exit was
  // later closed without a note, its limit_pending is passed over and the search goes on to older
  // notes.
  let hasClosed = false
  for (const event of run.events.toReversed()) {
    hasClosed ||= event.returnRate !== undefined
    // What a locked price held back has been made up for by the close.
    if (event.note && !(hasClosed && event.note.kind === 'limit_pending')) return explain(event, run, dateOf)
  }
  return null
}

function explain({ note, priceCents, time }: TrainingEvent, { source }: TrainingRun, dateOf: (time: number) => string) {
  const price = (cents: number) => centsText(cents, source.priceScale)
  // Empty for an event without a price; limit_pending, for one, doesn't use it.
  const actual = priceCents === undefined ? '' : price(priceCents)
  const levelOf = (trigger: ExitTrigger) => ({ key: `miscUi.training.kind.${trigger}` })
  const message = (name: string, values: TrainingMessage['values']): TrainingMessage => ({
    key: `miscUi.training.explain.${name}`,
    ...(values && { values }),
  })
  // The caller passes only events that have a note. Each kind carries its own fields, so a new
  // kind needs its own case here.
  switch (note!.kind) {
    case 'both_hit':
      return message('bothHit', { stop: price(note!.stopCents), target: price(note!.targetCents) })
    case 'gap_entry':
      return message('gapEntry', { plan: price(note!.planCents), actual })
    case 'gap_exit':
      return message('gapExit', { kind: levelOf(note!.trigger), plan: price(note!.planCents), actual })
    case 'limit_pending':
      return message('limitPending', { kind: levelOf(note!.trigger), lock: lockOf(note!.lock) })
    case 'limit_deferred':
      return message('limitDeferred', {
        kind: levelOf(note!.trigger),
        lock: lockOf(note!.lock),
        triggerDate: dateOf(note!.triggerTime),
        date: dateOf(time),
        plan: price(note!.planCents),
        actual,
      })
    case 'void':
      return message('void', { kind: levelOf(note!.against) })
    case 'sample_end_forced':
      return message('sampleEndForced', { actual })
  }
}

function lockOf(lock: 'up' | 'down'): TrainingMessage {
  return { key: `miscUi.training.lock.${lock}` }
}
