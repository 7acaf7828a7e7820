import type { HTMLAttributes } from 'react'
import { useTimeframeLabel } from '#app/i18n/useTimeframeLabel.ts'
import { isFocusReachedByKey } from '#app/kit/interaction/newestInput.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { useChartInstrumentTitle } from '#state/workspace/replay/useTrainingBlindStore.ts'
import { chartIdOf } from '#state/workspace/sessions/ChartSession.ts'
import './chartStop.css'

const CLASS_NAME = 'chart-stop'
/** `chartStop.css` knows it too. */
const QUIET = 'data-quiet-focus'

/**
 * Props for the element around a chart. The active chart is a tab stop, named after what it shows. With the role of an
 * application, a screen reader leaves the arrow keys and letters to the chart.
 */
export function useChartStop(chartIndex: number, isActive: boolean): HTMLAttributes<HTMLElement> {
  const labelOf = useTimeframeLabel()
  const titleOf = useChartInstrumentTitle(chartIndex)
  const symbol = useAppStore((state) => state.getChartSession(chartIdOf(chartIndex)).symbol)
  const timeframe = useAppStore((state) => state.getChartSession(chartIdOf(chartIndex)).timeframe)
  const { title, subtitle } = symbol ? titleOf(symbol) : {}
  return {
    className: CLASS_NAME,
    role: 'application',
    'aria-label': [title, subtitle, labelOf(timeframe)].filter(Boolean).join(' · '),
    tabIndex: isActive ? 0 : -1,
  }
}

/** For a user of the mouse. The chart shows its ring only when a key has brought the focus there. */
export function focusWithoutRing(stop: HTMLElement): void {
  stop.focus({ preventScroll: true })
  stop.toggleAttribute(QUIET, true)
}

/** Whether the chart has the focus, or had it until now, from a user of the mouse. */
export function hasQuietFocus(stop: HTMLElement): boolean {
  return stop.hasAttribute(QUIET)
}

export function focusActiveChart(): void {
  const stop = document.querySelector<HTMLElement>(`.${CLASS_NAME}[tabindex="0"]`)
  if (!stop) return
  if (isFocusReachedByKey()) stop.focus({ preventScroll: true })
  else focusWithoutRing(stop)
}
