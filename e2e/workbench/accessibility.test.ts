import { expect, test } from 'vitest'
import { findBarriers, loadAxe } from './accessibility.ts'
import { takeTour, TOURS } from './tours.ts'

const TOUR_TIMEOUT_MS = 400_000

test.each(TOURS)(
  'no serious barrier: $name',
  async (tour) => {
    const firstSeenOn = new Map<string, string>()
    await takeTour(tour, { prepare: loadAxe }, async (page, screen) => {
      for (const barrier of await findBarriers(page)) if (!firstSeenOn.has(barrier)) firstSeenOn.set(barrier, screen)
    })
    expect([...firstSeenOn].map(([barrier, screen]) => `${barrier} (${screen})`)).toEqual([])
  },
  TOUR_TIMEOUT_MS,
)
