/**
 * Defines which indicators can vote on resonance, and the range, step and default of each
 * parameter that a user may override. One table is the source of everything else: the type of the
 * indicator names, the exported definitions, the canonical order and the lookups all derive from
 * it. Its rows are written with the `param` helper, which turns a compact tuple into a full
 * record. Ranges are only described here; nothing in this module clamps an override to them.
 */
interface ResonanceParam {
  key: string
  labelKey: string
  descriptionKey?: string
  min: number
  max: number
  step: number
  /** It applies while the parameter has no override. */
  default: number
}

/**
 * What the table says of an indicator. Without `overridableParams`, as for SAR or KDJ, its vote
 * has nothing to adjust.
 */
interface Row {
  category: 'trend' | 'oscillator' | 'strength' | 'volume'
  overridableParams?: ResonanceParam[]
}

/** The indicators that can vote, in their canonical order. Their texts are `chartUi.resonance.voters.<type>`. */
const ROWS = {
  MA: {
    category: 'trend',
    overridableParams: [
      param('fastPeriod', 'chartUi.resonance.params.fastPeriod', [2, 120, 1, 5]),
      param('slowPeriod', 'chartUi.resonance.params.slowPeriod', [5, 250, 1, 60]),
    ],
  },
  MACD: {
    category: 'trend',
    overridableParams: [
      param(
        'confirmBars',
        'chartUi.resonance.params.confirmBars',
        [1, 5, 1, 1],
        'chartUi.resonance.params.confirmBarsHint',
      ),
    ],
  },
  BOLL: {
    category: 'trend',
    overridableParams: [
      param(
        'minDeviation',
        'chartUi.resonance.params.minDeviation',
        [0, 0.05, 0.001, 0],
        'chartUi.resonance.params.midlineHint',
      ),
    ],
  },
  SAR: { category: 'trend' },
  SUPERTREND: { category: 'trend' },
  ICHIMOKU: { category: 'trend' },
  VWAP: {
    category: 'trend',
    overridableParams: [
      param(
        'minDeviation',
        'chartUi.resonance.params.minDeviation',
        [0, 0.05, 0.001, 0],
        'chartUi.resonance.params.vwapHint',
      ),
    ],
  },
  VWMA: {
    category: 'trend',
    overridableParams: [
      param(
        'minDeviation',
        'chartUi.resonance.params.minDeviation',
        [0, 0.05, 0.001, 0],
        'chartUi.resonance.params.vwmaHint',
      ),
    ],
  },
  RSI: {
    category: 'oscillator',
    overridableParams: [
      param('longThreshold', 'chartUi.resonance.params.longThreshold', [30, 90, 1, 50]),
      param('shortThreshold', 'chartUi.resonance.params.shortThreshold', [10, 70, 1, 50]),
    ],
  },
  KDJ: { category: 'oscillator' },
  CCI: {
    category: 'oscillator',
    overridableParams: [
      param('overboughtLevel', 'chartUi.resonance.params.upperLevel', [50, 250, 10, 100]),
      param('oversoldLevel', 'chartUi.resonance.params.lowerLevel', [-250, -50, 10, -100]),
    ],
  },
  BIAS: {
    category: 'oscillator',
    overridableParams: [
      param('longThreshold', 'chartUi.resonance.params.longPercent', [0, 20, 0.5, 1]),
      param('shortThreshold', 'chartUi.resonance.params.shortPercent', [-20, 0, 0.5, -1]),
    ],
  },
  TRIX: {
    category: 'oscillator',
    overridableParams: [
      param('longThreshold', 'chartUi.resonance.params.longThreshold', [-5, 5, 0.1, 0]),
      param('shortThreshold', 'chartUi.resonance.params.shortThreshold', [-5, 5, 0.1, 0]),
    ],
  },
  SROC: {
    category: 'oscillator',
    overridableParams: [
      param('longThreshold', 'chartUi.resonance.params.longThreshold', [-20, 20, 0.5, 0]),
      param('shortThreshold', 'chartUi.resonance.params.shortThreshold', [-20, 20, 0.5, 0]),
    ],
  },
  DMI: {
    category: 'strength',
    overridableParams: [
      param(
        'adxThreshold',
        'chartUi.resonance.params.adxThreshold',
        [10, 50, 1, 20],
        'chartUi.resonance.params.adxHint',
      ),
    ],
  },
  AROON: {
    category: 'strength',
    overridableParams: [
      param('minDelta', 'chartUi.resonance.params.minDelta', [0, 100, 5, 0], 'chartUi.resonance.params.minDeltaHint'),
    ],
  },
  OBV: {
    category: 'volume',
    overridableParams: [
      param('lookback', 'chartUi.resonance.params.lookback', [1, 50, 1, 5], 'chartUi.resonance.params.lookbackHint'),
    ],
  },
  MFI: {
    category: 'volume',
    overridableParams: [
      param('longThreshold', 'chartUi.resonance.params.longThreshold', [30, 90, 1, 55]),
      param('shortThreshold', 'chartUi.resonance.params.shortThreshold', [10, 70, 1, 45]),
    ],
  },
  CMF: {
    category: 'volume',
    overridableParams: [
      param('longThreshold', 'chartUi.resonance.params.longThreshold', [-0.5, 0.5, 0.01, 0]),
      param('shortThreshold', 'chartUi.resonance.params.shortThreshold', [-0.5, 0.5, 0.01, 0]),
    ],
  },
} satisfies Record<string, Row>

/**
 * The exact names survive because the table uses `satisfies`. Declared as a `Record<string, Row>`,
 * it would make this type a plain string, and misspelt indicators would compile.
 */
export type ResonanceIndicatorType = keyof typeof ROWS

export interface ResonanceIndicatorDefinition extends Row {
  type: ResonanceIndicatorType
}

/**
 * Runs while the module loads, so it must stay below `ROWS`; the function it calls is hoisted and
 * may follow. Each definition is a shallow copy that shares its parameter records with the table,
 * so changing one would also change what `resonanceParamOf` returns.
 */
export const RESONANCE_INDICATOR_DEFINITIONS: readonly ResonanceIndicatorDefinition[] = listResonanceRuleTypes().map(
  (type) => ({ type, ...ROWS[type] }),
)

/**
 * Returns a new array on each call, in the order in which the rows are written. Moving a row
 * therefore also moves the indicator in the definitions and in the default mounted list.
 */
export function listResonanceRuleTypes(): ResonanceIndicatorType[] {
  // `Object.keys` is typed as giving plain strings. The cast holds because the table has no keys
  // beyond those its type knows.
  return Object.keys(ROWS) as ResonanceIndicatorType[]
}

export function isResonanceIndicatorType(type: unknown): type is ResonanceIndicatorType {
  // `Object.hasOwn` looks at the table's own rows only. With `in`, an inherited name such as
  // "toString" would pass as an indicator.
  return typeof type === 'string' && Object.hasOwn(ROWS, type)
}

/**
 * Finds the record of one parameter: "longThreshold" of RSI gives the range 30 to 90, step 1 and
 * default 50. The same key can differ between indicators, as for MFI, whose default is 55, so the
 * type is always needed.
 */
export function resonanceParamOf(type: ResonanceIndicatorType, key: string): ResonanceParam {
  // Widened to `Row`, because the exact types of some rows have no `overridableParams` to read.
  const row: Row = ROWS[type]
  const found = row.overridableParams?.find((candidate) => candidate.key === key)
  // Also reached for an indicator without any parameters. Throwing shows a misspelt key at once,
  // where an undefined result would surface only later.
  if (!found) throw new Error(`The vote of ${type} has no parameter ${key}`)
  return found
}

/**
 * The tuple reads least, greatest, step, default: [2, 120, 1, 5] means 2 to 120 in steps of 1,
 * starting at 5. All four are numbers, so the compiler does not notice two that are swapped.
 */
function param(
  key: string,
  labelKey: string,
  [min, max, step, initial]: [min: number, max: number, step: number, initial: number],
  descriptionKey?: string,
): ResonanceParam {
  // Without a description the key is left out altogether, not set to undefined.
  return { key, labelKey, ...(descriptionKey && { descriptionKey }), min, max, step, default: initial }
}
