/*
 * Takes all tours at the same time, the one around the chart included, and looks for barriers on
 * each screen that a tour hands over. The tours share one map from a barrier to the screen that
 * met it first, and that map has to be empty at the end.
 */
import { expect, test } from 'vitest'
import { findBarriers, loadAxe } from './accessibility.ts'
import { closeLayers, LAYERS } from './frameButtons.ts'
import { takeTour, TOURS, type Tour } from './tours.ts'

const TIMEOUT_MS = 600_000

const AROUND_THE_CHART: Tour = {
  name: 'menus of the drawing bar, the watchlist and the chart',
  async walk(page, examine) {
    const drawingBar = page.locator('[data-guide-target="drawing-toolbar"] [aria-haspopup]:not(:disabled)')
    await drawingBar.first().waitFor()
    // Each opener is a function, so that its click waits for its turn in the loop below.
    const openers = [
      ...(await drawingBar.all()).map((button) => () => button.click()),
      () => page.locator('.watchlist .ks-panel-header [aria-haspopup="menu"]').click(),
      () => page.locator('.watchlist-row').first().click({ button: 'right' }),
      () => page.locator('.chart-container').click({ button: 'right' }),
    ]
    for (const [index, open] of openers.entries()) {
      await open()
      await page.locator(LAYERS).first().waitFor()
      await examine(page, `menu ${index + 1}`)
      await closeLayers(page)
    }
  },
}

test(
  'axe-core finds nothing serious on any screen, dark or light',
  async () => {
    const firstSeenOn = new Map<string, string>()
    await Promise.all(
      [...TOURS, AROUND_THE_CHART].map((tour) =>
        takeTour(tour, { prepare: loadAxe }, async (page, screen) => {
          for (const barrier of await findBarriers(page)) {
            if (!firstSeenOn.has(barrier)) firstSeenOn.set(barrier, `${tour.name}: ${screen}`)
          }
        }),
      ),
    )
    // Compared as a list, a failure prints the barriers with their screens.
    expect([...firstSeenOn].map(([barrier, screen]) => `${barrier} (${screen})`)).toEqual([])
  },
  TIMEOUT_MS,
)
