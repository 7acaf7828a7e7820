/*
 * Times the account export as a client receives it over HTTP, against listing and stringifying the
 * same documents in process. One registered user gets all the documents before the timing starts,
 * so both sides work on equal data.
 */
import { TestServices } from '#local-services/services.testing.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { compareSpeed } from '#tools/testing/compareSpeed.ts'

/** Each holds about 100 kB. */
const DOCUMENT_COUNT = 50

const services = await TestServices.open()
const { id, token } = await services.register()
const docs = services.operations.documentsOf(id)
const drawings = Array.from({ length: 1000 }, (_, i) => ({
  id: `drawing-${i}`,
  type: 'trendLine',
  points: [{ time: 1.7e12 + i, price: i / 7 }],
}))
for (let index = 0; index < DOCUMENT_COUNT; index++) docs.put('drawings', `${index}`, drawings)

await compareSpeed({
  name: 'the export of 5 MB, over HTTP, against reading and stringifying',
  goal: 3,
  // The reply is written in pieces, so the body is read to its end to count every document.
  subject: async () => (await services.ask(OPERATIONS_ROUTES.dataExport, { token, method: 'POST' })).arrayBuffer(),
  baseline: () => JSON.stringify(docs.list('drawings')),
})
await services.close()
