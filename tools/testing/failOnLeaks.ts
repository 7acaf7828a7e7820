import { beforeEach, expect } from 'vitest'
import { trackOwners } from '#packages/core/lifetime/Owner.ts'

/**
 * Call at the top of a test file: a test then fails if an `Owner` made during it is still alive at its end.
 * Release what a test opens with `onTestFinished`.
 */
export function failOnLeaks(): void {
  beforeEach(({ onTestFinished }) => {
    const stopTracking = trackOwners()
    // These hooks run last in, first out, so this one sees what the test's own have released.
    onTestFinished(() => {
      const leaked = stopTracking().map((owner) => owner.constructor.name)
      expect(leaked, 'never disposed').toEqual([])
    })
  })
}
