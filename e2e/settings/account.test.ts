/*
 * Walks through the account side of the product in a browser: signing in from the settings, the
 * profile and its export, support tickets, and the pages for invitations and payouts. Where a test
 * needs a certain order, a failure or an offer, it holds back, aborts or replaces single answers
 * with Playwright routes. Requests and downloads are waited for by promises created before the
 * action that causes them, because an event that has already passed is not seen.
 */
import { randomInt } from 'node:crypto'
import { json } from 'node:stream/consumers'
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { operationsClient, printedCode, registerAccount } from '#e2e/harness/accounts.ts'
import { enterText } from '#e2e/harness/enterText.ts'
import { openAccountDialog, signIn, signOut } from '#e2e/start/visitor.ts'
import { chooseFromMenu, openWorkbench } from '#e2e/workbench/openWorkbench.ts'
import { OPERATIONS_ROUTES as ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { prepareHostedAnswers } from './preparedAnswers.ts'

const PICTURE = 'features/whats-new/media/dark.jpg'

test('a visitor is sent from the settings to the sign-in; then language and zoom outlast a reload', async () => {
  const { username, password } = await registerAccount()
  const page = await openWorkbench('/', { account: undefined })
  await page.getByRole('button', { name: 'Open settings' }).click()
  await page.locator('[name=account]').fill(username)
  await enterText(page.locator('[name=password]'), password)

  // The zoom is set while the labels are still English. After the next click the page is in
  // Japanese, and the lookups below use the Japanese names.
  await page.getByLabel('Interface zoom').selectOption('125')
  await page.getByRole('radio', { name: /日本語/ }).click()
  await page.getByRole('dialog', { name: '設定' }).waitFor()
  await page.reload()
  await page.getByRole('button', { name: '設定を開く', exact: true }).click()
  expect(await page.getByLabel('表示倍率').inputValue()).toBe('125')
})

test('name, picture, password and phone number change, and the export holds them', async () => {
  const account = await registerAccount()
  const page = await openWorkbench('/', { account })
  const dialog = await openAccountDialog(page)
  await dialog.getByRole('button', { name: 'Change nickname' }).click()
  // The markup is part of the name. If the page rendered it, the visible text would be just "Ann"
  // and the wait below would time out.
  await enterText(dialog.getByRole('textbox', { name: 'Nickname' }), '<b>Ann</b>')
  await dialog.locator('strong', { hasText: '<b>Ann</b>' }).waitFor()
  await dialog.locator('[type=file]').setInputFiles(PICTURE)
  await dialog.locator('.avatar-uploader img').waitFor()

  await dialog.getByRole('button', { name: 'Change password' }).click()
  await dialog.getByLabel('Current password').fill(account.password)
  await dialog.getByLabel('New password', { exact: true }).fill('another1')
  await dialog.locator('[data-strength="medium"]').waitFor()
  await dialog.getByLabel('New password', { exact: true }).fill('another-1234')
  await dialog.locator('[data-strength="strong"]').waitFor()
  await enterText(dialog.getByLabel('Repeat the new password'), 'another-1234')
  // The form closes by itself only once the password has changed.
  await dialog.getByLabel('Current password').waitFor({ state: 'detached' })

  // Adds a random eight-digit number to the prefix, which makes eleven digits and keeps repeated
  // runs from claiming the same phone.
  const phone = `139${randomInt(1e7, 1e8)}`
  await dialog.getByRole('button', { name: 'Link a phone number' }).click()
  const binding = page.getByRole('dialog', { name: 'Link a phone number' })
  // Enters the number in groups, 13912345678 as "139 1234 5678", to check that spaces are
  // accepted; further down it is expected without them.
  await binding.getByLabel('Phone number').fill(phone.replace(/(\d{3})(\d{4})/, '$1 $2 '))
  await binding.getByRole('button', { name: 'Send code' }).dblclick()
  // The code is inserted into whatever has the focus, so the code field must have it first. The
  // code is grouped too, 123456 as "123 456".
  await binding.locator('[autocomplete="one-time-code"]:focus').waitFor()
  await page.keyboard.insertText(printedCode(phone).replace(/\d{3}/, '$& '))
  await page.keyboard.press('Enter')
  await dialog.getByText(phone).waitFor()
  // A separate client signs in with the new number and the new password, which shows that the
  // service, not only the page, has taken both.
  await operationsClient().signIn({ username: phone, password: 'another-1234' })

  const notices = dialog.getByRole('switch', { name: 'Allow service notifications' })
  await notices.click()
  await expect.poll(() => notices.isChecked()).toBe(false)
  await page.keyboard.press('Escape')
  await dialog.waitFor({ state: 'detached' })
  await openAccountDialog(page)
  // The switch must be usable again before it is read, so that the value is the stored one and not
  // that of a dialog still loading.
  await expect.poll(() => notices.isEnabled()).toBe(true)
  expect(await notices.isChecked()).toBe(false)

  const download = page.waitForEvent('download')
  await dialog.getByRole('button', { name: 'Export' }).click()
  // The list of images must match in length as well, so the export holds one picture and no more.
  expect(await json(await (await download).createReadStream())).toMatchObject({
    profile: { name: '<b>Ann</b>', phone },
    images: [{ body: { use: 'avatar' } }],
  })
})

test('a picture and an export that arrive after a change of account reach nobody', async () => {
  const page = await openWorkbench()
  const held: (() => Promise<void>)[] = []
  for (const path of [ROUTES.uploadAvatar, ROUTES.dataExport]) {
    const data = { url: '/brand/logo.svg', partial: false, failures: [] }
    // Keeps each request open by storing its answer as a function to call later. One body serves
    // both routes, with the address for the picture and the other two fields for the export.
    await page.route(`**${path}`, (route) => void held.push(() => route.fulfill({ json: { success: true, data } })))
  }
  const downloads: unknown[] = []
  page.on('download', (download) => downloads.push(download))
  const dialog = await openAccountDialog(page)
  await dialog.locator('[type=file]').setInputFiles(PICTURE)
  await dialog.getByRole('button', { name: 'Export' }).click()
  // Both requests must be under way before the account changes; otherwise nothing would arrive
  // late.
  await expect.poll(() => held.length).toBe(2)
  await signOut(page)
  await signIn(page, await registerAccount())
  for (const answer of held) await answer()
  await openAccountDialog(page)
  // Counting does not wait, so a text of the dialog is awaited first. Without it, zero pictures
  // could just mean that the dialog was still empty.
  await dialog.getByText('Alerts always show').waitFor()
  expect({ downloads, pictures: await dialog.locator('.avatar-uploader img').count() }).toEqual({
    downloads: [],
    pictures: 0,
  })
})

test('a ticket survives a failed send and a closed dialog, and a double click files it once', async () => {
  const page = await openWorkbench()
  // The locator is looked up anew at each use, so it also fits the dialog opened the second time.
  const dialog = page.getByRole('dialog', { name: 'Support tickets' })
  const press = (name: string) => dialog.getByRole('button', { name })
  await chooseFromMenu(page, 'help', 'Support tickets')
  await press('New ticket').click()
  await dialog.getByLabel('Subject').fill('<img src=x> slips')
  await dialog.getByLabel('Details').fill('The ruler slips.')
  // Four files are chosen where three are allowed. The message appears, and three images are
  // counted in the ticket later.
  await dialog.locator('[type=file]').setInputFiles(Array(4).fill(PICTURE))
  await dialog.getByText('Choose up to 3').waitFor()
  // Aborts only the first request, so the second attempt reaches the service.
  await page.route(`**${ROUTES.tickets}`, (route) => route.abort(), { times: 1 })
  await press('Send ticket').click()
  await dialog.getByText('The ticket was not sent').waitFor()
  await page.keyboard.press('Escape')

  await chooseFromMenu(page, 'help', 'Support tickets')
  // Nothing is filled in again after reopening: the draft must still be there. The list at the end
  // has exactly one entry, so the double click filed one ticket.
  await press('Send ticket').dblclick()
  await dialog.getByText('Nobody reads or answers it').waitFor()
  expect(await dialog.locator('img').count()).toBe(3)
  await dialog.getByLabel('Your reply').fill('Still slipping.')
  await press('Send reply').dblclick()
  // If the reply were sent twice, two paragraphs would match, which Playwright refuses for a
  // single locator.
  await dialog.locator('p', { hasText: 'Still slipping.' }).waitFor()
  await press('Close ticket').click()
  // Both dialogs have a button of this name, so the search is limited to the question.
  await page.getByRole('dialog', { name: 'Close this ticket?' }).getByRole('button', { name: 'Close ticket' }).click()
  await dialog.getByText('Closed', { exact: true }).waitFor()
  await press('All tickets').click()
  await expect
    .poll(() => dialog.locator('.ticket-list > button').allTextContents())
    .toEqual([expect.stringContaining('<img src=x> slips')])
})

test('a service that offers them gets the distributor centre, the invitation and the chat group shown', async () => {
  const prepare = async (page: Page) => {
    // Playwright asks the route registered last first. The abort added after the prepared answers
    // therefore takes the first request for the group's code, and later ones fall through to them.
    await prepareHostedAnswers(page)
    // While a page starts, an answer may come too late.
    await page.route(`**${ROUTES.groupQr}`, (route) => route.abort(), { times: 1 })
  }
  const page = await openWorkbench('/', { prepare })
  await page.getByRole('button', { name: 'Join the community' }).click()
  await page.getByAltText('QR code of the chat group').waitFor()
  await page.keyboard.press('Escape')
  await chooseFromMenu(page, 'help', 'Invite friends')
  await page.getByText('/?code=K7M2QX').waitFor()
  // Replaces the clipboard's method with one that leaves the text on the body, where the test can
  // read it without clipboard permission.
  await page.evaluate(() => {
    navigator.clipboard.writeText = async (text) => void (document.body.dataset['copied'] = text)
  })
  for (const [name, text] of [
    ['Copy code', /^K7M2QX$/],
    ['Copy link', /^http.*code=K7M2QX$/],
  ] as const) {
    await page.getByRole('button', { name }).click()
    await expect.poll(() => page.evaluate(() => document.body.dataset['copied'])).toMatch(text)
  }
  await page.keyboard.press('Escape')

  const dialog = await openAccountDialog(page)
  // The parts add up to the gross amount: 950 + 40 + 10 = 1000.
  await dialog.getByText('Received ¥950.00, income tax ¥40.00, VAT ¥10.00').waitFor()
  await dialog.getByLabel('Full name').fill('Lin Wei')
  await dialog.getByLabel('ID card number').fill('11010519491231002x')
  await dialog.getByRole('textbox', { name: 'Phone number' }).fill('13800138000')
  const submitted = page.waitForRequest('**/contract')
  await page.keyboard.press('Enter')
  // The final letter is typed in lower case and must be sent in upper case. The test picks no
  // payout account, so the form has to supply the one in the request.
  expect((await submitted).postDataJSON()).toMatchObject({ idCard: '11010519491231002X', bankAccountId: 'c' })
  await dialog.getByText('Payee contract · To be signed').waitFor()
  await dialog.getByLabel('Amount to estimate').fill('6000')
  // The deductions are 240 + 60 = 300, which leaves 5700 of 6000. As 6000 is also above the
  // remaining 5000, the limit is shown next to the estimate.
  await dialog.getByText('You receive ¥5700.00 · Income tax ¥240.00 · VAT ¥60.00 · Fee charged separately').waitFor()
  await dialog.getByText('no more than the remaining ¥5000.00').waitFor()

  // The method is checked as well, since loading, adding and deleting accounts can share an
  // address.
  const accountRequest = (method: string) =>
    page.waitForRequest((request) => request.method() === method && request.url().includes('/accounts'))
  await dialog.getByRole('button', { name: 'Add account' }).click()
  await dialog.getByLabel('Account holder').fill('Lin Wei')
  await dialog.getByLabel('Bank', { exact: true }).fill('Lake Bank')
  const added = accountRequest('POST')
  // No button is pressed afterwards: entering the last field must send the form.
  await enterText(dialog.getByLabel('Account number'), '6200000000001234')
  expect((await added).postDataJSON()).toEqual({
    accountType: 'bank',
    accountName: 'Lin Wei',
    bankName: 'Lake Bank',
    accountNo: '6200000000001234',
  })
  const alipay = dialog.locator('.ks-setting', { hasText: 'Lin Wei · Alipay ****8000' })
  await alipay.getByRole('button', { name: 'Delete' }).click()
  // The first Delete only opens the question, so the request is expected from the confirmation.
  // Its address must end in the id of the chosen row.
  const deleted = accountRequest('DELETE')
  const question = page.getByRole('dialog').filter({ hasText: 'Delete this payout account?' })
  await question.getByRole('button', { name: 'Delete' }).click()
  expect((await deleted).url()).toMatch(/\/accounts\/a$/)

  await dialog.getByRole('tab', { name: 'Community' }).click()
  await dialog.locator('.ks-setting', { hasText: 'Email' }).getByText('support@').waitFor()
})
