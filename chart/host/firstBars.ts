// The page's first bars come before everything that stands around them. Docks, panes, chart layers and background
// duties begin to load their code only when those bars are painted, or when it is clear that they will be late.
import { create } from 'zustand'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import { storeStartsFresh } from '#packages/core/lifetime/startFresh.ts'
import { whenBarsOnTheWayAreHere } from '#services/data/barsOnTheWay.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import type { HostedChart } from './HostedChart.ts'

/** Counted from the moment that the surface is shown. */
const MAX_WAIT_MS = 700

const useWait = create(() => ({ isOver: true }))
const firstInLine = new Set<() => void>()

storeStartsFresh(useWait)

/** The page's start calls this. Without it nothing waits. */
export function beginWaitForFirstBars(): void {
  useWait.setState({ isOver: false })
}

/**
 * For the surface's effect: a service that is slow to answer must not keep the rest of the page away. Bars that are
 * already arriving are waited for, because on a slow line the rest would take so much of it that their read times out.
 */
export function limitWaitForFirstBars(): Release {
  let isReleased = false
  const end = () => {
    if (!isReleased) endWait()
  }
  const timer = setTimeout(() => void whenBarsOnTheWayAreHere().then(end), MAX_WAIT_MS)
  return () => {
    isReleased = true
    clearTimeout(timer)
  }
}

/**
 * For what fills the empty places of the page. A browser loads only six files at a time, and dozens wait for the first
 * bars. These are asked for before all others.
 */
export function loadFirstInLine(load: () => void): Release {
  firstInLine.add(load)
  return () => void firstInLine.delete(load)
}

export function useIsPastFirstBars(): boolean {
  return useWait((wait) => wait.isOver)
}

export function afterFirstBars(): Promise<void> {
  return new Promise((resolve) => {
    if (useWait.getState().isOver) resolve()
    else useWait.subscribe(() => resolve())
  })
}

/** A feed of every chart. It ends the wait when the chart has painted bars, or has learnt that it gets none. */
export function watchFirstBars(chart: HostedChart): Release {
  if (useWait.getState().isOver) return () => {}
  const release = releaseAll(chart.barsChanged.add(check), useAppStore.subscribe(check))
  check()
  return release

  function check(): void {
    const { error, emptyMessage } = chart.session
    const hasBars = chart.controller.getViewport().getAllCandles().length > 0
    if (!hasBars && !error && !emptyMessage) return
    release()
    void whenPainted(chart).then(endWait, endWait)
  }
}

async function whenPainted({ controller }: HostedChart): Promise<void> {
  await new Promise(requestAnimationFrame)
  const { renderPipeline, workerBridge } = controller.getContext()
  // A chart behind another page draws by itself only when it is visited.
  renderPipeline.drawDueFrame()
  const picture = await workerBridge?.capture()
  picture?.close()
}

function endWait(): void {
  if (useWait.getState().isOver) return
  for (const load of firstInLine) load()
  // An import sends its request in a microtask, so by the next task these have theirs.
  setTimeout(() => useWait.setState({ isOver: true }))
}
