// The buttons that ask about what a chart shows. Each names the chart of the moment in which it is pressed.
import { AskAiButton } from '#agent/asking/entry/AskAiButton.tsx'
import { t } from '#app/i18n/i18n.ts'
import { formatChartPercent } from '#app/i18n/numbers/percent.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import type { ButtonProps } from '#app/kit/button/Button.tsx'
import { drawingToolLabelKey } from '#chart/drawings/catalogue/drawingToolCatalog.ts'
import type { DrawingObject } from '#chart/drawings/model/DrawingObject.ts'
import type { IndicatorLegendSnapshot } from '#chart/engine/snapshot/LegendSnapshotBuilder.ts'
import type { AuctionFigures } from '#chart/host/askParts.ts'
import { compareSymbolsStore, type CompareEntry } from '#chart/host/comparison/compareSymbolsStore.ts'
import { useHostedChart } from '#chart/host/HostedChart.ts'
import { ChartLegendStore } from '#chart/host/legend/ChartLegendStore.ts'
import type { LegendItem } from '#chart/host/legend/legendSources.ts'
import { useInstrumentNames } from '#market-data/instruments/instrumentNames.ts'
import { useResonanceSnapshot } from '#state/analyses/ResonancePanelStore.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { isReplayed } from '#state/workspace/replay/replaySlice.ts'
import { chartIdOf } from '#state/workspace/sessions/ChartSession.ts'
import { askedChartOf, useAskedChart } from './askedChart.ts'
import { auctionStripAskPayload } from './auctionAsk.ts'
import { askWithPayload, type ChartAskPayload } from './ChartAskPayload.ts'
import { compareAskPayload, visibleRangeSummary } from './compareAsk.ts'
import { drawingAskPayload } from './drawingAsk.ts'
import { indicatorAskPayload, indicatorParamsText } from './indicatorAsk.ts'
import { resonanceAskPayload } from './resonanceAsk.ts'

/** How a button looks, and what happens once the question has been handed on. */
interface AskButtonLook extends Pick<ButtonProps, 'size' | 'className'> {
  /** "mark" shows nothing but "AI", for the rows of a list. */
  look?: 'mark' | 'label'
  onDone?: () => void
}

interface PayloadButtonProps extends AskButtonLook {
  /**
   * Called in each render to decide whether the button shows, and once more when it is pressed. It
   * must therefore be cheap and change nothing.
   */
  payloadOf: () => ChartAskPayload | null
  target?: string
}

/** Asks about an indicator's values at the bar that the legend shows. */
export function IndicatorAskButton({ item, ...button }: AskButtonLook & { item: LegendItem }) {
  const { chartId, chartIndex } = useHostedChart()
  // `askedChartOf` reads the store through `getState`, which does not subscribe. This call renders
  // the button again when the chart's instrument or timeframe changes.
  useAskedChart(chartIndex)
  // The selector gives a boolean, not the values, so moving along the bars renders the button
  // again only when a reading appears or goes. The values themselves are read from the store when
  // the payload is built.
  const hasReading = ChartLegendStore(({ snapshots }) => !!readingOf(snapshots[chartId], item))
  if (!hasReading) return null
  return <PayloadButton {...button} target={item.name} payloadOf={() => indicatorPayloadOf(chartIndex, item)} />
}

/** Asks how the chart's instrument and one that is drawn over it have moved since the left edge of the chart. */
export function CompareAskButton({ entry, ...button }: AskButtonLook & { entry: CompareEntry }) {
  const { chartId, chartIndex } = useHostedChart()
  const { id, symbol } = entry
  const { nameOf } = useInstrumentNames()
  useAskedChart(chartIndex)
  const isReady = compareSymbolsStore(({ statuses }) => statuses[chartIndex]?.[id] === 'ready')
  const isCovered = useAppStore((state) => isReplayed(state, symbol))
  const hasChange = ChartLegendStore(({ snapshots }) =>
    snapshots[chartId]?.comparisons?.some((value) => value.id === id && value.changePct !== null),
  )
  // The return stands below all hooks, so their order stays the same whichever condition hides the
  // button. A comparison whose change is still null in the legend has nothing to ask about.
  if (!isReady || isCovered || !hasChange) return null
  return <PayloadButton {...button} target={nameOf(symbol)} payloadOf={() => comparePayloadOf(chartIndex, entry)} />
}

export function DrawingAskButton({ drawing, ...button }: AskButtonLook & { drawing: DrawingObject }) {
  const { chartIndex } = useHostedChart()
  useAskedChart(chartIndex)
  return <PayloadButton {...button} payloadOf={() => drawingPayloadOf(chartIndex, drawing)} />
}

/**
 * The figures come in as props and hold the chart index themselves, so this button needs neither
 * the hosted chart nor `useAskedChart`.
 */
export function AuctionAskButton(figures: AuctionFigures) {
  return <PayloadButton look="mark" payloadOf={() => auctionStripAskPayload(figures)} />
}

export function ResonanceAskButton(button: AskButtonLook) {
  const { chartId, chartIndex } = useHostedChart()
  useAskedChart(chartIndex)
  const { longVotes, shortVotes, totalEnabledIndicators: total } = useResonanceSnapshot(chartId)
  // The votes are those of the last render, while the instrument is looked up when this is called.
  // Without a chart that can be asked about it gives null, and the button hides.
  const payloadOf = () => {
    const chart = askedChartOf(chartIndex)
    return chart ? resonanceAskPayload({ stock: chart.stock, longVotes, shortVotes, total, chartIndex }) : null
  }
  return <PayloadButton {...button} payloadOf={payloadOf} />
}

function PayloadButton({ payloadOf, target, look, onDone, ...button }: PayloadButtonProps) {
  // Its result is not used, but as a hook it must stay above the early return.
  useI18n()
  const scene = payloadOf()?.scene
  if (!scene) return null
  const ask = () => {
    // The payload of the render may be out of date by now, so it is built again. If the chart has
    // meanwhile switched to an instrument whose bars are not there yet, this is null and the press
    // does nothing.
    const payload = payloadOf()
    if (payload) askWithPayload(payload, onDone)
  }
  return (
    <AskAiButton
      {...button}
      scene={scene}
      mark={look === 'mark'}
      showLabel={look === 'label'}
      target={target}
      onAsk={ask}
    />
  )
}

function indicatorPayloadOf(chartIndex: number, item: LegendItem): ChartAskPayload | null {
  const snapshot = ChartLegendStore.getState().snapshots[chartIdOf(chartIndex)]
  const values = readingOf(snapshot, item)
  const chart = askedChartOf(chartIndex)
  // Checks again what the button checked when it rendered, because the reading or the chart may
  // have gone since.
  if (!chart || !item.indicator || !snapshot || !values) return null
  const { type, params } = item.indicator
  const { name } = item
  // Labels are needed only to tell several values apart. A single value shown as "55.2" stays
  // "55.2", while two values become "A 1.2" and "B 0.8" before they are joined.
  const valueTexts = values.map(({ label, displayValue }) =>
    values.length > 1 ? `${label} ${displayValue}` : displayValue,
  )
  // The type is added when the name differs from it: a name "Fast" of type "RSI" reads "Fast RSI",
  // and a name "RSI" stays "RSI". `detail` carries the unformatted parameters and the bar index of
  // the same snapshot, so text and data describe one reading.
  return indicatorAskPayload({
    stock: chart.stock,
    indicator: name === type ? name : `${name} ${type}`,
    params: indicatorParamsText(type, params),
    value: valueTexts.join(t('askAi.value.itemSeparator')),
    detail: { id: type, params, values, hoverIndex: snapshot.hoverIndex },
    chartIndex,
  })
}

/** The values that the legend shows for an indicator. Undefined while it has none. */
function readingOf(snapshot: IndicatorLegendSnapshot | undefined, { id, occurrence = 0, indicator }: LegendItem) {
  if (!indicator) return undefined
  // Several legend items can share an id, and `occurrence` counts among those. With items a, b, a,
  // the id "a" and occurrence 1 give the third item. An occurrence past the end gives undefined.
  const values = snapshot?.items.filter((item) => item.id === id)[occurrence]?.values
  return values?.length ? values : undefined
}

function comparePayloadOf(chartIndex: number, { id, symbol }: CompareEntry): ChartAskPayload | null {
  const chart = askedChartOf(chartIndex)
  const summary = visibleRangeSummary(chartIndex, id)
  // Both changes must be numbers before they are formatted. A comparison that has no close at
  // either end of the range is thus not asked about.
  if (!chart || !summary || summary.mainChange === null || summary.otherChange === null) return null
  return compareAskPayload({
    ...summary,
    main: chart.stock,
    other: symbol,
    mainChange: formatChartPercent(summary.mainChange),
    otherChange: formatChartPercent(summary.otherChange),
    chartIndex,
  })
}

function drawingPayloadOf(chartIndex: number, { type, points, metadata }: DrawingObject): ChartAskPayload | null {
  const chart = askedChartOf(chartIndex)
  if (!chart) return null
  const { stock, timeframe } = chart
  // An empty name in the metadata counts as none, and the tool's translated label takes its place.
  return drawingAskPayload({
    stock,
    timeframe,
    type,
    tool: metadata?.name || t(drawingToolLabelKey(type)),
    points,
    chartIndex,
  })
}
