import { startLocaleCatalogLoad } from '#app/i18n/i18n.ts'
import { generateBars } from '#chart/engine/bars/generateBars.testing.ts'
import { ChartController } from '#chart/engine/ChartController.ts'
import { recordTexts, type DrawnText } from '#chart/engine/frames/recordTexts.testing.ts'
import { BENCH_SIZE } from '#chart/engine/series/bareCandleLoop.testing.ts'
import { CLASSIC_DARK_THEME } from '#packages/core/theme/themes.ts'
import { compareSpeed } from '#tools/testing/compareSpeed.ts'

await startLocaleCatalogLoad()

const { width, height } = BENCH_SIZE
const BARS_IN_A_SWEEP = 900
/** Code that runs once a frame is compiled late, while the bare loop is at once. */
const WARM_UP_MOVES = 5000
/**
 * The browser keeps the glyphs of the texts of its last frames, and such a text is drawn five times faster. A round must
 * therefore repeat the texts on both sides or on neither: with a count in between, only the faster side would come round.
 */
const CASES = [
  { texts: 'texts that were just drawn', barCount: 30 },
  { texts: 'texts with new numbers', barCount: 10 * BARS_IN_A_SWEEP },
]

/** Crosshair, information panel, legend and the volume's title. */
function openHoveredChart(barCount: number) {
  const container = document.body.appendChild(document.createElement('div'))
  container.style.cssText = `width: ${width}px; height: ${height}px`
  const chart = new ChartController({ container, theme: CLASSIC_DARK_THEME, showVolume: true })
  chart.setSymbol('ETH/USDT', 'Ether', 'FX', 'crypto')
  chart.setTimeframe('1m')
  chart.setCandles(generateBars({ count: 100_000 }))
  const context = chart.getContext()
  const { viewport, renderPipeline } = context
  viewport.setRightEdgeWithCandleWidth(99_000, 1)
  renderPipeline.renderSync()

  let moves = 0
  /** Onto another bar each time, so that no text is the last one's. */
  const movePointer = () => {
    const step = moves++ % barCount
    if (barCount > BARS_IN_A_SWEEP && step % BARS_IN_A_SWEEP === 0)
      viewport.setRightEdgeWithCandleWidth(99_000 - step, 1)
    const x = 100 + 2 * (step % BARS_IN_A_SWEEP)
    const y = 100 + (step % 300)
    const index = viewport.xToIndex(x)
    const time = viewport.indexToTime(index)
    context.mousePosition = { x, y, index, time, price: viewport.yToPrice(y), inPricePane: true }
    renderPipeline.renderSync('overlay')
  }
  for (let move = 0; move < WARM_UP_MOVES; move++) movePointer()
  return { movePointer, overlay: context.canvasManager.overlay.ctx }
}

for (const { texts, barCount } of CASES) {
  // From a chart of its own: a surface whose `fillText` was once replaced stays slower.
  const recorded = openHoveredChart(barCount)
  const frames = Array.from({ length: barCount }, () => recordTexts(recorded.overlay, recorded.movePointer))
  let steps = 0
  const bare = Object.assign(document.body.appendChild(document.createElement('canvas')), BENCH_SIZE).getContext('2d')!
  bare.setLineDash([4, 4])

  await compareSpeed({
    name: `a pointer move, two lines and ${frames[0]!.length} ${texts}`,
    goal: 3,
    subject: openHoveredChart(barCount).movePointer,
    baseline() {
      bare.clearRect(0, 0, width, height)
      bare.beginPath()
      bare.moveTo(0, steps % height)
      bare.lineTo(width, steps % height)
      bare.moveTo(steps % width, 0)
      bare.lineTo(steps % width, height)
      bare.stroke()
      let last: DrawnText | undefined
      for (const drawn of frames[steps++ % barCount]!) {
        if (drawn.font !== last?.font) bare.font = drawn.font
        if (drawn.color !== last?.color) bare.fillStyle = drawn.color as string
        bare.fillText(drawn.text, drawn.x, drawn.y)
        last = drawn
      }
    },
  })
}
