// The main chart of the workspace, on which another player's chart can be watched. Contests are off, so nothing in the
// product starts a watch. The query takes the settings of the kit's page, such as `?theme=eye-light&lang=ja`.
import { createRoot } from 'react-dom/client'
import { Button } from '#app/kit/button/Button.tsx'
import { loadUiFont } from '#app/kit/theme/loadUiFont.ts'
import { ToastHost } from '#app/kit/toast/ToastHost.tsx'
import { generateBars } from '#chart/engine/bars/generateBars.testing.ts'
import { ChartContainer } from '#chart/host/ChartContainer.tsx'
import { provideChartLayers } from '#chart/host/layers/ChartLayer.ts'
import { startContestWatch, type ContestWatch } from '#features/training-hub/contest/watch/useContestWatchStore.ts'
import { TRAINING_LAYERS } from '#features/training/trainingScreens.ts'
import { chartSnapshotStore } from '#market-data/charts/chartSnapshotStore.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { DAY_MS, dateKeyOfDay } from '#packages/core/markets/zones/days.ts'
import { followSettings } from '#showcase/kit/settings.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { chartIdOf } from '#state/workspace/sessions/ChartSession.ts'

/**
 * The two instruments differ in name, which is what `ShownInstrument` prints, so the page tells
 * which one the chart holds.
 */
const OWN: StockInfo = { code: 'BTC/USDT', name: 'Own chart', market: 'FX', type: 'crypto' }
const WATCHED: StockInfo = { code: 'P7', name: 'Player 7', market: 'FX', type: 'crypto' }
/**
 * The indexes used for trades, lines and days below point into these 160 bars, so they must stay
 * under 160. The highest is 155.
 */
const BARS = generateBars({ count: 160, intervalMs: DAY_MS })
const LATER = generateBars({ count: 175, intervalMs: DAY_MS })

/**
 * `more` is spread last, so it can replace any field. The two buys on bar 118 would both get the
 * id `118:buy`, which is why one of them passes its own.
 */
const trade = (index: number, side: 'buy' | 'sell', more: object = {}) => {
  const { time, close } = BARS[index]!
  return { id: `${index}:${side}`, time, side, price: close, weight: 0.3, positionClosed: false, ...more }
}
/**
 * Each end is tied to the low of its bar, so the line follows the bars if they are generated
 * differently.
 */
const line = (id: string, from: number, to: number) => ({
  id,
  type: 'trendLine',
  points: [from, to].map((index) => ({ time: BARS[index]!.time, price: BARS[index]!.low })),
})

/**
 * The sample watch starts on the day of bar 110, while both lines and the focus refer to other
 * bars: line `a` begins at bar 104, before the start. The day comes from whole days since the
 * epoch, so a time of 1700000000000 gives day 19675. The trades cover two buys on one bar, a sale
 * without a weight and a sale that closes the position.
 */
const WATCH: ContestWatch = {
  id: 'watch',
  symbol: WATCHED,
  timeframe: '1d',
  candles: BARS,
  markers: [
    trade(118, 'buy'),
    trade(118, 'buy', { id: 'second' }),
    trade(131, 'sell', { weight: null }),
    trade(150, 'sell', { positionClosed: true }),
  ],
  drawings: [line('a', 104, 140), line('b', 120, 155)],
  startDay: dateKeyOfDay(Math.floor(BARS[110]!.time / DAY_MS)),
  focusTime: BARS[130]!.time,
  returnTo: { contestId: 'c', publicId: 'p7' },
  playerName: 'Mirabel',
  title: 'Summer contest',
  realDisplayCode: '',
  revealed: false,
  updatedAtLabel: '14:32',
  indicatorNames: ['MACD', 'RSI'],
  scriptNames: ['Trend filter'],
  omittedScriptNames: ['Night owl'],
  droppedDrawings: 1,
  // Answers with 175 bars, 15 more than the watch opened with, and with fewer markers and
  // drawings. The change is therefore visible once it has loaded.
  loadToday: () => Promise.resolve({ candles: LATER, markers: [trade(150, 'sell')], drawings: [line('a', 104, 140)] }),
}

function ShownInstrument() {
  // Selects only the name, so other changes in the session do not render this again.
  return <output>{useAppStore((state) => state.getChartSession(chartIdOf(0)).symbol?.name)}</output>
}

/**
 * Puts bars into the first chart without a data service. The symbol is set first, and the state is
 * then read afresh, because the session read back supplies the symbol and timeframe for the
 * request. The commit repeats the id and both values from that request.
 */
function showOwnChart(bars: Candle[]): void {
  useAppStore.getState().setCurrentSymbol(OWN)
  const { chartId, symbol, timeframe } = useAppStore.getState().getChartSession(chartIdOf(0))
  const requestId = chartSnapshotStore.beginRequest(chartId, symbol, timeframe)
  chartSnapshotStore.commitSnapshot(chartId, bars, { requestId, symbol, timeframe, freshness: 'fresh' })
}

// The settings, the font, the layers and the first bars are all in place before the first render,
// so the chart does not start empty.
await Promise.all([followSettings(), loadUiFont()])
provideChartLayers(TRAINING_LAYERS)
showOwnChart(generateBars({ count: 120, intervalMs: DAY_MS }))
createRoot(document.getElementById('root')!).render(
  <main style={{ display: 'grid', gridTemplateRows: 'auto 1fr', height: '100vh' }}>
    <div>
      <Button onClick={() => startContestWatch(WATCH)}>Watch</Button> <ShownInstrument />
    </div>
    <div style={{ position: 'relative' }}>
      <ChartContainer isActive />
    </div>
    <ToastHost />
  </main>,
)
