/*
 * Renders the indicator with four kinds of trouble, opens the dialog from its button and reads the
 * listed explanations. It then checks again twice, first with an unhealthy and then with a healthy
 * answer. The status given stays the same throughout, so it is the answer that closes the dialog.
 */
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { speak } from '#app/i18n/speak.testing.ts'
import '#app/kit/theme/theme.testing.ts'
import type { DataSourceStatus } from './DataSourceHealth.ts'
import { DataSourceIndicator } from './DataSourceItem.tsx'

test.each<{ status: DataSourceStatus; warning?: string; label: string; items: string[] }>([
  {
    status: { mode: 'degraded', streamStall: { stalled: true, silentMs: 12_400 } },
    label: 'Unstable connection',
    items: ['Live pricesNothing received for 12 s.'],
  },
  {
    status: { mode: 'degraded', freshness: { state: 'stale', retryAfterMs: 4200 } },
    label: 'Data out of date',
    items: ['Age of the dataThe data is out of date, next try in 5 s.'],
  },
  {
    status: { mode: 'degraded', freshness: { state: 'unavailable' } },
    label: 'No live data',
    items: ['Age of the dataLive data is unavailable.'],
  },
  {
    status: { mode: 'fallback-hard', freshness: { state: 'live' } },
    warning: 'Some bars are missing',
    label: 'Disconnected',
    items: ['ConnectionSeveral attempts have failed. Check your network.', 'This chartSome bars are missing'],
  },
])('$label leads to what is wrong, and closes only once that is over', async ({ status, warning, label, items }) => {
  await speak('en')
  // `onRetry` reads this variable at each click, so changing it changes the next answer without a
  // new render.
  let isHealthy = false
  await render(<DataSourceIndicator status={status} warning={warning} onRetry={async () => isHealthy} />)
  await page.getByRole('button', { name: `Market data: ${label}` }).click()
  // An item's label and detail are separate elements, and `textContent` joins them without a
  // space, as in "Live pricesNothing received".
  const listed = () =>
    page
      .getByRole('listitem')
      .elements()
      .map(({ textContent }) => textContent)
  await expect.poll(listed).toEqual(items)
  // The first round expects the same items after a failed check. The second, with `isHealthy` now
  // true, expects no list at all.
  for (const shown of [items, []]) {
    await page.getByRole('button', { name: 'Check again' }).click()
    await expect.poll(listed).toEqual(shown)
    isHealthy = true
  }
})
