import { startLocaleCatalogLoad } from '#app/i18n/i18n.ts'
import { generateBars } from '#chart/engine/bars/generateBars.testing.ts'
import { ChartController } from '#chart/engine/ChartController.ts'
import { recordTexts, type DrawnText } from '#chart/engine/frames/recordTexts.testing.ts'
import { BENCH_SIZE } from '#chart/engine/series/bareCandleLoop.testing.ts'
import { CLASSIC_DARK_THEME } from '#packages/core/theme/themes.ts'
import { compareSpeed } from '#tools/testing/compareSpeed.ts'

await startLocaleCatalogLoad()

const { width, height } = BENCH_SIZE
const PLACES = 900

/** Crosshair, information panel, legend and the volume's title. */
function openHoveredChart() {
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
    const x = 100 + 2 * (moves++ % PLACES)
    const y = 100 + (moves % 300)
    const index = viewport.xToIndex(x)
    const time = viewport.indexToTime(index)
    context.mousePosition = { x, y, index, time, price: viewport.yToPrice(y), inPricePane: true }
    renderPipeline.renderSync('overlay')
  }
  return { movePointer, overlay: context.canvasManager.overlay.ctx }
}

// From a chart of its own: a surface whose `fillText` was once replaced stays slower.
const recorded = openHoveredChart()
const frames = Array.from({ length: PLACES }, () => recordTexts(recorded.overlay, recorded.movePointer))
let steps = 0
const bare = Object.assign(document.body.appendChild(document.createElement('canvas')), BENCH_SIZE).getContext('2d')!
bare.setLineDash([4, 4])

await compareSpeed({
  name: `a pointer move, two lines and ${frames[0]!.length} texts`,
  goal: 3,
  subject: openHoveredChart().movePointer,
  baseline() {
    bare.clearRect(0, 0, width, height)
    bare.beginPath()
    bare.moveTo(0, steps % height)
    bare.lineTo(width, steps % height)
    bare.moveTo(steps % width, 0)
    bare.lineTo(steps % width, height)
    bare.stroke()
    let last: DrawnText | undefined
    for (const drawn of frames[steps++ % PLACES]!) {
      if (drawn.font !== last?.font) bare.font = drawn.font
      if (drawn.color !== last?.color) bare.fillStyle = drawn.color as string
      bare.fillText(drawn.text, drawn.x, drawn.y)
      last = drawn
    }
  },
})
