/*
 * Compares `apiRequest` with a bare fetch of the same route, as the same signed-in user, against
 * local services that are opened and closed here.
 */
import { TestServices } from '#local-services/services.testing.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { adoptCredentials } from '#services/auth/credentials.ts'
import { env } from '#services/config/env.ts'
import { compareSpeed } from '#tools/testing/compareSpeed.ts'
import { apiRequest } from './apiRequest.ts'

const services = await TestServices.open()
const { id, token } = await services.register()
adoptCredentials(id, token)
// Outside a page there is no origin of its own that the client would call.
Object.assign(env, { OPERATIONS_API_URL: services.pageOrigin })

const headers = { Authorization: `Bearer ${token}` }
await compareSpeed({
  name: 'apiRequest with priority "high" against a bare fetch of users/me',
  goal: 1.5,
  // High priority runs beside the queue, so the gap between queued tasks stays out of the
  // measurement.
  subject: () => apiRequest(OPERATIONS_ROUTES.me, { priority: 'high' }),
  baseline: async () => (await fetch(services.pageOrigin + OPERATIONS_ROUTES.me, { headers })).json(),
})
await services.close()
