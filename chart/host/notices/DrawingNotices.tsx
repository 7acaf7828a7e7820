/*
 * Shows two notices about drawings: which click comes next while one is being placed, and how many
 * are hidden on the present timeframe, with a button to peek at them. Both read the
 * `DrawingManager` directly, which is no React state. They therefore subscribe to its content
 * changes and to the store values that the answers depend on, and read again in the render that
 * follows. Peeking is local to its button, which passes it on to the chart's controller.
 */
import { PenLine } from 'lucide-react'
import { useCallback, useEffect, useState, useSyncExternalStore } from 'react'
import { t } from '#app/i18n/i18n.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import type { DrawingManager } from '#chart/drawings/manager/DrawingManager.ts'
import { useChartSession, useHostedChart } from '#chart/host/HostedChart.ts'
import { replaySituationOf } from '#chart/host/replay/shownSession.ts'
import { useDrawingsStore } from '#state/drawings/DrawingsStore.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import './DrawingNotices.css'

interface GuideProgress {
  requiredPoints: number
  currentPoints: number
}

export function DrawingNotices({ manager, isActive }: { manager: DrawingManager; isActive: boolean }) {
  const { chartIndex } = useHostedChart()
  const isChoosingReplayStart = useAppStore((state) => replaySituationOf(chartIndex, state) === 'selecting')
  // Taking the notices away also unmounts the peek button, and its cleanup ends a peek that is
  // under way.
  if (isChoosingReplayStart) return null
  return (
    <>
      {isActive && <DrawingGuide manager={manager} />}
      <HiddenDrawingsNotice manager={manager} />
    </>
  )
}

/** The tools whose placement is not a count of clicks. */
const UNCOUNTED_HINT_KEYS: Record<string, string> = {
  brush: 'chartUi.drawingGuide.pressAndDrag',
  highlighter: 'chartUi.drawingGuide.pressAndDrag',
  path: 'chartUi.drawingGuide.doubleClickToFinish',
  polygon: 'chartUi.drawingGuide.returnToFinish',
  longPosition: 'chartUi.drawingGuide.clickToPlace',
  shortPosition: 'chartUi.drawingGuide.clickToPlace',
}

/** What is said instead to somebody who draws with a finger. */
const TOUCH_HINT_KEYS: Record<string, string> = {
  'chartUi.drawingGuide.clickToPlace': 'chartUi.drawingGuide.tapToPlace',
  'chartUi.drawingGuide.clickFirstPoint': 'chartUi.drawingGuide.tapFirstPoint',
  'chartUi.drawingGuide.clickNextPoint': 'chartUi.drawingGuide.tapNextPoint',
  'chartUi.drawingGuide.doubleClickToFinish': 'chartUi.drawingGuide.doubleTapToFinish',
}

/** Says which click comes next while a drawing is being placed. */
function DrawingGuide({ manager }: { manager: DrawingManager }) {
  // Called for its subscription: the texts come from the imported `t`, which by itself would not
  // render the guide again when the language changes.
  useI18n()
  const isOn = useDrawingsStore((state) => state.showDrawingGuide)
  // These two name what the guide's record depends on, which is a new one at every read.
  const uncountedHintKey = UNCOUNTED_HINT_KEYS[useDrawingsStore((state) => state.currentTool)]
  // The result is not used. A change in the number of confirmed points renders the guide again,
  // and the record below is then read afresh.
  useDrawingFact(manager, () => manager.getActiveDrawing()?.getConfirmedPointCount() ?? 0)
  const info = isOn ? manager.getDrawingGuideInfo() : null
  // A tool without a finite, positive number of points gets no guide, as neither the counter nor
  // the row of dots could be drawn for it.
  if (!info || !(info.requiredPoints > 0 && info.requiredPoints < Infinity)) return null
  const { toolName, requiredPoints, currentPoints } = info
  return (
    <div className="chart-notice drawing-guide" role="status">
      <Icon icon={PenLine} size="sm" />
      <strong>{toolName}</strong>
      {!uncountedHintKey && <span>{`${Math.min(currentPoints, requiredPoints)}/${requiredPoints}`}</span>}
      {!uncountedHintKey && requiredPoints > 1 && (
        <span className="drawing-guide__dots" aria-hidden>
          {Array.from({ length: requiredPoints }, (_, dot) => (
            <i key={dot} data-state={dot < currentPoints ? 'done' : dot === currentPoints ? 'active' : undefined} />
          ))}
        </span>
      )}
      <span>{uncountedHintKey ? hintText(uncountedHintKey) : drawingGuideHint(info)}</span>
    </div>
  )
}

/**
 * For a tool of three points, 0 placed asks for the first of 3, 1 placed asks for point 2, and 3
 * placed says done.
 */
function drawingGuideHint({ requiredPoints, currentPoints }: GuideProgress): string {
  // Checked before the single-point case, or a tool of one point would go on asking for its click
  // after it was placed.
  if (currentPoints >= requiredPoints) return t('chartUi.drawingGuide.done')
  if (requiredPoints === 1) return hintText('chartUi.drawingGuide.clickToPlace')
  if (currentPoints === 0) return hintText('chartUi.drawingGuide.clickFirstPoint', { points: requiredPoints })
  return hintText('chartUi.drawingGuide.clickNextPoint', { index: currentPoints + 1 })
}

/**
 * Asks for the pointer at every call, so a device that changes its main pointer gets the right
 * words at the next render. A key without a touch version, such as `pressAndDrag`, is used as it
 * is.
 */
function hintText(key: string, values?: Record<string, number>): string {
  const isFinger = matchMedia('(pointer: coarse)').matches
  return t(isFinger ? (TOUCH_HINT_KEYS[key] ?? key) : key, values)
}

/** Counts the drawings that belong to other timeframes. */
function HiddenDrawingsNotice({ manager }: { manager: DrawingManager }) {
  // This value and the next are not used either. They render the notice again when the timeframe
  // or the custom timeframes change, and the count is read anew.
  useChartSession((session) => session.timeframe)
  // A drawing outlives its timeframe, and then shows on all others.
  useAppStore((state) => state.customTimeframes)
  const count = useDrawingFact(manager, () => manager.countHiddenOnCurrentTimeframe())
  // At zero the button is unmounted, which ends its peek too.
  return count > 0 && <PeekButton count={count} />
}

function PeekButton({ count }: { count: number }) {
  useI18n()
  const { controller } = useHostedChart()
  const [isPeeking, setPeeking] = useState(false)
  // The peek lasts as long as the effect: a second click, another controller or the unmounting of
  // the button turns it off.
  useEffect(() => {
    if (!isPeeking) return undefined
    controller.setDrawingPeekHiddenOnTimeframe(true)
    return () => {
      // The controller may be disposed before this cleanup runs, and is then left alone.
      if (!controller.isDisposed) controller.setDrawingPeekHiddenOnTimeframe(false)
    }
  }, [controller, isPeeking])
  return (
    <button
      type="button"
      className="chart-notice hidden-drawings"
      aria-pressed={isPeeking}
      onClick={() => setPeeking(!isPeeking)}
    >
      {t('chartUi.drawing.hiddenOnTimeframe', { count })}
      <strong>{t(isPeeking ? 'chartUi.drawing.hiddenPeekOff' : 'chartUi.drawing.hiddenPeekOn')}</strong>
    </button>
  )
}

/**
 * `read` must return a primitive. React compares snapshots by identity, and an object built at
 * each read would look like a change every time and render without end. The memoized subscription
 * is renewed only for another manager.
 */
function useDrawingFact(manager: DrawingManager, read: () => number): number {
  return useSyncExternalStore(
    useCallback((listener: () => void) => manager.onDrawingContentChange(listener), [manager]),
    read,
  )
}
