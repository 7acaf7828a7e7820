/*
 * Runs a script typed by the user on the candles of a chosen instrument and prints the result as
 * text. The form's action takes the current script, instrument and timeframe, fetches the candles,
 * runs the script on them and has the result described. Failures end up in the same output as
 * results, so the page has no separate error display.
 */
import { useActionState, useState } from 'react'
import { getKlineService } from '#market-data/bars/KlineService.ts'
import { toBarColumns } from '#packages/core/bars/BarColumns.ts'
import { normalizeStockInfo } from '#packages/core/instruments/normalizeStockInfo.ts'
import { resolvePriceScale } from '#packages/core/instruments/prices/resolvePriceScale.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { BAR_INTERVALS } from '#packages/core/wire/bars.ts'
import { quickRunScript } from '#scripts/runtime/ChartBridge.ts'
import { describeResult } from './describeResult.ts'
import './ScriptsPage.css'

/**
 * The code doubles as the name. Normalization may return nothing, which the assertion rules out
 * for these fixed rows, so a new row must be one that it accepts.
 */
const INSTRUMENTS = [
  { code: '600519', market: 'SH', type: 'stock' },
  { code: '00700', market: 'HK', type: 'stock' },
  { code: 'AAPL', market: 'US', type: 'stock' },
  { code: 'RB9999.SHF', market: 'FUTURES', type: 'futures' },
  { code: 'BTC/USDT', market: 'FX', type: 'crypto' },
].map((row) => normalizeStockInfo({ ...row, name: row.code })!)

/**
 * Crossing averages of 10 and 30 bars open long and short entries, with an exit by loss percentage
 * and two plots. One run therefore fills several sections of the output.
 */
const EXAMPLE = `//@version=5
strategy("Two averages", overlay = true, commission_value = 0.1)
fast = ta.sma(close, 10)
slow = ta.sma(close, 30)
if ta.crossover(fast, slow)
    strategy.entry("Long", strategy.long, 10)
if ta.crossunder(fast, slow)
    strategy.entry("Short", strategy.short, 10)
strategy.exit("Stop", loss_pct = 3)
plot(fast, "Fast")
plot(slow, "Slow")
`

export function ScriptsPage() {
  const [code, setCode] = useState(EXAMPLE)
  // An index into INSTRUMENTS. The select hands back a string, which is why its handler converts
  // the value to a number.
  const [instrument, setInstrument] = useState(0)
  const [timeframe, setTimeframe] = useState('1d')
  // The returned text becomes the new state. The catch turns a rejected run into its message, so
  // the action itself doesn't fail and the page stays usable. While a run is pending, isRunning
  // disables the button.
  const [text, run, isRunning] = useActionState(() => runScript(code, instrument, timeframe).catch(messageOf), '')
  return (
    <main className="scripts-page">
      <textarea
        aria-label="Script"
        rows={16}
        spellCheck={false}
        value={code}
        onChange={(event) => setCode(event.target.value)}
      />
      <div>
        <select
          aria-label="Instrument"
          value={instrument}
          onChange={(event) => setInstrument(Number(event.target.value))}
        >
          {INSTRUMENTS.map((stock, index) => (
            <option key={stock.code} value={index}>
              {toQualifiedCode(stock)}
            </option>
          ))}
        </select>
        <select aria-label="Timeframe" value={timeframe} onChange={(event) => setTimeframe(event.target.value)}>
          {BAR_INTERVALS.map((interval) => (
            <option key={interval}>{interval}</option>
          ))}
        </select>
        <form action={run}>
          <button disabled={isRunning}>Run</button>
        </form>
      </div>
      <pre role="status">{text}</pre>
    </main>
  )
}

/**
 * Expects a valid index into INSTRUMENTS. Errors are not handled here but by the caller's catch.
 */
async function runScript(code: string, instrument: number, timeframe: string): Promise<string> {
  const stock = INSTRUMENTS[instrument]!
  const { code: ticker, market, type } = stock
  // The service returns candles one by one, while the script runs on columns, one array per field.
  const bars = toBarColumns(await getKlineService().getCandles(stock, timeframe))
  const { minmov, pricescale } = resolvePriceScale(market, ticker, type)
  // The smallest price step is a quotient: a minmov of 1 with a pricescale of 100 gives 0.01.
  const symbolInfo = { ticker, tickerId: toQualifiedCode(stock), market, type, mintick: minmov / pricescale }
  return describeResult(await quickRunScript(code, bars, { engineConfig: { symbolInfo, timeframe } }), bars.length)
}
