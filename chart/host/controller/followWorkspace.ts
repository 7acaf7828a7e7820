// Keeps an engine in step with the workspace's settings, the theme and the clock.
import { useThemeStore } from '#app/kit/theme/useThemeStore.ts'
import { resolveThemeColors } from '#app/kit/theme/themeVariables.ts'
import type { ChartController } from '#chart/engine/ChartController.ts'
import { formatBarCountdownText } from '#chart/engine/price-line/countdown/BarCountdown.ts'
import { countdownOf } from '#chart/engine/price-line/countdown/countdownPill.ts'
import type { HostedChart } from '#chart/host/HostedChart.ts'
import { localeStore } from '#app/i18n/i18n.ts'
import { watchWorkspace } from '#market-data/charts/chartItems.ts'
import type { ChartSettings } from '#packages/core/chart/ChartSettings.ts'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import { Timer } from '#packages/core/lifetime/Timer.ts'
import { SECOND_MS } from '#packages/core/markets/zones/days.ts'
import type { ThemeConfig } from '#packages/core/theme/ThemeConfig.ts'
import { THEMES } from '#packages/core/theme/themes.ts'
import { onFontsChanged } from '#services/config/fonts.ts'
import { pageVisibility } from '#services/live/pageSignals.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { externalFeedRegistry, isExternalFeedChart } from '#state/workspace/externalFeeds.ts'
import { useDrillReviewStore } from '#state/workspace/replay/useDrillReviewStore.ts'
import { blindQuestionOf, useTrainingBlindStore } from '#state/workspace/replay/useTrainingBlindStore.ts'

/**
 * Called anew wherever a value is needed, so the callbacks below don't hold on to an outdated
 * state.
 */
const workspace = useAppStore.getState

/**
 * Ties one chart's engine to all its outside sources and returns a single release for the lot. It
 * must be called when the chart goes, or the subscriptions and the countdown's timer would keep
 * driving its controller.
 */
export function followWorkspace(chart: HostedChart): Release {
  const { controller } = chart
  // Shared by two sources, the workspace's colour overrides and the theme store, since either can
  // change the resulting colours.
  const applyTheme = () => controller.setTheme(currentChartTheme())
  return releaseAll(
    watchWorkspace(
      () => [workspace().chartSettings],
      () => {
        applyChartSettings(controller, workspace().chartSettings)
        chart.legend.refresh({ force: true })
      },
    ),
    watchWorkspace(
      () => [workspace().subPanelHeightRatios],
      () => {
        // The divider's own heights are stored when it is let go.
        if (!controller.getContext().subPanelResizing)
          controller.setSubPanelHeightRatios(workspace().subPanelHeightRatios)
      },
    ),
    hideBlindQuestion(chart),
    followReview(chart),
    watchWorkspace(() => [workspace().themeOverrides], applyTheme),
    useThemeStore.subscribe(applyTheme),
    onFontsChanged(() => controller.forceRedraw()),
    localeStore.subscribe(() => controller.forceRedraw()),
    runCountdown(chart),
  )
}

/**
 * Merges the named theme with colours resolved from the user's own and the workspace's overrides.
 * The result is a new object, so the shared entry in `THEMES` stays as it is.
 */
export function currentChartTheme(): ThemeConfig {
  const { currentTheme, customColors } = useThemeStore.getState()
  const theme = THEMES[currentTheme]
  return { ...theme, colors: resolveThemeColors(currentTheme, customColors, workspace().themeOverrides) }
}

/**
 * Hands over every group of options on any change of the settings, without comparing what differs.
 * A new setting that the engine takes through its own setter needs a call here too.
 */
function applyChartSettings(controller: ChartController, settings: ChartSettings): void {
  controller.setDisplaySettings(settings)
  controller.setRenkoOptions({
    mode: settings.renkoBrickSizeMode,
    fixedSize: settings.renkoFixedBrickSize,
    atrPeriod: settings.renkoAtrPeriod,
    atrMultiplier: settings.renkoAtrMultiplier,
    percentSize: settings.renkoPercentBrickSize,
    oneStepBack: settings.renkoOneStepBack,
    showWicks: settings.renkoShowWicks,
  })
  controller.setKagiOptions({
    reversalMode: settings.kagiReversalMode,
    reversalPercent: settings.kagiReversalPercent,
    reversalAbsolute: settings.kagiReversalAbsolute,
  })
  controller.setLineBreakOptions({ count: settings.lineBreakCount })
  controller.setBaselineOptions({ mode: settings.baselinePriceMode, price: settings.baselineCustomPrice })
  controller.setRangeOptions({
    mode: settings.rangeBarSizeMode,
    rangeSize: settings.rangeBarSize,
    atrPeriod: settings.rangeAtrPeriod,
  })
  controller.setPointFigureConfig({
    autoBoxSize: settings.pnfAutoBoxSize,
    boxSize: settings.pnfBoxSize,
    reversalBoxes: settings.pnfReversalBoxes,
  })
  controller.setScaleType(settings.scaleType)
  controller.setInvertScale(settings.invertScale)
  controller.setVerticalScale(settings.verticalScale)
  controller.setDrawingDefaultTimeframeScope(settings.drawingDefaultTimeframeScope)
}

function hideBlindQuestion({ controller, chartIndex }: HostedChart): Release {
  const apply = () => controller.setTrainingBlindState(blindQuestionOf(chartIndex))
  // Applied once by hand, because a store subscription reports only later changes.
  apply()
  return useTrainingBlindStore.subscribe(apply)
}

/** A review that shows the whole question has no present price: the line shows that of the last visible bar. */
function followReview({ controller, chartId, chartIndex }: HostedChart): Release {
  const apply = () => {
    const isStatic = useDrillReviewStore.getState().active?.mode === 'static'
    // All three must hold: the first chart, fed from outside, in a static review. The feed and the
    // review live in separate stores, so both are watched below.
    controller.setPriceLineFollowsView(chartIndex === 0 && isExternalFeedChart(chartId) && isStatic)
  }
  apply()
  return releaseAll(useDrillReviewStore.subscribe(apply), externalFeedRegistry.subscribe(apply))
}

/** Asks for a frame when the countdown's text changes. It looks on the clock's second, so that none is skipped. */
function runCountdown(chart: HostedChart): Release {
  const { controller } = chart
  const timer = new Timer()
  let shownText = ''
  const tick = () => {
    // Ends the chain of ticks while nobody could see the countdown. A change of the page's
    // visibility or of the hidden state calls `tick` again, which resumes it.
    if (pageVisibility.isPageHidden() || hidesCountdown(chart)) return timer.clear()
    // Waits for the rest of the current second, not a full one, so delays don't add up: at 300 ms
    // past the second the next tick comes after 700 ms.
    timer.start(SECOND_MS - (Date.now() % SECOND_MS), tick)
    const text = formatBarCountdownText(countdownOf(controller.getContext()))
    // Most of the work is avoided here: as long as the text stays the same, no frame is asked for.
    if (text !== shownText) controller.getContext().redraw()
    shownText = text
  }
  const follow = () => {
    // The engine learns the new state before the tick, so a frame that the tick asks for is
    // already drawn with it.
    controller.setHideBarCountdown(hidesCountdown(chart))
    tick()
  }
  // The timer is released together with the two subscriptions that could start it again.
  return releaseAll(
    () => timer.clear(),
    pageVisibility.onChange(tick),
    watchWorkspace(() => [hidesCountdown(chart)], follow),
  )
}

/**
 * The countdown is hidden for a transient symbol, for a chart with an outside feed and while the
 * market is suspended; one of these is enough.
 */
function hidesCountdown({ chartId, chartIndex, session }: HostedChart): boolean {
  const { currentSymbolTransient, chartTransientOverrides } = workspace()
  // The first chart has a flag of its own. For the others the mere presence of their index among
  // the overrides counts, whatever value is stored under it.
  const isTransient = chartIndex === 0 ? currentSymbolTransient === true : chartIndex in chartTransientOverrides
  return isTransient || isExternalFeedChart(chartId) || session.marketState === 'suspended'
}
