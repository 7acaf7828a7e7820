import { generateBars } from '#chart/engine/bars/generateBars.testing.ts'
import { createChart, type Thread } from '#showcase/chart/createChart.ts'

const BAR_COUNT = 100_000
const TICK_INTERVAL_MS = 100
/** Short, so that the measuring holds up no frame and no input. */
const PROBE_MS = 1

let chartCount = 0

/** A chart with the volume average, so that every tick is a full frame. */
export function startTickingChart(container: HTMLElement, thread: Thread) {
  const chart = createChart(container, thread)
  const bars = generateBars({ count: BAR_COUNT, seed: ++chartCount })
  const last = bars.at(-1)!
  chart.setSymbol('ETH/USDT', 'Ether', 'FX', 'crypto')
  chart.setTimeframe('1m')
  chart.setShowVolume(true)
  chart.setCandles(bars)
  const timer = setInterval(
    () => chart.updateLatestCandles([{ ...last, close: last.low + Math.random() * (last.high - last.low) }]),
    TICK_INTERVAL_MS,
  )
  const stop = () => {
    clearInterval(timer)
    chart.destroy()
  }
  return { chart, stop }
}

/**
 * Returns the share of the time, from 0 to 1, that the page's thread has to spare. It uses that time up in short tasks
 * and counts what it got, so the true share is a little higher. Idle callbacks would not do: a page that animates gets few.
 */
export function measureIdleShare(durationMs: number): Promise<number> {
  const { port1, port2 } = new MessageChannel()
  const startMs = performance.now()
  let idleMs = 0
  return new Promise((resolve) => {
    port1.addEventListener('message', () => {
      const fromMs = performance.now()
      while (performance.now() < fromMs + PROBE_MS);
      idleMs += performance.now() - fromMs
      if (fromMs - startMs < durationMs) return port2.postMessage(null)
      port1.close()
      resolve(idleMs / (performance.now() - startMs))
    })
    port1.start()
    port2.postMessage(null)
  })
}
