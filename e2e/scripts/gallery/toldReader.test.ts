/*
 * Follows a reader through the community gallery, undoing nearly everything that is begun, and
 * then takes scripts from it into the chart and the studio. The walk starts on the page of the
 * script Midline, goes on to its author, and returns by two presses of Back to the list, where the
 * buttons for installing and loading are. The gallery is opened afresh before the second
 * installation and before the loading. The last part works in the studio, on the script that was
 * loaded there.
 */
import { test } from 'vitest'
import { chooseFromMenu } from '#e2e/workbench/openWorkbench.ts'
import { openAccustomed } from '#e2e/workbench/openAccustomed.ts'
import { furnishCommunity } from './furnishCommunity.ts'

test('what a reader takes back, and what comes of an installed script, tell what is written down of them', async () => {
  const { page, hear, walk } = await openAccustomed('e2e/scripts/gallery/toldReader.txt', furnishCommunity, {
    hovered: '.script-gallery, .script-studio',
  })
  const gallery = page.locator('.script-gallery')
  // Exact names are needed here: a loose match ignores case and accepts parts of words, so
  // "Follow" would also find "Unfollow".
  const press = (name: string | RegExp, within = gallery) =>
    within.getByRole('button', { name, exact: true }).first().click()
  // An element comes before its descendants in document order. Should a matching comment lie
  // inside another, the last match is therefore the inner one and not the thread around it.
  const commentOf = (text: string) => gallery.locator('.comment', { hasText: text }).last()
  const openGallery = (tab: string) =>
    chooseFromMenu(page, 'strategy', 'Script gallery').then(() => gallery.getByRole('tab', { name: tab }).click())

  await openGallery('Community')
  await press('View Midline')
  // The comments are waited for because several steps below act on them, and the first telling
  // should include them.
  await gallery.locator('.comment').first().waitFor()
  await walk('script', {
    'followed and not': async () => {
      await press('Follow')
      await press('Unfollow')
      // Both presses change the same button. Waiting for its first name to return lets the step
      // end in the state in which it began.
      await gallery.getByRole('button', { name: 'Follow', exact: true }).waitFor()
    },
    'starred again': async () => {
      // This takes for granted that Midline is already a favourite when the page opens; the step
      // leaves it one again.
      await press('Remove from favorites')
      await press('Add to favorites')
      await gallery.getByRole('button', { name: 'Remove from favorites' }).waitFor()
    },
    'no reply': async () => {
      await press('Reply', commentOf('It calms'))
      await press('Cancel the reply')
    },
    'replies hidden': () => press('Hide replies'),
    'replies shown': () => press(/^Show .*repl/),
    'not deleted': async () => {
      // Delete is pressed once, and then the focus moves to the comment field instead of
      // confirming. The comment has to survive this.
      await press('Delete', commentOf('It calms'))
      await gallery.getByRole('textbox', { name: 'Your comment' }).focus()
    },
    'the author': () => gallery.locator('.script-detail__author').click(),
    'the author, followed': () => press('Follow'),
    'the author, left': () => press('Unfollow'),
    'back to the script': () => press('Back'),
    'back to the list': () => press('Back'),
    'page 2': () => press('Next'),
    'page 1': () => press('Previous'),
  })
  // The walk ended on page 1 of the list, where Midline has its install button.
  await press('Install, Midline')
  await hear('installed')
  await openGallery('Community')
  // Installing the same script a second time shows how a duplicate is treated.
  await press('Install, Midline')
  await hear('installed again')
  await openGallery('Community')
  await press('Load, Averages')
  // The name in the studio shows that loading is done; hearing earlier could catch the script that
  // was there before.
  await page.locator('.studio-script-name', { hasText: 'Averages' }).waitFor()
  await hear('loaded')
  await page
    .locator('.script-studio')
    .getByRole('button', { name: /^Favorite/ })
    .click()
  await page.locator('.studio-favorite').first().waitFor()
  await hear('favourites of the studio')
  // Just the beginning of the item's name is given, so anything may follow "Study 7".
  await page.getByRole('menuitem', { name: /^Remove Study 7/ }).click()
  await hear('favourites of the studio > one less')
})
