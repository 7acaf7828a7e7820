/*
 * Times a full redraw of the candle block on a real canvas against a replay of the same drawing
 * calls. One large input is built once, and a first run of drawKlineCanvas goes into a recorder,
 * which yields `drawAgain`. That recording must come before the comparison and borrows the
 * canvas's `getContext` for a single call. Both sides then paint the same surface and end with the
 * same pixel read, so layout and the reading of colours weigh on the subject alone.
 */
import { bound, sampleBars } from '#agent/answers/blocks/blocks.testing.ts'
import { applyTheme } from '#app/kit/theme/applyTheme.ts'
import '#app/kit/theme/theme.css'
import { recordDrawing } from '#chart/engine/frames/recordDrawing.testing.ts'
import type { Surface } from '#chart/engine/frames/Surface.ts'
import { compareSpeed } from '#tools/testing/compareSpeed.ts'
import { drawKlineCanvas } from './drawKlineCanvas.ts'
import type { KlineTone } from './klineColors.ts'
import type { KlineCanvasInput } from './layoutKlineWindow.ts'
import { normalizeKlineOverlay } from './normalizeKlineOverlay.ts'

const TONES: KlineTone[] = ['mine', 'plan', 'stop', 'target', 'muted', 'accent', 'up', 'down']
const bars = sampleBars(90)
const tone = (index: number) => TONES[index % TONES.length]!
/**
 * Steps of 7 scatter neighbours over the bars: with 90 bars, index 12 gives bar 84 and index 13
 * gives 91 % 90 = 1. As 7 and 90 share no factor, 90 calls in a row hit each bar once.
 */
const barAt = (index: number) => bars[(index * 7) % bars.length]!
const many = <Item,>(length: number, itemAt: (index: number) => Item) =>
  Array.from({ length }, (_, index) => itemAt(index))

/** As much of everything as a block may hold. */
const input: KlineCanvasInput = {
  series: bars.map((bar) => ({ ...bar, volume: 0 })),
  seriesLines: many(32, (index) => ({
    name: `Line ${index}`,
    tone: tone(index),
    values: bars.map(({ close }) => close + index / 4),
  })),
  overlay: normalizeKlineOverlay({
    lines: many(200, (index) => ({ price: bound(80 + index / 5), label: `Level ${index}`, tone: tone(index) })),
    zones: many(100, (index) => ({
      low: bound(80 + index / 4),
      high: bound(81 + index / 4),
      tone: tone(index),
      from: barAt(index).time,
    })),
    marks: many(500, (index) => ({
      time: barAt(index).time,
      side: index % 2 ? 'above' : 'below',
      tone: tone(index),
      label: `M${index}`,
    })),
    labels: many(200, (index) => ({
      time: barAt(index).time,
      price: bound(barAt(index).high + (index % 9)),
      text: `Label ${index}`,
      tone: tone(index),
    })),
    paths: many(100, (path) => ({
      tone: tone(path),
      arrow: true,
      points: many(40, (index) => ({ time: bars[index * 2]!.time, price: bound(bars[index * 2]!.close + path / 9) })),
    })),
  }),
  bars: 90,
  decimals: 2,
  tickLabel: (time) => new Date(time).toISOString().slice(5, 10),
}

applyTheme('classic-dark')
const canvas = document.body.appendChild(document.createElement('canvas'))
Object.assign(canvas.style, { width: '800px', height: '400px', display: 'block' })
const surface = canvas.getContext('2d')!

const drawAgain = recordDrawing(surface as Surface, (recorder) => {
  const getContext = canvas.getContext.bind(canvas)
  // drawKlineCanvas asks the canvas for its context, so the recorder has to be slipped in here.
  // The bound original goes back right after, or the subject would draw into the recorder.
  canvas.getContext = (() => recorder) as unknown as typeof canvas.getContext
  drawKlineCanvas(canvas, input)
  canvas.getContext = getContext
})

/** Reading a pixel makes the browser finish the drawing. */
const finish = () => surface.getImageData(0, 0, 1, 1).data[0]

await compareSpeed({
  name: 'the candle block draws 90 bars, 32 series and a full overlay, against the same shapes from a ready list',
  goal: 1.5,
  subject() {
    drawKlineCanvas(canvas, input)
    return finish()
  },
  baseline() {
    drawAgain()
    return finish()
  },
})
