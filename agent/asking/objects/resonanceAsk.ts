// Asking about the vote of the indicators on a chart.
import { instrumentMentionFor } from '#agent/asking/entry/askedObjects.ts'
import { entryObjectKey } from '#agent/asking/entry/entryKeys.ts'
import { t } from '#app/i18n/i18n.ts'
import { lastKnownIndex } from '#chart/engine/viewport/ReadonlyViewport.ts'
import { normalizeEntryTimeMs } from '#packages/core/agent/entryChecks.ts'
import type { EntryData } from '#packages/core/agent/TurnRequest.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { askedChartOf } from './askedChart.ts'
import { chartObjectBase, type ChartAskPayload } from './ChartAskPayload.ts'

/**
 * Votes that are neither long nor short are not passed in. They are worked out from the total.
 */
interface AskedVote {
  stock: StockInfo
  longVotes: number
  shortVotes: number
  total: number
  chartIndex: number
}

/** Null before anybody has voted. */
export function resonanceAskPayload(vote: AskedVote): ChartAskPayload | null {
  const { stock, longVotes, shortVotes, total, chartIndex } = vote
  const mention = instrumentMentionFor(stock)
  if (!mention || total <= 0) return null
  // 1, −1 or 0. With 0 there is no `bias`, and `count` is then the number on either side: 2
  // against 2 gives a count of 2.
  const lead = Math.sign(longVotes - shortVotes)
  return {
    scene: 'chart.resonance',
    values: {
      symbol: mention.label,
      count: String(Math.max(longVotes, shortVotes)),
      total: String(total),
      ...(lead !== 0 && { bias: t(`askAi.value.bias.${lead > 0 ? 'long' : 'short'}`) }),
    },
    mentions: mention.mentions,
    stock,
    chartIndex,
    // Runs only when called, so the bar's time is read then, while the votes stay those of the
    // payload.
    extras: () => ({ data: resonanceObjectEntry(vote), object: entryObjectKey('stock-chart', stock.instrumentId) }),
  }
}

function resonanceObjectEntry({ stock, longVotes, shortVotes, total, chartIndex }: AskedVote): EntryData | null {
  // The vote has no timeframe of its own, so the chart provides it. Without a chart there is no
  // entry.
  const chart = askedChartOf(chartIndex)
  const base = chart && chartObjectBase(stock, chart.timeframe)
  if (!base) return null
  const viewport = chart.controller.getViewport()
  // The last known bar need not be the last one loaded: in a replay it is the last one shown.
  const atMs = normalizeEntryTimeMs(viewport.getAllCandles().time[lastKnownIndex(viewport)])
  if (!atMs) return null
  // Never below zero, even if the two sides add up to more than the total. Of 5 votes, 3 long and
  // 1 short leave 1 neutral.
  const neutral = Math.max(0, total - longVotes - shortVotes)
  const resonance = { long: longVotes, short: shortVotes, neutral, total, atMs }
  return { kind: 'chart_object', object: 'resonance', ...base, resonance }
}
