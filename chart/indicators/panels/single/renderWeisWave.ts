/*
 * Draws volume bars coloured by wave direction and writes compact amounts past the bars that end a
 * wave. The bar step and the style flags first settle which labels are shown, because the room
 * kept for them narrows the band that the scale maps to. Bars are drawn next, and labels are then
 * placed from the newest bar to the oldest and painted last, over the bars. Placement and painting
 * share the context, whose font must be set before text is measured.
 */
import { formatCompactAmount } from '#app/i18n/numbers/magnitudes.ts'
import { measureTextCached } from '#chart/engine/frames/measureTextCached.ts'
import { innerBand, scaleOn, type Panel } from '#chart/indicators/panels/Panel.ts'
import { histogramColors, inkPair, positiveReader } from '#chart/indicators/panels/primitives/barRules.ts'
import { drawBars, type Bars } from '#chart/indicators/panels/primitives/drawBars.ts'
import { LABEL_SIZE, setLabelFont } from '#chart/indicators/panels/primitives/levels.ts'
import { extremesOf, type ValueToY } from '#chart/indicators/strokes/scales/panelScales.ts'
import { valueAt } from '#chart/indicators/strokes/seriesValues.ts'
import { clamp } from '#packages/core/math/clamp.ts'

/** CSS px. With bars closer than `minBarStep` there are no labels, and no room is kept for them. */
const LABELS = { minBarStep: 6, volumeRoom: 15, effortRoom: 28, gap: 3, lineStep: 13, haloWidth: 3 }

interface Shown {
  volume: boolean
  effort: boolean
}

/** `x` is its middle, `y` its edge towards the bar. */
interface Label {
  text: string
  color: string
  x: number
  y: number
  width: number
}

/** The running volume of each wave, and its totals beyond the last bar of a completed one. */
export function renderWeisWave(panel: Panel): void {
  const { volume, dir } = panel.values
  const { max } = extremesOf([volume], panel.range)
  // A panel without directions, or without a positive volume in view, stays empty; a `max` of 0
  // would also leave the scale no height.
  if (!dir || max <= 0) return
  const shown = shownLabels(panel)
  // The larger room applies as soon as effort is shown, even when the volume label is off.
  const room = shown.effort ? LABELS.effortRoom : shown.volume ? LABELS.volumeRoom : 0
  const yOf = scaleOn(panel, { min: 0, max }, innerBand(panel, room))
  const [bull, bear] = inkPair(histogramColors(panel))
  // Only a direction below zero is bear; zero and NaN both take the bull ink.
  const bars: Bars = { valueOf: positiveReader(volume), inkOf: (_, index) => (valueAt(dir, index) < 0 ? bear : bull) }
  drawBars(panel, bars, yOf)
  if (room === 0) return
  setLabelFont(panel)
  drawLabels(panel, placeLabels(panel, bars, shown, yOf))
}

function shownLabels({ style, xOf }: Panel): Shown {
  // The distance between two neighbouring bars, in the same units as `minBarStep`: a step of 5
  // hides both labels whatever the flags say.
  const hasRoom = xOf(1) - xOf(0) >= LABELS.minBarStep
  return {
    volume: hasRoom && style.subFlagParam('showVolumeLabel', true),
    effort: hasRoom && style.subFlagParam('showEffortLabel', false),
  }
}

/** Where the labels of two waves would touch, the newer wave keeps its own. */
function placeLabels(panel: Panel, bars: Bars, shown: Shown, yOf: ValueToY): Label[] {
  const { ctx, range, values, left, right, theme } = panel
  // Canvas y grows downwards, so labels move up from the bar's end by subtracting, and down in an
  // inverted panel.
  const outwards = panel.inverted ? 1 : -1
  const placed: Label[] = []
  for (let i = range.endIndex; i >= range.startIndex; i--) {
    const volume = bars.valueOf(i)
    const barX = panel.xOf(i)
    // `!volume` catches both 0 and NaN. Bars in the range whose middle lies outside the panel are
    // skipped too, or the clamp below would pull their labels to the edge.
    if (!volume || Number.isNaN(valueAt(values.waveEnd, i)) || barX < left || barX > right) continue
    // NaN marks a label that is switched off or has no value. It is filtered out before `line` is
    // counted, so effort on its own takes the line next to the bar.
    const labels = [
      { amount: shown.volume ? volume : NaN, color: bars.inkOf(volume, i).color },
      { amount: shown.effort ? valueAt(values.effort, i) : NaN, color: theme.colors.textTertiary },
    ]
      .filter(({ amount }) => !Number.isNaN(amount))
      .map(({ amount, color }, line) => {
        const text = formatCompactAmount(amount, 1)
        const width = measureTextCached(ctx, text)
        // With `left` at 0 and a text 40 wide, a bar at 5 gets its label centred on 20, so that
        // the text starts at the edge and is not cut.
        const x = clamp(barX, left + width / 2, right - width / 2)
        // In an upright panel the first line ends 3 above the bar and the second 16 above it (3 +
        // 13).
        return { text, color, width, x, y: yOf(volume) + outwards * (LABELS.gap + line * LABELS.lineStep) }
      })
    // The labels of one wave stand or fall together: if one touches a placed label, neither is
    // kept.
    if (!labels.some((label) => placed.some((other) => touch(label, other)))) placed.push(...labels)
  }
  return placed
}

function touch(a: Label, b: Label): boolean {
  // Labels 30 and 20 wide touch when their middles are less than 28 apart (25 + 3) and their lines
  // overlap in height.
  return Math.abs(a.x - b.x) < (a.width + b.width) / 2 + LABELS.gap && Math.abs(a.y - b.y) < LABEL_SIZE
}

function drawLabels({ ctx, metrics, theme, inverted }: Panel, labels: readonly Label[]): void {
  ctx.textAlign = 'left'
  // The baseline makes `y` the text edge that faces the bar in both orientations.
  ctx.textBaseline = inverted ? 'top' : 'bottom'
  ctx.strokeStyle = theme.colors.background
  ctx.lineWidth = LABELS.haloWidth
  ctx.lineJoin = 'round'
  for (const { text, color, x, y, width } of labels) {
    const crispX = metrics.edgeX(x - width / 2)
    const crispY = metrics.edgeY(y)
    // The halo goes first, as its stroke would otherwise cover the inner part of the letters.
    ctx.strokeText(text, crispX, crispY)
    ctx.fillStyle = color
    ctx.fillText(text, crispX, crispY)
  }
}
