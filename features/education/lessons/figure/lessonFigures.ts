import type { Translate } from '#app/i18n/i18n.ts'

/** The drawing space of a figure. Its box on the page keeps these proportions. */
export const FIGURE_WIDTH = 280
export const FIGURE_HEIGHT = 130

/** The names of colours. `LessonIllustration.css` has a tone for each. */
export type FigureColor = 'up' | 'down' | 'muted' | 'strong' | 'accent'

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
  lines?: readonly { points: readonly (readonly [x: number, y: number])[]; color: FigureColor; dashed?: boolean }[]
  bars?: readonly Box[]
  candles?: readonly {
    cx: number
    bodyWidth?: number
    side: 'up' | 'down'
    highY: number
    lowY: number
    bodyTop: number
    bodyH: number
  }[]
  dots?: readonly { x: number; y: number; color: FigureColor }[]
  labels?: readonly { x: number; y: number; text: string; color: FigureColor; anchor?: 'start' | 'middle' | 'end' }[]
}

/** By the lesson's id. */
const FIGURES: Record<string, (t: Translate) => LessonFigure> = {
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

export function lessonFigureFor(lessonId: string, t: Translate): LessonFigure | undefined {
  return Object.hasOwn(FIGURES, lessonId) ? FIGURES[lessonId]!(t) : undefined
}
