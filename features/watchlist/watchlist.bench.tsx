/*
 * Measures two costs of the watchlist in a real page. The first is the time from new quotes in the
 * store to finished layout, given as the ratio of a long list to a short one. The second is
 * parsing and verifying pasted codes, compared with repeating the service's last work. The panel
 * is unmounted between them, so its rendering does not weigh on the second.
 */
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { speak } from '#app/i18n/speak.testing.ts'
import '#app/kit/theme/theme.testing.ts'
import { serveCatalogueInPage } from '#features/picker/catalogueInPage.testing.ts'
import { startFresh } from '#packages/core/lifetime/startFresh.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { openWorkspace } from '#state/workspace/workspace.testing.ts'
import { compareSpeed, median, reportFigure } from '#tools/testing/compareSpeed.ts'
import { parseImportText } from './import/parseImportText.ts'
import { verifyImportStocks } from './import/verifyImportStocks.ts'
import { shareOf, showAsSignedIn, TestPanel, tick } from './panel.testing.tsx'

const TICKS = 60
const shares = Array.from({ length: 1000 }, (_, i) => shareOf(String(600000 + i)))

await openWorkspace()
await speak('en')
const box = document.body.appendChild(document.createElement('div'))
const root = createRoot(box)
// Only a user is shown prices. The panel is not enabled, so that it asks no service for them.
showAsSignedIn()
root.render(<TestPanel enabled={false} />)

/** The same 1,000 quotes reach the store whatever the length of the list. The measure ends with the layout. */
async function timeTicks(rowCount: number): Promise<number> {
  useAppStore.setState({ watchlist: shares.slice(0, rowCount) })
  const times: number[] = []
  for (let i = 0; i < TICKS; i++) {
    // Each tick starts in a frame of its own, outside the measured time.
    await new Promise(requestAnimationFrame)
    const startMs = performance.now()
    // `flushSync` makes React finish rendering before the clock is read. The second argument runs
    // from 95 to 104 and differs from one tick to the next.
    flushSync(() => tick(shares, 95 + (i % 10)))
    // Reading the box forces the browser to do the layout now, within the measured time.
    box.getBoundingClientRect()
    times.push(performance.now() - startMs)
  }
  return median(times)
}

// A warm-up whose result is dropped. The ratio below then compares two later runs: 6 ms against 4
// ms would give 1.5.
await timeTicks(30)
const [longMs, shortMs] = [await timeTicks(1000), await timeTicks(30)]
root.unmount()
reportFigure({
  name: `1,000 changed quotes, from the store to laid-out rows (${longMs.toFixed(1)} ms against ${shortMs.toFixed(1)} ms)`,
  value: longMs / shortMs,
  goal: 2,
  unit: '×',
})

const service = serveCatalogueInPage()
const text = service.catalogue.instruments
  .filter(({ assetClass }) => assetClass === 'cn-stock')
  .slice(0, 200)
  .map(({ aliases }) => aliases[0])
  .join('\n')
await compareSpeed({
  name: '200 pasted codes, parsed and verified',
  goal: 5,
  subject() {
    // Runs before each verification, so that state cleared by a fresh start cannot carry over from
    // the run before.
    startFresh()
    return verifyImportStocks(parseImportText(text, 'cn', 'stock').stocks)
  },
  baseline: service.repeatLast,
})
