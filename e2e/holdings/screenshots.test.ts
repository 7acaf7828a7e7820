/*
 * Checks how positions read from pictures enter the ledger, with pictures drawn by the broker
 * screens. The first test hands over one picture by the file chooser and a later one by pasting,
 * with a sale recorded in between that the second picture contradicts. The second test starts a
 * draft directly at the service and lets two workbenches accept it at once. Rows are found by
 * quantity, so the quantities on one page have to differ.
 */
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { operationsClient, registerAccount } from '#e2e/harness/accounts.ts'
import { enterText } from '#e2e/harness/enterText.ts'
import { photograph } from '#e2e/harness/openPage.ts'
import { openWorkbench } from '#e2e/workbench/openWorkbench.ts'
import type { ReviewWorkspaceDay } from '#packages/core/review/records/ReviewDay.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { photographPositions, type BrokerScreen } from './brokerScreens.ts'

const SPIRITS = { name: '岚川酒业', code: '600519', quantity: 1100, cost: 72.259, price: 81.19 }
const BANK = { name: '澄岳银行', code: '600526', quantity: 2000, cost: 4.996, price: 4.27 }

const shoot = (page: Page, screen: BrokerScreen) => photographPositions(page.context().browser()!, screen)

/** By its quantity alone. The market may put the same digits into another holding's figures. */
const holdingOf = (page: Page, quantity: string) =>
  page.locator('.holding-row', { has: page.getByText(quantity, { exact: true }) })

async function choose(page: Page, files: Awaited<ReturnType<typeof shoot>>[]): Promise<void> {
  // The wait must begin before the click, or the chooser could open unnoticed.
  const chooser = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: 'Read screenshots' }).first().click()
  await (await chooser).setFiles(files)
}

async function paste(page: Page, { name, mimeType, buffer }: Awaited<ReturnType<typeof shoot>>): Promise<void> {
  // The bytes cross into the page as a plain array of numbers, and become a file again there.
  const picture = { name, type: mimeType, bytes: [...buffer] }
  await page.evaluate(({ name, type, bytes }) => {
    const clipboardData = new DataTransfer()
    clipboardData.items.add(new File([new Uint8Array(bytes)], name, { type }))
    // The event bubbles from the body, so listeners on the document or the window receive it as
    // well.
    const event = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true })
    document.body.dispatchEvent(event)
  }, picture)
}

test('positions on a screenshot become holdings, and a later one never replaces recorded trades', async () => {
  const page = await openWorkbench()
  await page.getByRole('tab', { name: 'Holdings' }).click()
  // This layout shows no codes, so the instruments have to be recognised by their Chinese names.
  await choose(page, [await shoot(page, { layout: 'list', language: 'zh', positions: [SPIRITS, BANK] })])
  await page.getByText('Recorded for').waitFor()
  const row = holdingOf(page, '1,100')
  await row.waitFor()
  await photograph(page, 'holdings/recorded')

  await row.hover()
  await row.getByRole('button', { name: 'Actions for' }).click()
  await page.getByRole('menuitem', { name: 'Record sale' }).click()
  await page.getByRole('textbox', { name: 'Price' }).fill('80')
  // The sale leaves 1,000 of the 1,100, and from then on the holding has a recorded trade of its
  // own.
  await enterText(page.getByRole('textbox', { name: 'Quantity' }), '100')
  await page.getByRole('button', { name: 'Edit Sell' }).waitFor()
  await page.keyboard.press('Escape')
  await holdingOf(page, '1,000').waitFor()

  // 1,500 contradicts the 1,000 that the trades give. The bank is missing from this picture, which
  // brings up the question whether it was sold.
  const grown = { ...SPIRITS, quantity: 1500 }
  await paste(page, await shoot(page, { layout: 'table', language: 'en', isDark: true, positions: [grown] }))
  // The bank may stand on another page, so it is still held unless the user says otherwise.
  await page.getByText('Sold?').waitFor()
  await photograph(page, 'holdings/absent')
  // Without the exact name, longer ones that contain the word would match too.
  await page.getByRole('button', { name: 'Record', exact: true }).click()
  await page.getByText('Its recorded trades give another quantity').waitFor()
  // Needs no poll, since the message above shows that the picture has been dealt with. The
  // quantity from the trades has stayed.
  expect(await holdingOf(page, '1,000').count()).toBe(1)
})

test('two devices that find the same finished draft bring its positions into the ledger once', async () => {
  const account = await registerAccount()
  const { token } = account
  const page = await openWorkbench('/', { account })
  const { buffer } = await shoot(page, { layout: 'cards', language: 'en', positions: [SPIRITS, BANK] })
  const image = { mime: 'image/png', data: buffer.toString('base64') }
  const client = operationsClient()
  const root = OPERATIONS_ROUTES.review
  // The draft begins at the service, so neither page has started it. The second workbench opens
  // only afterwards.
  await client.call(`${root}/holding-days/shots`, { token, body: { requestId: 'draft', image } })
  const other = await openWorkbench('/', { account })
  const devices = [page, other]
  await Promise.all(devices.map((device) => device.getByRole('tab', { name: 'Holdings' }).click()))
  // Neither device can know whether the page that began the draft has read all its pictures.
  const buttons = devices.map((device) => device.getByRole('button', { name: 'Use what was read' }))
  await Promise.all(buttons.map((button) => button.waitFor()))
  // Both are pressed together, and only once both are visible, so that the two devices really
  // compete. Positions brought in twice would show up as more than two holdings.
  await Promise.all(buttons.map((button) => button.click()))
  for (const device of devices) await holdingOf(device, '2,000').waitFor()
  const readHoldings = async () =>
    (await client.call<ReviewWorkspaceDay>(`${root}/days/2026-01-05`, { token })).holdings.map(
      ({ symbol, quantity }) => [symbol, quantity],
    )
  await expect.poll(readHoldings).toHaveLength(2)
  // After a reload the rows come from what was stored, not from what each page had added by
  // itself.
  await Promise.all(devices.map((device) => device.reload()))
  await holdingOf(other, '2,000').waitFor()
  // The order of the holdings is left open. This comparison would let further ones pass, which is
  // why the number is checked before it and the rows are counted after it.
  expect(await readHoldings()).toEqual(
    expect.arrayContaining([
      ['600519.SH', 1100],
      ['600526.SH', 2000],
    ]),
  )
  expect(await other.locator('.holding-row:not(.holding-row--head)').count()).toBe(2)
})
