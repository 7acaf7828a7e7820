/*
 * Turns what the order flow panel shows into a question for the agent. The question carries a
 * readable line of figures for the text and, separately, a small checked record that names the
 * instrument, the moment and the parts that had data. Nothing is opened for an instrument that
 * can't be mentioned.
 */
import { openAskAi } from '#agent/asking/entry/askAi.ts'
import { instrumentMentionFor } from '#agent/asking/entry/askedObjects.ts'
import { entryObjectKey } from '#agent/asking/entry/entryKeys.ts'
import type { Translate } from '#app/i18n/i18n.ts'
import { normalizeEntryInstrumentId, normalizeEntryTimeMs } from '#packages/core/agent/entryChecks.ts'
import type { EntryData } from '#packages/core/agent/TurnRequest.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import type { FlowFigures } from './flowFigures.ts'
import { fmtPct } from './flowTexts.ts'
import type { OrderFlowViewState } from './OrderFlowFeed.ts'

/**
 * The order here is the order in which parts are sent, whatever order the caller names them in.
 */
const PARTS = ['depth', 'trades', 'flow'] as const
type Part = (typeof PARTS)[number]

/** Asks the agent about what the order flow shows now. */
export function askAboutOrderFlow(
  stock: StockInfo,
  view: OrderFlowViewState,
  figures: FlowFigures,
  t: Translate,
): void {
  const asked = instrumentMentionFor(stock)
  if (!asked) return
  // With no figures at all this is an empty text, and the spread below then leaves `snapshot` out
  // of the values.
  const snapshot = describeFlow(view, figures, t)
  // A part is named only if it has data. 'flow' hangs on the turnover shares and not on single
  // trades, so it can be there without 'trades'.
  const parts: Part[] = [
    ...(view.hasDepthData ? (['depth'] as const) : []),
    ...(view.hasTradeData ? (['trades'] as const) : []),
    ...(figures.buyShare === null ? [] : (['flow'] as const)),
  ]
  openAskAi({
    scene: 'orderflow',
    values: { symbol: asked.label, ...(snapshot && { snapshot }) },
    mentions: asked.mentions,
    data: orderflowEntryData({ instrumentId: stock.instrumentId, capturedAtMs: Date.now(), parts }),
    object: entryObjectKey('stock-flow', stock.instrumentId),
  })
}

/** Null without a valid instrument and time, or without any part. */
export function orderflowEntryData(facts: {
  instrumentId: unknown
  capturedAtMs: unknown
  parts: readonly string[]
}): EntryData | null {
  const instrumentId = normalizeEntryInstrumentId(facts.instrumentId)
  const capturedAtMs = normalizeEntryTimeMs(facts.capturedAtMs)
  // Filtering PARTS, not the input, drops unknown names and repeats: ['flow', 'x', 'depth',
  // 'flow'] gives ['depth', 'flow'].
  const parts = PARTS.filter((part) => facts.parts.includes(part))
  return instrumentId && capturedAtMs && parts.length > 0
    ? { kind: 'orderflow', instrumentId, capturedAtMs, parts }
    : null
}

/**
 * Joins the figures that exist. A missing one leaves false in the array, which the filter removes.
 * The two shares add up to 100, so they come together or not at all: turnovers of 60 and 20 give
 * 75.0% and 25.0%.
 */
function describeFlow({ hasDepthData, vwapDeviation }: OrderFlowViewState, figures: FlowFigures, t: Translate): string {
  const { imbalance, buyShare, sellShare } = figures
  const text = (name: string, percent: string) => t(`panelExtras.orderFlow.${name}`, { percent })
  return [
    hasDepthData && text('weibi', fmtPct(imbalance)),
    buyShare !== null && text('activeBuy', `${buyShare.toFixed(1)}%`),
    sellShare !== null && text('activeSell', `${sellShare.toFixed(1)}%`),
    isFiniteNumber(vwapDeviation) && `${t('panelExtras.orderFlow.vwapDeviation')} ${fmtPct(vwapDeviation)}`,
  ]
    .filter(Boolean)
    .join(t('marketIntel.common.listSeparator'))
}
