/*
 * Drives the chart the way code around it would: scrolling to a bar, moving a replay cursor,
 * following another chart's range or crosshair, and picking a range. Outcomes go to the shared
 * reports, where the reports section shows them. The replay cursor lives in a ref, as no markup
 * here depends on it.
 */
import { useRef } from 'react'
import type { PatternDirection } from '#chart/engine/highlights/highlights.ts'
import type { BarRange } from '#chart/engine/input/range/BarRange.ts'
import { Actions, Section, Toggle, type SectionProps } from '#showcase/chart/controls/controls.tsx'
import { NONE, report } from './ReportsSection.tsx'

const RANGE_OWNER = 'test page'
const REPLAY_STEP_BARS = 10

/** What callers outside the chart ask of it. The "other chart" shows the window before this one's. */
export function NavigationSection({ chart }: SectionProps) {
  const viewport = chart.getViewport()
  const replayCursor = useRef<number>(undefined)
  // Read on each call, so it follows the view as it is when a button is pressed.
  const middleBar = () => (viewport.getVisibleRange().start + viewport.getVisibleRange().end) >> 1
  const flash = (direction: PatternDirection) => () => chart.flashArrowAtIndex(middleBar(), direction)

  function stepReplay(): void {
    // The first step starts from the middle of the view, later ones from the last cursor: a middle
    // of 150 gives 160, then 170.
    replayCursor.current = (replayCursor.current ?? middleBar()) + REPLAY_STEP_BARS
    report({ 'Replay cursor': `${replayCursor.current}, ${chart.placeReplayCursor(replayCursor.current, true)}` })
    chart.setPatternCircleHighlight({ index: replayCursor.current, color: chart.getContext().theme.colors.highlight })
  }

  function applyOtherRange(): void {
    const { startIndex, endIndex, startTime } = viewport.getRange()
    // Goes back by one window's width: for bars 200 to 300 the other start is 2 * 200 - 300 = 100,
    // and its end is this window's start.
    chart.setExternalRangeByTime(viewport.indexToTime(2 * startIndex - endIndex), startTime)
  }

  function clearAll(): void {
    // Forgetting the cursor makes the next replay step start from the middle of the view again.
    replayCursor.current = undefined
    // The owner must be the name that `beginRangeSelection` was given.
    chart.cancelRangeSelection(RANGE_OWNER)
    chart.clearRangeSelectionHighlightIfOwned(RANGE_OWNER)
    chart.clearPatternEnhancements()
    chart.clearExternalCrosshair()
    report({ 'Picked range': NONE, 'Replay cursor': NONE })
  }

  return (
    <Section title="Navigation">
      <Toggle
        name="landscape"
        label="Forced landscape"
        apply={(isOn) => document.querySelector('.chart-page')?.setAttribute('data-forced-landscape', String(isOn))}
      />
      <Actions
        actions={{
          'Centre a bar': () => chart.scrollToIndex(viewport.getAllCandles().length >> 1),
          'Replay step': stepReplay,
          'Other range': applyOtherRange,
          'Other crosshair': () => chart.setExternalCrosshairByTime(viewport.indexToTime(middleBar())),
          'Flash bullish': flash('bullish'),
          'Flash bearish': flash('bearish'),
          'Pick a range': () => chart.beginRangeSelection(reportRange, RANGE_OWNER),
          'Clear pointers': clearAll,
        }}
      />
    </Section>
  )
}

/**
 * Called with null when there is no range to report, which puts the placeholder back.
 */
function reportRange(range: BarRange | null): void {
  report({ 'Picked range': range ? `${range.barCount} bars, ${range.changePercent.toFixed(2)} %` : NONE })
}
