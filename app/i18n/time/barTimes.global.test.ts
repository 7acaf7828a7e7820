/*
 * Checks the second clock of the global edition, which follows the device's zone and stays out of
 * the axis bubble and off daily bars.
 */
import { expect, test } from 'vitest'
import { speak } from '#app/i18n/speak.testing.ts'
import { axisBubbleSecondaryTime, getLocalTimeZone, secondaryTimeTooltip } from './secondaryClock.ts'
import { formatDateTimeInZone } from './zoneTexts.ts'

/** This zone is chosen to differ from that of any machine that runs the tests. */
const FAR_ZONE = 'Pacific/Chatham'

test("the user's own clock stands in the tooltips of intraday bars only, and only where it differs", async () => {
  await speak('en')
  const timeMs = Date.parse('2026-07-01T13:30Z')
  // The expected text is built from the device's own zone, so the test does not assume which one
  // that is.
  expect(secondaryTimeTooltip(timeMs, FAR_ZONE, '5m')).toBe(
    `Local time ${formatDateTimeInZone(timeMs, getLocalTimeZone())}`,
  )
  expect(secondaryTimeTooltip(timeMs, getLocalTimeZone(), '5m')).toBeNull()
  expect(secondaryTimeTooltip(timeMs, FAR_ZONE, '1d')).toBeNull()
  expect(axisBubbleSecondaryTime(timeMs, FAR_ZONE)).toBeNull()
})
