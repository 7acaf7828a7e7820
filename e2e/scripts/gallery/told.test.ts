/*
 * Walks through the gallery of a furnished community and calls hear with a label after each step
 * worth noting. The first test covers the lists with their filters, search, sorting and pages; the
 * second covers single scripts, comments, an author and the user's published scripts. Both depend
 * on the names, counts and states that furnishCommunity sets up, so a change there shows up here.
 * Filters and searches persist between steps and are reset where the next step needs the whole
 * list.
 */
import type { Locator } from 'playwright'
import { test } from 'vitest'
import { chooseFromMenu } from '#e2e/workbench/openWorkbench.ts'
import { openAccustomed } from '#e2e/workbench/openAccustomed.ts'
import { furnishCommunity } from './furnishCommunity.ts'

test('the gallery tells what is written down of its lists, scripts and authors', async () => {
  const { page, hear } = await openAccustomed('e2e/scripts/gallery/told.txt', furnishCommunity)
  const gallery = page.locator('.script-gallery')
  // Looked up anew at each use, so it stands for whichever dialog is last at that moment.
  const dialog = page.getByRole('dialog').last()
  const showTab = (name: string) => gallery.getByRole('tab', { name }).click()
  const press = (name: string | RegExp, within = gallery) =>
    within.getByRole('button', { name, exact: true }).first().click()
  const choose = (name: string) => gallery.getByRole('radio', { name, exact: true }).click()

  await chooseFromMenu(page, 'strategy', 'Script gallery')
  await hear('templates')
  await choose('Indicator')
  await hear('templates > indicators')

  await showTab('My scripts')
  await hear('own')
  await choose('Strategy')
  await hear('own > strategies')
  await choose('Indicator')
  await hear('own > indicators')
  // Finds the first text box of whichever tab is showing, so it also serves for the search in the
  // Community tab.
  const search = gallery.getByRole('textbox').first()
  // This is Gamma's code and not part of its title, so the search has to look into the code.
  await search.fill('plot(close)')
  await hear('own > search')
  await search.fill('nothing of the kind')
  await hear('own > nothing found')
  await search.fill('')
  // Alpha is a strategy and would stay hidden under the Indicator filter that is still set.
  await choose('All')
  // Alpha has never been published, while Beta is saved with the id of 'My momentum', so the two
  // open the form in different states.
  for (const name of ['Alpha', 'Beta']) {
    await gallery
      .locator('.gallery-row', { hasText: name })
      .getByRole('button', { name: /^Publish/ })
      .click()
    await hear(`own > publish ${name}`)
    await press('Back')
  }
  await gallery
    .locator('.gallery-row', { hasText: 'Alpha' })
    .getByRole('button', { name: /^Delete/ })
    .click()
  await hear('own > delete')
  await press('Delete', dialog)
  await hear('own > deleted')

  await showTab('Community')
  await hear('community')
  // There is a second page because the furnished scripts outnumber what one page holds.
  await press('Next')
  await hear('community > page 2')
  for (const sort of ['newest', 'installs']) {
    await gallery.getByRole('combobox').selectOption(sort)
    await hear(`community > ${sort}`)
  }
  await choose('Strategy')
  await hear('community > strategies')
  await choose('All')
  // Written small, while Midline's tag is 'Smooth'.
  await search.fill('smooth')
  await hear('community > search')
  await search.fill('')
})

test('a script of another author, its comments, and the scripts of the user tell what is written down of them', async () => {
  const { page, hear, hearChoices } = await openAccustomed('e2e/scripts/gallery/toldScripts.txt', furnishCommunity)
  const gallery = page.locator('.script-gallery')
  const showTab = (name: string) => gallery.getByRole('tab', { name }).click()
  const press = (name: string | RegExp, within: Locator = gallery) =>
    within.getByRole('button', { name, exact: true }).first().click()
  // Covers both roles, as a search for dialog does not find an alertdialog.
  const question = page.getByRole('alertdialog').or(page.getByRole('dialog')).last()

  await chooseFromMenu(page, 'strategy', 'Script gallery')
  await showTab('Community')
  await press('View Midline')
  // Comments may arrive after the script itself, so the first one is awaited before anything is
  // heard.
  await gallery.locator('.comment').first().waitFor()
  await hear('script')
  await hearChoices('script', gallery)
  await gallery.locator('.comment', { hasText: 'It calms' }).getByRole('button', { name: 'Like' }).click()
  await hear('script > liked')
  await gallery.locator('.comment', { hasText: 'It calms' }).getByRole('button', { name: 'Reply' }).click()
  await hear('script > reply')
  // Without first(), this demands that the gallery shows a single text box, which here is the one
  // for the reply.
  await gallery.getByRole('textbox').fill('Mine too.')
  await gallery.getByRole('textbox').press('Enter')
  // The reply has been sent.
  await gallery.getByRole('textbox', { name: 'Your comment' }).waitFor()
  // Depends on the wait above: while the reply's box was still open, this text would go into it.
  await gallery.getByRole('textbox').fill('A second thought')
  await gallery.getByRole('textbox').press('Enter')
  await hear('script > two comments')
  const own = gallery.locator('.comment', { hasText: 'A second thought' })
  await press('Delete', own)
  await hear('script > delete a comment')
  // The confirmation is sought inside the comment itself and has a longer name than the button
  // before it.
  await press('Delete comment', own)
  await hear('script > comment deleted')
  await press('Report')
  await hear('script > report')
  await press(/^Misleading/, question)
  await press('Send report', question)
  await hear('script > reported')
  await press('Follow')
  await hear('script > followed')
  await press('Fork')
  await hear('script > forked')
  await gallery.locator('.script-detail__author').click()
  await hear('author')
  // Two steps back, from the author to the script and from there to the list, where the next
  // script is opened.
  await press('Back')
  await press('Back')
  await press('View Closed band')
  await hear('closed script')
  await press('Back')

  await showTab('Favorites')
  await hear('favorites')
  // The end of the pattern is anchored, so the name must finish with 'Study 7'.
  await press(/^Remove .*Study 7$/)
  await hear('favorites > one removed')
  await showTab('Shared with me')
  await hear('shared')

  await showTab('Published')
  await hear('published')
  await hearChoices('published', gallery.getByRole('radiogroup'))
  // Going through the choices may leave another filter set, and the loop needs rows of different
  // states.
  await gallery.getByRole('radio', { name: 'All' }).click()
  // One is public with comments and a second version, one private with two viewers, and one
  // withdrawn.
  for (const name of ['My momentum', 'My pairs', 'My old one']) {
    await gallery.locator('.gallery-row', { hasText: name }).getByRole('button', { name: 'Manage' }).click()
    await hear(`manage ${name}`)
    await press('Back')
  }
})
