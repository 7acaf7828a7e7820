/*
 * Labels the value axis of a script's panel at round steps of 1, 2 or 5 times a power of ten.
 */
import { beginAxisLabels, labelsWithin, type PanelScale } from '#chart/engine/panels/drawSubPanelYAxis.ts'
import type { Pane } from '#chart/indicators/scripts/Pane.ts'

const INTERVALS = 4
/** CSS px. In a low panel every second label is left out. */
const MIN_LABEL_DISTANCE = 16

export function drawSubPanelYAxis({ context, ctx, scale }: Pane): void {
  if (!scale) return
  const x = beginAxisLabels(context)
  for (const { text, y } of scriptAxisLabels(scale)) ctx.fillText(text, x, Math.round(y))
}

export function scriptAxisLabels(scale: PanelScale): { text: string; y: number }[] {
  const { min, max, height } = scale
  const rough = (max - min) / INTERVALS
  // Written as a negation so that NaN is refused along with empty and infinite ranges.
  if (!(rough > 0 && rough < Infinity)) return []
  const magnitude = 10 ** Math.floor(Math.log10(rough))
  const share = rough / magnitude
  // A range of 0 to 90 gives 22.5, a share of 2.25 and a step of 20; in a panel 60 px high that is
  // 13 px, so it doubles to 40.
  let step = magnitude * (share < 1.5 ? 1 : share < 3.5 ? 2 : share < 7.5 ? 5 : 10)
  if ((step / (max - min)) * height < MIN_LABEL_DISTANCE) step *= 2
  const values = Array.from({ length: 2 * INTERVALS }, (_, k) => (Math.ceil(min / step) + k) * step)
  return labelsWithin(scale, values, decimalsOf(step))
}

function decimalsOf(step: number): number {
  // The small addend keeps rounding in the logarithm from adding a decimal at exact powers of ten.
  const needed = -Math.floor(Math.log10(step) + 1e-9)
  return Math.min(20, Math.max(0, needed, Math.min(4, needed + 1)))
}
