/*
 * Turns a script's alert calls into events on the run. A call settles its frequency, passes a gate
 * that limits how often a key fires on one bar, and only then adds the event with the bar's time
 * and close. The gate's memory is made at registration and shared by both functions, so it
 * outlasts a single call.
 */
import type { PineAlertEvent } from '#packages/core/scripts/PineScriptResult.ts'
import type { PineRun } from '#pine/interpreter/run/PineRun.ts'
import { builtin, constant, type PineBuiltinTable } from '#pine/runtime/PineBuiltin.ts'
import { pineNum, pineStr } from '#pine/runtime/values/conversions.ts'
import type { PineArgument } from '#pine/runtime/values/PineValue.ts'

type Frequency = NonNullable<PineAlertEvent['frequency']>

const FREQUENCIES: readonly Frequency[] = ['all', 'once_per_bar', 'once_per_bar_close']
const DEFAULT_TITLE = 'Alert'

export function registerAlertFunctions(): PineBuiltinTable {
  /** The last bar on which each key fired. All executions of a live bar share that. */
  const firedOnBar = new Map<string, number>()
  // A passing check also records the bar, so ask just once for each alert. `alert` uses the bare
  // frequency as its key and `alertcondition` puts "ac_" before its title, so neither uses up the
  // other's turn.
  const mayFire = ({ barIndex, barState }: PineRun, frequency: Frequency, key: string) => {
    if (frequency === 'all') return true
    // An unconfirmed bar is refused without a record, so the execution that confirms it can still
    // fire.
    if ((frequency === 'once_per_bar_close' && !barState.isConfirmed) || firedOnBar.get(key) === barIndex) return false
    firedOnBar.set(key, barIndex)
    return true
  }

  return {
    ...Object.fromEntries(FREQUENCIES.map((frequency) => [`alert.freq_${frequency}`, constant(frequency)])),
    alert: builtin(['message', 'freq'], ({ run }) => (message, freq) => {
      const frequency = normaliseAlertFrequency(freq ?? 'once_per_bar')
      if (mayFire(run, frequency, frequency))
        raise(run, { title: DEFAULT_TITLE, message: pineStr(message ?? ''), frequency })
    }),
    alertcondition: builtin(
      ['condition', 'title', 'message', 'freq'],
      ({ run }) =>
        (condition, givenTitle, message, freq) => {
          // This comes before the gate, because a condition that is 0 must not use up the title's
          // turn on this bar.
          if (pineNum(condition) === 0) return
          const title = pineStr(givenTitle ?? DEFAULT_TITLE)
          if (mayFire(run, normaliseAlertFrequency(freq ?? 'all'), `ac_${title}`))
            raise(run, { title, message: pineStr(message ?? '') || title })
        },
    ),
  }
}

function normaliseAlertFrequency(value: PineArgument): Frequency {
  const text = pineStr(value).toLowerCase()
  return FREQUENCIES.find((frequency) => text === frequency || text === `alert.freq_${frequency}`) ?? 'once_per_bar'
}

function raise(
  { events, barIndex, bar }: PineRun,
  alert: Pick<PineAlertEvent, 'title' | 'message' | 'frequency'>,
): void {
  events.addAlertEvent({ source: 'alertcondition', barIndex, time: bar.time, price: bar.close, ...alert })
}
