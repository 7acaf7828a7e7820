// Draws the candles of an answer with what the agent points at. It is not the price chart, which has far more to do.
import { readZoomFactor } from '#app/kit/zoom/readZoomFactor.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { canvasFont } from '#packages/core/theme/canvasFont.ts'
import { drawKlineOverlay, KLINE_LABEL_SIZE, type KlineGeometry, type PlaceLabel } from './drawKlineOverlay.ts'
import { readKlineColors, type KlineColors } from './klineColors.ts'
import { layoutKlineWindow, type KlineCanvasInput, type KlineWindow } from './layoutKlineWindow.ts'

export const DEFAULT_BARS = 90

/** CSS px. */
const MARGIN = { left: 0, top: 6 }
const AXIS_HEIGHT = 18
const AXIS_GAP = 4
const TICK_LENGTH = 3
const TICK_LABEL_GAP = 20
/**
 * Room for a mark beyond the outermost wick: gap 3, triangle 7, 7.5 to the middle of its label and
 * 5 for half the text take 22.5 of these 24 px.
 */
const MARK_BAND = KLINE_LABEL_SIZE + 14
const TAG = { height: 16, padding: 4, gap: 4, radius: 2, most: 0.45 }
const MIN_BAR_PITCH = 4.5
const MIN_BARS = 12
const BODY = { most: 9, share: 0.62 }
const ZONE_ALPHA = 0.14
const LABEL_TRIES = 3

interface Plot {
  left: number
  right: number
  top: number
  bottom: number
}

type Context = CanvasRenderingContext2D

/**
 * Paints from back to front: zones, candles, lines and overlay inside a clip, then the axis and
 * the tags outside it. Each call redraws everything from `input`, and nothing is kept for the next
 * one.
 */
export function drawKlineCanvas(canvas: HTMLCanvasElement, input: KlineCanvasInput): void {
  const { clientWidth: width, clientHeight: height } = canvas
  const ctx = canvas.getContext('2d')
  if (!width || !height || !ctx) return
  const ratio = devicePixelRatio * readZoomFactor()
  const [deviceWidth, deviceHeight] = [Math.round(width * ratio), Math.round(height * ratio)]
  // Setting a canvas size wipes the canvas and resets its context even when the number is the
  // same, so it is set only on a change. Without a change the old state remains, which is why the
  // transform, alpha, dash and line width are reset below.
  if (canvas.width !== deviceWidth) canvas.width = deviceWidth
  if (canvas.height !== deviceHeight) canvas.height = deviceHeight
  ctx.setTransform(ratio, 0, 0, ratio, 0, 0)
  ctx.clearRect(0, 0, width, height)
  ctx.globalAlpha = 1
  ctx.setLineDash([])
  ctx.lineWidth = 1

  const { series, overlay, bars = DEFAULT_BARS, tickLabel } = input
  const count = Math.min(bars, series.length)
  // The old picture is already cleared here, so fewer than two bars leave the canvas blank.
  // barFinder needs two bars to know how long the last one lasts.
  if (count < 2) return
  const colors = readKlineColors(canvas)
  ctx.font = canvasFont(KLINE_LABEL_SIZE, 500)
  const axisTop = height - AXIS_HEIGHT
  const plot: Plot = { left: MARGIN.left, right: 0, top: MARGIN.top, bottom: axisTop - AXIS_GAP }
  const tagRoom = plot.bottom - TAG.height - 1
  // The middles of the tags share a span of `tagRoom`. At a height of 400 that is 361 px, which
  // holds 22 steps of 16 and so 23 tags. The lowest ranks are kept, and spreadTags relies on this
  // cap to stay inside the plot.
  const mostTags = Math.max(1, Math.floor(tagRoom / TAG.height) + 1)
  const measure = (window: KlineWindow) => {
    const tags = window.tags.toSorted((one, other) => one.rank - other.rank).slice(0, mostTags)
    const widest = Math.max(...tags.map(({ text }) => ctx.measureText(text).width))
    const column = Math.min(TAG.gap + widest + 2 * TAG.padding, width * TAG.most)
    return { window, tags, column }
  }

  let shown = measure(layoutKlineWindow(input, colors, count))
  // The column's width depends on the tags, and the tags on the bars shown, so the first layout is
  // a trial. At a width of 400 with an 80 px column, 320 / 4.5 leaves room for 71 bars, and a wish
  // for 90 is laid out again with 71. If the second column differs, the slot width takes up the
  // difference.
  const fitting = Math.max(MIN_BARS, Math.floor((width - plot.left - shown.column) / MIN_BAR_PITCH))
  if (fitting < count) shown = measure(layoutKlineWindow(input, colors, fitting))
  const { window, tags, column } = shown
  plot.right = width - column

  const slot = (plot.right - plot.left) / window.bars.length
  const band = overlay.marks.length > 0 ? MARK_BAND : 0
  const [highY, lowY] = [plot.top + band, plot.bottom - band]
  // The window's high lands on `highY` and its low on `lowY`, as y grows downwards. Without marks
  // and at a height of 400, the middle price lands at 378 − 0.5 × 372 = 192.
  const yOfPrice = (price: number) => lowY - ((price - window.low) / (window.high - window.low)) * (lowY - highY)
  const xOfBar = (position: number) => plot.left + slot * (position + 0.5)
  const positionOfTime = barFinder(window.bars)
  const geometry: KlineGeometry = {
    bars: window.bars,
    plotRight: plot.right,
    xOfBar,
    yOfPrice,
    positionOfTime,
    xOfTime: (time) => {
      const position = positionOfTime(time)
      // A time without a shown bar gets a place one slot left of the plot, where the clip hides
      // what is drawn. A zone that starts there is pulled back to the plot's edge.
      return position < 0 ? plot.left - slot : xOfBar(position)
    },
    placeLabel: labelPlacer(ctx, plot, colors),
  }

  ctx.save()
  ctx.beginPath()
  ctx.rect(plot.left, 0, plot.right - plot.left, axisTop)
  ctx.clip()
  ctx.globalAlpha = ZONE_ALPHA
  for (const { low, high, tone, from } of overlay.zones) {
    // A zone without `from` covers just the slot of the last bar.
    const start = from === undefined ? xOfBar(window.bars.length - 1) : geometry.xOfTime(from)
    const x = Math.max(plot.left, start - slot / 2)
    const y = yOfPrice(high)
    ctx.fillStyle = colors[tone]
    ctx.fillRect(x, y, Math.max(2, plot.right - x), Math.max(1, yOfPrice(low) - y))
  }
  ctx.globalAlpha = 1
  drawCandles(ctx, window, colors, { ratio, slot, xOfBar, yOfPrice })
  drawLines(ctx, window, plot, { xOfBar, yOfPrice })
  ctx.textAlign = 'center'
  ctx.textBaseline = 'middle'
  drawKlineOverlay(ctx, overlay, colors, geometry)
  ctx.restore()

  drawTimeAxis(ctx, window, colors, { plot, height, xOfBar, tickLabel })
  drawTags(ctx, tags, colors, { plot, width, yOfPrice })
}

interface Places {
  xOfBar: (position: number) => number
  yOfPrice: (price: number) => number
}

/** Wicks and bodies lie on whole device pixels, with the wick in the body's middle. */
function drawCandles(
  ctx: Context,
  { bars }: KlineWindow,
  { up, down }: KlineColors,
  { ratio, slot, xOfBar, yOfPrice }: Places & { ratio: number; slot: number },
): void {
  const wick = Math.max(1, Math.round(ratio))
  // With a ratio of 2 and a slot of 7 px, the wick is 2 and the body round(4.34 × 2) = 9 device
  // pixels. The difference of 7 can't be split evenly, so the body becomes 8, with 3 on each side
  // of the wick.
  let body = Math.max(wick, Math.round(Math.min(BODY.most, slot * BODY.share) * ratio))
  if ((body - wick) % 2 !== 0) body--
  const rects = { up: new Path2D(), down: new Path2D() }
  for (const [position, { open, high, low, close }] of bars.entries()) {
    const path = close >= open ? rects.up : rects.down
    const left = Math.round(xOfBar(position) * ratio - body / 2)
    const box = (x: number, width: number, top: number, bottom: number) => {
      const y = Math.round(yOfPrice(top) * ratio)
      // A body is at least as thick as the wick is wide, so a bar that opens and closes at one
      // price still shows a crossbar.
      const least = width === wick ? 1 : wick
      path.rect(x / ratio, y / ratio, width / ratio, Math.max(least, Math.round(yOfPrice(bottom) * ratio) - y) / ratio)
    }
    box(left + (body - wick) / 2, wick, high, low)
    if (body > wick) box(left, body, Math.max(open, close), Math.min(open, close))
  }
  ctx.fillStyle = up
  ctx.fill(rects.up)
  ctx.fillStyle = down
  ctx.fill(rects.down)
}

function drawLines(ctx: Context, { lines, levels }: KlineWindow, plot: Plot, { xOfBar, yOfPrice }: Places): void {
  ctx.lineWidth = 1.2
  ctx.lineJoin = 'round'
  for (const { values, color } of lines) {
    ctx.strokeStyle = color
    ctx.beginPath()
    for (let position = 0; position < values.length; position++) {
      const value = values[position]
      // After beginPath the first lineTo only sets the start, so leading nulls need no special
      // case. A null further on is bridged by a straight line to the next value.
      if (value !== null) ctx.lineTo(xOfBar(position), yOfPrice(value!))
    }
    ctx.stroke()
  }
  ctx.lineWidth = 1
  for (const { price, color, alpha, dash } of levels) {
    const y = Math.round(yOfPrice(price)) + 0.5
    ctx.strokeStyle = color
    ctx.globalAlpha = alpha
    ctx.setLineDash(dash)
    ctx.beginPath()
    ctx.moveTo(plot.left, y)
    ctx.lineTo(plot.right, y)
    ctx.stroke()
  }
  ctx.globalAlpha = 1
  ctx.setLineDash([])
}

interface AxisPlaces extends Pick<Places, 'xOfBar'> {
  plot: Plot
  height: number
  tickLabel: KlineCanvasInput['tickLabel']
}

function drawTimeAxis(
  ctx: Context,
  { bars }: KlineWindow,
  { subtle }: KlineColors,
  { plot, height, xOfBar, tickLabel }: AxisPlaces,
): void {
  ctx.font = canvasFont(KLINE_LABEL_SIZE)
  ctx.textAlign = 'left'
  ctx.textBaseline = 'alphabetic'
  ctx.fillStyle = ctx.strokeStyle = subtle
  const labelWidth = ctx.measureText(tickLabel(bars[0]!.time)).width
  const most = Math.max(1, Math.floor((plot.right - plot.left) / (labelWidth + TICK_LABEL_GAP)))
  const step = Math.ceil(bars.length / most)
  // The bars left over are split between both ends: 90 bars with a step of 7 give 89 % 7 = 5, so
  // the ticks start at 2 and end at 86, with 3 bars after it.
  for (let position = Math.floor(((bars.length - 1) % step) / 2); position < bars.length; position += step) {
    const x = xOfBar(position)
    const text = tickLabel(bars[position]!.time)
    const width = ctx.measureText(text).width
    ctx.beginPath()
    ctx.moveTo(Math.round(x) + 0.5, plot.bottom)
    ctx.lineTo(Math.round(x) + 0.5, plot.bottom + TICK_LENGTH)
    ctx.stroke()
    // The inner maximum keeps the upper limit from falling below the lower one when a text is
    // wider than the plot.
    ctx.fillText(text, clamp(x - width / 2, plot.left, Math.max(plot.left, plot.right - width)), height - 1)
  }
}

function drawTags(
  ctx: Context,
  tags: KlineWindow['tags'],
  colors: KlineColors,
  { plot, width, yOfPrice }: Pick<Places, 'yOfPrice'> & { plot: Plot; width: number },
): void {
  ctx.font = canvasFont(KLINE_LABEL_SIZE, 500)
  ctx.textAlign = 'left'
  ctx.textBaseline = 'middle'
  // Tags come in order of rank, but spreadTags needs them from top to bottom.
  const placed = tags
    .map((tag) => ({ ...tag, wantedY: yOfPrice(tag.price) }))
    .toSorted((one, other) => one.wantedY - other.wantedY)
  const places = spreadTags(
    placed.map(({ wantedY }) => wantedY),
    TAG.height / 2 + 1,
    plot.bottom - TAG.height / 2,
  )
  const left = plot.right + TAG.gap
  for (const [index, { text, color, solid, wantedY }] of placed.entries()) {
    const y = places[index]!
    // A tag that had to move is tied to its true price by a slanted line.
    if (Math.abs(y - wantedY) > 0.5) {
      ctx.strokeStyle = color
      ctx.globalAlpha = 0.6
      ctx.beginPath()
      ctx.moveTo(plot.right, wantedY)
      ctx.lineTo(left, y)
      ctx.stroke()
    }
    const boxWidth = Math.min(ctx.measureText(text).width + 2 * TAG.padding, width - left)
    ctx.fillStyle = color
    ctx.globalAlpha = solid ? 1 : 0.22
    ctx.beginPath()
    ctx.roundRect(left, y - TAG.height / 2 + 0.5, boxWidth, TAG.height - 1, TAG.radius)
    ctx.fill()
    ctx.globalAlpha = 1
    ctx.fillStyle = solid ? colors.onSolid : colors.fg
    ctx.fillText(text, left + TAG.padding, y + 0.5, boxWidth - 2 * TAG.padding)
  }
}

/** Moves ascending places apart until each tag has its height, as little as the room allows. */
function spreadTags(wanted: readonly number[], top: number, bottom: number): number[] {
  // The way down pushes each place at least 16 px below the last, and the way up pushes back what
  // ran past the bottom. With a bottom of 50, the places 30, 40, 49 become 30, 46, 62 and then 18,
  // 34, 50.
  const places = wanted.map((y) => clamp(y, top, bottom))
  for (let index = 1; index < places.length; index++) {
    places[index] = Math.max(places[index]!, places[index - 1]! + TAG.height)
  }
  let lowest = bottom
  for (let index = places.length - 1; index >= 0; index--, lowest -= TAG.height) {
    places[index] = Math.min(places[index]!, lowest)
    lowest = places[index]!
  }
  return places
}

/** Finds the bar that a time lies in. The last bar is taken to be as long as the one before it. */
function barFinder(bars: readonly { time: number }[]): (time: number) => number {
  // Bars must ascend in time. For bars at 10, 20 and 30 the end is 40. A time of 25 stops the
  // search at the first later bar, 2, and so gives 1, while 5 and 40 both give −1.
  const end = 2 * bars.at(-1)!.time - bars.at(-2)!.time
  return (time) => {
    if (time >= end) return -1
    let [low, high] = [0, bars.length]
    while (low < high) {
      const middle = (low + high) >> 1
      if (bars[middle]!.time <= time) low = middle + 1
      else high = middle
    }
    return low - 1
  }
}

/** A text that finds no free place in a few tries is left out. */
function labelPlacer(ctx: Context, { top, bottom }: Plot, { ground }: KlineColors): PlaceLabel {
  // Boxes are filed by rows as high as a text, so that a new one meets only those of its own row and the two beside it.
  const rows: { left: number; right: number; y: number }[][] = []
  const isTaken = (left: number, right: number, y: number) => {
    const row = Math.floor(y / KLINE_LABEL_SIZE)
    for (let near = row - 1; near <= row + 1; near++) {
      for (const box of rows[near] ?? []) {
        if (box.left < right && box.right > left && Math.abs(box.y - y) < KLINE_LABEL_SIZE) return true
      }
    }
    return false
  }
  return (text, x, y, direction) => {
    const half = ctx.measureText(text).width / 2 + 1
    for (let attempt = 0; attempt < LABEL_TRIES; attempt++) {
      // Tries stand 11 px apart: going up from 100 they are 100, 89 and 78. Near an edge the clamp
      // can make two tries the same place. The text takes the caller's fill colour, while the
      // stroke colour and line width stay changed afterwards.
      const place = clamp(y + direction * attempt * (KLINE_LABEL_SIZE + 1), top + 6, bottom - 6)
      if (isTaken(x - half, x + half, place)) continue
      ;(rows[Math.floor(place / KLINE_LABEL_SIZE)] ??= []).push({ left: x - half, right: x + half, y: place })
      // An edge of the ground's colour keeps lines and candles off the letters.
      ctx.strokeStyle = ground
      ctx.lineWidth = 3
      ctx.strokeText(text, x, place)
      ctx.fillText(text, x, place)
      return
    }
  }
}
