// Asking about a divergence of price and an indicator.
import { instrumentMentionFor } from '#agent/asking/entry/askedObjects.ts'
import { formatAskBarDate } from '#agent/asking/entry/askTexts.ts'
import { entryObjectKey } from '#agent/asking/entry/entryKeys.ts'
import { t } from '#app/i18n/i18n.ts'
import type { DivergenceRecord } from '#packages/core/analysis/divergence.ts'
import { clipEntryText, normalizeEntryTimeMs, optionalEntryNumber } from '#packages/core/agent/entryChecks.ts'
import type { EntryData } from '#packages/core/agent/TurnRequest.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { withoutUndefined } from '#packages/core/records/withoutUndefined.ts'
import { askWithPayload, chartObjectBase, type ChartAskPayload } from './ChartAskPayload.ts'

/**
 * Limits the name in the entry's data. The question's own text uses the trimmed name in full.
 */
const MAX_INDICATOR_LENGTH = 32

export interface DivergenceDetail extends Pick<DivergenceRecord, 'direction'> {
  stock: StockInfo
  timeframe: string
  chartIndex: number
  /** As the user reads it. */
  indicator: string
  /**
   * Left out, it reads as 'classic' in the question, and a missing confirmation reads as
   * 'confirmed'. Neither goes into the entry.
   */
  kind?: DivergenceRecord['kind']
  confirmation?: DivergenceRecord['confirmation']
  /** The opening of the bar at which the divergence ends. */
  time: number
  /**
   * The start of the divergence and both prices are optional, and the entry simply lacks those
   * that are missing.
   */
  fromTime?: number
  fromPrice?: number
  toPrice?: number
}

/** Null when the question could not name the divergence. */
export function divergenceAskPayload(detail: DivergenceDetail): ChartAskPayload | null {
  const { stock, timeframe, time, chartIndex, direction, kind = 'classic', confirmation = 'confirmed' } = detail
  const mention = instrumentMentionFor(stock)
  const date = formatAskBarDate(time, stock, timeframe)
  const indicator = detail.indicator.trim()
  // An indicator name of blanks alone counts as missing.
  if (!mention || !date || !indicator) return null
  return {
    scene: 'chart.divergence',
    values: {
      symbol: mention.label,
      date,
      indicator,
      kind: t(`askAi.value.divergence.${kind}.${direction}`),
      confirmation: t(`askAi.value.divergence.${confirmation}`),
    },
    mentions: mention.mentions,
    stock,
    chartIndex,
    // The data can be null where the question is not, for example when the bars' interval is not
    // recognised. The question then goes out without it.
    extras: () => ({
      data: divergenceObjectEntry(detail),
      object: entryObjectKey('stock-chart', stock.instrumentId),
    }),
  }
}

/** `onDone` takes away what would cover the agent's panel. */
export function askAboutDivergence(detail: DivergenceDetail, onDone?: () => void): void {
  // A divergence that can not be named opens nothing, and `onDone` is not passed on either.
  const payload = divergenceAskPayload(detail)
  if (payload) askWithPayload(payload, onDone)
}

export function divergenceObjectEntry(detail: DivergenceDetail): EntryData | null {
  const { stock, timeframe, direction, fromPrice, toPrice } = detail
  const base = chartObjectBase(stock, timeframe)
  const indicator = clipEntryText(detail.indicator, MAX_INDICATOR_LENGTH)
  const toMs = normalizeEntryTimeMs(detail.time)
  // The end of the divergence is required, unlike its start, because it is the bar by which the
  // question dates it.
  if (!base || !indicator || !toMs) return null
  // A hidden bullish RSI divergence with only `fromPrice` 1400.5 gives indicator, direction,
  // `toMs` and `fromPrice`. The absent `fromMs` and `toPrice` are removed rather than sent as
  // undefined.
  const divergence = withoutUndefined({
    indicator,
    direction,
    fromMs: normalizeEntryTimeMs(detail.fromTime),
    toMs,
    fromPrice: optionalEntryNumber(fromPrice),
    toPrice: optionalEntryNumber(toPrice),
  })
  return { kind: 'chart_object', object: 'divergence', ...base, divergence }
}
