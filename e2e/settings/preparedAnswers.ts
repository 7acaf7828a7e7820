/*
 * Prepares a page so that requests about the distributor and the chat group are answered in the
 * browser. The fixed answers are matched by their exact path, while the estimate is worked out
 * from the amount in the request. PAYOUTS is exported so that a test can build changed answers
 * from it. The function has to run before the page is opened, as the feature flag is set by a
 * script that runs at the start of a document.
 */
import type { Page } from 'playwright'
import type { DistributorCentreInfo, Payouts } from '#packages/core/wire/distributor.ts'
import { OPERATIONS_ROUTES as ROUTES } from '#packages/core/wire/operationsRoutes.ts'

const CENTRE: DistributorCentreInfo = { status: 'active', plan: 'affiliate', inviteCode: 'K7M2QX' }

/**
 * The parts of a payout add up to its amount: 950 + 40 + 10 = 1000, and 2230 + 80 + 50 + 5 + 35 =
 * 2400. The last has no parts, for the case where none are known.
 */
export const PAYOUTS: Payouts = {
  info: { nextWithdrawDate: '2027-02-25', withdrawWindowEnd: '2027-03-03', remainingQuota: 5000 },
  accounts: [
    { id: 'a', accountType: 'alipay', accountName: 'Lin Wei', accountNo: '13800138000' },
    { id: 'b', accountType: 'bank', accountName: 'Lin Wei', bankName: 'Harbor Bank', accountNo: '6200000000004321' },
    {
      id: 'c',
      accountType: 'bank',
      accountName: 'Lin Wei',
      bankName: 'Field Bank',
      accountNo: '6200000000007788',
      isDefault: true,
    },
  ],
  contract: null,
  withdrawals: [
    {
      id: 'w',
      amount: 1000,
      createdAt: '2026-11-26T02:00:00Z',
      channel: 'flex',
      realAmount: 950,
      personTax: 40,
      vaTax: 10,
    },
    {
      id: 'v',
      amount: 2400,
      createdAt: '2025-12-25T02:00:00Z',
      channel: 'flex',
      realAmount: 2230,
      personTax: 80,
      vaTax: 50,
      surtax: 5,
      serviceFee: 35,
    },
    { id: 'u', amount: 300, createdAt: '2025-11-26T02:00:00Z', channel: 'bank' },
  ],
}

/** Answers as a hosted service would, where the user is a distributor and there is a chat group. */
export async function prepareHostedAnswers(page: Page): Promise<void> {
  const answers = {
    [ROUTES.distributor]: CENTRE,
    [`${ROUTES.distributor}/payouts`]: PAYOUTS,
    [`${ROUTES.distributor}/contract`]: { status: 'signing', signUrl: 'https://sign.example/1' },
    [`${ROUTES.distributor}/accounts`]: null,
    [`${ROUTES.distributor}/accounts/a`]: null,
    [ROUTES.groupQr]: { imageUrl: '/brand/logo.svg' },
  }
  for (const [path, data] of Object.entries(answers)) {
    // Compares the whole path, so the answer for the distributor is not given for the longer paths
    // below it. The method plays no part.
    await page.route(
      (url) => url.pathname === path,
      (route) => route.fulfill({ json: { success: true, data } }),
    )
  }
  await page.route(`**${ROUTES.distributor}/estimate?*`, (route) => {
    // The amount arrives in hundredths: 500000 is 5000 yuan, which gives 4750, 200, 37.5 and 12.5.
    // The four shares add up to the whole.
    const yuan = Number(new URL(route.request().url()).searchParams.get('amountFen')) / 100
    const data = { realAmount: yuan * 0.95, personTax: yuan * 0.04, vaTax: yuan * 0.0075, surtax: yuan * 0.0025 }
    return route.fulfill({ json: { success: true, data } })
  })
  // Runs before the scripts of the page in each new document, so the flag is also there after a
  // reload.
  await page.addInitScript(() => localStorage.setItem('kestrune_feature_flags', '{"invite-promo":true}'))
}
