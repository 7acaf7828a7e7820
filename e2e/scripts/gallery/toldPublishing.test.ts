/*
 * Publishes two scripts from the gallery as their author, changes who may see one, gives it a new
 * version and withdraws it again. The scripts are stored through the sync route while the
 * workbench is being furnished, before the page is used. From then on the test goes through the
 * gallery's own controls, and hear and walk name each state reached for the text file given to
 * openAccustomed. The steps build on each other: the title typed while publishing is the one by
 * which the row is found for managing, and the viewer added there is the one removed later.
 */
import { test } from 'vitest'
import { RESTING_MS } from '#e2e/harness/ToldScreens.ts'
import { chooseFromMenu } from '#e2e/workbench/openWorkbench.ts'
import { openAccustomed } from '#e2e/workbench/openAccustomed.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { OPERATIONS_ROUTES as ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { furnishCommunity } from './furnishCommunity.ts'

const LIBRARY = 'library("Tools")\nexport half(float x) => x / 2'
/**
 * The import asks for version 1 of Tools, while the furnishing merely saves Tools as a script.
 * Publishing Halves is therefore the case where a script leans on a library of its author's own.
 */
const IMPORTING = 'indicator("Halves")\nimport me/Tools/1 as tools\nplot(tools.half(close))'

test('what an author publishes, corrects and takes back tells what is written down of it', async () => {
  const { page, hear, walk } = await openAccustomed(
    'e2e/scripts/gallery/toldPublishing.txt',
    async (furnishing) => {
      const { stage, call } = furnishing
      await furnishCommunity(furnishing)
      const save = (script: object) => call(ROUTES.scriptsSync, { scripts: [{ kind: 'indicator', ...script }] })
      await save({ localId: 'tools', title: 'Tools', code: LIBRARY })
      // The stage's clock is moved before Halves is saved, so the two scripts are stored at
      // different moments of that clock.
      await stage.setTime(RESTING_MS - MINUTE_MS)
      // Three tags are the fewest that have a middle one, which the first walk takes away.
      await save({ localId: 'halves', title: 'Halves', code: IMPORTING, tags: ['One', 'Two', 'Three'] })
    },
    { hovered: '.script-gallery', tellsLists: true },
  )
  // What the service has just stored must not lie in the page's future, where it would be told by its date.
  await page.clock.setSystemTime(RESTING_MS + MINUTE_MS)
  const gallery = page.locator('.script-gallery')
  // A locator is looked up anew at each use, so this means whichever dialog is last at that
  // moment, here the question that Unpublish opens.
  const dialog = page.getByRole('dialog').last()
  // The first match is clicked, so a name that occurs more than once in the gallery resolves to
  // the topmost button. The exact flag matters for strings; Playwright ignores it for a regular
  // expression.
  const press = (name: string | RegExp, within = gallery) =>
    within.getByRole('button', { name, exact: true }).first().click()
  const fill = (name: string, text: string) => gallery.getByLabel(name, { exact: true }).fill(text)
  const choose = (name: string) => gallery.getByRole('radio', { name, exact: true }).click()
  const showCode = () => gallery.getByText('Show the code', { exact: true }).click()
  // The script's name has to end the button's name, whatever stands between it and "Publish".
  const startPublishing = (name: string) => press(new RegExp(`^Publish.*${name}$`))

  await chooseFromMenu(page, 'strategy', 'Script gallery')
  await gallery.getByRole('tab', { name: 'My scripts' }).click()
  await startPublishing('Halves')
  // The keys are the names of the steps, and since none of them looks like an integer, the object
  // keeps them in the order written. Later steps may thus rely on earlier ones.
  await walk('publish a script with a library of its own', {
    'without the middle tag': () => press('Remove the tag Two'),
    refused: () => press('Publish'),
  })
  await press('Cancel')
  await startPublishing('Gamma')
  await walk('publish', {
    'without a title': () => fill('Title', ' '),
    'too long': () => fill('Title', 'Gamma '.repeat(30)),
    'more tags': async () => {
      // This replaces the overlong title of the step before, and the row is later found by these
      // words.
      await fill('Title', 'Gamma rays')
      // "Odd" comes twice, so the third round enters a tag that is already there.
      for (const tag of ['Odd', 'Even', 'Odd']) {
        await fill('Tags', tag)
        await gallery.getByLabel('Tags', { exact: true }).press('Enter')
      }
    },
    'private and closed': async () => {
      await choose('Private')
      await showCode()
    },
    published: () => press('Publish'),
  })
  // The row is picked by the new title, because a button called Manage may stand in more than one
  // row.
  await gallery.locator('.gallery-row', { hasText: 'Gamma rays' }).getByRole('button', { name: 'Manage' }).click()
  await walk('manage', {
    // Waiting for the count of viewers ensures that the access settings have arrived before
    // anything is entered in them.
    opened: () => gallery.getByText('0 added').waitFor(),
    'a viewer': async () => {
      await fill('Exact username', 'bob')
      await press('Add')
    },
    'the same viewer': async () => {
      // Bob is entered a second time to show what a duplicate does; one "Remove bob" follows
      // further down.
      await fill('Exact username', 'bob')
      await press('Add')
    },
    'another name': () => fill('Exact username', 'nobody'),
    'nobody of that name': () => press('Add'),
    'no viewer': () => press('Remove bob'),
    'to be public': () => choose('Public'),
    'code while access is unsaved': () => press('Update code'),
    // Until this step the change to Public is pending, which is the state in which the step before
    // asks for the code form. Saving comes before the new version is published.
    saved: () => press('Save'),
    'a new version': async () => {
      await fill('What has changed', 'Clearer')
      await press('Publish version')
    },
    'another version': () => press('Update code'),
    'no update': () => press('Update code'),
    'unpublish?': () => press('Unpublish'),
  })
  // The last step of the walk merely raised the question. This press is confined to the dialog, as
  // the gallery has an Unpublish button as well.
  await press('Unpublish', dialog)
  await hear('published > one less')
  await gallery.getByRole('tab', { name: 'My scripts' }).click()
  await hear('own')
  await press('Open Halves')
  // The studio is described once the gallery has left the page, so that nothing of the gallery can
  // still be part of the telling.
  await gallery.waitFor({ state: 'detached' })
  await hear('opened in the studio')
  await page.locator('.script-studio__notice').getByRole('button').click()
  await hear('opened in the studio > without its notice')
})
