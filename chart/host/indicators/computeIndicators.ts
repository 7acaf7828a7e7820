// Turns the workspace's indicator entries and a chart's bars into results.
import {
  beginSignature,
  computeCandleSignature,
  type SignatureProgress,
} from '#chart/indicators/engine/computeCandleSignature.ts'
import { migrateLegacyPeriods } from '#chart/indicators/catalogue/finalizeIndicatorParams.ts'
import { indicatorEngine } from '#chart/indicators/engine/IndicatorEngine.ts'
import { normalizeIndicatorParams } from '#chart/indicators/engine/normalizeIndicatorParams.ts'
import { calculateIndicatorsParallel } from '#chart/indicators/pool/calculateIndicatorsParallel.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorConfig, IndicatorParams } from '#packages/core/indicators/IndicatorConfig.ts'
import { getIndicatorMeta } from '#packages/core/indicators/indicatorMeta.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'
import { PRICE_OF_BAR, PRICE_SOURCES } from '#packages/core/indicators/priceSources.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { isOneOf } from '#packages/core/records/readFields.ts'

/** On fewer bars an indicator is computed sooner than a worker could answer. */
const MIN_POOL_BARS = 5000

export type IndicatorResults = Map<IndicatorConfig, IndicatorResult>

interface IndicatorRun {
  entries: readonly IndicatorConfig[]
  bars: BarColumns
  symbolKey: string
  signal: AbortSignal
  /** By price source. Pass the same map for as long as the bars change only at their end. */
  signatures?: Map<string, SignatureProgress>
}

const log = createLogger('ChartIndicators')

/** Computes the visible entries, and the hidden ones that feed them. What the workers compute comes in `pooled`. */
export function computeIndicators({ entries, bars, symbolKey, signal, signatures = new Map() }: IndicatorRun): {
  results: IndicatorResults
  pooled: Promise<IndicatorResults> | undefined
} {
  const seriesOf = sourceSeriesCache(bars, signatures)
  const results: IndicatorResults = new Map()
  const started = new Set<IndicatorConfig>()

  const compute = (entry: IndicatorConfig): IndicatorResult | undefined => {
    // An entry that has been started and has no result yet is its own input, through others.
    if (started.has(entry)) return results.get(entry)
    started.add(entry)
    const result = computeOnIndicator(entry) ?? computeOnPrices(entry)
    results.set(entry, result)
    return result
  }
  const computeOnIndicator = (entry: IndicatorConfig) => {
    const inputType = inputTypeOf(entry)
    if (!inputType) return undefined
    const input = entries.find(({ type }) => type === inputType)
    const [values] = Object.values((input && compute(input))?.values ?? {})
    if (!values) {
      log.warn(`指标 source 依赖未就绪，降级为价格源计算: ${entry.type} <- ${entry.source}`)
      return undefined
    }
    // The engine names the result after its input too, but the renderers go by the indicator's own type.
    return { ...indicatorEngine.calculateOnValues(values, entry.type, paramsOf(entry), inputType), type: entry.type }
  }
  const computeOnPrices = (entry: IndicatorConfig) => {
    const { candles, signature } = seriesOf(entry)
    return indicatorEngine.calculate(entry.type, candles, paramsOf(entry), symbolKey, signature)
  }

  const visible = entries.filter((entry) => entry.visible !== false)
  for (const entry of visible) if (bars.length < MIN_POOL_BARS || inputTypeOf(entry)) compute(entry)
  const left = visible.filter((entry) => !started.has(entry))
  const jobs = left.map((entry) => ({
    type: entry.type,
    params: paramsOf(entry),
    symbol: symbolKey,
    ...seriesOf(entry),
  }))
  if (jobs.length === 0) return { results, pooled: undefined }
  const byEntry = (answers: IndicatorResult[]) => new Map(answers.map((result, i) => [left[i]!, result]))
  return { results, pooled: calculateIndicatorsParallel(jobs, signal).then(byEntry) }
}

export function clearCachedResults(symbolKey: string): void {
  indicatorEngine.clearCache(symbolKey)
}

function sourceOf({ type, source = 'close' }: IndicatorConfig): string {
  return getIndicatorMeta(type)?.supportsSource === false ? 'close' : source
}

/** Returns the type of the indicator whose first line the entry is computed on. */
function inputTypeOf(entry: IndicatorConfig): string | undefined {
  const source = sourceOf(entry)
  return isOneOf(source, PRICE_SOURCES) ? undefined : getIndicatorMeta(source.toUpperCase())?.type
}

/** Indicators on one source share its series and the signature of that. */
function sourceSeriesCache(bars: BarColumns, signatures: Map<string, SignatureProgress>) {
  const cache = new Map<string, { candles: BarColumns; signature: string }>()
  return (entry: IndicatorConfig) => {
    const named = sourceOf(entry)
    const source = isOneOf(named, PRICE_SOURCES) ? named : 'close'
    if (!cache.has(source)) {
      const priceAt = PRICE_OF_BAR[source]
      const candles = source === 'close' ? bars : { ...bars, close: bars.close.map((_, i) => priceAt(bars, i)) }
      if (!signatures.has(source)) signatures.set(source, beginSignature())
      cache.set(source, { candles, signature: computeCandleSignature(candles, signatures.get(source)) })
    }
    return cache.get(source)!
  }
}

function paramsOf({ type, params }: IndicatorConfig): IndicatorParams {
  return normalizeIndicatorParams(type, migrateLegacyPeriods(type, params))
}
