// The question in the timeframe that its chart shows. The page builds longer bars from those of the session, and reads
// only what lies before them.
import { t } from '#app/i18n/i18n.ts'
import { queuedToast } from '#app/kit/toast/notify.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { SECOND_MS } from '#packages/core/markets/zones/days.ts'
import {
  DRILL_TIMEFRAMES,
  type DrillReview,
  type DrillSessionView,
  type DrillTimeframe,
} from '#packages/core/wire/drills.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { isExternalFeedChart } from '#state/workspace/externalFeeds.ts'
import { useTrainingBlindStore } from '#state/workspace/replay/useTrainingBlindStore.ts'
import { aggregateBarsToTimeframe } from '#features/training/session/barBuckets.ts'
import { drillApi } from '#features/training/session/drillApi.ts'
import { drillViewStore } from '#features/training/session/drillViewStore.ts'
import { appendDrillFeed, resyncDrillFeed, setDrillTimeframeProvider } from './externalChartFeed.ts'

const MAX_CACHED_VIEWS = 24
const RETRY_DELAYS_MS = [5, 10, 20, 40, 60].map((seconds) => seconds * SECOND_MS)

/** The timeframe in which the next question opens: the one last chosen. */
let preferredTimeframe: DrillTimeframe = '1d'
let viewBars = createViewBarsCache()

onStartFresh(() => {
  preferredTimeframe = '1d'
  viewBars = createViewBarsCache()
})

export function asDrillTimeframe(timeframe: string): DrillTimeframe | undefined {
  return DRILL_TIMEFRAMES.find((offered) => offered === timeframe)
}

/** The timeframe of a chart that shows longer bars than the session's own. */
export function higherDrillViewTimeframe(chartId: string): DrillTimeframe | undefined {
  const { view } = drillViewStore.getState()
  const timeframe = asDrillTimeframe(useAppStore.getState().getChartSession(chartId).timeframe)
  return view && timeframe && timeframe !== view.timeframe ? timeframe : undefined
}

export function preferredDrillViewTimeframe(): DrillTimeframe {
  return preferredTimeframe
}

/** What tells the bars of a question apart: a view of it, or its review. */
type ViewedQuestion = Pick<DrillSessionView, 'id' | 'status' | 'timeframe' | 'official'> &
  Partial<Pick<DrillReview, 'symbol'>>

/** Reads the bars that lie before the session's own. Failures are left for later. */
export async function prefetchDrillViewBars(view: ViewedQuestion, timeframe: DrillTimeframe): Promise<void> {
  if (timeframe !== view.timeframe) {
    await viewBars.ensure(viewKeyOf(view, timeframe), () => readViewBars(view.id, timeframe))
  }
}

/** The question up to the cursor. Null for a timeframe that it does not have. */
export function drillBarsForTimeframe(timeframe: string): readonly Candle[] | null {
  const { view, bars } = drillViewStore.getState()
  const wanted = asDrillTimeframe(timeframe)
  if (!view || !wanted || bars.length === 0) return null
  if (wanted === view.timeframe) return bars
  return withEarlierBars(view, wanted, aggregateBarsToTimeframe(bars, wanted))
}

/** Puts what has been read of the time before the session in front of its bars. */
export function withEarlierBars(view: ViewedQuestion, timeframe: string, bars: readonly Candle[]): readonly Candle[] {
  return prependDrillHistory(viewBars.get(viewKeyOf(view, timeframe)) ?? [], bars)
}

function prependDrillHistory(history: readonly Candle[], bars: readonly Candle[]): readonly Candle[] {
  const first = bars[0]
  return first ? history.filter(({ time }) => time < first.time).concat(bars) : history
}

/** Lets the user switch the timeframe of the question's chart. */
export function installDrillTimeframeProvider(): void {
  setDrillTimeframeProvider(async (timeframe) => {
    const { view } = drillViewStore.getState()
    const wanted = asDrillTimeframe(timeframe)
    if (!view || !wanted) {
      queuedToast.warning(t('drillSessionUi.timeframeOutOfRange'))
      return null
    }
    await prefetchDrillViewBars(view, wanted)
    const bars = drillBarsForTimeframe(wanted)
    if (bars) preferredTimeframe = wanted
    else queuedToast.warning(t('drillSessionUi.noTimeframeData'))
    return bars && { candles: bars, cursorIndex: bars.length - 1 }
  })
}

/** Shows what the service has sent. `heldBars` is how many bars of the session the page had before. */
export async function feedDrillBarsToChart(chartId: string, heldBars: number): Promise<void> {
  const { view, bars } = drillViewStore.getState()
  if (!view || bars.length === 0) return
  // The last answer of a question brings its true dates.
  const isResent = view.status === 'finished' && view.bars.from < heldBars
  const timeframe = asDrillTimeframe(useAppStore.getState().getChartSession(chartId).timeframe) ?? view.timeframe
  if (timeframe === view.timeframe && !isResent && heldBars > 0 && bars.length > heldBars) {
    appendDrillFeed(chartId, bars.slice(heldBars), bars.length - 1)
    return
  }
  if (timeframe !== view.timeframe && !viewBars.has(viewKeyOf(view, timeframe))) {
    await prefetchDrillViewBars(view, timeframe)
    const isSameView = drillViewStore.getState().view === view && isExternalFeedChart(chartId)
    if (!isSameView || useAppStore.getState().getChartSession(chartId).timeframe !== timeframe) return
  }
  const shown = drillBarsForTimeframe(timeframe)
  if (view.status === 'finished') moveAnchor(bars[Math.min(view.startIndex, bars.length - 1)]!.time)
  if (shown) resyncDrillFeed(chartId, { candles: shown, cursorIndex: shown.length - 1 })
}

function moveAnchor(anchorTime: number): void {
  const { trainingBlind, setTrainingBlind } = useTrainingBlindStore.getState()
  if (trainingBlind?.active && trainingBlind.anchorTime !== anchorTime) setTrainingBlind({ anchorTime })
}

/** A question has other dates while it runs, and one of the day's questions until its review names the instrument. */
function viewKeyOf({ id, status, official, symbol }: ViewedQuestion, timeframe: string): string {
  const hasTrueDates = symbol ? symbol.name !== '' : status === 'finished' && !official
  return `${id}:${hasTrueDates}:${timeframe}`
}

async function readViewBars(sessionId: string, timeframe: DrillTimeframe): Promise<Candle[]> {
  const { items } = await drillApi.viewBars(sessionId, timeframe)
  return items as Candle[]
}

/** Keeps lists of bars by key. A list that could not be read is asked for again after a growing delay. */
export function createViewBarsCache() {
  const lists = new Map<string, readonly Candle[]>()
  const loads = new Map<string, Promise<void>>()
  const failures = new Map<string, { count: number; retryAt: number }>()

  async function load(key: string, read: () => Promise<readonly Candle[]>): Promise<void> {
    try {
      const bars = await read()
      if (lists.size >= MAX_CACHED_VIEWS) lists.clear()
      lists.set(key, bars)
      failures.delete(key)
    } catch {
      const count = (failures.get(key)?.count ?? 0) + 1
      const delayMs = RETRY_DELAYS_MS[Math.min(count, RETRY_DELAYS_MS.length) - 1]!
      failures.set(key, { count, retryAt: Date.now() + delayMs })
    } finally {
      loads.delete(key)
    }
  }

  return {
    get: (key: string) => lists.get(key),
    has: (key: string) => lists.has(key),
    ensure(key: string, read: () => Promise<readonly Candle[]>): Promise<void> {
      if (lists.has(key) || Date.now() < (failures.get(key)?.retryAt ?? 0)) return Promise.resolve()
      const running = loads.get(key) ?? load(key, read)
      if (!lists.has(key)) loads.set(key, running)
      return running
    },
  }
}
