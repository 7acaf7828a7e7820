import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorParams } from '#packages/core/indicators/IndicatorConfig.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

export interface CachedResult {
  candleCount: number
  signature: string
  result: IndicatorResult
}

export function isFresh(entry: CachedResult, bars: BarColumns, signature: string): boolean {
  return entry.candleCount === bars.length && entry.signature === signature
}

/**
 * Returns the part of a cache key that names the bars: the caller's key, normally the instrument code, or else one
 * built from the first and last bar.
 */
export function cacheScope(bars: BarColumns, cacheKey: string | undefined): string {
  if (cacheKey) return cacheKey
  const last = bars.length - 1
  return last < 0 ? '' : `t${bars.time[0]}_${bars.time[last]}_${bars.close[last]}`
}

export function buildCacheKey(type: string, params: IndicatorParams, scope: string): string {
  return `${scope}|${type}:${paramsText(params)}`
}

/** Equal for equal records, whatever the order of their keys. */
export function paramsText(params: IndicatorParams): string {
  return JSON.stringify(params, Object.keys(params).sort())
}
