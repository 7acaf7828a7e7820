import { test, vi } from 'vitest'
import { startTestServices } from '#local-services/services.testing.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { adoptCredentials } from '#services/auth/credentials.ts'
import { env } from '#services/config/env.ts'
import { compareSpeed } from '#tools/testing/compareSpeed.ts'
import { apiRequest } from './apiRequest.ts'

test('apiRequest', async ({ onTestFinished }) => {
  const services = await startTestServices()
  const { id, token } = await services.register()
  adoptCredentials(id, token)
  const origin = vi.spyOn(env, 'OPERATIONS_API_URL', 'get').mockReturnValue(services.pageOrigin)
  onTestFinished(() => origin.mockRestore())

  const headers = { Authorization: `Bearer ${token}` }
  await compareSpeed({
    name: 'apiRequest with priority "high", against a bare fetch of users/me',
    goal: 1.5,
    subject: () => apiRequest(OPERATIONS_ROUTES.me, { priority: 'high' }),
    baseline: async () => (await fetch(services.pageOrigin + OPERATIONS_ROUTES.me, { headers })).json(),
  })
})
