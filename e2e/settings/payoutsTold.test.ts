/*
 * Hears the payouts of a distributor in the account dialog, then the community and the invitation.
 * The answers are prepared in the browser: a fixed set is laid down first, and the steps put
 * changed lists or single refusals over it. Adding or deleting an account therefore changes
 * nothing by itself; the list the page is to receive next is set just before the action. The
 * contract states are heard by closing and reopening the dialog with a new answer each time.
 */
import { test } from 'vitest'
import { openAccountDialog } from '#e2e/start/visitor.ts'
import { openAccustomed } from '#e2e/workbench/openAccustomed.ts'
import { chooseFromMenu } from '#e2e/workbench/openWorkbench.ts'
import type { PayeeContract } from '#packages/core/wire/distributor.ts'
import { OPERATIONS_ROUTES as ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { PAYOUTS, prepareHostedAnswers } from './preparedAnswers.ts'

/** A contract in each of its states. */
const CONTRACTS: PayeeContract[] = [
  { status: 'pending' },
  { status: 'signing', signUrl: 'https://sign.example/1' },
  { status: 'signed', name: 'Lin Wei', idCardMasked: '110***********002X', phoneMasked: '138****8000' },
  { status: 'failed', name: 'Lin Wei', bankAccountId: 'b', errorMsg: 'The ID card has expired.' },
  { status: 'terminated', name: 'Lin Wei' },
]

test('payouts, invitation and community tell what is written down of them', async () => {
  const { page, hear, walk } = await openAccustomed('e2e/settings/payoutsTold.txt', async () => {}, {
    prepare: prepareHostedAnswers,
    tellsLists: true,
  })
  const question = page.getByRole('dialog').last()
  const dialog = await openAccountDialog(page)
  // Several accounts may each have a button of the same name, so the first is taken.
  const press = (name: string, scope = dialog) => scope.getByRole('button', { name, exact: true }).first().click()
  // A later route goes before an earlier one, so the newest answer wins. Each starts again from
  // PAYOUTS and not from the previous change: a call that gives only accounts also brings back the
  // contract of PAYOUTS, which is null.
  const answerWith = (changes: Partial<typeof PAYOUTS>) =>
    page.route(`**${ROUTES.distributor}/payouts`, (route) =>
      route.fulfill({ json: { success: true, data: { ...PAYOUTS, ...changes } } }),
    )
  // Does not look at the method. Once used up, the next request gets the prepared answer again.
  const refuseOnce = (path: string, message: string) => {
    const json = { success: false, error: { code: 'REFUSED', message } }
    return page.route(`**${path}`, (route) => route.fulfill({ status: 400, json }), { times: 1 })
  }
  const leave = async () => {
    // As the locator means the last dialog, the wait ends when no dialog is left.
    await page.keyboard.press('Escape')
    await question.waitFor({ state: 'detached' })
  }
  await hear('payouts')

  const contract = dialog.locator('.account-form', { has: page.getByLabel('ID card number') }).last()
  const enter = async (label: string, text: string) => {
    await contract.getByLabel(label).fill(text)
    await press('Submit')
  }
  await walk('contract', {
    empty: () => press('Submit'),
    'somebody else': () => enter('Full name', 'Lin Mei'),
    named: () => enter('Full name', 'Lin Wei'),
    'another bank': () => contract.getByRole('combobox').selectOption({ index: 1 }),
    identified: () => enter('ID card number', '11010519491231002x'),
    refused: async () => {
      // The refusal meets the submission in the next line. The step after it submits the same
      // entries again and gets the prepared answer, a contract to be signed.
      await refuseOnce('/contract', 'The name is not that of the ID card.')
      await enter('Phone number', '13800138000')
    },
    submitted: () => press('Submit'),
  })

  const newAccount = { 'Account holder': 'Lin Wei', Bank: 'Lake Bank', 'Account number': '6200000000001234' }
  // The accounts a, b and c, in this order.
  const [first, second, last] = PAYOUTS.accounts
  await walk('payout account', {
    new: () => press('Add account'),
    canceled: () => press('Cancel'),
    added: async () => {
      await press('Add account')
      for (const [label, text] of Object.entries(newAccount)) await dialog.getByLabel(label, { exact: true }).fill(text)
      // Set before Enter is pressed, so that a list read after the adding already holds the fourth
      // account, d.
      await answerWith({
        accounts: [...PAYOUTS.accounts, { ...last!, id: 'd', bankName: 'Lake Bank', accountNo: '6200000000001234' }],
      })
      await page.keyboard.press('Enter')
    },
    'to be deleted': () => press('Delete'),
    kept: () => press('Cancel', question),
    refused: async () => {
      // The address is that of account a, the first in the list, to which the first Delete button
      // belongs.
      await refuseOnce('/accounts/a', 'A payout is under way.')
      await press('Delete')
      await press('Delete', question)
    },
    deleted: async () => {
      await answerWith({ accounts: [second!, last!] })
      await press('Delete')
      await press('Delete', question)
    },
  })
  const amount = dialog.getByLabel('Amount to estimate')
  await walk('estimate', {
    // 5000 is exactly the remaining quota in PAYOUTS and 6000 is above it. Keys that are whole
    // numbers come first in an object, in ascending order, whatever the order they are written in;
    // here the two agree.
    5000: () => amount.fill('5000'),
    6000: () => amount.fill('6000'),
    x: () => amount.fill('x'),
    'with a fraction': () => amount.fill('99.5'),
    'less again': () => amount.fill('400'),
  })
  for (const contract of CONTRACTS) {
    // The default account c stands in the middle this time. The answer is replaced before the
    // dialog is closed and opened again.
    await answerWith({ contract, accounts: [first!, last!, second!] })
    await leave()
    await openAccountDialog(page)
    await hear(`contract > ${contract.status}`)
  }

  await dialog.getByRole('tab', { name: 'Community' }).click()
  await hear('community')
  await leave()
  await page.getByRole('button', { name: 'Join the community' }).click()
  await hear('chat group')
  await leave()
  await chooseFromMenu(page, 'help', 'Invite friends')
  await hear('invitation')
  for (const canCopy of [true, false]) {
    // Replaces copying in the page itself, first with success and then with a rejection, so the
    // outcome does not depend on the permissions of the browser.
    await page.evaluate((isAllowed) => {
      navigator.clipboard.writeText = () => (isAllowed ? Promise.resolve() : Promise.reject(new Error('Forbidden')))
    }, canCopy)
    for (const subject of ['code', 'link']) {
      await press(`Copy ${subject}`, question)
      await hear(`invitation > ${subject} ${canCopy ? 'copied' : 'not copied'}`)
    }
  }
})
