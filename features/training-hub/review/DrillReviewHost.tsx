/*
 * Runs the review of a finished question over the main chart, as long as the store has an active
 * one. The store's cursor drives everything: a timer moves it while playing, each move renders
 * anew, and an effect then brings the chart to the right place. The replay's controls and the
 * Escape key act on the same session from outside React, so they read the store when they are
 * called.
 */
import { useEffect, useEffectEvent, useMemo } from 'react'
import { isUnclaimedEscape } from '#app/kit/focus/useEscapeClose.ts'
import { takesTypedText } from '#app/kit/interaction/keyEvents.ts'
import { useHostedChart } from '#chart/host/HostedChart.ts'
import {
  registerReplayPlayback,
  type ReplayPlaybackController,
  type ReplayStep,
} from '#chart/host/replay/replayPlaybackSlot.ts'
import { barIndexOf } from '#features/training/plan/groupTradeMarks.ts'
import {
  exitDrillReview,
  pauseReview,
  resumeReview,
  shownTimeframe,
  stepReview,
} from '#features/training/review/drillReviewSession.ts'
import { reviewBucketOf, reviewCursorModel } from '#features/training/review/reviewCursor.ts'
import { hasReviewOpsInRange } from '#features/training/review/reviewModel.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { replayStepDelayMs } from '#state/workspace/replay/replayBars.ts'
import {
  getActiveDrillReview,
  useDrillReviewStore,
  type ActiveDrillReview,
} from '#state/workspace/replay/useDrillReviewStore.ts'
import { fitReviewOpsInView } from './reviewFraming.ts'
import { ReviewControlsBar } from './ReviewControlsBar.tsx'
import { ReviewHud } from './ReviewHud.tsx'
import { ReviewOverlayCanvas } from './ReviewOverlayCanvas.tsx'
import './review.css'

/** A step that shows an operation is left a little longer to be read. */
export const DRILL_REVIEW_OP_PAUSE_MS = 600

/** The review of a finished question on the main chart. */
export function DrillReviewHost() {
  const active = useDrillReviewStore((state) => state.active)
  return active && <Review active={active} />
}

function Review({ active }: { active: ActiveDrillReview }) {
  const { bars, baseTimeframe } = active
  const timeframe = useAppStore(() => shownTimeframe())
  // Maps the cursor, which counts bars of the base timeframe, to the bars of the timeframe shown.
  // It is built again only when one of these inputs changes.
  const model = useMemo(() => reviewCursorModel(bars, baseTimeframe, timeframe), [bars, baseTimeframe, timeframe])
  usePlayTimer(active, model.stepRange(active.cursor))
  useFraming(active)
  useEffect(() => listen(window, 'keydown', leaveOnEscape), [])
  useEffect(() => registerReplayPlayback(PLAYBACK), [])
  return (
    <>
      <ReviewOverlayCanvas active={active} />
      {active.mode === 'play' && <ReviewHud timeline={active.timeline} cursor={active.cursor} />}
      <ReviewControlsBar active={active} model={model} />
    </>
  )
}

/** Text fields and drawings come first. The review's own slider has no use for the key. */
function leaveOnEscape(event: KeyboardEvent): void {
  // A range slider is an input too, but it has no typed text to protect, so Escape on it may still
  // leave the review.
  const { target } = event
  const isSlider = target instanceof HTMLInputElement && target.type === 'range'
  if (!isUnclaimedEscape(event) || (takesTypedText(target) && !isSlider)) return
  // Listeners can claim the key by setting handled. They must do so during the emit, as the flag
  // is read right after it.
  const request = { handled: false }
  eventBus.emit('action:cancel', request)
  if (!request.handled) exitDrillReview()
}

/** The replay's keys, and the agent, play a review too. */
const PLAYBACK: ReplayPlaybackController = {
  get isPlaying() {
    return getActiveDrillReview()?.playing ?? false
  },
  setPlaying(on) {
    // False tells the caller that there was nothing to play or pause: no review is active, or it
    // is a static one.
    if (getActiveDrillReview()?.mode !== 'play') return false
    if (on) resumeReview()
    else pauseReview()
    return true
  },
  stepForward: () => step(1),
  stepBack: () => step(-1),
}

function step(direction: 1 | -1): ReplayStep | undefined {
  const from = getActiveDrillReview()
  if (from?.mode !== 'play') return undefined
  // Pausing first keeps the timer from adding a step of its own to the one asked for.
  pauseReview()
  stepReview(direction)
  const to = getActiveDrillReview()!.cursor
  // At either end the cursor stays where it is, and undefined reports that no step was taken.
  return to === from.cursor ? undefined : { from: from.cursor, to }
}

function usePlayTimer({ playing, cursor, timeline }: ActiveDrillReview, [from, to]: readonly [number, number]): void {
  const speed = useAppStore((state) => state.replaySpeed)
  // With an operation in the step and a usual delay of 400 ms, the bar stays for 400 + 600 = 1000
  // ms.
  const pauseMs = hasReviewOpsInRange(timeline, from, to) ? DRILL_REVIEW_OP_PAUSE_MS : 0
  useEffect(() => {
    if (!playing) return undefined
    // One timeout makes one step. The moved cursor runs the effect again and so sets the next; a
    // step that moves nothing sets none, and the playing ends there.
    const timer = setTimeout(() => stepReview(1), replayStepDelayMs(speed) + pauseMs)
    return () => clearTimeout(timer)
  }, [playing, cursor, speed, pauseMs])
}

/** Keeps the playing bar in view, and what is being looked at in a static review. */
function useFraming({ mode, cursor, timeline, baseTimeframe, focusRoundNo, focusNonce, feedNonce }: ActiveDrillReview) {
  const { controller } = useHostedChart()
  // An effect event sees the values of the latest render, so the effect below needs to list only
  // what should move the chart.
  const frame = useEffectEvent(() => {
    const viewport = controller.getViewport()
    const { time, length } = viewport.getAllCandles()
    if (mode === 'play') return void controller.placeReplayCursor(length - 1, true)
    const bucketOf = reviewBucketOf(baseTimeframe, shownTimeframe())
    // Without a bucket function the moment is looked up as it is. Otherwise it first becomes the
    // time of the shown bar that contains it.
    const indexOf = (moment: number) => barIndexOf(time, length, bucketOf?.(moment) ?? moment)
    const round = timeline.rounds.find(({ roundNo }) => roundNo === focusRoundNo)
    // A round that never filled has no entry, so its start is shown instead.
    if (round) controller.scrollToIndex(indexOf(timeline.times[round.entryIndex ?? round.startIndex]!))
    else fitReviewOpsInView(viewport, timeline, indexOf)
    controller.render()
  })
  // Null in a static review, so a moved cursor doesn't pull the chart away from where the user has
  // scrolled.
  const playedTo = mode === 'play' ? cursor : null
  useEffect(() => {
    // The chart takes its bars over in the same turn in which they are fed.
    const request = requestAnimationFrame(() => frame())
    return () => cancelAnimationFrame(request)
  }, [mode, playedTo, focusNonce, feedNonce])
}
