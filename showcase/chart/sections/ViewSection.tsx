/*
 * Changes the scale, the zoom, the position and the size of the chart. Moves act on the viewport,
 * which is then drawn by an explicit render, whereas scale and inversion go through the chart's
 * own setters.
 */
import type { ChartViewport } from '#chart/engine/viewport/ChartViewport.ts'
import { Actions, Choice, Section, Toggle, type SectionProps } from '#showcase/chart/controls/controls.tsx'

const SCROLL_PX = 240
const ZOOM_STEPS = 6

/** The sizes of the chart's container. */
const SIZES = {
  fill: { width: '', height: '' },
  half: { width: '50%', height: '50%' },
  '1 px wide': { width: '1px', height: '' },
  none: { width: '0', height: '0' },
}

/**
 * Every size sets both width and height, so nothing of the previous size remains. An empty string
 * removes the inline value and leaves that side to the stylesheet.
 */
export function ViewSection({ chart }: SectionProps) {
  // Fetches the viewport on each call and renders after the change. Whatever `change` returns is
  // ignored.
  const move = (change: (viewport: ChartViewport) => unknown) => {
    change(chart.getViewport())
    chart.render()
  }
  const setCandleWidth = (width: string) =>
    move((viewport) => {
      // A chosen width passes the current end index along as the right edge, while 'default'
      // resets the view as a whole.
      if (width === 'default') viewport.resetView()
      else viewport.setRightEdgeWithCandleWidth(viewport.getEndIndex(), Number(width))
    })

  return (
    <Section title="View">
      <Choice
        name="scale"
        label="Scale"
        options={['linear', 'log', 'percent']}
        apply={(type) => chart.setScaleType(type)}
      />
      <Toggle name="invert" label="Inverted" apply={(invert) => chart.setInvertScale(invert)} />
      <Choice
        name="width"
        label="Candle width"
        options={['default', '1', '2', '3', '5', '12', '24']}
        apply={setCandleWidth}
      />
      <Choice
        name="size"
        label="Size"
        options={Object.keys(SIZES) as (keyof typeof SIZES)[]}
        apply={(size) => Object.assign(chart.getContext().container.style, SIZES[size])}
      />
      <Actions
        actions={{
          Earlier: () => move((viewport) => viewport.pan(SCROLL_PX)),
          // The sign sets the direction: positive pixels go to earlier bars, negative ones to
          // later bars.
          Later: () => move((viewport) => viewport.pan(-SCROLL_PX)),
          'Zoom out': () => move((viewport) => viewport.zoom(-ZOOM_STEPS)),
          'Zoom in': () => move((viewport) => viewport.zoom(ZOOM_STEPS)),
          'First bar': () => move((viewport) => viewport.scrollToEarliest()),
          'Last bar': () => move((viewport) => viewport.scrollToLatest()),
        }}
      />
    </Section>
  )
}
