/*
 * Drives the conversation history through creating, renaming, deleting and restoring a project,
 * and through moving a conversation in and out of it. After most changes to a project it reads the
 * list that the service sends back, not only what the page shows. A helper ties each change to the
 * first project list requested after the change was answered. The steps build on each other, with
 * a single conversation and a single project going through all of them.
 */
import type { Page, Response } from 'playwright'
import { expect, test } from 'vitest'
import type { AgentProject } from '#packages/core/agent/conversations.ts'
import { ask, openAgent } from './agentJourney.ts'

/** What the service lists once the change is done. A list that was asked for earlier may still be on its way. */
async function listedAfter(page: Page, change: () => Promise<void>): Promise<Record<string, number | undefined>> {
  // Turns true with the first response to a request other than GET on projects or conversations,
  // and stays so. A list requested before that moment may still hold the old state, and is
  // therefore not accepted.
  let isDone = false
  const noteAnswer = (answer: Response) => {
    isDone ||= answer.request().method() !== 'GET' && /chart-agent\/(projects|conversations)/.test(answer.url())
  }
  page.on('response', noteAnswer)
  // Both the listener and this wait are set up before the change starts, or a quick service could
  // answer unnoticed.
  const request = page.waitForRequest(
    (asked) => isDone && asked.method() === 'GET' && asked.url().endsWith('/chart-agent/projects'),
  )
  await change()
  const reply = await (await request).response()
  page.off('response', noteAnswer)
  const { data } = (await reply!.json()) as { data: { items: AgentProject[] } }
  // Gives the conversation count by title, such as { Oil: 0 } for one empty project. Projects with
  // the same title would fall together, so the titles have to differ.
  return Object.fromEntries(data.items.map(({ title, conversationCount }) => [title, conversationCount]))
}

test('the history shows its projects as the service lists them after each change', async () => {
  const { page, panel } = await openAgent()
  const answer = await ask(panel, 'How does the chart stand?')
  const rating = answer.getByRole('button', { name: 'Helpful', exact: true })
  // The rating must survive leaving the agent's pane and coming back.
  await rating.click()
  await page.locator('[data-row="watchlist"]').click()
  await page.locator('[data-row="agent"]').click()
  await expect.poll(() => rating.getAttribute('aria-pressed')).toBe('true')

  const switcher = panel.getByRole('button', { name: /^Conversations/ })
  const history = page.getByRole('dialog', { name: 'Conversations' })
  // The button is looked for in the history, but the item on the whole page, so the menu needn't
  // lie inside the dialog.
  const choose = async (row: string, item: string) => {
    await history
      .getByRole('button', { name: `Actions for ${row}` })
      .first()
      .click()
    await page.getByRole('menuitem', { name: item }).click()
  }
  await switcher.click()
  await history.getByRole('button', { name: 'New project' }).click()
  await history.getByRole('textbox', { name: 'Project name' }).fill('Oil')
  // The comparison covers the whole list, so it also shows that the user had no other project.
  expect(await listedAfter(page, () => history.getByRole('button', { name: 'Save' }).click())).toEqual({ Oil: 0 })
  expect(await listedAfter(page, () => choose('How does the chart stand?', 'Move to Oil'))).toEqual({ Oil: 1 })
  await expect.poll(() => switcher.textContent()).toBe('Oil / How does the chart stand?')

  await choose('Oil', 'Rename')
  await history.getByRole('textbox', { name: 'Project name' }).fill('Gold')
  expect(await listedAfter(page, () => history.getByRole('button', { name: 'Save' }).click())).toEqual({ Gold: 1 })
  // After a reload the new project name can't come from the page's memory.
  await page.reload()
  await expect.poll(() => switcher.textContent()).toBe('Gold / How does the chart stand?')

  await switcher.click()
  await choose('Gold', 'Delete')
  // It holds a conversation, so it is asked about first.
  expect(await listedAfter(page, () => page.getByRole('menuitem', { name: 'Delete' }).click())).toEqual({})
  // Deleting the project leaves its conversation in place, now without the project's name in
  // front.
  await expect.poll(() => switcher.textContent()).toBe('How does the chart stand?')
  await choose('How does the chart stand?', 'Delete')
  await panel.getByText('The conversation was deleted').waitFor()
  // Two deletions are taken back here, that of the conversation and that of the project. The steps
  // below find both again, with the conversation inside Gold, and no offer to undo may be left
  // over.
  await panel.getByRole('button', { name: 'Undo' }).click()
  await panel.getByRole('button', { name: 'Restore' }).click()
  await expect.poll(() => panel.locator('.agent-undo').count()).toBe(0)
  await switcher.click()
  await history.getByRole('button', { name: 'Gold', exact: true }).click()
  await history.getByRole('list', { name: /Gold/ }).getByText('How does the chart stand?').waitFor()
  // Taking the conversation out brings the count down to 0, yet the project itself stays listed.
  const leave = () => choose('How does the chart stand?', 'Take out of project')
  expect(await listedAfter(page, leave)).toEqual({ Gold: 0 })
  await history.getByRole('button', { name: 'Not in a project' }).click()
  await history
    .getByRole('list', { name: /no project/ })
    .getByText('How does the chart stand?')
    .waitFor()
})
