// Draws a poster from top to bottom. Lengths are drawing units, of which the picture has two pixels each. It keeps its
// own colours, because it leaves the page and its theme.
import { firstGrapheme } from '#app/kit/interaction/firstGrapheme.ts'
import { drawBadgeArt } from '#features/training-hub/honors/drawBadgeArt.ts'
import type { PosterChart, PosterMark, PosterModel } from './buildPosterModel.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { fitText, wrapTextLines } from './fitText.ts'

const POSTER_SIZE = { width: 750, height: 1400 }
const PIXEL_RATIO = 2
const MARGIN = 56
/**
 * The x of the right edge for content, 750 - 56 = 694, and not a width. The content between the
 * margins is 638 wide.
 */
const RIGHT = POSTER_SIZE.width - MARGIN
const WIDTH = POSTER_SIZE.width - 2 * MARGIN

const MARK_RADIUS = 12
/**
 * A smaller mark is a plain dot without its letter.
 */
const SMALLEST_LETTERED_RADIUS = 8
/** With more, the marks shrink, so that the chart stays visible. */
const MARKS_WITH_LETTERS = 24

/**
 * Up to 100 points the line is 5 wide. Beyond that it thins in proportion, so 200 points give 2.5,
 * and from 500 on it stays at 1.
 */
const CURVE = { widthPx: 5, pointsAtFullWidth: 100 }

const BRAND = { latin: 'Kestrune', chinese: '澈屿' }

/**
 * `up`, `down` and `flat` are looked up by a `ReturnTone`, so these keys must match its values.
 * Gains are red and losses green; buy and sell marks borrow the same two colors.
 */
const COLORS = {
  ground: '#101216',
  panel: '#181b21',
  line: '#2a2e36',
  text: '#f2f3f5',
  muted: '#98a0ac',
  up: '#f0525d',
  down: '#2fae86',
  flat: '#98a0ac',
}

interface PosterPictures {
  avatar: CanvasImageSource | null
  /** Without it, the white square stays empty. */
  qrCode: CanvasImageSource | null
}

export function drawPoster(canvas: HTMLCanvasElement, model: PosterModel, pictures: PosterPictures, family: string) {
  // Setting the size of a canvas clears it and resets its context, so the scaling has to come
  // afterwards. From then on all coordinates are drawing units.
  canvas.width = POSTER_SIZE.width * PIXEL_RATIO
  canvas.height = POSTER_SIZE.height * PIXEL_RATIO
  const ctx = canvas.getContext('2d')!
  ctx.scale(PIXEL_RATIO, PIXEL_RATIO)
  const brush = new Brush(ctx, family, COLORS[model.tone])
  ctx.fillStyle = COLORS.ground
  ctx.fillRect(0, 0, POSTER_SIZE.width, POSTER_SIZE.height)
  drawBrand(brush, model)
  drawReturn(brush, model)
  // The player's row ends at 500, so the chart panel begins at 528.
  const chartTop = drawPlayer(brush, model, pictures.avatar) + 28
  drawChartPanel(brush, model, { top: chartTop, bottom: 990 })
  drawStats(brush, model)
  drawInvitation(brush, model, pictures.qrCode)
}

/**
 * Without `smallest` a text never shrinks and is cut as soon as it is too wide. Without `maxWidth`
 * it may fill the whole width between the margins.
 */
interface TextStyle {
  size: number
  /** Below this, the text is cut. */
  smallest?: number
  weight?: number
  color?: string
  align?: CanvasTextAlign
  maxWidth?: number
}

/**
 * Holds the context together with the poster's font family and accent color. `fill` and `stroke`
 * put opacity and dashes back to their defaults, whereas the font, alignment and colors of the
 * last call stay set, so callers must not count on them being neutral.
 */
class Brush {
  constructor(
    readonly ctx: CanvasRenderingContext2D,
    private readonly family: string,
    readonly accent: string,
  ) {}

  /** Writes on a baseline, and returns the text's width. */
  write(text: string, x: number, y: number, style: TextStyle): number {
    const { ctx } = this
    const { size, smallest = size, color = COLORS.text, align = 'left', maxWidth = WIDTH } = style
    ctx.textAlign = align
    ctx.textBaseline = 'alphabetic'
    ctx.fillStyle = color
    const fontOf = (px: number) => this.font(px, style.weight)
    // `fitText` leaves the context at the font it settled on. Both the drawing and the measuring
    // below depend on that, so the font must not change in between.
    const fitted = fitText(ctx, { text, maxWidth, sizes: [size, smallest], fontOf })
    ctx.fillText(fitted, x, y)
    return ctx.measureText(fitted).width
  }

  /**
   * Draws nothing, but does change the context's font. The size that `fitText` arrived at is read
   * back from the font string; a text that would have to be cut gives the smallest size.
   */
  fittingSize(text: string, { size, smallest = size, weight, maxWidth = WIDTH }: TextStyle): number {
    fitText(this.ctx, { text, maxWidth, sizes: [size, smallest], fontOf: (px) => this.font(px, weight) })
    return Number(/([\d.]+)px/.exec(this.ctx.font)![1])
  }

  font(size: number, weight = 400): string {
    return `${weight} ${size}px ${this.family}`
  }

  /**
   * Only lays the path. The caller fills it or clips to it, and any `beginPath` in between
   * discards it.
   */
  box(x: number, y: number, width: number, height: number, radius: number): void {
    this.ctx.beginPath()
    this.ctx.roundRect(x, y, width, height, radius)
  }

  fill(color: string, alpha = 1): void {
    this.ctx.globalAlpha = alpha
    this.ctx.fillStyle = color
    this.ctx.fill()
    this.ctx.globalAlpha = 1
  }

  stroke(color: string, { width = 1, alpha = 1, dash = [] as number[] } = {}): void {
    const { ctx } = this
    ctx.globalAlpha = alpha
    ctx.strokeStyle = color
    ctx.lineWidth = width
    ctx.setLineDash(dash)
    ctx.stroke()
    ctx.setLineDash([])
    ctx.globalAlpha = 1
  }
}

function drawBrand(brush: Brush, { slogan, kindLabel, meta }: PosterModel): void {
  const latin = brush.write(BRAND.latin, MARGIN, 80, { size: 28, weight: 600 })
  const chinese = brush.write(BRAND.chinese, MARGIN + latin + 12, 80, { size: 22, color: COLORS.muted })
  // The slogan gets what the two names leave over. Of the 36 units, 12 are the gap between the
  // names and 24 keep the slogan away from them.
  const room = WIDTH - latin - chinese - 36
  brush.write(slogan, RIGHT, 80, { size: 22, smallest: 15, color: COLORS.muted, align: 'right', maxWidth: room })

  const kind = brush.write(kindLabel, MARGIN, 155, { size: 20, weight: 600 })
  const metaX = MARGIN + kind + 16
  brush.write(meta, metaX, 155, { size: 20, smallest: 15, color: COLORS.muted, maxWidth: RIGHT - metaX })
}

function drawReturn(brush: Brush, { returnLabel, returnText, standing, tone }: PosterModel): void {
  const label = brush.write(returnLabel, MARGIN, 240, { size: 24, color: COLORS.muted })
  const room = WIDTH - label - 24
  brush.write(standing, RIGHT, 240, { size: 24, smallest: 16, weight: 600, align: 'right', maxWidth: room })
  // The accent of a flat return is the muted gray, which would make the largest figure on the
  // poster look like a side note, so it takes the text color.
  const color = tone === 'flat' ? COLORS.text : brush.accent
  brush.write(returnText, MARGIN - 4, 400, { size: 168, smallest: 72, weight: 600, color })
}

/** Returns where the row ends. */
function drawPlayer(brush: Brush, { name, tags, honor }: PosterModel, avatar: CanvasImageSource | null): number {
  const { ctx } = brush
  const [radius, y] = [30, 470]
  const x = MARGIN + radius
  // The clip to the circle must end with this block, or everything drawn later would be confined
  // to the avatar. The same circle is filled and lettered when there is no picture.
  ctx.save()
  ctx.beginPath()
  ctx.arc(x, y, radius, 0, 2 * Math.PI)
  if (avatar) {
    ctx.clip()
    ctx.drawImage(avatar, x - radius, y - radius, 2 * radius, 2 * radius)
  } else {
    brush.fill(COLORS.line)
    brush.write(firstGrapheme(name).toUpperCase(), x, y + 9, { size: 26, weight: 600, align: 'center' })
  }
  ctx.restore()
  const nameX = x + radius + 16
  // The honor is drawn before the name because its measured width decides how much room the name
  // and tags have.
  const honorWidth = honor ? drawHonor(brush, honor, y) + 24 : 0
  const maxWidth = RIGHT - nameX - honorWidth
  brush.write(name, nameX, tags ? y - 2 : y + 10, { size: 28, smallest: 15, weight: 600, maxWidth })
  if (tags) brush.write(tags, nameX, y + 24, { size: 18, smallest: 14, color: COLORS.muted, maxWidth })
  return y + radius
}

/** Returns how much of the row it takes at the right. */
function drawHonor(brush: Brush, { label, art }: NonNullable<PosterModel['honor']>, y: number): number {
  const size = 56
  // The label ends at the right edge, with the badge 12 units to its left. The label is held to
  // 220, so the two together take at most 288.
  const width = brush.write(label, RIGHT, y + 7, { size: 20, smallest: 15, align: 'right', maxWidth: 220 }) + 12 + size
  drawBadgeArt(brush.ctx, art, { x: RIGHT - width, y: y - size / 2, size })
  return width
}

interface Span {
  top: number
  bottom: number
}

function drawChartPanel(brush: Brush, model: PosterModel, { top, bottom }: Span): void {
  const { ctx } = brush
  const { chart, caption, headline, headlineMuted, legendBuy, legendSell } = model
  brush.box(MARGIN, top, WIDTH, bottom - top, 16)
  brush.fill(COLORS.panel)
  const baseline = top + 44
  const legendStyle = { size: 15, color: COLORS.muted, align: 'right' as const, maxWidth: 200 }
  let x = RIGHT - 22
  const legend = [
    [legendSell, 'sell'],
    [legendBuy, 'buy'],
  ] as const
  // Runs from right to left, so "sell" comes first and "buy" lands to its left. `x` ends up as the
  // right limit for the text on the same line; without trades it stays at the panel's inner edge.
  for (const [label, action] of chart.trades.length > 0 ? legend : []) {
    x -= brush.write(label, x, baseline - 3, legendStyle) + 16
    drawMark(brush, x, baseline - 9, action, 9)
    x -= 24
  }
  const left = MARGIN + 22
  const isCurve = chart.layout === 'curve'
  if (isCurve) brush.write(caption, left, baseline, { size: 20, smallest: 15, maxWidth: x - left })
  // A curve has room for a second line, and what it says instead of an instrument is a whole sentence.
  brush.write(headline, left, isCurve ? baseline + 30 : baseline, {
    size: isCurve ? 20 : 24,
    smallest: 15,
    weight: headlineMuted ? 400 : 600,
    color: headlineMuted ? COLORS.muted : COLORS.text,
    maxWidth: isCurve ? WIDTH - 44 : x - left,
  })
  ctx.save()
  // The panel's path is laid again because the legend marks may have begun paths of their own
  // since it was filled.
  brush.box(MARGIN, top, WIDTH, bottom - top, 16)
  ctx.clip()
  if (chart.layout === 'candles') drawCandles(brush, chart, { top: top + 84, bottom: bottom - 34 })
  else drawCurve(brush, chart, { top: top + 116, bottom: bottom - 44 })
  ctx.restore()
}

type CandlesChart = Extract<PosterChart, { layout: 'candles' }>
type CurveChart = Extract<PosterChart, { layout: 'curve' }>

function drawCandles(brush: Brush, { bars, questionStart, trades }: CandlesChart, { top, bottom }: Span): void {
  const { ctx } = brush
  const left = MARGIN + 22
  const slot = (WIDTH - 44) / bars.length
  // Fill prices count too, so a mark stays inside the chart even if its price lies outside the
  // highs and lows of the bars.
  const prices = [
    ...bars.flatMap(({ high, low }) => [high, low]),
    ...trades.flatMap(({ marks }) => marks.map(({ y }) => y)),
  ]
  const [highest, lowest] = [Math.max(...prices), Math.min(...prices)]
  const xOf = (index: number) => left + (index + 0.5) * slot
  // If all prices are equal, the divisor becomes 1 instead of 0 and everything lies on the top
  // edge.
  const yOf = (price: number) => top + ((highest - price) / (highest - lowest || 1)) * (bottom - top)
  // The dashed line stands at the left edge of the question's first bar. At 0 there is no context
  // to separate, so it is left out.
  if (questionStart > 0) {
    ctx.beginPath()
    ctx.moveTo(left + questionStart * slot, top - 10)
    ctx.lineTo(left + questionStart * slot, bottom + 10)
    brush.stroke(COLORS.muted, { alpha: 0.5, dash: [4, 5] })
  }
  // With 90 bars a slot is 594 / 90 = 6.6 wide and a body 4.62. With 20 bars the limit of 14
  // applies.
  const bodyWidth = Math.min(14, Math.max(1, slot * 0.7))
  for (const [index, { open, high, low, close }] of bars.entries()) {
    const color = close >= open ? COLORS.up : COLORS.down
    const alpha = index < questionStart ? 0.45 : 1
    const [upper, lower] = [yOf(Math.max(open, close)), yOf(Math.min(open, close))]
    // Wick and body share one path and one fill, so their overlap does not come out darker on the
    // half-transparent context bars. The least height of 1.5 keeps a bar visible when it opens and
    // closes at the same price.
    ctx.beginPath()
    ctx.rect(xOf(index) - 0.75, yOf(high), 1.5, yOf(low) - yOf(high))
    ctx.rect(xOf(index) - bodyWidth / 2, upper, bodyWidth, Math.max(1.5, lower - upper))
    brush.fill(color, alpha)
  }
  drawTrades(brush, trades, ({ x, y }) => ({ x: xOf(x), y: yOf(y) }))
}

function drawCurve(brush: Brush, { points, trades }: CurveChart, { top, bottom }: Span): void {
  const { ctx, accent } = brush
  const [left, width] = [MARGIN + 40, WIDTH - 80]
  // Zero is always among the values, so the dashed zero line falls inside the chart even when
  // every point lies on one side of it.
  const values = [0, ...points.map(({ y }) => y)]
  // With only zeros the range would be 0 and the division below would fail. The range from 1 to -1
  // puts the line at half height instead.
  const isFlat = values.every((value) => value === 0)
  const [highest, lowest] = isFlat ? [1, -1] : [Math.max(...values), Math.min(...values)]
  const place = ({ x, y }: { x: number; y: number }) => ({
    x: left + x * width,
    y: top + ((highest - y) / (highest - lowest)) * (bottom - top),
  })
  const zero = place({ x: 0, y: 0 }).y
  const way = points.map(place)
  ctx.beginPath()
  ctx.moveTo(left, zero)
  ctx.lineTo(left + width, zero)
  brush.stroke(COLORS.muted, { alpha: 0.5, dash: [4, 5] })

  ctx.beginPath()
  // The tinted area starts and ends on the zero line, so it lies between that line and the curve,
  // above or below.
  ctx.moveTo(way[0]!.x, zero)
  for (const { x, y } of way) ctx.lineTo(x, y)
  ctx.lineTo(way.at(-1)!.x, zero)
  brush.fill(accent, 0.14)

  ctx.beginPath()
  // On an empty path the first `lineTo` merely sets the starting point, so no `moveTo` is needed.
  for (const { x, y } of way) ctx.lineTo(x, y)
  ctx.lineJoin = 'round'
  // Hundreds of trades would run together into one surface.
  brush.stroke(accent, { width: clamp(CURVE.widthPx * (CURVE.pointsAtFullWidth / way.length), 1, CURVE.widthPx) })
  const end = way.at(-1)!
  ctx.beginPath()
  ctx.arc(end.x, end.y, 8, 0, 2 * Math.PI)
  brush.fill(accent)
  drawTrades(brush, trades, place)
}

function drawTrades(
  brush: Brush,
  trades: PosterChart['trades'],
  place: (mark: PosterMark) => { x: number; y: number },
): void {
  const { ctx } = brush
  const markCount = trades.reduce((count, { marks }) => count + marks.length, 0)
  // Up to 24 marks have the full radius of 12. With 36 it is 8, the last size with letters, and
  // from 144 on it stays at 2. Without marks the division gives Infinity, which the clamp turns
  // into 12.
  const radius = clamp(MARKS_WITH_LETTERS * (MARK_RADIUS / markCount), 2, MARK_RADIUS)
  for (const { tone, marks } of trades) {
    const placed = marks.map((mark) => ({ ...place(mark), action: mark.action }))
    if (placed.length > 1) {
      ctx.beginPath()
      for (const { x, y } of placed) ctx.lineTo(x, y)
      brush.stroke(COLORS[tone], { width: 1.5, dash: [5, 5] })
    }
    // Buys hang below their point and sells stand above it, 4 units clear of it, so the price or
    // return itself stays uncovered.
    for (const { x, y, action } of placed)
      drawMark(brush, x, y + (action === 'buy' ? 1 : -1) * (radius + 4), action, radius)
  }
}

function drawMark(brush: Brush, x: number, y: number, action: 'buy' | 'sell', radius: number): void {
  const { ctx } = brush
  ctx.beginPath()
  ctx.arc(x, y, radius, 0, 2 * Math.PI)
  brush.fill(action === 'buy' ? COLORS.up : COLORS.down)
  if (radius < SMALLEST_LETTERED_RADIUS) return
  const size = Math.round(radius * 1.25)
  // The text is written on its baseline, so it is moved down by about a third of its size to look
  // centered. A radius of 12 gives size 15 and a shift of 5.4.
  brush.write(action === 'buy' ? 'B' : 'S', x, y + size * 0.36, { size, weight: 600, align: 'center' })
}

function drawStats(brush: Brush, { stats }: PosterModel): void {
  // Five figures get 127.6 units each, of which 16 stay free as a gap to the next column.
  const column = WIDTH / stats.length
  const maxWidth = column - 16
  const labelStyle = { size: 20, smallest: 14, color: COLORS.muted, maxWidth }
  const valueStyle = { size: 34, smallest: 20, weight: 600, maxWidth }
  // The longest text of a row decides for all of it.
  const labelSize = Math.min(...stats.map(({ label }) => brush.fittingSize(label, labelStyle)))
  const valueSize = Math.min(...stats.map(({ value }) => brush.fittingSize(value, valueStyle)))
  for (const [index, { label, value }] of stats.entries()) {
    const x = MARGIN + index * column
    brush.write(label, x, 1046, { ...labelStyle, size: labelSize })
    brush.write(value, x, 1096, { ...valueStyle, size: valueSize })
  }
}

function drawInvitation(brush: Brush, model: PosterModel, qrCode: CanvasImageSource | null): void {
  const { ctx } = brush
  const { ctaTitle, ctaSub, scan } = model
  const [top, height, code] = [1140, 220, 172]
  brush.box(MARGIN, top, WIDTH, height, 16)
  brush.fill(COLORS.panel)
  const codeX = RIGHT - 22 - code
  const codeY = top + (height - code) / 2
  brush.box(codeX, codeY, code, code, 12)
  brush.fill('#ffffff')
  // The picture is inset by 8 on each side, which leaves a white border around the code.
  if (qrCode) ctx.drawImage(qrCode, codeX + 8, codeY + 8, code - 16, code - 16)

  const left = MARGIN + 28
  const maxWidth = codeX - 24 - left
  brush.write(ctaTitle, left, top + 70, { size: 32, smallest: 20, weight: 600, maxWidth })
  // `wrapTextLines` measures with whatever font is set, so this must be the size and weight in
  // which the lines are then written.
  ctx.font = brush.font(20)
  for (const [index, line] of wrapTextLines(ctx, ctaSub, maxWidth, 2).entries()) {
    brush.write(line, left, top + 112 + index * 30, { size: 20, color: COLORS.muted })
  }
  brush.write(scan, left, top + height - 32, { size: 18, color: COLORS.muted, maxWidth })
}
