// The colours of a candle block. The legend takes them as style variables, the canvas as values.
import type { AnswerKlineData } from '#packages/core/agent/blocks/answerData.ts'

export type KlineTone = AnswerKlineData['series'][number]['tone']

const PALETTE = ['dataviz-gold', 'dataviz-cyan', 'dataviz-fuchsia', 'accent', 'fg-muted']

const TONE_NAMES: Record<KlineTone, string> = {
  mine: 'dataviz-gold',
  plan: 'dataviz-cyan',
  target: 'dataviz-fuchsia',
  stop: 'warning',
  muted: 'fg-muted',
  accent: 'accent',
  up: 'price-up',
  down: 'price-down',
}

export interface KlineColors extends Record<KlineTone, string> {
  fg: string
  /** Told apart by nothing but their order. */
  series: string[]
  onSolid: string
  subtle: string
  /** What the canvas lies on. */
  ground: string
}

export function readKlineColors(canvas: HTMLCanvasElement): KlineColors {
  const style = getComputedStyle(canvas)
  const read = (name: string, fallback: string) => style.getPropertyValue(`--ks-ds-s-${name}`).trim() || fallback
  const fg = read('fg-default', style.color)
  const tones = Object.fromEntries(Object.entries(TONE_NAMES).map(([tone, name]) => [tone, read(name, fg)]))
  const ground = read('bg-default', fg)
  return {
    ...(tones as Record<KlineTone, string>),
    fg,
    series: PALETTE.map((name) => read(name, fg)),
    onSolid: read('fg-on-accent', ground),
    subtle: read('fg-subtle', fg),
    ground,
  }
}

/** The place in the palette of a series that has no colour of its own. */
export function paletteIndexOf(series: number): number {
  return series % PALETTE.length
}

export function legendColor(tone: KlineTone, palette?: number): string {
  return `var(--ks-ds-s-${palette === undefined ? TONE_NAMES[tone] : PALETTE[palette]})`
}
