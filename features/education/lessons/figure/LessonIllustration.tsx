/*
 * Draws the still figure of a lesson out of plain HTML elements. The data comes from a lookup by
 * lesson id, and its coordinates become percentages of the frame, so a figure scales with the
 * width it gets. Zones, lines, bars, candles, dots and labels follow one another in the markup,
 * and their delays grow with their position in each list.
 */
import type { CSSProperties } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { FIGURE_HEIGHT, FIGURE_WIDTH, lessonFigureFor, type FigureColor, type LessonFigure } from './lessonFigures.ts'
import './LessonIllustration.css'

/**
 * In drawing units, for candles that name no width of their own, such as those of 'long-candles'.
 */
const DEFAULT_BODY_WIDTH = 16

interface LessonIllustrationProps {
  lessonId: string
  title: string
  /**
   * Switches only the `data-animated` attribute. The delays stand in the inline styles either way.
   */
  animate?: boolean
}

/** Draws a lesson's figure from its data. */
export function LessonIllustration({ lessonId, title, animate = true }: LessonIllustrationProps) {
  const { t } = useI18n()
  // Undefined for an id without a figure. The frame is then still rendered, empty and marked
  // `data-missing`, so the layout keeps its space.
  const figure = lessonFigureFor(lessonId, t)
  return (
    <figure
      role="img"
      className="lesson-figure"
      aria-label={title}
      data-lesson-id={lessonId}
      data-missing={figure ? undefined : 'true'}
      data-animated={figure && animate ? '' : undefined}
      style={{ aspectRatio: `${FIGURE_WIDTH} / ${FIGURE_HEIGHT}` }}
    >
      {figure && <Elements {...figure} />}
    </figure>
  )
}

/**
 * Missing lists count as empty. A candle's wick is at least 1 unit high and its body at least 1.2,
 * so a flat candle stays visible.
 */
function Elements({ zones = [], lines = [], bars = [], candles = [], dots = [], labels = [] }: LessonFigure) {
  // Cuts each line into straight pieces, as one element can show only one. `slice(1)` shifts the
  // index by one, so `points[index]` is the point before `to`: 9 points give 8 pieces, and a
  // single point gives none. The flat list lets delays run on from one line to the next.
  const segments = lines.flatMap(({ points, color, dashed }) =>
    points.slice(1).map((to, index) => ({ from: points[index]!, to, color, dashed })),
  )
  return (
    <>
      <div className="lesson-figure__grid" aria-hidden>
        {[20, 40, 60, 80].map((top) => (
          <i key={top} style={{ top: `${top}%` }} />
        ))}
      </div>
      {zones.map(({ x, y, w, h, color }, i) => (
        <i key={`zone${i}`} className={figureToneClass('zone', color)} style={boxStyle(x, y, w, h, 0.08 * i)} />
      ))}
      {segments.map(({ from, to, color, dashed }, i) => (
        <i
          key={`line${i}`}
          className={figureToneClass('line', color)}
          data-dashed={dashed ? '' : undefined}
          style={segmentStyle(from, to, 0.04 * i)}
        />
      ))}
      {bars.map(({ x, y, w, h, color }, i) => (
        <i key={`bar${i}`} className={figureToneClass('bar', color)} style={boxStyle(x, y, w, h, 0.05 * i)} />
      ))}
      {candles.map(({ cx, bodyWidth = DEFAULT_BODY_WIDTH, side, highY, lowY, bodyTop, bodyH }, i) => (
        <i
          key={`candle${i}`}
          className={`lesson-figure__candle lesson-figure__candle--${side}`}
          data-side={side}
          style={boxStyle(cx - bodyWidth / 2, 0, bodyWidth, FIGURE_HEIGHT, 0.08 * i)}
        >
          <i style={verticalStyle(highY, Math.max(1, lowY - highY))} />
          <i style={verticalStyle(bodyTop, Math.max(1.2, bodyH))} />
        </i>
      ))}
      {dots.map(({ x, y, color }, i) => (
        <i key={`dot${i}`} className={figureToneClass('dot', color)} style={pointStyle(x, y, 0.1 + 0.06 * i)} />
      ))}
      {labels.map(({ x, y, text, color, anchor = 'middle' }, i) => (
        <span
          key={`label${i}`}
          className={`${figureToneClass('label', color)} lesson-figure__label--${anchor}`}
          style={pointStyle(x, y, 0.35 + 0.05 * i)}
        >
          {text}
        </span>
      ))}
    </>
  )
}

function figureToneClass(kind: string, color: FigureColor): string {
  return `lesson-figure__${kind} lesson-figure--${color}`
}

function figurePercent(quantity: number, whole: number): string {
  return `${(quantity / whole) * 100}%`
}

function pointStyle(x: number, y: number, delay: number): CSSProperties {
  return {
    left: figurePercent(x, FIGURE_WIDTH),
    top: figurePercent(y, FIGURE_HEIGHT),
    animationDelay: `${delay}s`,
  }
}

/**
 * Also places a candle's wick and body. Their percentages refer to the candle's own box, which
 * must therefore span the full figure height.
 */
function verticalStyle(y: number, height: number): CSSProperties {
  return { top: figurePercent(y, FIGURE_HEIGHT), height: figurePercent(height, FIGURE_HEIGHT) }
}

function boxStyle(x: number, y: number, w: number, h: number, delay: number): CSSProperties {
  return { ...pointStyle(x, y, delay), ...verticalStyle(y, h), width: figurePercent(w, FIGURE_WIDTH) }
}

/** A thin bar that is turned about its start. */
function segmentStyle(from: readonly [number, number], to: readonly [number, number], delay: number): CSSProperties {
  // The length is a share of the figure's width even for a steep piece, because the element is
  // turned only after it is sized. This holds while the frame keeps its proportions, which make a
  // unit equally long both ways. From [114, 8] to [114, 108] the length is 100, so the width is
  // about 35.7% and the turn a quarter circle, downwards as y grows.
  const [dx, dy] = [to[0] - from[0], to[1] - from[1]]
  return {
    ...pointStyle(from[0], from[1], delay),
    width: figurePercent(Math.hypot(dx, dy), FIGURE_WIDTH),
    rotate: `${Math.atan2(dy, dx)}rad`,
  }
}
