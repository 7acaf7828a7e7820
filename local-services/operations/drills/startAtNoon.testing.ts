import { startTestServices, type TestServices } from '#local-services/services.testing.ts'
import { zonedDay, instantOnDay } from '#packages/core/markets/zones/zoneOffset.ts'
import { drillEditionTimeZone } from '#packages/core/training/officialRules.ts'

const NOON_MINUTE = 12 * 60

/** Services on the noon of tomorrow, so that no day of drills ends while the test runs. */
export async function startAtNoon(): Promise<TestServices> {
  const services = await startTestServices()
  const [now, zone] = [Date.now(), drillEditionTimeZone()]
  services.skipTime(instantOnDay(zonedDay(now, zone) + 1, NOON_MINUTE, zone) - now)
  return services
}
