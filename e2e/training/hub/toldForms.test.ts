/*
 * Changes things in the training hub as a furnished user and has the outcome heard after each
 * step, against the text file named at the start. It resets the record, drops and restores
 * follows, edits the profile, leaves the boards and joins them again, and finally replays a
 * question and opens the notifications. Most changes are also cancelled, discarded or undone, so
 * both ways are heard. The steps share one account and one page, so each builds on what the
 * earlier ones have left.
 */
import { test } from 'vitest'
import { openAccustomed } from '#e2e/workbench/openAccustomed.ts'
import { pressRow } from '#e2e/workbench/openWorkbench.ts'
import { atTime, furnishPlayers } from './furnishPlayers.ts'

test('what a player changes in the hub tells what is written down of it, and so does what they take back', async () => {
  const { page, hear, press, walk } = await openAccustomed(
    'e2e/training/hub/toldForms.txt',
    ({ stage, user }) => furnishPlayers(stage, user),
    {
      path: '/?symbol=600519',
      sinceMs: atTime('2026-02-24', '08:00:00'),
      hovered: '.training-hub, [role="dialog"]',
      viewport: { width: 1440, height: 900 },
    },
  )
  const hub = page.locator('.training-hub')
  const button = (name: string | RegExp) => hub.getByRole('button', { name, exact: true })
  // Looked up anew at each use, so it means whichever dialog comes last in the document at that
  // moment. With a question open above the settings, it is the question.
  const dialog = page.getByRole('alertdialog').or(page.getByRole('dialog')).last()
  const inDialog = (name: string) => dialog.getByRole('button', { name, exact: true })
  const openHub = async () => {
    await pressRow(page, 'training')
    await page.getByRole('button', { name: /^My records/ }).click()
    await hub.waitFor()
  }

  await openHub()
  // What comes in above the curve moves it away from the pointer.
  for (const part of ['.official-standing', '.league-card', '.rank-card']) await hub.locator(part).first().waitFor()
  const curve = hub.locator('figure canvas').first()
  await curve.hover({ position: { x: 300, y: 60 } })
  await hear('curve')
  await press('reset', button('Reset'))
  // Cancelling comes first, while there is still a record to keep. The second round goes through
  // with it.
  await press('reset > not meant', inDialog('Cancel'))
  await button('Reset').click()
  await press('reset > done', dialog.getByRole('button').last())

  const follows = hub.locator('.follows > li')
  await follows
    .filter({ hasText: 'Dan' })
    .getByRole('button', { name: /^Unfollow/ })
    .click()
  // The entry has to be gone before the list is heard, or Dan could still be in it.
  await follows.filter({ hasText: 'Dan' }).waitFor({ state: 'detached' })
  await hear('Dan unfollowed')
  await follows.filter({ hasText: 'Cleo' }).getByRole('button').first().click()
  // The button changes its name with each press, so finding Follow Cleo next also proves that the
  // unfollow has taken effect.
  await press('Cleo > unfollowed', button('Unfollow Cleo'))
  await press('Cleo > followed', button('Follow Cleo'))
  await press('back', button('Back'))
  await press('board of the week', hub.locator('.rank-card > *').nth(1))
  await press('board of the week > my place', button('Show my place'))

  await press('settings', button('Board settings'))
  const bio = dialog.getByRole('textbox', { name: 'About you' })
  // The steps run on one form and in this order. Leaving with unsaved words brings up the question
  // that the next step answers, and the save comes after that.
  await walk('settings', {
    // A web address stands in for contact details in the text about the user.
    contact: () => bio.fill('www.example.com'),
    'other words': () => bio.fill('Patient.'),
    leave: () => inDialog('Close').last().click(),
    'keep editing': () => inDialog('Keep editing').click(),
    saved: () => inDialog('Save').click(),
    'more words': () => bio.fill('Very patient.'),
  })
  await inDialog('Close').last().click()
  // The last words of the walk were never saved, so closing asks again, and this time they are
  // dropped.
  await inDialog('Discard').click()
  await press('settings > again', button('Board settings'))
  await press('rename', inDialog('Change'))
  const name = dialog.getByRole('textbox', { name: 'Board name' })
  // One of the furnished players already has this name. The dialog stays open after the refusal,
  // so the next name goes into the same field.
  await name.fill('Ada')
  await press('rename > taken', inDialog('Save'))
  await name.fill('Olga')
  await hear('rename > free')
  await inDialog('Save').click()
  // The field disappears once the new name is accepted, and only then is the result heard.
  await name.waitFor({ state: 'hidden' })
  await hear('renamed')
  for (const [label, said] of [
    ['Show my trades and statistics', 'trades'],
    ['Take part in the boards', 'boards'],
  ]) {
    // Each press turns one switch off, and the settings stay open for the next. The second takes
    // the user off the boards, which the steps below rely on.
    await dialog.getByRole('switch', { name: label! }).click()
    await hear(`settings > no ${said}`)
  }
  await inDialog('Close').last().click()
  await hear('off the boards')
  await press('off the boards > league', hub.getByRole('radio', { name: 'League' }))
  await press('off the boards > mine', hub.getByRole('tab', { name: 'Mine' }))
  await hub.getByRole('tab', { name: 'Leaderboard' }).click()
  await button('Join again').first().click()
  // Only this switch is turned on again. The one for trades and statistics stays off for the rest
  // of the test.
  await dialog.getByRole('switch', { name: 'Take part in the boards' }).click()
  await inDialog('Close').last().click()
  await hear('on the boards again')

  await hub.getByRole('tab', { name: 'Mine' }).click()
  // The index counts from 0, so this is the fourth record. The user has finished eight questions,
  // an official one and one of their own on each of four days.
  await hub.locator('.session-record').nth(3).click()
  await button('Replay on chart').click()
  // The End key takes the slider to its last position, so the question is heard as it stood at its
  // end.
  await page.getByRole('group', { name: 'Review', exact: true }).getByRole('slider').press('End')
  await hear('question')
  await page.keyboard.press('Escape')
  // The notifications can be reached by a row or by a button. Taking the first match keeps the
  // press unambiguous when both are there.
  await page
    .locator('[data-row="notifications"]')
    .or(page.getByRole('button', { name: /^Notifications/ }))
    .first()
    .click()
  await hear('notifications')
})
