import type { Column } from '#packages/core/bars/BarColumns.ts'

const NOISE_SHARE = 1e-12

/**
 * Rounding leaves a spread of about 10⁻¹⁵ between values that should be equal. Dividing by it would show a suspended
 * stock as strongly overbought, so a spread that small beside the `level` of the values counts as none.
 */
export function realSpread(spread: number, level: number, noiseShare = NOISE_SHARE): number {
  return spread < Math.abs(level) * noiseShare ? 0 : spread
}

export function realSpreads(spreads: Column, levels: Column, noiseShare = NOISE_SHARE): Column {
  const result = new Float64Array(spreads.length)
  for (let i = 0; i < result.length; i++) result[i] = realSpread(spreads[i]!, levels[i]!, noiseShare)
  return result
}
