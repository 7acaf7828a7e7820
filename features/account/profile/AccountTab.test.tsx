import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { page, userEvent } from 'vitest/browser'
import { speak } from '#app/i18n/speak.testing.ts'
import { ConfirmDialog } from '#app/kit/dialog/confirm/ConfirmDialogHost.tsx'
import { HttpError } from '#packages/core/http/HttpError.ts'
import type { PayeeContract, PayoutAccount } from '#packages/core/wire/distributor.ts'
import { OPERATIONS_ROUTES as ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import type { AuthUser } from '#services/auth/api/authReplies.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { adoptCredentials } from '#services/auth/credentials.ts'
import { AccountTab } from './AccountTab.tsx'

const PAYOUTS = `${ROUTES.distributor}/payouts`
const BANK: PayoutAccount = {
  id: 'b',
  accountType: 'bank',
  accountName: 'Lin Wei',
  bankName: 'Harbor Bank',
  accountNo: '6200000000004321',
}

/** What the service answers, by method and path. It refuses with an error. */
let answers: Record<string, unknown>

beforeEach(async () => {
  await speak('en')
  answers = { [`GET ${ROUTES.notificationPreference}`]: { pushEnabled: true }, [`GET ${ROUTES.distributor}`]: null }
  vi.stubGlobal('fetch', async (address: string, { method = 'GET' }: RequestInit = {}) => {
    const data = answers[`${method} ${new URL(address, location.href).pathname}`]
    if (!(data instanceof HttpError)) return Response.json({ success: true, data })
    const { message, code } = data
    return Response.json({ success: false, error: { message, code } }, { status: 400 })
  })
  onTestFinished(() => void vi.unstubAllGlobals())
  adoptCredentials('ann', 'ann')
  useAuthStore.setState({ isLoggedIn: true, user: { id: 'ann', username: 'ann', nickname: 'Ann' } as AuthUser })
})

const press = (name: string) => page.getByRole('button', { name, exact: true }).click()

test('a refused nickname says why, and an accepted one closes the field', async () => {
  await render(<AccountTab />)
  await press('Change nickname')
  const field = page.getByRole('textbox', { name: 'Nickname' })
  answers[`PATCH ${ROUTES.me}`] = new HttpError('Choose another name')
  await field.fill('Admin')
  await press('Save')
  await expect.element(field).toHaveAccessibleDescription('Choose another name')
  answers[`PATCH ${ROUTES.me}`] = { id: 'ann', username: 'ann', name: 'Bea' }
  await field.fill('Bea')
  await press('Save')
  await expect.element(field).not.toBeInTheDocument()
  expect(document.querySelector('strong')?.textContent).toBe('Bea')
})

test('new passwords that differ are not sent, and settings that were not read can be read again', async () => {
  const preference = `GET ${ROUTES.notificationPreference}`
  answers[preference] = new HttpError('No room')
  await render(<AccountTab />)
  await expect.element(page.getByText('Could not sync: No room')).toBeVisible()
  const allowed = page.getByRole('switch', { name: 'Allow service notifications' })
  expect(allowed.element()).toBeDisabled()
  answers[preference] = { pushEnabled: true }
  await press('Try again')
  await expect.element(allowed).toBeChecked()

  await press('Change password')
  for (const [label, text] of [
    ['Current password', 'old-1234'],
    ['New password', 'new-1234'],
    ['Repeat the new password', 'new-4321'],
  ] as const) {
    await page.getByLabelText(label, { exact: true }).fill(text)
  }
  await press('Save password')
  await expect.element(page.getByText('The new passwords do not match')).toBeVisible()
})

test('an export says which of its parts are missing', async () => {
  const save = vi.spyOn(HTMLAnchorElement.prototype, 'click').mockReturnValue()
  onTestFinished(() => save.mockRestore())
  await render(<AccountTab />)
  const failures = [{ section: 'alerts', reason: 'timeout' }]
  for (const [answer, told] of [
    [{ partial: true, failures }, 'Exported, but some data is missing: alerts (timeout)'],
    [{ partial: false, failures: [] }, 'Your data has been exported'],
    [new HttpError('Too many exports'), 'Could not export: Too many exports'],
  ] as const) {
    answers[`POST ${ROUTES.dataExport}`] = answer
    await press('Export')
    await expect.element(page.getByText(told)).toBeVisible()
  }
  await expect.element(page.getByText('Your data has been exported')).not.toBeInTheDocument()
})

test('the payee contract tells its newest state, and a deleted payout account is gone', async () => {
  const payouts = (contract: PayeeContract | null, accounts = [BANK]) => ({
    info: { nextWithdrawDate: '2027-02-25' },
    accounts,
    contract,
    withdrawals: [],
  })
  answers[`GET ${ROUTES.distributor}`] = { status: 'active', inviteCode: 'K7M2QX' }
  answers[`GET ${PAYOUTS}`] = payouts({ status: 'pending' })
  await render(
    <>
      <AccountTab />
      <ConfirmDialog />
    </>,
  )
  const signed = { status: 'signed', name: 'Lin Wei', idCardMasked: '1101****', phoneMasked: '138****' } as const
  for (const [contract, state, note] of [
    [{ status: 'signing', signUrl: 'https://sign.example' }, 'To be signed', 'Sign on the signing page'],
    [{ status: 'failed', errorMsg: 'Wrong number' }, 'Failed', 'The contract was refused: Wrong number'],
    [signed, 'Signed', 'Lin Wei · 1101**** · 138****'],
  ] as const) {
    answers[`POST ${ROUTES.distributor}/contract/refresh`] = contract
    answers[`GET ${PAYOUTS}`] = payouts(contract)
    await press('Refresh')
    await expect.element(page.getByText(`Payee contract · ${state}`)).toBeVisible()
    await expect.element(page.getByText(note)).toBeVisible()
  }
  await expect.element(page.getByRole('button', { name: 'Refresh' })).not.toBeInTheDocument()

  await expect.element(page.getByText('Next window: 2/25 to 2/28')).toBeVisible()
  const account = page.getByText('Lin Wei · Harbor Bank ****4321')
  await press('Delete')
  answers[`GET ${PAYOUTS}`] = payouts(signed, [])
  await page.getByRole('dialog').getByRole('button', { name: 'Delete' }).click()
  await expect.element(account).not.toBeInTheDocument()
})

test('a phone number that belongs to somebody else says so at the number, and a wrong code at the code', async () => {
  await render(<AccountTab />)
  await press('Link a phone number')
  const dialog = page.getByRole('dialog', { name: 'Link a phone number' })
  const [phone, code] = [dialog.getByLabelText('Phone number'), dialog.getByLabelText('Verification code')]
  await phone.fill('138 0013 8000')
  for (const [refusal, field, told] of [
    [new HttpError('The code is wrong'), code, 'The code is wrong'],
    [new HttpError('Taken', { code: 'PHONE_ALREADY_BOUND' }), phone, 'This number belongs to another account'],
  ] as const) {
    answers[`POST ${ROUTES.bindPhone}`] = refusal
    await code.fill('123456')
    await userEvent.keyboard('{Enter}')
    await expect.element(field).toHaveAccessibleDescription(told)
  }
  await expect.element(code).not.toHaveAccessibleDescription('The code is wrong')
})
