/*
 * Holds the ready-made conditions of each indicator and translates both ways between a preset's id
 * and the form that the editor edits. Applying an id builds a form, and matching a form searches
 * the same table for the id, so a form built from a preset is recognised as that preset. The form
 * doesn't record which preset it came from: that is worked out again from its direction, or from
 * its line, operator and threshold.
 */
import type { CrossConfig, ValueOperator } from '#packages/core/alerts/Alert.ts'
import {
  ALERT_INDICATOR_SPECS,
  CROSS_DIRECTIONS,
  CROSS_PAIR_INDICATORS,
  CROSS_PAIRS,
  OVER_LEVELS,
  type AlertIndicator,
  type CrossPair,
} from '#packages/core/alerts/alertIndicators.ts'
import {
  conditionIndicator,
  linePeriod,
  type CrossConditionForm,
  type IndicatorConditionForm,
} from './conditionForms.ts'
import { typedNumber } from '#packages/core/numbers/parseTypedNumber.ts'

/** The user's own line, operator and threshold. */
export const CUSTOM_PRESET_ID = 'custom'

interface LinePreset {
  id: string
  /** Absent for an indicator with one line, whose name may hold the period. */
  line?: string
  operator: ValueOperator
  /** Without a threshold, the closing price is compared with the line. */
  threshold?: number
}

/**
 * The two shapes are told apart by the presence of `direction`, so a line preset must not gain a
 * field of that name.
 */
export type ConditionPreset = LinePreset | { id: string; direction: CrossConfig['direction'] }

const CROSSES = CROSS_DIRECTIONS.map((direction) => ({ id: direction, direction }))
/**
 * Both `line` and `threshold` exist as keys even when nothing was passed, so readers compare them
 * with undefined and can't use `in`.
 */
const up = (id: string, threshold?: number, line?: string): LinePreset => ({
  id,
  line,
  operator: 'crossing_up',
  threshold,
})
const down = (id: string, threshold?: number, line?: string): LinePreset => ({
  ...up(id, threshold, line),
  operator: 'crossing_down',
})
/**
 * Fills the threshold's place in calls that have to name a line after it.
 */
const PRICE = undefined
/** Where the indicator counts as overbought, and where as oversold. */
const ends = (indicator: AlertIndicator, line?: string): LinePreset[] => [
  up(`${indicator.toLowerCase()}Overbought`, OVER_LEVELS[indicator]?.rises_to, line),
  down(`${indicator.toLowerCase()}Oversold`, OVER_LEVELS[indicator]?.falls_to, line),
]

/** A preset's text is "panelExtras.alertCreate.preset.<id>". An id is unique within one indicator only. */
export const ALERT_CONDITION_PRESETS: Record<AlertIndicator, ConditionPreset[]> = {
  MACD: [
    ...CROSSES,
    up('difAboveZero', 0, 'dif'),
    down('difBelowZero', 0, 'dif'),
    up('redBars', 0, 'histogram'),
    down('greenBars', 0, 'histogram'),
  ],
  KDJ: [...CROSSES, ...ends('KDJ', 'k'), up('jAbove100', 100, 'j'), down('jBelow0', 0, 'j')],
  RSI: [...ends('RSI'), up('rsiAbove50', 50), down('rsiBelow50', 50)],
  BOLL: [
    up('priceAboveUpper', PRICE, 'upper'),
    down('priceBelowLower', PRICE, 'lower'),
    up('priceAboveMiddle', PRICE, 'middle'),
    down('priceBelowMiddle', PRICE, 'middle'),
  ],
  MA: [up('priceAboveMa'), down('priceBelowMa'), ...CROSSES],
  EMA: [up('priceAboveMa'), down('priceBelowMa')],
  CCI: ends('CCI'),
  WR: ends('WR'),
  BIAS: [up('biasHigh', 5), down('biasLow', -5)],
}

export function newCrossCondition(id: string, pair: CrossPair): CrossConditionForm {
  return { kind: 'indicator_cross', id, pair, direction: 'golden', fastPeriod: '', slowPeriod: '' }
}

export function matchConditionPreset(condition: IndicatorConditionForm): string {
  const indicator = conditionIndicator(condition)
  // The first match wins, so two presets of one indicator with the same content could not be told
  // apart.
  const preset = indicator && ALERT_CONDITION_PRESETS[indicator].find((candidate) => matches(candidate, condition))
  return preset?.id ?? CUSTOM_PRESET_ID
}

export function applyConditionPreset(
  condition: IndicatorConditionForm,
  indicator: AlertIndicator,
  presetId: string,
): IndicatorConditionForm {
  const { id } = condition
  const preset = ALERT_CONDITION_PRESETS[indicator].find((candidate) => candidate.id === presetId)
  if (preset && 'direction' in preset) {
    // The `!` holds while each indicator that lists cross presets also has a pair in CROSS_PAIRS.
    const pair = CROSS_PAIRS.find((candidate) => CROSS_PAIR_INDICATORS[candidate] === indicator)!
    // Going from golden to the other direction within one pair keeps the periods typed so far;
    // another pair starts with blank ones.
    const isOfPair = condition.kind === 'indicator_cross' && condition.pair === pair
    return { ...(isOfPair ? condition : newCrossCondition(id, pair)), direction: preset.direction }
  }
  // Going custom empties a threshold that still matches a preset, or the form would be recognised
  // as that preset again. A form that is custom already comes back as the same object.
  if (!preset && condition.kind === 'indicator' && condition.indicator === indicator) {
    return matchConditionPreset(condition) === CUSTOM_PRESET_ID ? condition : { ...condition, threshold: '' }
  }
  // A period belongs to its indicator: RSI's 30 survives a change of RSI preset but isn't carried
  // over to MA.
  const period = 'period' in condition && condition.indicator === indicator ? condition.period : ''
  const line = preset?.line ?? firstLine({ indicator, period })
  const shared = { id, indicator, period, line, operator: preset?.operator ?? 'crossing_up' }
  if (preset && preset.threshold === undefined) return { kind: 'indicator_price', ...shared }
  // With `??` a threshold of 0 becomes '0', while the custom choice, which has no preset, gets a
  // blank one.
  return { kind: 'indicator', ...shared, threshold: String(preset?.threshold ?? '') }
}

function matches(preset: ConditionPreset, condition: IndicatorConditionForm): boolean {
  if ('direction' in preset) return condition.kind === 'indicator_cross' && condition.direction === preset.direction
  if (!('line' in condition) || condition.operator !== preset.operator) return false
  // A preset without a line is compared with the line for the condition's own period, so RSI at
  // period 30 still matches through 'rsi30'.
  if (condition.line !== (preset.line ?? firstLine(condition))) return false
  if (condition.kind === 'indicator_price') return preset.threshold === undefined
  return condition.threshold.trim() !== '' && typedNumber(condition.threshold) === preset.threshold
}

/**
 * The `!` relies on each indicator's spec giving at least one line.
 */
function firstLine(condition: { indicator: AlertIndicator; period: string }): string {
  return ALERT_INDICATOR_SPECS[condition.indicator].lines(linePeriod(condition))[0]!
}
