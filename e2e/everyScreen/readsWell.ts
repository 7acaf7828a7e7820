import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { findBarriers, loadAxe } from './accessibility.ts'
import { takeTour, TOURS, walkBars, type Tour } from './tours.ts'
import { findWordingFaults, followBrowserLanguage } from './wording.ts'

const TIMEOUT_MS = 1_200_000

/** All tours at a desk begin on the same screens, which are examined once. */
const isSeenElsewhere = ({ part, options }: Tour, screen: string) =>
  /^start\b/.test(screen) && !options && part !== 'studio'

const prepare = (page: Page) => Promise.all([loadAxe(page), page.addInitScript(followBrowserLanguage)])

/**
 * Every screen of a part reads well in every language, and axe-core finds nothing serious in any theme. Each tour's page
 * changes its language and its theme in place, since further pages would only take the same way. Each part has a test file
 * of its own, since the files share the cores. The parts with the most screens have two files, and each takes
 * some of the `bars`.
 */
export function readsWell(part: Tour['part'], bars?: string): void {
  const place = bars ? `${part} (${bars})` : part
  const tours = TOURS.filter((tour) => tour.part === part).map((tour): Tour => {
    return bars ? { ...tour, walk: (page, examine) => walkBars(page, examine, bars) } : tour
  })
  test(`every screen reads well and has no barriers, ${place}`, { timeout: TIMEOUT_MS }, async () => {
    const firstSeenOn = new Map<string, string>()
    await Promise.all(
      tours.map((tour) =>
        takeTour(tour, { prepare }, async (page, screen) => {
          if (isSeenElsewhere(tour, screen)) return
          for (const fault of [...(await findWordingFaults(page)), ...(await findBarriers(page, screen))]) {
            if (!firstSeenOn.has(fault)) firstSeenOn.set(fault, `${tour.name}: ${screen}`)
          }
        }),
      ),
    )
    expect([...firstSeenOn].map(([fault, screen]) => `${fault} (${screen})`)).toEqual([])
  })
}
