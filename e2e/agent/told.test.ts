/*
 * Walks through the agent's history, tools, skills and model menu on a stage furnished beforehand,
 * and hands the state after each step to a listener that is tied to a text file. The steps are
 * kept as named functions in objects, and the names become part of the headings. They are no
 * separate cases: a step starts from the screen that the one before has left, so moving or
 * removing one changes those after it.
 */
import type { Locator } from 'playwright'
import { test } from 'vitest'
import { openAccustomed } from '#e2e/workbench/openAccustomed.ts'
import { openModelServer } from '#local-services/operations/agent/modelServer.testing.ts'
import { furnishConversations, furnishSkills } from './furnishAgent.ts'

/**
 * A fixed start keeps dates and weekdays the same in each run. The conversations reach four days
 * further, to the Friday of that week.
 */
const MONDAY_MS = Date.parse('2026-03-02T11:00:00+08:00')

test('the history, tools and skills of the agent tell what is written down of them', { timeout: 900_000 }, async () => {
  const model = await openModelServer()
  const { page, hear, hearChoices } = await openAccustomed(
    'e2e/agent/told.txt',
    async ({ stage, user }) => {
      // The skills come first, before the conversations begin to move the stage's clock.
      await furnishSkills(stage, user)
      await furnishConversations(stage, user, MONDAY_MS)
    },
    { settings: { KESTRUNE_MODEL_URL: model.url.href, KESTRUNE_MODEL_NAME: 'small, large' } },
  )
  const walk = async (screen: string, steps: Record<string, () => Promise<unknown>>) => {
    // Object keys that aren't whole numbers keep the order in which they are written, so the steps
    // run from top to bottom.
    for (const [name, step] of Object.entries(steps)) {
      await step()
      // A row under the pointer shows its menu in place of its time.
      await page.mouse.move(0, 0)
      await hear(`${screen} > ${name}`)
    }
  }
  // Takes the first match where several rows have the same button. The exact comparison applies to
  // names given as text, while a pattern such as /^Conversations/ decides for itself.
  const press = (scope: Locator, name: string | RegExp) =>
    scope.getByRole('button', { name, exact: true }).first().click()
  const choose = (name: string) => page.getByRole('menuitem', { name }).first().click()
  const leave = () => page.keyboard.press('Escape')
  const panel = page.locator('.agent-panel')
  const history = page.getByRole('dialog', { name: 'Conversations' })
  // Returns a function and doesn't click yet, because the click must wait until walk reaches the
  // step.
  const actions = (row: string) => () => press(history, `Actions for ${row}`)
  await page.locator('[data-row="agent"]').click()
  await hear('agent')

  await walk('history', {
    open: () => press(panel, /^Conversations/),
    folders: () => hearChoices('history', history),
    'actions of a conversation': actions('Renamed'),
    'rename a conversation': () => choose('Rename'),
    async 'renamed conversation'() {
      await history.getByRole('textbox', { name: 'Conversation name' }).fill('Renamed again')
      await press(history, 'Save')
    },
    'actions in a project': actions('Oil and gas'),
    // Banks now holds this conversation besides Question 9, and is deleted in the steps that
    // follow.
    moved: () => choose('Move to Banks'),
    'actions of a project': actions('Banks'),
    'delete a project': () => choose('Delete'),
    'deleted project': () => choose('Delete'),
    'recently deleted': () => press(history, 'Recently deleted'),
    // Question 10 is one of the two conversations that furnishConversations has deleted.
    restored: () => press(history, 'Restore Question 10'),
    back: () => press(history, 'Back to the conversations'),
    'a conversation': () => press(history, 'Question 5'),
    async 'new chat in a project'() {
      await press(panel, /^Conversations/)
      // The row shows its buttons for the focus too, which stays when the list moves on below the pointer.
      await history.getByRole('button', { name: 'New chat in Oil' }).focus()
      await press(history, 'New chat in Oil')
    },
  })

  const openTools = () => press(panel, 'More tools')
  const editor = page.getByRole('dialog', { name: 'Edit skill' })
  const edit = async (name: string) => {
    await openTools()
    await press(page.getByRole('menu'), `Edit ${name}`)
  }
  const hub = page.getByRole('dialog', { name: 'Shared skills' })
  await walk('tools', {
    open: openTools,
    timeframes: () => choose('Choose timeframes'),
    'more timeframes': () => hearChoices('timeframes', page.locator('.structure-picker')),
    // Escape closes the list of timeframes before the tools are opened anew.
    async watchlist() {
      await leave()
      await openTools()
      await choose('Check my watchlist')
    },
    async 'a skill in steps'() {
      await leave()
      await edit('Evening check')
    },
    'more steps': () => hearChoices('a skill in steps', editor),
    cancelled: () => press(editor, 'Cancel'),
    // The question about lost changes may have either of two roles. The last match is taken, since
    // the editor is still open and is a dialog too.
    discarded: () => press(page.getByRole('alertdialog').or(page.getByRole('dialog')).last(), 'Discard changes'),
    'a shared skill': () => edit('Volume'),
    // Nothing was changed in this editor, so Cancel closes it without asking.
    async 'shared skills'() {
      await press(editor, 'Cancel')
      await openTools()
      await choose('Shared skills')
    },
    lists: () => hearChoices('shared skills', hub),
    'edit a shared skill': () => press(hub, 'Edit'),
    async 'list it again'() {
      await leave()
      await press(hub, 'List again')
    },
    async 'take it back'() {
      await leave()
      await press(hub, 'Take back')
    },
    // Levels was shared by somebody else, so it can be reported. The pattern fixes only the
    // beginning of the name, as the row's text may go on after it.
    async 'report a skill'() {
      await leave()
      await hub.getByRole('tab', { name: 'Newest' }).click()
      await hub.getByRole('button', { name: /^Levels/ }).click()
      await press(hub, 'Report')
    },
    // Two layers are open, the report and the hub below it, so Escape is pressed twice.
    async models() {
      await leave()
      await leave()
      await press(panel, /^Model: /)
    },
    'another model': () => page.getByRole('menuitemradio', { name: 'large' }).click(),
    // The beginning of a name after the @ is enough to bring up the suggestions, and the last step
    // empties the input again.
    mentions: () => panel.locator('textarea').fill('@Bank'),
    'no question': () => panel.locator('textarea').fill(''),
  })
})
