// What the agent can set of the chart's analyses. The service tells a language model of it, and the page checks it again.
import { DIVERGENCE_INDICATOR_TYPES } from '#packages/core/analysis/divergence.ts'
import type { AdvancedIndicatorType } from '#packages/core/indicators/IndicatorConfig.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { isOneOf } from '#packages/core/records/readFields.ts'

/**
 * `fits` and `describeRule` both choose by `kind`, so a new kind needs a branch in each. Both
 * bounds are inclusive. For "set" they count the items of the list, for "num" and "int" they bound
 * the value itself.
 */
type ParamRule =
  | { kind: 'bool' }
  | { kind: 'enum'; values: readonly string[] }
  /** A list without repetitions. */
  | { kind: 'set'; values: readonly string[]; min: number; max: number }
  | { kind: 'num' | 'int'; min: number; max: number }

/**
 * Counts the settings of one request, not those of a tool. CHANLUN has 16, so they can't all be
 * set at once: 12 pass, and 13 are refused even if each is valid.
 */
const MAX_PARAMS = 12

const bool: ParamRule = { kind: 'bool' }
const oneOf = (...values: string[]): ParamRule => ({ kind: 'enum', values })
const int = (min: number, max: number): ParamRule => ({ kind: 'int', min, max })
const num = (min: number, max: number): ParamRule => ({ kind: 'num', min, max })

/**
 * Serves the check as well as the description, so a changed rule reaches both together. A tool
 * that is left out accepts no settings and is described by an empty text. The names are compared
 * exactly, including upper and lower case.
 */
const RESEARCH_PARAMS: Partial<Record<AdvancedIndicatorType, Readonly<Record<string, ParamRule>>>> = {
  CHANLUN: {
    signalMode: oneOf('theory', 'assisted'),
    signalProfile: oneOf('conservative', 'balanced', 'aggressive'),
    signalScope: oneOf('all', 'bi', 'xd'),
    biProfile: oneOf('standard', 'czsc', 'aggressive'),
    zsProfile: oneOf('standard', 'strict', 'ks'),
    segmentAlgorithm: oneOf('characteristic_sequence', 'simple_overlap'),
    showFenxings: bool,
    showBis: bool,
    showXianDuans: bool,
    showZhongShus: bool,
    showBiZhongShus: bool,
    showXdZhongShus: bool,
    showBuySellPoints: bool,
    showDivergences: bool,
    showLegend: bool,
    simplifyDisplay: bool,
  },
  SMC: {
    swingLength: int(3, 200),
    internalLength: int(2, 50),
    orderBlockCount: int(1, 20),
    equalHLBars: int(2, 20),
    orderBlockMitigationMode: oneOf('wick', 'close'),
    fvgMitigationMode: oneOf('fill', 'touch'),
    showInternalStructure: bool,
    showSwingStructure: bool,
    showOrderBlocks: bool,
    showFVG: bool,
    showEqualHL: bool,
    showPremiumDiscount: bool,
    showStrongWeakHL: bool,
    showSwingPoints: bool,
  },
  DOW_THEORY: {
    analysisWindow: int(20, 500),
    primaryMinBars: int(1, 50),
    secondaryMinBars: int(1, 50),
    minorMinBars: int(1, 50),
    showPrimary: bool,
    showSecondary: bool,
    showMinor: bool,
    showSwingLabels: bool,
    showTrendLines: bool,
    showVolumeConfirms: bool,
    show123Patterns: bool,
    show2BPatterns: bool,
    showStages: bool,
  },
  PATTERNS: { showStructures: bool, showCandles: bool, showHistory: bool },
  RESONANCE: { threshold: num(0.5, 1), showFloatingLamp: bool, canvasMarkers: bool },
  DIVERGENCE_PANEL: {
    divergenceIndicators: {
      kind: 'set',
      values: DIVERGENCE_INDICATOR_TYPES,
      min: 1,
      max: DIVERGENCE_INDICATOR_TYPES.length,
    },
    showClassic: bool,
    showHidden: bool,
    showForming: bool,
    drawOnChart: bool,
    pivotWindow: int(2, 10),
    lookback: int(50, 500),
  },
  VOLUME_PROFILE: {
    rowCount: int(10, 100),
    valueAreaPercent: num(50, 95),
    widthPercent: num(0.1, 0.5),
    opacity: num(0.1, 1),
    showPOC: bool,
    showValueArea: bool,
    colorBySide: bool,
  },
}

export function isValidResearchParams(tool: string, params: Readonly<Record<string, unknown>>): boolean {
  // The cast is for the compiler alone: at run time `tool` may be any string. An indicator type
  // without an entry gives undefined here and is refused below.
  const rules = RESEARCH_PARAMS[tool as AdvancedIndicatorType]
  const entries = Object.entries(params)
  // `every` is true for an empty list, so a request without settings has to be refused before it.
  if (!rules || entries.length === 0 || entries.length > MAX_PARAMS) return false
  // `hasOwn` comes first, so that an inherited name such as "toString" isn't taken for a rule, and
  // so that the `!` holds. One unknown name or unfit value refuses the whole request.
  return entries.every(([name, value]) => Object.hasOwn(rules, name) && fits(value, rules[name]!))
}

/** One line for a language model, such as "showFVG: true or false; swingLength: 3 to 200". Empty for a tool without settings. */
export function describeResearchParams(tool: AdvancedIndicatorType): string {
  return Object.entries(RESEARCH_PARAMS[tool] ?? {})
    .map(([name, rule]) => `${name}: ${describeRule(rule)}`)
    .join('; ')
}

function fits(value: unknown, rule: ParamRule): boolean {
  switch (rule.kind) {
    case 'bool':
      return typeof value === 'boolean'
    case 'enum':
      return isOneOf(value, rule.values)
    case 'set': {
      if (!Array.isArray(value) || value.length < rule.min || value.length > rule.max) return false
      // A Set drops repetitions, so a list that names one indicator twice has a size of 1 against
      // a length of 2 and fails.
      return new Set(value).size === value.length && value.every((item) => isOneOf(item, rule.values))
    }
    case 'num':
    case 'int': {
      // The type is tested first, so a text such as "5" is refused and not converted by the
      // comparison. For `swingLength`, 3 and 200 pass, 2 and 201 don't.
      const isInRange = isFiniteNumber(value) && value >= rule.min && value <= rule.max
      // 0.75 is fine for the "num" `threshold`, while 3.5 lies within the range of the "int"
      // `swingLength` and is still refused.
      return isInRange && (rule.kind === 'num' || Number.isInteger(value))
    }
  }
}

function describeRule(rule: ParamRule): string {
  if (rule.kind === 'bool') return 'true or false'
  if (rule.kind === 'enum') return rule.values.join(' | ')
  // An int and a num read alike: "3 to 200" for `swingLength`, "0.5 to 1" for `threshold`.
  return rule.kind === 'set' ? `list of ${rule.values.join(', ')}` : `${rule.min} to ${rule.max}`
}
