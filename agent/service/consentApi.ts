import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { apiRequest } from '#services/http/apiRequest.ts'

export const consentApi = {
  /** Records that the signed-in user accepts a document, as the agent's capabilities name it. */
  accept: (kind: string, version: string): Promise<void> =>
    apiRequest(OPERATIONS_ROUTES.consents, { method: 'POST', body: { kind, version } }),
}
