/*
 * Connects page events, window events and shortcut keys to one hosted chart. Each hook gives
 * `useChartFeed` a function that subscribes to its sources and returns a single release for all of
 * them. One set of listeners runs for any chart, and a second, with the keys for view and replay,
 * runs for the active chart alone. The view's keys ask a `KeyPointer` first and emit an event on
 * `eventBus` only when it declines the step. The ChanLun events name their chart themselves, so
 * they don't depend on that split.
 */
import { hasCommandModifier } from '#app/kit/interaction/keyEvents.ts'
import { KeyPointer } from '#chart/engine/input/drawings/KeyPointer.ts'
import { useChartFeed, type HostedChart } from '#chart/host/HostedChart.ts'
import { getReplayPlayback } from '#chart/host/replay/replayPlaybackSlot.ts'
import { replaySituationOf } from '#chart/host/replay/shownSession.ts'
import { watchWorkspace } from '#market-data/charts/chartItems.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { registerShortcut } from '#state/shortcuts/shortcutDispatcher.ts'
import type { ShortcutId } from '#packages/core/shortcuts/shortcutTable.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { setAdvancedIndicatorVisible } from '#state/workspace/charts/indicatorSlice.ts'
import { CHANLUN_WINDOW_EVENTS, type ChanLunToggle } from './chartCommands.ts'
import { ChartNavigation, clearPatternHighlight } from './ChartNavigation.ts'

/** A step widens the candles by 5 %. */
const ZOOM_STEPS_PER_KEY = 2

const workspace = useAppStore.getState
const stayIdle = () => () => {}

/** Lets the chart answer the commands and keys that move it. Most of them are for the active chart alone. */
export function useChartNavigationEvents(chart: HostedChart, isActiveChart: boolean): void {
  useChartFeed(chart, answerAsAnyChart)
  // An inactive chart gets `stayIdle`, which subscribes to nothing. Otherwise one key press would
  // be answered once per chart. Both choices are constants of the module, so this argument changes
  // only when `isActiveChart` does.
  useChartFeed(chart, isActiveChart ? answerAsActiveChart : stayIdle)
}

export function useChanLunToggleEvents(chart: HostedChart): void {
  useChartFeed(chart, answerChanLunEvents)
}

function answerAsAnyChart(chart: HostedChart): Release {
  const { controller, chartIndex } = chart
  // The last watcher compares indices, so that a change of the active chart syncs the zoom
  // percentage from the newly active one alone.
  return releaseAll(
    new ChartNavigation(chart),
    eventBus.on('app:ui-zoom-change', () => controller.resize()),
    eventBus.on('chart:request-redraw', () => controller.render()),
    eventBus.on('education:clearHighlight', () => clearPatternHighlight(controller)),
    watchWorkspace(
      () => [workspace().activeChartIndex],
      () => workspace().activeChartIndex === chartIndex && controller.syncZoomPercent(),
    ),
  )
}

function answerAsActiveChart(chart: HostedChart): Release {
  const root = chart.container.parentElement!
  // Passed as a function, so that the replay's situation is read when it is asked for and not
  // frozen when the listeners are set up.
  const isChoosingStart = () => replaySituationOf(chart.chartIndex) === 'selecting'
  const pointer = new KeyPointer(chart.controller.getContext(), isChoosingStart)
  // While a drawing tool is in hand or a replay needs its first bar, the keys of the view move the crosshair. The first
  // one takes the focus to the chart, where Enter then places the points.
  const steer = (id: ShortcutId, step: { bars?: number; rows?: number }, moveView: () => unknown) =>
    registerShortcut(id, () => {
      // A step that the pointer declines goes to the view. `CHART_ZOOM_IN`, for example, tries one
      // row up (-1) and otherwise emits a zoom of +2.
      if (!pointer.step(step)) return moveView()
      return root.focus({ preventScroll: true })
    })
  // `zoom` and `pan` return handlers and emit nothing yet, because `steer` runs them only after
  // the pointer has declined.
  const zoom = (delta: number) => () => eventBus.emit('chart:zoom', { delta })
  const pan = (direction: 'left' | 'right') => () => eventBus.emit('chart:pan', { direction })
  return releaseAll(
    steer('CHART_ZOOM_IN', { rows: -1 }, zoom(ZOOM_STEPS_PER_KEY)),
    steer('CHART_ZOOM_OUT', { rows: 1 }, zoom(-ZOOM_STEPS_PER_KEY)),
    steer('CHART_PAN_LEFT', { bars: -1 }, pan('left')),
    steer('CHART_PAN_RIGHT', { bars: 1 }, pan('right')),
    // On the document, because an open search for an instrument stops an Enter that chooses from its list.
    listen(document, 'keydown', (event: KeyboardEvent) => {
      // The target must be the root itself, the element that `steer` focuses. Enter on a control
      // inside it keeps its own meaning, and a held key counts once.
      const isMeant = event.key === 'Enter' && event.target === root && !event.repeat && !hasCommandModifier(event)
      if (isMeant && pointer.press()) event.preventDefault()
    }),
    registerShortcut('SCROLL_TO_LATEST', () => eventBus.emit('chart:scrollToLatest')),
    registerShortcut('SCROLL_TO_EARLIEST', () => eventBus.emit('chart:scrollToEarliest')),
    // Outside a replay these keys stay the browser's.
    registerShortcut(
      'REPLAY_PLAY_PAUSE',
      () => getReplayPlayback()?.setPlaying(!getReplayPlayback()?.isPlaying) ?? false,
    ),
    registerShortcut('REPLAY_STEP_FORWARD', () => !!getReplayPlayback()?.stepForward()),
    registerShortcut('REPLAY_STEP_BACKWARD', () => !!getReplayPlayback()?.stepBack()),
  )
}

function answerChanLunEvents({ chartIndex }: HostedChart): Release {
  const answer = (name: string, run: (toggle: ChanLunToggle) => void) =>
    listen(window as EventTarget, name, (event) => {
      // The `detail` of a custom event is null when none was given, which here means a toggle
      // without any wishes.
      const toggle = (event as CustomEvent<ChanLunToggle | null>).detail ?? {}
      // Each mounted chart hears the window event. Without an index it is meant for the active
      // chart, and `??` lets index 0 count as given.
      if ((toggle.chartIndex ?? workspace().activeChartIndex) === chartIndex) run(toggle)
    })
  const remove = () => workspace().removeIndicator('CHANLUN')
  return releaseAll(
    answer(CHANLUN_WINDOW_EVENTS.DISABLE, remove),
    answer(CHANLUN_WINDOW_EVENTS.TOGGLE, ({ enabled }) => {
      // An indicator without a `visible` field counts as shown.
      const isShown = workspace().indicators.some(({ type, visible }) => type === 'CHANLUN' && visible !== false)
      // Without `enabled` the event flips the state: a shown indicator is removed, otherwise it is
      // made visible. An explicit false only hides it.
      if (enabled === undefined && isShown) remove()
      else setAdvancedIndicatorVisible(workspace(), 'CHANLUN', enabled ?? true)
    }),
  )
}
