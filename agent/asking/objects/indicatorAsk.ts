// Asking about what an indicator reads.
import { instrumentMentionFor } from '#agent/asking/entry/askedObjects.ts'
import { entryObjectKey } from '#agent/asking/entry/entryKeys.ts'
import { t } from '#app/i18n/i18n.ts'
import type { LegendValueItem } from '#chart/engine/legend/readouts/indicatorReadoutItems.ts'
import { lastKnownIndex } from '#chart/engine/viewport/ReadonlyViewport.ts'
import { clipEntryText, normalizeEntryTimeMs } from '#packages/core/agent/entryChecks.ts'
import type { EntryData } from '#packages/core/agent/TurnRequest.ts'
import type { IndicatorParams } from '#packages/core/indicators/IndicatorConfig.ts'
import { getIndicatorMeta } from '#packages/core/indicators/indicatorMeta.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { formatPlainNumber } from '#packages/core/numbers/decimals.ts'
import { askedChartOf } from './askedChart.ts'
import { chartObjectBase, entryBaseOf, type ChartAskPayload } from './ChartAskPayload.ts'

/**
 * Limits handed to `clipEntryText`. The one for `name` also covers the names of the parameters.
 */
const LENGTHS = { id: 32, name: 32, label: 16 }
/**
 * Applied after the filters, so unusable items take up no place.
 */
const MOST = { params: 16, readings: 16 }
const PARAM_DECIMALS = 8

interface IndicatorDetail {
  /** The indicator's type. */
  id: string
  params: IndicatorParams
  /**
   * Labels and plain numbers for the entry, apart from the text in `value` that the question
   * shows.
   */
  values: readonly Pick<LegendValueItem, 'label' | 'value'>[]
  /** The bar that the values belong to. Without it they are those of the last one. */
  hoverIndex?: number
}

interface AskedIndicator {
  stock: StockInfo
  /** These three as the user reads them. */
  indicator: string
  params: string
  value: string
  detail: IndicatorDetail
  chartIndex: number
}

/** Null when there is no reading to ask about. */
export function indicatorAskPayload({ stock, detail, chartIndex, ...texts }: AskedIndicator): ChartAskPayload | null {
  // The trimmed texts go into the question, and a blank one among them ends in null. An indicator
  // without numbers still gets through, as `indicatorParamsText` then gives a translated text in
  // place of an empty one.
  const mention = instrumentMentionFor(stock)
  const [indicator, params, value] = [texts.indicator.trim(), texts.params.trim(), texts.value.trim()]
  if (!mention || !indicator || !params || !value) return null
  return {
    scene: 'chart.indicator',
    values: { symbol: mention.label, indicator, params, value },
    mentions: mention.mentions,
    stock,
    chartIndex,
    // The entry is built when `extras` is called, so the chart's timeframe and bars are those of
    // that moment, while the texts above are already fixed.
    extras: () => ({
      data: indicatorEntryFromDetail({ detail, stock, indicator, chartIndex }),
      object: entryObjectKey('stock-chart', stock.instrumentId),
    }),
  }
}

export function indicatorEntryFromDetail({
  detail: { id, params, values, hoverIndex },
  stock,
  indicator,
  chartIndex,
}: Pick<AskedIndicator, 'detail' | 'stock' | 'indicator' | 'chartIndex'>): EntryData | null {
  // The detail carries no timeframe, so it comes from the chart. With no chart, `base` is falsy
  // too and there is no entry.
  const chart = askedChartOf(chartIndex)
  const base = chart && chartObjectBase(stock, chart.timeframe)
  if (!base) return null
  const viewport = chart.controller.getViewport()
  // With `??`, a hover over bar 0 counts as a hover. An index outside the bars reads undefined,
  // and the check of `atMs` in `indicatorObjectEntry` then gives null.
  const atMs = viewport.getAllCandles().time[hoverIndex ?? lastKnownIndex(viewport)]
  return indicatorObjectEntry({ ...base, id, name: indicator, params, readings: values, atMs })
}

/**
 * Works on plain facts, without a chart or a store. It needs a base, an id, a name, a time and at
 * least one finite, labelled reading, while parameters may be missing.
 */
export function indicatorObjectEntry(facts: {
  instrumentId: unknown
  interval: string
  adjustment: string
  id: string
  name: string
  params: IndicatorParams
  readings: IndicatorDetail['values']
  atMs: number | undefined
}): EntryData | null {
  const base = entryBaseOf(facts.instrumentId, facts.interval, facts.adjustment)
  const id = clipEntryText(facts.id, LENGTHS.id)
  const name = clipEntryText(facts.name, LENGTHS.name)
  const atMs = normalizeEntryTimeMs(facts.atMs)
  const readings = facts.readings
    .map(({ label, value }) => ({ label: clipEntryText(label, LENGTHS.label), value }))
    .filter(({ label, value }) => label && isFiniteNumber(value))
    .slice(0, MOST.readings)
  if (!base || !id || !name || !atMs || readings.length === 0) return null
  // An empty list leaves the `params` key out of the entry altogether.
  const params = entryParams(facts.params)
  return {
    kind: 'chart_object',
    object: 'indicator',
    ...base,
    indicator: { id, name, ...(params.length > 0 && { params }), readings, atMs },
  }
}

/** The numbers that the user can set, in the order of the settings. */
export function indicatorParamsText(type: string, params: IndicatorParams): string {
  // An unknown type has no settings to offer, and advanced ones are left out.
  const offered = getIndicatorMeta(type)?.paramsMeta.filter(({ advanced }) => !advanced) ?? []
  // A missing parameter adds nothing, and a list adds its numbers one by one. MACD with fast 12,
  // slow 26 and signal 9 reads "12, 26, 9".
  const numbers = offered.flatMap(({ key }) => params[key] ?? [])
  return numbers.map((value) => formatPlainNumber(value, PARAM_DECIMALS)).join(', ') || t('askAi.value.noParameters')
}

/** A list becomes one parameter for each number: "period", "period2", "period3". */
function entryParams(params: IndicatorParams): { name: string; value: number }[] {
  // Wrapping and flattening treats a single number like a list of one, which keeps its bare key.
  // `period: [5, 10, 20]` gives `period` 5, `period2` 10 and `period3` 20.
  return Object.entries(params)
    .flatMap(([key, value]) =>
      [value].flat().map((number, index) => ({ name: index === 0 ? key : `${key}${index + 1}`, value: number })),
    )
    .map(({ name, value }) => ({ name: clipEntryText(name, LENGTHS.name), value }))
    .filter(({ name, value }) => name && isFiniteNumber(value))
    .slice(0, MOST.params)
}
