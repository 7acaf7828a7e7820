/*
 * Draws a table of all listings with their trading hours and keeps it current. The page owns the
 * clock and passes one moment to every row, so all rows of a render agree on the time.
 */
import { useEffect, useState } from 'react'
import { EDITION } from '#packages/core/markets/edition.ts'
import { LISTINGS } from './listings.ts'
import { MarketRow } from './MarketRow.tsx'
import './MarketsPage.css'

const TICK_MS = 1000
/**
 * The order must match the cells that MarketRow returns.
 */
const COLUMNS = [
  'Instrument',
  'Code',
  'Market time',
  'Status',
  'Closes',
  'Opens next',
  'Last 1 h bar',
  'Last daily bar',
]

export function MarketsPage() {
  // Date.now is passed uncalled, so React calls it for the first state only.
  const [nowMs, setNowMs] = useState(Date.now)
  useEffect(() => {
    const timer = setInterval(() => setNowMs(Date.now()), TICK_MS)
    // Stops the timer when the page is unmounted.
    return () => clearInterval(timer)
  }, [])
  return (
    <main className="markets-page">
      <h1>Markets and trading hours</h1>
      <p>The {EDITION} edition. Mainland and Hong Kong bars are named by their close, all others by their start.</p>
      <table>
        <thead>
          <tr>
            {COLUMNS.map((column) => (
              <th key={column} scope="col">
                {column}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {LISTINGS.map((listing) => (
            <MarketRow key={listing.code} listing={listing} nowMs={nowMs} />
          ))}
        </tbody>
      </table>
    </main>
  )
}
