/*
 * Follows a skill from the person who writes and shares it to another who finds, uses and likes
 * it. Two agents are opened one after the other, and what links them is the service: the second
 * sees the skill only because the first has shared it. The first save is made to fail, so the test
 * also covers a skill that is stored but not yet shared.
 */
import { expect, test } from 'vitest'
import { answersIn, openAgent } from './agentJourney.ts'

test('a skill that one user shares is found, used and rated by another', async () => {
  const author = await openAgent()
  await author.panel.getByRole('button', { name: 'New skill' }).click()
  const editor = author.page.getByRole('dialog', { name: 'New skill' })
  await editor.getByRole('textbox', { name: 'Name' }).fill('Morning check')
  await editor.getByRole('radio', { name: 'Steps' }).click()
  await editor.getByRole('button', { name: 'Key levels' }).click()
  await editor.getByRole('button', { name: 'Volume' }).click()
  await editor.getByRole('checkbox', { name: 'Share with everybody' }).click()
  // The service fails once, and the second attempt goes on with the skill that the first one has stored.
  await author.page.route(/skills$/, (route) => route.fulfill({ status: 500, json: {} }), { times: 1 })
  await editor.getByRole('button', { name: 'Save' }).click()
  // After the failure the dialog goes by another name, since the skill exists by now and is being
  // edited. Saving again must not create it twice, which the count of 1 below confirms.
  const stored = author.page.getByRole('dialog', { name: 'Edit skill' })
  await stored.getByRole('alert').waitFor()
  await stored.getByRole('button', { name: 'Save' }).click()
  await stored.waitFor({ state: 'detached' })
  expect(await author.panel.getByRole('button', { name: 'Morning check', exact: true }).count()).toBe(1)

  const reader = await openAgent()
  await reader.panel.getByRole('button', { name: 'More tools' }).click()
  await reader.page.getByRole('menuitem', { name: 'Shared skills' }).click()
  const hub = reader.page.getByRole('dialog', { name: 'Shared skills' })
  // The click needs exactly one match, so the hub may offer just this one skill. Use only fills
  // the input, and the question leaves with Enter.
  await hub.getByRole('button', { name: 'Use', exact: true }).click()
  await reader.panel.locator('textarea').press('Enter')
  await expect.poll(() => answersIn(reader.panel).count()).toBe(1)
  await reader.panel.getByRole('button', { name: 'More tools' }).click()
  await reader.page.getByRole('menuitem', { name: 'Shared skills' }).click()
  // The name is matched exactly, as a looser match would also accept longer names that contain the
  // word. The like is given after the skill has been used.
  await hub.getByRole('button', { name: 'Like', exact: true }).click()
  await hub.getByText('1 like').waitFor()
})
