/*
 * Lays a watch over the main chart and keeps the two in step: the player's drawings are put in
 * place and guarded, the view moves to the time in question, and the watch ends once the chart
 * shows something else. Each of these is an effect that undoes its own work when the watch goes.
 * Escape leads back to the hub, whereas a change of the chart just ends the watch.
 */
import { useEffect } from 'react'
import { useStore } from 'zustand'
import { t } from '#app/i18n/i18n.ts'
import { useEscapeClose } from '#app/kit/focus/useEscapeClose.ts'
import { queuedToast } from '#app/kit/toast/notify.ts'
import type { DrawingManager } from '#chart/drawings/manager/DrawingManager.ts'
import { useHostedChart } from '#chart/host/HostedChart.ts'
import { barIndexOf } from '#features/training/plan/groupTradeMarks.ts'
import type { DrawingRecord } from '#packages/core/drawings/DrawingRecord.ts'
import { canonicalSymbolKey } from '#packages/core/instruments/canonicalSymbolKey.ts'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { ContestWatchBanner } from './ContestWatchBanner.tsx'
import { ContestWatchMarkerCanvas } from './ContestWatchMarkerCanvas.tsx'
import { exitContestWatch, useContestWatchStore, type ContestWatch, type WatchedRange } from './useContestWatchStore.ts'
import './contestWatch.css'

/** The layer of a watch over the main chart. */
export function ContestWatchHost() {
  const { active, shown } = useContestWatchStore()
  // The key mounts the layer anew for another watch, so no effect carries state over from the one
  // before.
  return active && shown && <Watch key={active.id} watch={active} shown={shown} />
}

function Watch({ watch, shown }: { watch: ContestWatch; shown: WatchedRange }) {
  useEscapeClose(() => exitContestWatch({ backToHub: true }))
  useWatchedDrawings(shown.drawings)
  useFocus(watch)
  useEndWithChart(watch)
  return (
    <>
      <ContestWatchMarkerCanvas watch={watch} shown={shown} />
      <ContestWatchBanner watch={watch} />
    </>
  )
}

/** The watch ends when something else takes the chart, or the chart goes away. */
function useEndWithChart({ symbol }: ContestWatch): void {
  const { chartId } = useHostedChart()
  useEffect(() => {
    // Symbols are compared by their canonical key, not as objects, since the session may hold
    // another object for the same instrument.
    const key = canonicalSymbolKey(symbol)
    const stop = useAppStore.subscribe(({ getChartSession }) => {
      if (canonicalSymbolKey(getChartSession(chartId).symbol) !== key) exitContestWatch()
    })
    // The cleanup ends the watch too, so it does not outlive this component or a change of
    // chartId.
    return releaseAll(() => exitContestWatch(), stop)
  }, [chartId, symbol])
}

/** The player's drawings stand as they are. What the user draws or deletes is taken back. */
function useWatchedDrawings(drawings: readonly DrawingRecord[]): void {
  const { status } = useHostedChart()
  // There may be no manager yet. The effect below runs again once there is one.
  const manager = useStore(status, (state) => state.drawings?.manager)
  useEffect(() => (manager ? guardDrawings(manager, drawings) : undefined), [manager, drawings])
}

/**
 * Imports the drawings and then holds the chart to them until released.
 */
function guardDrawings(manager: DrawingManager, drawings: readonly DrawingRecord[]): Release {
  // The ids that the chart held right after the last import, which is what later checks compare
  // with.
  let ids: ReadonlySet<string> = new Set()
  let frame = 0
  const restore = () => {
    const shown = manager.exportDrawings()
    // Same count and same ids mean that nothing was added or removed. With three drawings imported
    // and one deleted, 2 differs from 3 and all are imported again.
    if (shown.length === ids.size && ids.size === drawings.length && shown.every(({ id }) => ids.has(id))) return
    manager.importDrawings(drawings)
    // Records that this version can't show are left out.
    ids = new Set(manager.exportDrawings().map(({ id }) => id))
  }
  // Several changes within one frame end in a single restore, after the manager has finished
  // reporting them.
  const check = () => {
    cancelAnimationFrame(frame)
    frame = requestAnimationFrame(restore)
  }
  const release = releaseAll(
    manager.onDrawingContentChange(check),
    manager.onDrawingCreated((drawing, origin) => {
      // Only drawings made with the pointer are refused here. Those that an import creates must
      // pass, or the guard would delete the player's own.
      if (origin !== 'pointer' || ids.has(drawing.id)) return
      manager.deleteById(drawing.id)
      queuedToast.warning(t('contestUi.watch.toastDrawDisabled'), { dedupeKey: 'contest-watch:draw' })
    }),
    () => cancelAnimationFrame(frame),
  )
  // The first import takes the same path, one frame from now.
  check()
  return release
}

/** Brings the time into view once the chart has the player's bars. */
function useFocus({ focusTime }: ContestWatch): void {
  const chart = useHostedChart()
  useEffect(() => {
    if (focusTime === null) return undefined
    const focus = () => {
      const { time, length } = chart.controller.getViewport().getAllCandles()
      const index = barIndexOf(time, length, focusTime)
      // False means that no bar holds this time yet. The caller then tries again at each change of
      // the bars, until the first success ends the subscription.
      if (index < 0) return false
      chart.controller.scrollToIndex(index)
      chart.controller.render()
      return true
    }
    // The chart takes its bars over in a later turn.
    let frame = requestAnimationFrame(() => focus() || (release = chart.barsChanged.add(() => focus() && release())))
    let release: Release = () => {}
    // Covers both stages: a frame that has not run yet, and a subscription that still waits for
    // the bar.
    return () => {
      cancelAnimationFrame(frame)
      frame = 0
      release()
    }
  }, [chart, focusTime])
}
