/*
 * Draws a legend row for each instrument compared with the chart's main one, with its swatch,
 * name, value and buttons. The entries and their load states come from `compareSymbolsStore`,
 * while the numbers come from the chart's snapshot in `ChartLegendStore`, so a row can exist
 * before it has a value. The buttons write to `compareSymbolsStore` by chart index and entry id,
 * and the rows follow from that change.
 */
import { Eye, EyeOff, X } from 'lucide-react'
import { MISSING_NUMBER } from '#packages/core/numbers/decimals.ts'
import { formatInstrumentPrice } from '#app/i18n/numbers/formatInstrumentPrice.ts'
import { formatChartPercent, percentSign } from '#app/i18n/numbers/percent.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { LateBoundary } from '#app/kit/loading/LateBoundary.tsx'
import { legibleOn } from '#app/kit/theme/color/contrast.ts'
import { useChartTheme } from '#app/kit/theme/useChartTheme.ts'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import { askParts } from '#chart/host/askParts.ts'
import { useChartSession, useHostedChart } from '#chart/host/HostedChart.ts'
import { RowAction, SteadyNumber } from '#chart/host/legend/ActiveIndicatorRow.tsx'
import { ChartLegendStore } from '#chart/host/legend/ChartLegendStore.ts'
import { useInstrumentNames } from '#market-data/instruments/instrumentNames.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { isReplayed } from '#state/workspace/replay/replaySlice.ts'
import { useCompareUnsupportedReason } from './compareRules.ts'
import {
  compareSymbolsStore,
  useDrawnComparisons,
  type CompareEntry,
  type CompareStatus,
} from './compareSymbolsStore.ts'
import '#chart/host/legend/legend.css'

export function CompareLegend() {
  const { t } = useI18n()
  const { titleOf } = useInstrumentNames()
  const { chartIndex } = useHostedChart()
  const { palette, bgCanvas } = useChartTheme()
  // There may be no such part, in which case the rows simply have no ask button.
  const { Comparison: AskButton } = askParts()
  const mainSymbol = useChartSession((session) => session.symbol)
  const timeframe = useChartSession((session) => session.timeframe)
  const isUnsupported = useCompareUnsupportedReason(timeframe, chartIndex) !== null
  // Undefined while no loader has published for this chart. The rows then fall back to 'loading'.
  const statuses = compareSymbolsStore((state) => state.statuses[chartIndex])
  const entries = useDrawnComparisons(chartIndex, mainSymbol)
  // This return has to stay below the hooks, since React needs the same hooks in the same order on
  // each render. Returning null also avoids a labelled group without rows.
  if (isUnsupported || entries.length === 0) return null
  return (
    <div role="group" aria-label={t('chartScaleCompare.compare.legendAria')}>
      {entries.map((entry) => {
        const { title, subtitle } = titleOf(entry.symbol)
        // The entry holds an index into the palette, so a change of theme recolours the row. The
        // swatch takes the colour as it is, but the price goes through `legibleOn` to stay
        // readable on the canvas background.
        const color = palette[entry.color]
        return (
          <div key={entry.id} className="legend-row legend-row--comparison" data-hidden={entry.hidden || undefined}>
            <Tooltip content={`${title} ${subtitle}`}>
              <span className="legend-row__name">
                <i className="legend-swatch" style={{ background: color }} />
                <span>{title}</span>
              </span>
            </Tooltip>
            <CompareValue
              entry={entry}
              status={statuses?.[entry.id] ?? 'loading'}
              color={color && legibleOn(color, bgCanvas)}
            />
            {AskButton && (
              <LateBoundary screen={AskButton}>
                <AskButton entry={entry} />
              </LateBoundary>
            )}
            <CompareActions chartIndex={chartIndex} entry={entry} />
          </div>
        )
      })}
    </div>
  )
}

/** The buttons of one comparison, in the legend and in the list of the popover. */
export function CompareActions({
  chartIndex,
  entry: { id, symbol, hidden },
}: {
  /**
   * Passed in and not read from `useHostedChart`, so the buttons themselves need no hosted chart
   * around them.
   */
  chartIndex: number
  entry: CompareEntry
}) {
  const { t } = useI18n()
  // The name goes into the labels, so that the same button can be told apart from row to row. The
  // tooltips do without it.
  const name = useInstrumentNames().titleOf(symbol).title
  return (
    <span className="legend-row__actions">
      <RowAction
        icon={hidden ? EyeOff : Eye}
        tooltip={t(hidden ? 'chartUi.common.show' : 'chartUi.common.hide')}
        label={t(hidden ? 'chartScaleCompare.compare.show' : 'chartScaleCompare.compare.hide', { name })}
        isPressed={!hidden}
        onClick={() => compareSymbolsStore.getState().toggleHidden(chartIndex, id)}
      />
      <RowAction
        icon={X}
        tooltip={t('chartUi.common.remove')}
        label={t('chartScaleCompare.compare.remove', { name })}
        onClick={() => compareSymbolsStore.getState().remove(chartIndex, id)}
      />
    </span>
  )
}

/**
 * Chooses what stands behind the name. The order of the checks matters: replay, then failure, then
 * a missing price, then the numbers.
 */
function CompareValue({ entry, status, color }: { entry: CompareEntry; status: CompareStatus; color?: string }) {
  const { t } = useI18n()
  const { chartId } = useHostedChart()
  // Found by entry id, because the snapshot holds only comparisons that have a line, and its
  // positions needn't match the rows.
  const value = ChartLegendStore((state) => state.snapshots[chartId]?.comparisons?.find(({ id }) => id === entry.id))
  const isInReplay = useAppStore((state) => isReplayed(state, entry.symbol))
  // Must come before the status. The loader leaves out an instrument that is being replayed, so it
  // has no status, and the row would claim to be loading for the whole replay.
  if (isInReplay) return <span>{t('chartUi.replay.coverTitle')}</span>
  if (status === 'error') return <span>{t('chartScaleCompare.compare.loadFailed')}</span>
  // A close of 0 is treated like a missing one. Once the bars are loaded, a bar without a value
  // shows the sign for a missing number.
  if (!value?.close)
    return <span>{status === 'loading' ? t('chartScaleCompare.compare.loading') : MISSING_NUMBER}</span>
  return (
    <span className="legend-row__values">
      <SteadyNumber text={formatInstrumentPrice(value.close, entry.symbol.market, entry.symbol.code)} color={color} />
      <Tooltip content={t('chartScaleCompare.compare.changeTooltip')}>
        <span data-sign={percentSign(value.changePct)}>
          <SteadyNumber text={formatChartPercent(value.changePct)} />
        </span>
      </Tooltip>
    </span>
  )
}
