/*
 * Renders the tabbed editor for one indicator's settings, with buttons below it that restore the
 * defaults and, for the types that support it, start a parameter search. One call of
 * useIndicatorSettings supplies the values and callbacks, and that object is spread into the
 * active tab and the optimize button, so they edit the same state. The input and style tabs go
 * through small wrappers that first read the chart: its bars, its indicators, the drawn colours.
 * The search gets a check that compares its starting inputs with the present ones.
 */
import { useEffect, useRef, useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { TabList } from '#app/kit/tabs/TabList.tsx'
import { Tab, TabPanel, Tabs } from '#app/kit/tabs/Tabs.tsx'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import { useChartSession, useHostedChart, type HostedChart } from '#chart/host/HostedChart.ts'
import { indicatorsOnChart } from '#chart/host/indicators/indicatorsOnChart.ts'
import { replaySituationOf } from '#chart/host/replay/shownSession.ts'
import { useIndicatorParamOptimizer } from '#features/indicators/optimizer/IndicatorParamOptimizer.ts'
import { OPTIMIZABLE_INDICATOR_TYPES } from '#features/indicators/optimizer/runIndicatorOptimization.ts'
import { useDrawnColors } from '#features/indicators/useDrawnColors.ts'
import type { IndicatorConfig } from '#packages/core/indicators/IndicatorConfig.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { IndicatorVisibilityTab } from './IndicatorVisibilityTab.tsx'
import { IndicatorInputTab } from './input/IndicatorInputTab.tsx'
import { IndicatorStyleTab } from './style/IndicatorStyleTab.tsx'
import { drawnLineStyles } from './style/lineStyles.ts'
import { styleRowsOf } from './style/styleRows.ts'
import { useIndicatorSettings, type IndicatorSettings } from './useIndicatorSettings.ts'
import './IndicatorSettingsForm.css'

/**
 * The order here is the order on screen. Inputs and Styles are function declarations, which are
 * hoisted, so the table can name them before they appear below.
 */
const TABS = [
  { value: 'input', labelKey: 'chartUi.indicator.popupTabInput', Content: Inputs },
  { value: 'style', labelKey: 'chartUi.indicator.popupTabStyle', Content: Styles },
  { value: 'visibility', labelKey: 'chartUi.indicator.popupTabVisibility', Content: IndicatorVisibilityTab },
]

/** The three tabs and the actions under them, for the popup and for the phone's sheet. */
export function IndicatorSettingsForm({ indicator }: { indicator: IndicatorConfig }) {
  const { t } = useI18n()
  // The gesture handlers from this object sit on the root element, so events that bubble up from a
  // tab or from the actions reach them.
  const settings = useIndicatorSettings(indicator)
  const [tab, setTab] = useState('input')
  return (
    <div className="indicator-settings" {...settings.gesture.handlers}>
      <Tabs value={tab} onValueChange={setTab} className="indicator-settings__tabs">
        <TabList aria-label={t('chartUi.indicator.settingsTitle')}>
          {TABS.map(({ value, labelKey }) => (
            <Tab key={value} value={value}>
              {t(labelKey)}
            </Tab>
          ))}
        </TabList>
        {TABS.map(({ value, Content }) => (
          <TabPanel key={value} value={value} unmountWhenInactive className="indicator-settings__panel">
            <div className="indicator-settings__fields">
              <Content {...settings} />
            </div>
          </TabPanel>
        ))}
      </Tabs>
      <div className="indicator-settings__actions">
        <Button size="sm" variant="ghost" onClick={settings.restoreDefaults}>
          {t('chartUi.indicator.restoreDefaults')}
        </Button>
        {OPTIMIZABLE_INDICATOR_TYPES.has(indicator.type) && <OptimizeButton {...settings} />}
      </div>
    </div>
  )
}

function Inputs(settings: IndicatorSettings) {
  const chart = useHostedChart()
  // The initialiser runs on the first render; later counts come from the subscription below.
  const [availableBars, setAvailableBars] = useState(() => barsOf(chart).length)
  // The arrow returns whatever add returns, so React uses that as the cleanup, and it has to be
  // the function that unsubscribes. Storing the length rather than the bars means that a change
  // which leaves 500 bars at 500 sets an equal state, which React can skip.
  useEffect(() => chart.barsChanged.add(() => setAvailableBars(barsOf(chart).length)), [chart])
  // Subscribes to the two values that `indicatorsOnChart` reads.
  useAppStore((state) => state.indicators)
  useChartSession((session) => session.timeframe)
  return <IndicatorInputTab {...settings} availableBars={availableBars} activeIndicators={indicatorsOnChart(chart)} />
}

function Styles({ indicator, entry, chartParams, updateLineStyle }: IndicatorSettings) {
  const { t } = useI18n()
  // The rows derive from the parameters as well as from the entry, so an edit on the input tab can
  // alter them. Their number is then handed to drawnLineStyles.
  const rows = styleRowsOf(entry, chartParams, t)
  const lines = drawnLineStyles(indicator.style, entry, rows.length)
  const colors = useDrawnColors()(
    entry.type,
    lines.map(({ color }) => color),
  )
  // Lines and colours are matched by index, so the colour function must return one colour for each
  // colour it was given, in the same order.
  const lineStyles = lines.map((line, index) => ({ ...line, color: colors[index]! }))
  return <IndicatorStyleTab {...{ rows, lineStyles, updateLineStyle }} />
}

function OptimizeButton({ indicator: { type }, chartParams, setParams, gesture }: IndicatorSettings) {
  const { t } = useI18n()
  const chart = useHostedChart()
  /** React empties this ref when the settings close, which tells a search still under way that nobody waits for it. */
  const buttonRef = useRef<HTMLButtonElement>(null)
  // Candles, parameters and the snapshot of inputs are gathered in one call, so they describe the
  // same moment.
  const { isOptimizing, handleAIOptimize } = useIndicatorParamOptimizer(() => {
    const begunOn = searchInputsOf(chart, type)
    return {
      type,
      candles: barsOf(chart),
      params: chartParams,
      // The inputs are compared with ===, slot by slot. After a switch from '1h' to '4h' the
      // timeframe slot differs and the answer is false. Parameters compare by reference, so a new
      // object with equal numbers also counts as a change.
      stillCurrent: () => !!buttonRef.current && searchInputsOf(chart, type).every((input, k) => input === begunOn[k]),
      // Beginning a gesture on both sides of the write keeps the applied result apart from the
      // edits made before it and from those that follow.
      liveApply(params) {
        gesture.begin()
        setParams(params)
        gesture.begin()
      },
    }
  })
  return (
    <Tooltip content={t('chartUi.indicator.optimizeHint')}>
      <Button
        ref={buttonRef}
        size="sm"
        variant="secondary"
        loading={isOptimizing}
        onClick={() => void handleAIOptimize()}
      >
        {t('chartUi.indicator.optimize')}
      </Button>
    </Tooltip>
  )
}

/** During a replay the engine holds no later bar. */
function barsOf(chart: HostedChart) {
  // This reads the controller at the moment of the call and subscribes to nothing, which is why
  // Inputs listens to barsChanged itself.
  return chart.controller.getViewport().getAllCandles()
}

/** A search's result is stale once any of these has changed. A tick changes none. */
function searchInputsOf(chart: HostedChart, type: string): unknown[] {
  // getState works outside a render, which stillCurrent needs, because a closure over rendered
  // values would keep returning the old ones.
  const { indicators, replayIndex } = useAppStore.getState()
  const { symbol, timeframe } = chart.session
  const replay = replaySituationOf(chart.chartIndex)
  // Once no indicator of this type is left, this is undefined and differs from the parameters at
  // the start, so a removal ends the search's claim too.
  const params = indicators.find((indicator) => indicator.type === type)?.params
  // The replay position counts while a replay is active; otherwise its slot is false, and a
  // leftover index cannot make a result stale.
  return [symbol?.code, symbol?.market, timeframe, replay, replay === 'active' && replayIndex, params]
}
