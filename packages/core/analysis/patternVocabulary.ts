// The codes of chart structures and candle signals, each with the key of its text. The recognisers, the data service,
// the panels and the chart all read them here.

export const PATTERN_NAME_KEYS = {
  double_top: 'chartUi.patterns.names.doubleTop',
  double_bottom: 'chartUi.patterns.names.doubleBottom',
  triple_top: 'chartUi.patterns.names.tripleTop',
  triple_bottom: 'chartUi.patterns.names.tripleBottom',
  head_shoulders_top: 'chartUi.patterns.names.headShouldersTop',
  head_shoulders_bottom: 'chartUi.patterns.names.headShouldersBottom',
  rectangle: 'chartUi.patterns.names.rectangle',
  ascending_triangle: 'chartUi.patterns.names.ascendingTriangle',
  descending_triangle: 'chartUi.patterns.names.descendingTriangle',
  symmetrical_triangle: 'chartUi.patterns.names.symmetricalTriangle',
  rising_wedge: 'chartUi.patterns.names.risingWedge',
  falling_wedge: 'chartUi.patterns.names.fallingWedge',
  ascending_channel: 'chartUi.patterns.names.ascendingChannel',
  descending_channel: 'chartUi.patterns.names.descendingChannel',
  bull_flag: 'chartUi.patterns.names.bullFlag',
  bear_flag: 'chartUi.patterns.names.bearFlag',
  box: 'chartUi.patterns.names.box',
  rounding_top: 'chartUi.patterns.names.roundingTop',
  rounding_bottom: 'chartUi.patterns.names.roundingBottom',
  spike_top: 'chartUi.patterns.names.spikeTop',
  spike_bottom: 'chartUi.patterns.names.spikeBottom',
} as const

/**
 * `CandlePatternId` is derived from these keys, so a new candle signal starts with a row here. No
 * key may repeat one of `PATTERN_NAME_KEYS`, because `patternDefinitions` puts both tables into
 * one list, where a shared id would stand twice.
 */
export const CANDLE_PATTERN_NAME_KEYS = {
  morning_star: 'chartUi.patterns.candles.morningStar',
  evening_star: 'chartUi.patterns.candles.eveningStar',
  three_white_soldiers: 'chartUi.patterns.candles.threeWhiteSoldiers',
  three_black_crows: 'chartUi.patterns.candles.threeBlackCrows',
  bullish_engulfing: 'chartUi.patterns.candles.bullishEngulfing',
  bearish_engulfing: 'chartUi.patterns.candles.bearishEngulfing',
  piercing_line: 'chartUi.patterns.candles.piercingLine',
  dark_cloud_cover: 'chartUi.patterns.candles.darkCloudCover',
  bullish_harami: 'chartUi.patterns.candles.bullishHarami',
  bearish_harami: 'chartUi.patterns.candles.bearishHarami',
  hammer: 'chartUi.patterns.candles.hammer',
  hanging_man: 'chartUi.patterns.candles.hangingMan',
  inverted_hammer: 'chartUi.patterns.candles.invertedHammer',
  shooting_star: 'chartUi.patterns.candles.shootingStar',
  doji_bottom: 'chartUi.patterns.candles.dojiBottom',
  doji_top: 'chartUi.patterns.candles.dojiTop',
} as const

/**
 * The states of a structure. "confirmed" and "expired" also occur among the candle states but lead
 * to other texts there, so a state must be looked up in the table of its own kind.
 */
export const PATTERN_STATE_KEYS = {
  forming: 'chartUi.patterns.states.forming',
  confirmed: 'chartUi.patterns.states.confirmed',
  target_hit: 'chartUi.patterns.states.targetHit',
  invalidated: 'chartUi.patterns.states.invalidated',
  expired: 'chartUi.patterns.states.expired',
} as const

/**
 * The states of a candle signal. It waits as "pending" where a structure is "forming", and it has
 * "failed" where a structure is "invalidated"; there is no counterpart to "target_hit".
 */
export const CANDLE_PATTERN_STATE_KEYS = {
  pending: 'chartUi.patterns.signalStates.pending',
  confirmed: 'chartUi.patterns.signalStates.confirmed',
  failed: 'chartUi.patterns.signalStates.failed',
  expired: 'chartUi.patterns.signalStates.expired',
} as const

/**
 * The move that came before a candle signal. Each signal carries exactly one of these two.
 */
export const CANDLE_PATTERN_CONTEXT_KEYS = {
  after_decline: 'chartUi.patterns.contexts.afterDecline',
  after_advance: 'chartUi.patterns.contexts.afterAdvance',
} as const

/**
 * These unions follow the tables. Adding a row widens the union, and removing one makes code that
 * still names the code fail to compile.
 */
export type PatternId = keyof typeof PATTERN_NAME_KEYS
export type CandlePatternId = keyof typeof CANDLE_PATTERN_NAME_KEYS
export type PatternState = keyof typeof PATTERN_STATE_KEYS
export type CandleSignalState = keyof typeof CANDLE_PATTERN_STATE_KEYS
export type CandleContext = keyof typeof CANDLE_PATTERN_CONTEXT_KEYS

/**
 * One row of the combined list. `id` is a plain string because `Object.entries` does not keep the
 * literal keys; use `PatternId` or `CandlePatternId` where the exact code matters.
 */
interface PatternDefinition {
  id: string
  kind: 'structure' | 'candle'
  nameKey: string
}

/**
 * Structures come first and candle signals after them, each in the order of its table, which gives
 * 21 and then 16 entries. The first is "double_top" with the kind "structure". Without `as const`
 * the kind would widen to a string and no longer fit `PatternDefinition`.
 */
export const patternDefinitions: readonly PatternDefinition[] = [
  ...Object.entries(PATTERN_NAME_KEYS).map(([id, nameKey]) => ({ id, kind: 'structure' as const, nameKey })),
  ...Object.entries(CANDLE_PATTERN_NAME_KEYS).map(([id, nameKey]) => ({ id, kind: 'candle' as const, nameKey })),
]
