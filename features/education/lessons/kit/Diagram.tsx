// What the animated drawings of all lessons share. A drawing is 280 units wide; its words keep 8 units from both sides.
// With `animate` off, everything stands in its place at once.
import type { CSSProperties, SVGProps } from 'react'

export interface DiagramProps extends SVGProps<SVGSVGElement> {
  animate?: boolean
}

/** Each element has one of these roles. */
export const DIAGRAM_COLORS = {
  up: 'var(--ks-ds-s-price-up)',
  down: 'var(--ks-ds-s-price-down)',
  /** Lines and words that point something out. */
  annotation: 'var(--ks-ds-s-fg-muted)',
  /** The sentence that sums up, and the price line. */
  caption: 'var(--ks-ds-s-fg-default)',
  /** Outlines around bodies. */
  highlight: 'var(--ks-ds-s-fg-default)',
  divider: 'var(--ks-ds-s-border-strong)',
  /** The line of an indicator, and the slower or second one beside it. */
  line: 'var(--ks-ds-s-dataviz-gold)',
  secondLine: 'var(--ks-ds-s-dataviz-cyan)',
  thirdLine: 'var(--ks-ds-s-dataviz-fuchsia)',
  upTint: 'var(--ks-ds-s-price-up-bg)',
  downTint: 'var(--ks-ds-s-price-down-bg)',
  /** The one event that the lesson is about. */
  accent: 'var(--edu-accent, var(--ks-ds-s-accent-on-tint))',
  warning: 'var(--ks-ds-s-warning-muted)',
  warningLine: 'var(--edu-warn, var(--ks-ds-s-warning))',
} as const

/** Small type needs a stronger shade than lines and bodies. */
const TYPE_COLORS: Record<string, string> = {
  [DIAGRAM_COLORS.up]: 'var(--ks-ds-s-price-up-text)',
  [DIAGRAM_COLORS.down]: 'var(--ks-ds-s-price-down-text)',
  'var(--ks-ds-s-warning)': 'var(--ks-ds-s-warning-text)',
}

/** The colour of words that belong to something of this colour. */
export const typeColorOf = (color: string) => TYPE_COLORS[color] ?? color

/** An element ends at its own opacity, since the last keyframe names none. */
const ANIMATION_RULES = `
.edu-svg-fade { animation: edu-svg-fadein 0.5s ease both }
.edu-svg-grow { animation: edu-svg-grow 0.4s ease-out both; transform-box: fill-box; transform-origin: center bottom }
@keyframes edu-svg-fadein { from { opacity: 0 } }
@keyframes edu-svg-grow { from { transform: scaleY(0) } }
@keyframes edu-svg-draw { from { stroke-dashoffset: var(--dash-len) } to { stroke-dashoffset: 0 } }
@keyframes edu-svg-blink { 0%, 100% { opacity: 0.3; transform: scale(1) } 50% { opacity: 1; transform: scale(1.6) } }
`

/** The frame of every drawing. It brings the rules of motion along, so a drawing moves wherever it is shown. */
export function Diagram({ unitsHigh = 130, children, ...rest }: SVGProps<SVGSVGElement> & { unitsHigh?: 130 | 160 }) {
  return (
    <svg viewBox={`0 0 280 ${unitsHigh}`} fontSize={10.5} textRendering="geometricPrecision" {...rest}>
      <style>{ANIMATION_RULES}</style>
      {children}
    </svg>
  )
}

/** A delay in seconds, or as text with a unit. */
export type Delay = number | string

const timeOf = (delay: Delay) => (typeof delay === 'number' ? `${delay}s` : delay)

interface Motion {
  className?: string
  style?: CSSProperties
}

/** For an element that appears in its place. */
export function fadeIn(animate: boolean | undefined, delay: Delay): Motion {
  return animate ? { className: 'edu-svg-fade', style: { animationDelay: timeOf(delay) } } : {}
}

/** For an element that grows upwards from its foot, or from the given point of the drawing. */
export function growUp(animate: boolean | undefined, delay: Delay, origin?: { x: number; y: number }): Motion {
  if (!animate) return {}
  const from = origin && { transformBox: 'view-box' as const, transformOrigin: `${origin.x}px ${origin.y}px` }
  return { className: 'edu-svg-grow', style: { animationDelay: timeOf(delay), ...from } }
}

/** For a stroke that is drawn from its first point on. `length` is at least that of the stroke. */
export function drawStroke(animate: boolean | undefined, delay: Delay, duration = '1.2s', length = 600) {
  if (!animate) return {}
  const style = { '--dash-len': length, animation: `edu-svg-draw ${duration} ease ${timeOf(delay)} both` }
  return { strokeDasharray: length, style: style as CSSProperties }
}
