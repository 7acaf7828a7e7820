/*
 * Takes all tours side by side and gathers the faults in wording and accessibility found on their
 * screens. The test fails at the end with the whole list, so one run shows every fault found.
 */
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { findBarriers, loadAxe } from './accessibility.ts'
import { takeTour, TOURS } from './tours.ts'
import { findWordingFaults, followBrowserLanguage } from './wording.ts'

/**
 * Twenty minutes, for all tours together.
 */
const TIMEOUT_MS = 1_200_000

const prepare = (page: Page) => Promise.all([loadAxe(page), page.addInitScript(followBrowserLanguage)])

/** Each tour's page changes its language and its theme in place, since further pages would only take the same way. */
test(
  'every screen reads well in every language, and axe-core finds nothing serious in any theme',
  async () => {
    // Shared by the tours: a fault that recurs on many screens is reported once, with the screen
    // where it was first met.
    const firstSeenOn = new Map<string, string>()
    await Promise.all(
      TOURS.map((tour) =>
        takeTour(tour, { prepare }, async (page, screen) => {
          for (const fault of [...(await findWordingFaults(page)), ...(await findBarriers(page, screen))]) {
            if (!firstSeenOn.has(fault)) firstSeenOn.set(fault, `${tour.name}: ${screen}`)
          }
        }),
      ),
    )
    expect([...firstSeenOn].map(([fault, screen]) => `${fault} (${screen})`)).toEqual([])
  },
  TIMEOUT_MS,
)
