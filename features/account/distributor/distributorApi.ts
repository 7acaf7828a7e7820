/*
 * Maps each distributor operation to one `apiRequest` under a common root and hands its promise
 * straight to the caller, so failures are left to the caller too.
 */
import type {
  PayeeContract,
  PayeeContractRequest,
  PayoutAccount,
  PayoutEstimateResult,
  Payouts,
} from '#packages/core/wire/distributor.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { apiRequest } from '#services/http/apiRequest.ts'

const ROOT = OPERATIONS_ROUTES.distributor

export const distributorApi = {
  getPayouts: () => apiRequest<Payouts>(`${ROOT}/payouts`),
  // The amount goes out in fen, although the amounts in the answer are shown as yuan without
  // conversion.
  getPayoutEstimate: (amountFen: number) => apiRequest<PayoutEstimateResult>(`${ROOT}/estimate?amountFen=${amountFen}`),
  submitPayeeContract: (body: PayeeContractRequest) =>
    apiRequest<PayeeContract>(`${ROOT}/contract`, { method: 'POST', body }),
  refreshPayeeContract: () => apiRequest<PayeeContract>(`${ROOT}/contract/refresh`, { method: 'POST' }),
  addDistributorWithdrawalAccount: (body: Omit<PayoutAccount, 'id'>) =>
    apiRequest(`${ROOT}/accounts`, { method: 'POST', body }),
  // Encoding keeps an id with a slash or question mark within its own path segment.
  deleteDistributorWithdrawalAccount: (id: string) =>
    apiRequest(`${ROOT}/accounts/${encodeURIComponent(id)}`, { method: 'DELETE' }),
}
