/*
 * Measures how fast a page of the month board is served over HTTP, against reading and sorting the
 * same results directly. A movable clock walks through January 2027, and each day first settles
 * what has ended and then gets 200 results, 6200 in all. The clock rests on the last day, so
 * January is still the present month while the comparison runs.
 */
import { TestServices } from '#local-services/services.testing.ts'
import { DAY_MS, dayOfDate, HOUR_MS } from '#packages/core/markets/zones/days.ts'
import { OPERATIONS_ROUTES as ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { compareSpeed } from '#tools/testing/compareSpeed.ts'
import { addCrowd, addResult } from './crowd.testing.ts'
import { compareResults } from './PeriodResult.ts'

const PLAYERS = 200
const [FIRST_DAY, LAST_DAY] = [dayOfDate(2027, 1, 1), dayOfDate(2027, 1, 31)]
const days = Array.from({ length: LAST_DAY - FIRST_DAY + 1 }, (_, index) => FIRST_DAY + index)

const services = await TestServices.open()
let nowMs = FIRST_DAY * DAY_MS
services.surroundings.now = () => nowMs
await services.restart()
const crowd = addCrowd(services, PLAYERS)
for (const day of days) {
  nowMs = day * DAY_MS + HOUR_MS
  await services.operations.drills.closings.settle()
  services.operations.database.transaction(() =>
    crowd.forEach((userId, index) =>
      addResult(services, day, userId, { equityReturn: Math.sin(index * day) / 20, durationMs: index }),
    ),
  )
}

const { standings, official } = services.operations.drills
await compareSpeed({
  name: `a page of the month board after a change, with ${PLAYERS} players on each of ${days.length} days, over HTTP`,
  goal: 3,
  subject: async () => {
    // Raised in each run, so that every request meets a changed state and not the one of the run
    // before.
    official.version++
    return (await services.ask(`${ROUTES.drills}/boards/month`)).arrayBuffer()
  },
  baseline: () => days.flatMap((day) => standings.readResults(day)).sort(compareResults),
})
await services.close()
