import { openAskAi } from '#agent/asking/entry/askAi.ts'
import type { AskAiOptions } from '#agent/asking/entry/AskAiOptions.ts'
import { seriesOf } from '#market-data/bars/Series.ts'
import { normalizeEntryInstrumentId } from '#packages/core/agent/entryChecks.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { normalizeTimeframe } from '#packages/core/markets/timeframes/normalizeTimeframe.ts'

/** How to ask about something on a chart. A screen without one shows no button. */
export interface ChartAskPayload extends Required<Pick<AskAiOptions, 'scene' | 'values' | 'mentions'>> {
  stock: StockInfo
  chartIndex: number
  /** Read when the user asks, so that they describe the chart of that moment. */
  extras: () => Pick<AskAiOptions, 'data' | 'object'>
}

export function askWithPayload({ stock, chartIndex, extras, ...payload }: ChartAskPayload, onDone?: () => void): void {
  openAskAi({
    ...payload,
    ...extras(),
    targetSymbol: stock,
    targetChartIndex: chartIndex,
    ...(onDone && { onDone }),
  })
}

interface EntryBase {
  instrumentId: string
  interval: string
  adjustment: string
}

/** The part that the data of all chart objects has. Undefined when the service could not tell which bars are meant. */
export function chartObjectBase(stock: StockInfo, timeframe: string): EntryBase | undefined {
  const interval = normalizeTimeframe(timeframe)
  return interval ? entryBaseOf(stock.instrumentId, interval, seriesOf(stock, interval).dimensions.adjust) : undefined
}

export function entryBaseOf(id: unknown, timeframe: string, adjustment: string): EntryBase | undefined {
  const instrumentId = normalizeEntryInstrumentId(id)
  const interval = normalizeTimeframe(timeframe)
  if (!instrumentId || !interval) return undefined
  return { instrumentId, interval, adjustment: adjustment === 'none' ? 'raw' : adjustment }
}
