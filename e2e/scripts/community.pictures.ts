/*
 * Takes seven pictures of the script gallery in each of three set-ups: wide in English, wide in
 * Chinese with a light theme, and on a phone. An author and a reader are registered anew for every
 * set-up, and the browser belongs to the reader. The first three pictures come before anything is
 * published, the other four after the service has been filled behind the open page.
 */
import { test } from 'vitest'
import { operationsClient, registerAccount } from '#e2e/harness/accounts.ts'
import { PHONE, photograph } from '#e2e/harness/openPage.ts'
import { chooseFromMenu, openWorkbench } from '#e2e/workbench/openWorkbench.ts'
import { COMMUNITY_ROOT } from '#packages/core/wire/community.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'

const CODE = '//@version=5\nindicator("Midline", overlay=true)\nlength = input.int(20)\nplot(ta.sma(hl2, length))'
const DESCRIPTION = 'The middle of each bar, smoothed. 每根 K 线中点的均线，用来观察趋势是否延续，以及回调的深度。'
const WIDE = { viewport: { width: 1100, height: 760 }, deviceScaleFactor: 1 }

// The name becomes part of the picture's path, as in community/phone-3-empty. Where no theme is
// given, the menu is left alone.
test.each([
  { name: 'en-dark', options: WIDE },
  { name: 'zh-light', options: { ...WIDE, language: 'zh-CN' }, theme: /浅|亮/ },
  { name: 'phone', options: { ...PHONE, deviceScaleFactor: 1 } },
])('the gallery, $name', async ({ name, options, theme }) => {
  const [author, reader] = [await registerAccount(), await registerAccount()]
  // Posts as the author unless another token is passed.
  const post = (path: string, body: object, token = author.token) =>
    operationsClient().call<{ id: string }>(`${COMMUNITY_ROOT}/${path}`, { token, body })
  const scripts = [{ localId: 'midline', title: 'Midline', code: CODE, kind: 'indicator' }]
  await operationsClient().call(OPERATIONS_ROUTES.scriptsSync, { token: reader.token, body: { scripts } })
  const page = await openWorkbench('/', { ...options, account: reader })
  if (theme) await chooseFromMenu(page, 'theme', theme)
  const gallery = page.locator('.script-gallery')
  const shoot = async (subject: string) => {
    await page.waitForTimeout(500)
    await photograph(page, `community/${name}-${subject}`)
  }
  // Tabs are taken by position, counted from zero, because their labels change with the language.
  const showTab = (index: number) => gallery.getByRole('tab').nth(index).click()
  // On the phone, the menu is reached through this button first.
  if (name === 'phone') await page.getByRole('button', { name: 'More' }).first().click()
  await chooseFromMenu(page, 'strategy', /Script gallery|脚本库/)
  await shoot('1-templates')
  await showTab(1)
  await shoot('2-own')
  await showTab(3)
  await shoot('3-empty')

  const fields = { title: 'Midline 中线', description: DESCRIPTION, tags: ['Trend', '均线'], code: CODE }
  // Begins only after the picture of the empty tab. With the closed script below, the author ends
  // up with 22.
  for (let number = 1; number <= 21; number++) await post('my/scripts', { ...fields, title: `Midline ${number}` })
  await post('my/scripts', { ...fields, visibility: 'private' }, reader.token)
  // Published last, since the picture '5-closed' opens whichever script heads the list.
  const { id } = await post('my/scripts', { ...fields, sourceVisible: false, authorContact: 'desk@kestrune.example' })
  const { id: parentId } = await post(`scripts/${id}/comments`, { content: DESCRIPTION }, reader.token)
  // The shared parentId makes these five replies to one comment, not comments of their own.
  for (let number = 1; number <= 5; number++) await post(`scripts/${id}/comments`, { content: 'Thank you.', parentId })
  await showTab(2)
  await shoot('4-full')
  await gallery.locator('.gallery-row__body').first().click()
  await shoot('5-closed')
  await gallery.locator('.community-page > header button').first().click()
  await showTab(5)
  await shoot('6-published')
  await gallery.locator('.gallery-row > button').last().click()
  await shoot('7-manage')
})
