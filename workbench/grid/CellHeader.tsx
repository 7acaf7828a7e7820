/*
 * Draws a chart's header from the store: a button with the instrument's title that asks for the
 * stock picker, and a timeframe selector told which timeframes to treat as unsupported. Both act
 * on the chart with the given index.
 */
import { useMemo } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { ChartTimeframeSelector } from '#chart/host/timeframe/ChartTimeframeSelector.tsx'
import { unsupportedTimeframesOf } from '#market-data/instruments/isTimeframeSupported.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { useChartInstrumentTitle } from '#state/workspace/replay/useTrainingBlindStore.ts'
import { chartIdOf } from '#state/workspace/sessions/ChartSession.ts'
import { chartCellSymbol, chartTimeframeOf } from '#state/workspace/symbols/chartSlots.ts'
import { isTimeframeAvailable } from '#workbench/toolbar/timeframes/timeframeCommands.ts'
import { requestStockPicker } from './requestStockPicker.ts'

/** Names the instrument of one of several charts, and leads to the choice of another one or of a timeframe. */
export function CellHeader({ chartIndex }: { chartIndex: number }) {
  const { t } = useI18n()
  const titleOf = useChartInstrumentTitle(chartIndex)
  const symbol = useAppStore((state) => chartCellSymbol(state, chartIndex))
  const timeframe = useAppStore((state) => chartTimeframeOf(state, chartIndex))
  // The selector ignores its argument. Going through the store hook repeats the check when the
  // store changes, and only a different answer renders the header again.
  const hasIntraday = useAppStore(() => isTimeframeAvailable(symbol, 'intraday'))
  // Without intraday data, 'intraday' joins the instrument's own list, and the set absorbs a
  // duplicate. The memo keeps the same set until an input changes.
  const unsupported = useMemo(
    () => new Set([...unsupportedTimeframesOf(symbol), ...(hasIntraday ? [] : ['intraday'])]),
    [symbol, hasIntraday],
  )
  // This must stay below the hooks, which have to run in the same order with and without a symbol.
  if (!symbol) return null
  const { title, subtitle } = titleOf(symbol)
  return (
    <>
      <Button
        variant="ghost"
        className="chart-cell__instrument"
        aria-label={t('shellUi.chartGrid.instrumentAria', { name: subtitle ? `${title} ${subtitle}` : title })}
        onClick={() => requestStockPicker(chartIndex)}
      >
        <strong>{title}</strong> {subtitle && <span>{subtitle}</span>}
      </Button>
      <ChartTimeframeSelector
        chartId={chartIdOf(chartIndex)}
        currentTimeframe={timeframe}
        unsupportedTimeframes={unsupported}
      />
    </>
  )
}
