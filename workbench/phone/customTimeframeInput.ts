/*
 * Turns a typed count and a unit into a result that the form can show directly. The parser's error
 * code decides between a message and a timeframe, and the instrument then decides whether that
 * timeframe is blocked.
 */
import type { Translate } from '#app/i18n/i18n.ts'
import { translateTimeframeLabel } from '#app/i18n/translateTimeframeLabel.ts'
import { CUSTOM_UNIT_TRAITS, type CUSTOM_TIMEFRAME_UNITS } from '#packages/core/markets/timeframes/customTimeframe.ts'
import {
  CUSTOM_TIMEFRAME_MAX_VALUE,
  parseCustomTimeframe,
} from '#packages/core/markets/timeframes/timeframeMenuModel.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { isTimeframeAvailable } from '#workbench/toolbar/timeframes/timeframeCommands.ts'

export type TimeframeUnit = (typeof CUSTOM_TIMEFRAME_UNITS)[number]
type Candidate = ReturnType<typeof parseCustomTimeframe>

/** What the typed count and the chosen unit come to. */
export type CustomTimeframeInput =
  | { kind: 'empty' }
  | { kind: 'invalid'; message: string }
  | { kind: 'existing' | 'create'; timeframe: Candidate; label: string; blocked: 'unsupported' | null }

interface TypedTimeframe {
  count: string
  unit: TimeframeUnit
  customs: Parameters<typeof parseCustomTimeframe>[3]
  symbol: StockInfo | null
}

/** 60 minutes are the hour that exists already, and 90 are a new timeframe. */
export function readCustomTimeframe(
  { count, unit, customs, symbol }: TypedTimeframe,
  t: Translate,
): CustomTimeframeInput {
  // Comes before parsing, so that a blank field such as ' ' isn't reported as a mistake.
  if (!count.trim()) return { kind: 'empty' }
  // The error is split off, so that the rest can be handed to the store as the timeframe alone.
  const { error, ...timeframe } = parseCustomTimeframe(count, unit, t(CUSTOM_UNIT_TRAITS[unit].labelKey), customs)
  switch (error) {
    case 'invalid-int':
      return { kind: 'invalid', message: t('toolbar.tf.intToast') }
    case 'too-large':
      return { kind: 'invalid', message: t('toolbar.tf.maxToast', { max: CUSTOM_TIMEFRAME_MAX_VALUE }) }
    case 'invalid-unit':
      return { kind: 'invalid', message: t('toolbar.tf.unitToast') }
    // Any error not named above counts as 'existing', so a new error code of the parser needs a
    // case of its own. 60 with 'm' comes here with an error and is labelled "1 h", while 90 comes
    // without one.
    default:
      return {
        kind: error ? 'existing' : 'create',
        timeframe,
        label: translateTimeframeLabel(timeframe.id, t),
        blocked: isTimeframeAvailable(symbol, timeframe.id) ? null : 'unsupported',
      }
  }
}
