/*
 * Keeps lesson drawings as plain data and hands one out by lesson id. Each entry is a function
 * that takes the translator, so words are looked up when a figure is asked for, and every call
 * builds a new object. Coordinates are units of one shared drawing space, with y growing
 * downwards, so a higher price has a smaller y.
 */
import type { Translate } from '#app/i18n/i18n.ts'

/** The drawing space of a figure. Its box on the page keeps these proportions. */
export const FIGURE_WIDTH = 280
/**
 * The coordinates below are written out against this size. Changing it shifts and stretches the
 * figures instead of giving them more room.
 */
export const FIGURE_HEIGHT = 130

/** The names of colours. `LessonIllustration.css` has a tone for each. */
export type FigureColor = 'up' | 'down' | 'muted' | 'strong' | 'accent'

/**
 * `x` and `y` are the top left corner. A zone with x 8 and w 264 ends at 272, which leaves 8 units
 * free on both sides of the width of 280.
 */
interface Box {
  x: number
  y: number
  w: number
  h: number
  color: FigureColor
}

/** A drawing as data, for a lesson that has no animated one. */
export interface LessonFigure {
  zones?: readonly Box[]
  /**
   * Neighbouring points are joined in their order, so a line needs at least two to show.
   */
  lines?: readonly { points: readonly (readonly [x: number, y: number])[]; color: FigureColor; dashed?: boolean }[]
  bars?: readonly Box[]
  candles?: readonly {
    cx: number
    bodyWidth?: number
    /**
     * Picks the look of the candle by itself. The data holds no open or close price to derive it
     * from, so it has to agree with the neighbours by hand.
     */
    side: 'up' | 'down'
    /**
     * The upper end of the wick, and so the smaller number of the two: 24 against a `lowY` of 104
     * gives a wick 80 units long.
     */
    highY: number
    lowY: number
    /**
     * The upper edge of the body, whichever side the candle has. The body reaches down from here
     * by `bodyH`.
     */
    bodyTop: number
    bodyH: number
  }[]
  /**
   * A dot isn't tied to a line, so its place is worked out by hand. In 'start-4' the line rises 57
   * units over 228, or 0.25 per unit; 100 units after its start at y 102 it stands at 77, where
   * the second dot is. Moving the line means moving the dot too.
   */
  dots?: readonly { x: number; y: number; color: FigureColor }[]
  /**
   * `anchor` tells which part of the text stands at `x`; without it, that is the middle.
   */
  labels?: readonly { x: number; y: number; text: string; color: FigureColor; anchor?: 'start' | 'middle' | 'end' }[]
}

/** Candles that rise and fall a little, each `step` from the one before. */
function sampleCandles(firstX: number, step: number, middles: readonly number[]): NonNullable<LessonFigure['candles']> {
  // `middles` are heights in the drawing, so a middle that is smaller than the one before means a
  // rise. An equal one counts as up, and so does the first, which is compared with itself. With a
  // `firstX` of 42, a `step` of 16 and middles 96, 90, 94, the candles stand at 42, 58 and 74 and
  // are up, up and down; the first has its wick from 85 to 107 and its body from 90 to 102.
  return middles.map((middle, index) => ({
    cx: firstX + index * step,
    bodyWidth: 8,
    side: middle <= (middles[index - 1] ?? middle) ? 'up' : 'down',
    highY: middle - 11,
    lowY: middle + 11,
    bodyTop: middle - 6,
    bodyH: 12,
  }))
}

/** By the lesson's id. */
const FIGURES: Record<string, (t: Translate) => LessonFigure> = {
  'start-1': (t) => ({
    zones: [
      { x: 8, y: 8, w: 264, h: 18, color: 'muted' },
      { x: 8, y: 30, w: 14, h: 92, color: 'muted' },
      { x: 194, y: 30, w: 78, h: 92, color: 'muted' },
    ],
    candles: sampleCandles(42, 16, [96, 90, 94, 84, 76, 80, 70, 62, 66]),
    labels: [
      { x: 140, y: 17, text: t('eduPanel.figure.toolbar'), color: 'muted' },
      { x: 42, y: 44, text: t('eduPanel.figure.chart'), color: 'strong', anchor: 'start' },
      { x: 233, y: 65, text: t('eduPanel.figure.panel'), color: 'muted' },
    ],
  }),
  'start-2': (t) => ({
    lines: [
      {
        points: [
          [8, 62],
          [222, 62],
        ],
        color: 'accent',
        dashed: true,
      },
      {
        points: [
          [114, 8],
          [114, 108],
        ],
        color: 'accent',
        dashed: true,
      },
    ],
    candles: sampleCandles(18, 16, [92, 84, 88, 78, 70, 74, 62, 52, 58, 48, 40, 44, 34]),
    labels: [
      { x: 228, y: 62, text: t('eduPanel.figure.price'), color: 'accent', anchor: 'start' },
      { x: 114, y: 117, text: t('eduPanel.figure.time'), color: 'accent' },
    ],
  }),
  'start-3': (t) => ({
    zones: [{ x: 8, y: 28, w: 108, h: 22, color: 'accent' }],
    bars: [
      { x: 16, y: 11, w: 36, h: 4, color: 'muted' },
      { x: 16, y: 37, w: 44, h: 4, color: 'strong' },
      { x: 16, y: 63, w: 30, h: 4, color: 'muted' },
      { x: 16, y: 89, w: 40, h: 4, color: 'muted' },
    ],
    candles: sampleCandles(148, 16, [84, 76, 80, 70, 62, 66, 54, 46]),
    labels: [
      { x: 110, y: 13, text: '+0.35%', color: 'up', anchor: 'end' },
      { x: 110, y: 39, text: '+1.25%', color: 'up', anchor: 'end' },
      { x: 110, y: 65, text: '−0.80%', color: 'down', anchor: 'end' },
      { x: 110, y: 91, text: '+0.10%', color: 'up', anchor: 'end' },
      { x: 204, y: 117, text: t('eduPanel.figure.chartFollows'), color: 'strong' },
    ],
  }),
  'start-4': (t) => ({
    lines: [
      {
        points: [
          [36, 102],
          [264, 45],
        ],
        color: 'accent',
      },
    ],
    candles: sampleCandles(36, 20, [91, 76, 62, 58, 63, 66, 52, 42, 36, 43, 38]),
    dots: [
      { x: 36, y: 102, color: 'accent' },
      { x: 136, y: 77, color: 'accent' },
    ],
    labels: [
      { x: 36, y: 118, text: t('eduPanel.figure.firstPoint'), color: 'muted' },
      { x: 150, y: 96, text: t('eduPanel.figure.secondPoint'), color: 'muted', anchor: 'start' },
    ],
  }),
  'start-5': (t) => ({
    lines: [
      {
        points: [
          [8, 45],
          [272, 45],
        ],
        color: 'muted',
        dashed: true,
      },
      {
        points: [
          [12, 104],
          [44, 86],
          [72, 94],
          [104, 72],
          [132, 80],
          [170, 45],
          [196, 30],
          [228, 52],
          [268, 22],
        ],
        color: 'strong',
      },
    ],
    dots: [{ x: 170, y: 45, color: 'accent' }],
    labels: [
      { x: 8, y: 35, text: t('eduPanel.figure.yourPrice'), color: 'muted', anchor: 'start' },
      { x: 180, y: 66, text: t('eduPanel.figure.alertComes'), color: 'accent', anchor: 'start' },
    ],
  }),
  'start-6': (t) => ({
    zones: [{ x: 156, y: 8, w: 116, h: 96, color: 'muted' }],
    lines: [
      {
        points: [
          [156, 8],
          [156, 104],
        ],
        color: 'accent',
      },
    ],
    candles: sampleCandles(20, 16, [88, 80, 84, 72, 64, 70, 58, 48]),
    labels: [
      { x: 78, y: 118, text: t('eduPanel.figure.shown'), color: 'muted' },
      { x: 214, y: 65, text: t('eduPanel.figure.hidden'), color: 'strong' },
    ],
  }),
  'long-candles': (t) => ({
    candles: [
      { cx: 40, side: 'down', highY: 72, lowY: 100, bodyTop: 78, bodyH: 16 },
      { cx: 66, side: 'up', highY: 74, lowY: 102, bodyTop: 80, bodyH: 15 },
      { cx: 92, side: 'down', highY: 76, lowY: 106, bodyTop: 82, bodyH: 17 },
      { cx: 118, side: 'up', highY: 78, lowY: 104, bodyTop: 84, bodyH: 14 },
      { cx: 152, side: 'up', highY: 24, lowY: 104, bodyTop: 28, bodyH: 70 },
    ],
    labels: [
      { x: 79, y: 120, text: t('eduPanel.figure.usual'), color: 'muted' },
      { x: 172, y: 62, text: t('eduPanel.figure.twice'), color: 'strong', anchor: 'start' },
    ],
  }),
}

/**
 * Undefined when the lesson has no entry. The own-key check keeps an id such as 'toString' from
 * reaching a method that the object inherits, which would then be called as if it built a figure.
 */
export function lessonFigureFor(lessonId: string, t: Translate): LessonFigure | undefined {
  return Object.hasOwn(FIGURES, lessonId) ? FIGURES[lessonId]!(t) : undefined
}
