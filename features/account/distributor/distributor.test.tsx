/*
 * Runs the distributor centre and the invite dialog in a real browser page against prepared
 * answers. Each test fills the shared `answers` object under keys of method and route, renders,
 * and then acts through labels and buttons as a user would. Where a test changes an answer after
 * rendering, it does so before the click or input that leads to the next request. Expectations on
 * elements wait for the page to catch up, while direct reads of the document and `query()` look
 * once, so they come after an awaited expectation.
 */
import { beforeEach, expect, test } from 'vitest'
import { render } from 'vitest-browser-react'
import { page } from 'vitest/browser'
import { ConfirmDialog } from '#app/kit/dialog/confirm/ConfirmDialogHost.tsx'
import { prepareAnswers, signInAnn } from '#features/account/account.testing.ts'
import { HttpError } from '#packages/core/http/HttpError.ts'
import type { PayeeContract, PayoutAccount } from '#packages/core/wire/distributor.ts'
import { OPERATIONS_ROUTES as ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { DistributorCentre } from './DistributorCentre.tsx'
import { InviteDialog } from './InviteDialog.tsx'

const PAYOUTS = `${ROUTES.distributor}/payouts`
const BANK: PayoutAccount = {
  id: 'b',
  accountType: 'bank',
  accountName: 'Lin Wei',
  bankName: 'Harbor Bank',
  accountNo: '6200000000004321',
}

/** In yuan, all different. */
const TAXES = { personTax: 5, vaTax: 2, surtax: 1, serviceFee: 0.5 }

/**
 * An HttpError stored as an answer stands for a request that fails; other values are what the
 * request resolves with.
 */
let answers: Awaited<ReturnType<typeof prepareAnswers>>

beforeEach(async () => {
  answers = await prepareAnswers()
  signInAnn()
})

/**
 * The exact match keeps a name from also finding a button whose longer label contains it.
 */
const press = (name: string) => page.getByRole('button', { name, exact: true }).click()

test('the payee contract tells its newest state, and a deleted payout account is gone', async () => {
  // The first withdrawal carries a full breakdown and the second only its amount, so one answer
  // covers both ways a row is worded.
  const payouts = (contract: PayeeContract | null, accounts = [BANK]) => ({
    info: { nextWithdrawDate: '2027-02-25', remainingQuota: 500 },
    accounts,
    contract,
    withdrawals: [
      { id: 'w', createdAt: '2026-12-25T04:00:00Z', amount: 100, channel: 'flex', realAmount: 90, ...TAXES },
      { id: 'v', createdAt: '2026-11-25T04:00:00Z', amount: 80, channel: 'bank' },
    ],
  })
  answers[`GET ${ROUTES.distributor}`] = { status: 'active', inviteCode: 'K7M2QX' }
  answers[`GET ${PAYOUTS}`] = payouts({ status: 'pending' })
  // The confirm dialog is rendered beside the centre because deleting an account, at the end of
  // this test, asks there first.
  await render(
    <>
      <DistributorCentre />
      <ConfirmDialog />
    </>,
  )
  // Kept apart from the table because the answer after the deletion needs the same contract again.
  const signed = { status: 'signed', name: 'Lin Wei', idCardMasked: '1101****', phoneMasked: '138****' } as const
  for (const [contract, state, note] of [
    [{ status: 'signing', signUrl: 'https://sign.example' }, 'To be signed', 'Sign on the signing page'],
    [{ status: 'failed', errorMsg: 'Wrong number' }, 'Failed', 'The contract was refused: Wrong number'],
    [signed, 'Signed', 'Lin Wei · 1101**** · 138****'],
  ] as const) {
    // Both answers get the same contract before the click, so the page meets one state whether it
    // uses the reply to the refresh or reads the payouts again.
    answers[`POST ${ROUTES.distributor}/contract/refresh`] = contract
    answers[`GET ${PAYOUTS}`] = payouts(contract)
    await press('Refresh')
    await expect.element(page.getByText(`Payee contract · ${state}`)).toBeVisible()
    await expect.element(page.getByText(note)).toBeVisible()
  }
  // The loop ends with the signed contract, which offers nothing more to refresh.
  await expect.element(page.getByRole('button', { name: 'Refresh' })).not.toBeInTheDocument()

  // The answer names no end of the window, so it ends on day 30 or the last day of the month,
  // whichever is earlier: 28 in February 2027.
  await expect.element(page.getByText('Next window: 2/25 to 2/28')).toBeVisible()
  // VAT is vaTax plus surtax, 2 + 1 = 3.
  const amounts = 'Received ¥90.00, income tax ¥5.00, VAT ¥3.00, fee ¥0.50'
  // The withdrawals are the last two settings rows on the page, in the order of the answer.
  const withdrawals = [...document.querySelectorAll('.ks-setting')].slice(-2)
  // The second pattern allows no ¥ before ¥80.00, so a breakdown in that row would fail the test.
  // Comparing whole arrays also checks that two rows were found.
  expect(withdrawals.map(({ textContent }) => textContent)).toEqual([
    expect.stringContaining(`${amounts}¥100.00`),
    expect.stringMatching(/^[^¥]+¥80\.00$/),
  ])
  // The key has no query although the request sends amountFen in one, so a single entry serves
  // both amounts.
  const estimate = `GET ${ROUTES.distributor}/estimate`
  // With 500 yuan left, 300 stays below the quota and 600 exceeds it. The quota warning doesn't
  // depend on the estimate, so it must be right both when the estimate fails and when it succeeds.
  for (const [amount, answer, told] of [
    ['300', new HttpError('Busy'), 'The estimate failed'],
    ['600', { realAmount: 590, ...TAXES }, 'You receive ¥590.00 · Income tax ¥5.00 · VAT ¥3.00 · Fee ¥0.50'],
  ] as const) {
    // Set before the field is filled, because typing starts the delay after which the estimate is
    // requested.
    answers[estimate] = answer
    await page.getByLabelText('Amount to estimate').fill(amount)
    await expect.element(page.getByText(told)).toBeVisible()
    // `query()` doesn't wait. The estimate for this amount is already visible here, and the
    // warning is rendered from the same amount.
    const isOver = page.getByText('Enter no more than the remaining ¥500.00').query() !== null
    expect(isOver).toBe(amount === '600')
  }
  const account = page.getByText('Lin Wei · Harbor Bank ****4321')
  await press('Delete')
  // Replaced after the question has opened but before it is confirmed, so the list read after the
  // deletion comes back without the account.
  answers[`GET ${PAYOUTS}`] = payouts(signed, [])
  // Looked up inside the dialog, since the button that opened it is also called Delete.
  await page.getByRole('dialog').getByRole('button', { name: 'Delete' }).click()
  await expect.element(account).not.toBeInTheDocument()
})

test('a contract that has ended is sent again once each field holds what the bank account needs', async () => {
  answers[`GET ${ROUTES.distributor}`] = { status: 'active', inviteCode: '' }
  const contract = { status: 'terminated', name: 'Lin' }
  answers[`GET ${PAYOUTS}`] = { info: {}, accounts: [BANK], contract, withdrawals: [] }
  answers[`POST ${ROUTES.distributor}/contract`] = { status: 'pending' }
  await render(<DistributorCentre />)
  await expect.element(page.getByText('Your invite code is not ready yet')).toBeVisible()
  await expect.element(page.getByText('The contract has ended. Submit again to receive payouts.')).toBeVisible()
  // Each round submits first and expects the complaint about one field before filling that field,
  // so every check is seen to refuse once. The submission after the loop is the first with all
  // three fields filled.
  for (const [label, text, missing] of [
    ['Full name', 'Lin Wei', 'Enter the name of the account holder'],
    ['ID card number', '11010519491231002X', 'Enter the 18 characters of the ID card number'],
    ['Phone number', '13800138000', 'Enter an 11-digit mobile number'],
  ] as const) {
    await press('Submit again')
    await expect.element(page.getByText(missing)).toBeVisible()
    await page.getByRole('textbox', { name: label }).fill(text)
  }
  await press('Submit again')
  // The pending status comes from the reply to the POST; the answer for the payouts still holds
  // the ended contract.
  await expect.element(page.getByText('Payee contract · In review')).toBeVisible()
  await expect.element(page.getByText('Your details are being checked.')).toBeVisible()
})

// `told` is the text between the commission rules and the link to the centre. It is empty for an
// answer of null, so there the two must touch.
test.each<{ name: string; answer: unknown; told: string }>([
  { name: 'somebody outside the program', answer: null, told: '' },
  {
    name: 'somebody who was shut out',
    answer: { status: 'disabled', inviteCode: 'K7M2QX' },
    told: 'Invitations are not available for this account.',
  },
  { name: 'a new distributor', answer: { status: 'active' }, told: 'Your invite code is not ready yet' },
  {
    name: 'anybody while the service is away',
    answer: new HttpError('Busy'),
    told: 'Failed to load the invite codeRefresh',
  },
])('the invitation of $name', async ({ answer, told }) => {
  answers[`GET ${ROUTES.distributor}`] = answer
  await render(<InviteDialog open onClose={() => {}} />)
  const rules = 'You earn 20% of what an invited friend pays in the first 24 months.'
  // Text content joins neighbouring elements without spaces, which is why the expected parts are
  // strung together and the Refresh label follows the failure directly.
  await expect.element(page.getByRole('dialog')).toHaveTextContent(`Invite friends${rules}${told}Distributor center`)
})

test('an invitation that could not be read is read again on request', async () => {
  answers[`GET ${ROUTES.distributor}`] = new HttpError('Busy')
  await render(<InviteDialog open onClose={() => {}} />)
  await expect.element(page.getByRole('button', { name: 'Refresh' })).toBeVisible()
  // The failure has to be replaced before the click, or the second reading would fail like the
  // first.
  answers[`GET ${ROUTES.distributor}`] = { status: 'active', inviteCode: 'K7M2QX' }
  await press('Refresh')
  await expect.element(page.getByText('K7M2QX', { exact: true })).toBeVisible()
})
