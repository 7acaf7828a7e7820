// The record that says how good a series of candles is, and the warnings that follow from it.
import { t } from '#app/i18n/i18n.ts'
import { CooldownGate } from '#market-data/bars/CooldownGate.ts'
import type { CandlePageMeta } from '#market-data/bars/pages/BarsPage.ts'
import { symbolCodeKey } from '#packages/core/instruments/canonicalSymbolKey.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { HOUR_MS } from '#packages/core/markets/zones/days.ts'
import { eventBus } from '#services/events/pageEvents.ts'

declare module '#services/events/pageEvents.ts' {
  interface PageEvents {
    /** A warning for the status bar. `resolved` withdraws the warning that had the same `key`. */
    'datasource:warning': { message: string; key?: string; resolved?: boolean }
    /** The user sees this warning as a toast. */
    'data:warning': { type: 'adjustment_failed'; message: string }
    /** The service has sent a series that it calls stale itself. `symbol` is a `symbolCodeKey`. */
    'data:backend-stale': { symbol: string; timeframe: string; generatedAt: number }
    /** The bar service holds a better series than the one it has served. `symbol` is a `symbolCodeKey`. */
    'data:history-quality-upgraded': { symbol: string; timeframe: string }
  }
}

const MAX_WARNED_SERIES = 200

/** A compared instrument is read again every few seconds, and each answer would bring the toast back. */
const adjustmentToasts = new CooldownGate(HOUR_MS, MAX_WARNED_SERIES)
onStartFresh(() => adjustmentToasts.clear())

const COPIED_FIELDS = [
  'dataPlane',
  'instrumentId',
  'seriesRevision',
  'requestedAdjustment',
  'effectiveAdjustment',
  'asOfMs',
  'seriesQuality',
  'completeThrough',
  'readiness',
  'historyState',
  'authorityState',
  'backfillState',
  'backfillScope',
  'backfillTriggered',
  'backfillReason',
  'retryAfterMs',
  'tailState',
  'tailLagBars',
  'marketState',
  'generatedAt',
] as const satisfies (keyof CandlePageMeta)[]

export interface CandleQualityMeta extends Partial<Pick<CandlePageMeta, (typeof COPIED_FIELDS)[number]>> {
  degraded: boolean
  stale: boolean
  degradedReason?: string
  /** The bars are unadjusted, although adjusted ones were asked for. */
  adjustDegraded?: true
}

export function normalizeCandleQualityMeta(meta?: Partial<CandlePageMeta> | null): CandleQualityMeta {
  const copied = COPIED_FIELDS.filter((field) => meta?.[field] !== undefined).map((field) => [field, meta![field]])
  const degradedReason = meta && degradedReasonOf(meta)
  return {
    ...(Object.fromEntries(copied) as Partial<CandleQualityMeta>),
    degraded: meta?.degraded === true,
    stale: meta?.stale === true,
    ...(degradedReason && { degradedReason }),
    ...(meta?.adjustDegraded && { adjustDegraded: true }),
  }
}

export function degradedReasonOf({ klineReason, seriesQuality = 'unspecified' }: Partial<CandlePageMeta>): string {
  const isSound = seriesQuality === 'complete' || seriesQuality === 'unspecified'
  return klineReason?.trim() || (isSound ? '' : `data quality=${seriesQuality}`)
}

/** Returns what the user should be told about a page, or null when it is sound. */
export function describeSeriesQuality(
  meta?: Partial<CandlePageMeta> | null,
): { message: string; adjustmentFailed?: true } | null {
  if (!meta) return null
  const { seriesQuality: quality, klineStatus: status } = meta
  if (meta.adjustDegraded) return { message: t('dataUi.market.adjustDegraded'), adjustmentFailed: true }
  if (quality === 'rejected' || status === 'source_unavailable') return { message: t('dataUi.market.sourceUnstable') }
  if (quality === 'warming' || status === 'warming') return { message: t('dataUi.market.historyBackfilling') }
  if (quality === 'stale' || meta.stale) return { message: t('dataUi.market.dataMayBeStale') }
  return quality === 'partial' || meta.degraded ? { message: t('dataUi.market.historyIncomplete') } : null
}

export function announceSeriesQuality(symbol: StockInfo, timeframe: string, meta: CandlePageMeta): void {
  const warning = describeSeriesQuality(meta)
  if (!warning) return
  const message = `${toQualifiedCode(symbol)} ${warning.message}`
  if (warning.adjustmentFailed) {
    if (adjustmentToasts.admit(message)) eventBus.emit('data:warning', { type: 'adjustment_failed', message })
  } else eventBus.emit('datasource:warning', { message, key: seriesWarningKey(symbol, timeframe) })
}

export function seriesWarningKey(symbol: StockInfo, timeframe: string): string {
  return `${symbolCodeKey(symbol)}|${timeframe}`
}
