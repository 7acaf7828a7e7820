/*
 * Turns a value of unknown shape into a full set of analysis parameters. Each field is checked on
 * its own, so one bad field doesn't cost the others their values. The defaults supply both the
 * fallbacks and the type.
 */
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { isRecord } from '#packages/core/records/isRecord.ts'

const DEFAULTS = {
  swingLength: 50,
  internalLength: 5,
  showInternalStructure: true,
  showSwingStructure: true,
  showOrderBlocks: true,
  showFVG: true,
  showEqualHL: true,
  showPremiumDiscount: true,
  showStrongWeakHL: true,
  showSwingPoints: false,
  orderBlockCount: 5,
  orderBlockMitigationMode: 'close' as 'wick' | 'close',
  fvgMitigationMode: 'touch' as 'fill' | 'touch',
  equalHLBars: 3,
  equalHLThreshold: 0.1,
  useChineseLabels: false,
}

/** The parameters of the smart-money analysis. */
export type SmcParams = typeof DEFAULTS

/**
 * `freeze` returns the object it is given, so `DEFAULTS` itself is frozen too.
 */
export const SMC_DEFAULT_PARAMS: Readonly<SmcParams> = Object.freeze(DEFAULTS)

/** Returns a complete record. A field of the wrong type takes its default, and a number is raised to its minimum. */
export function normalizeSmcParams(raw: unknown): SmcParams {
  const given = isRecord(raw) ? raw : {}
  // There is no upper bound. A `swingLength` of -3 becomes 1, and a text becomes 50.
  const atLeast = (
    min: number,
    field: 'swingLength' | 'internalLength' | 'orderBlockCount' | 'equalHLBars' | 'equalHLThreshold',
  ) => {
    const value = given[field]
    return isFiniteNumber(value) ? Math.max(min, value) : DEFAULTS[field]
  }
  // Going through the defaults, not the input, keeps unknown fields out.
  const flags = Object.entries(DEFAULTS).flatMap(([field, fallback]) =>
    typeof fallback === 'boolean' && typeof given[field] === 'boolean' ? [[field, given[field]]] : [],
  )
  // Later entries override the spread defaults. Rounding down can't undercut the minimums, which
  // are whole: 7.9 becomes 7, and 0.5 is first raised to 1.
  return {
    ...DEFAULTS,
    ...Object.fromEntries(flags),
    swingLength: Math.floor(atLeast(1, 'swingLength')),
    internalLength: Math.floor(atLeast(1, 'internalLength')),
    orderBlockCount: Math.floor(atLeast(0, 'orderBlockCount')),
    orderBlockMitigationMode: given['orderBlockMitigationMode'] === 'wick' ? 'wick' : 'close',
    fvgMitigationMode: given['fvgMitigationMode'] === 'fill' ? 'fill' : 'touch',
    equalHLBars: Math.floor(atLeast(1, 'equalHLBars')),
    equalHLThreshold: atLeast(0, 'equalHLThreshold'),
  }
}
