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

const FIGURES: Record<string, (t: Translate) => LessonFigure> = {}

export function lessonFigureFor(lessonId: string, t: Translate): LessonFigure | undefined {
  return Object.hasOwn(FIGURES, lessonId) ? FIGURES[lessonId]!(t) : undefined
}
