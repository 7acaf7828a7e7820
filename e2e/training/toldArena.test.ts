/*
 * Plays the day's question twice in a browser and gives the page's state a name at each stop
 * through `hear` and `press`. Two other players finish the question before the page opens, so
 * there are results and a taken name to meet. The steps form one chain: the first attempt must end
 * before a board name is asked for, and its end leaves the tries that the second attempt draws on.
 * The stage's clock is set by hand, and `day` follows the count that the dock shows.
 */
import { test } from 'vitest'
import { operationsClient } from '#e2e/harness/accounts.ts'
import { RESTING_MS } from '#e2e/harness/ToldScreens.ts'
import { openAccustomed } from '#e2e/workbench/openAccustomed.ts'
import { pressRow } from '#e2e/workbench/openWorkbench.ts'
import { Player } from '#local-services/operations/drills/Player.testing.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { passClickGuard } from './finishQuestion.ts'
import { atTime, playQuestion, TODAY } from './hub/furnishPlayers.ts'
import { tellDrawnTexts, tellPoster } from './tellDrawnTexts.ts'

test("the day's question tells what is written down of it, from its first attempt to the next one", async () => {
  const { stage, page, hear, press } = await openAccustomed(
    'e2e/training/toldArena.txt',
    async ({ stage: own }) => {
      // Ada starts at 09:10 with size 0.9 - 0 = 0.9, and Bob at 09:11 with 0.9 - 1 = -0.1, so the
      // two trade opposite ways and end with different results.
      for (const [index, name] of ['Ada', 'Bob'].entries()) {
        const player = await Player.register(operationsClient(own.address), name)
        await playQuestion(own, player, { startMs: atTime(TODAY, `09:1${index}:00`), minutes: 4, size: 0.9 - index })
      }
    },
    {
      path: '/?symbol=600519',
      hovered: '.training-lobby, .training-dock, [role="dialog"], [data-row="training"]',
      viewport: { width: 1440, height: 900 },
      // An init script runs ahead of the page's own scripts, so it is in place before anything is
      // drawn.
      prepare: (opened) => opened.addInitScript(tellDrawnTexts),
    },
  )
  const dock = page.locator('.training-dock')
  const button = (name: string | RegExp) => dock.getByRole('button', { name, exact: true })
  // When dialogs lie over one another, `last` takes the one that comes latest in the document;
  // without it, two matches would fail every click.
  const dialog = page.getByRole('alertdialog').or(page.getByRole('dialog')).last()
  const ticks = dock.locator('.training-slider__ticks > *')
  let day = 0
  const play = async (days: number) => {
    // `last` is fixed once, while `day` grows in the body. From day 6, `play(1)` makes one step
    // and waits for "Day 7 of 10". Waiting after each click keeps the count and the dock in line.
    for (const last = day + days; day < last;) {
      await button('Step forward').click()
      await dock.getByText(`Day ${++day} of 10`).waitFor()
    }
  }
  /** An attempt lasts as many minutes on a slow machine as on a fast one. */
  const setMinute = (minute: number) => stage.setTime(RESTING_MS + minute * MINUTE_MS)
  const openLobby = async () => {
    await pressRow(page, 'training')
    await page.getByRole('button', { name: /^Today's Arena/ }).click()
  }

  await openLobby()
  await hear('lobby')
  await setMinute(10)
  await page.getByRole('button', { name: 'Start question 1' }).click()
  await dock.getByText('Day 0 of 10').waitFor()
  await hear('question')
  await press('question > rules', button('Rules'))
  await page.keyboard.press('Escape')
  await play(6)
  await hear('question > no order yet')
  await press('question > end without a trade', button('End question'))
  // Canceling keeps the attempt going on day 6, which the trade below builds on.
  await dialog.getByRole('button', { name: 'Cancel' }).click()
  await ticks.nth(3).click()
  await dock.locator('.training-quick__buttons > *').first().click()
  await button('Close position').waitFor()
  await play(1)
  await press('question > leave', button('Leave training'))
  await press('left', dialog.getByRole('button', { name: /^Leave/ }))
  await openLobby()
  await hear('lobby > under way')
  await page.getByRole('button', { name: 'Go on', exact: true }).click()
  await dock.getByText('Day 7 of 10').waitFor()
  await press('question > end', button('End question'))
  // The minutes count from the resting time and not from the last call. The attempt began at
  // minute 10, so confirming the end at 14.5 makes it 4.5 minutes long.
  await setMinute(14.5)
  await press('name', dialog.getByRole('button', { name: 'End question' }))

  const name = page.getByRole('textbox', { name: 'Board name' })
  const bio = page.getByRole('textbox', { name: 'About you' })
  const save = dialog.getByRole('button', { name: 'Save' })
  for (const [said, text] of Object.entries({ short: 'A', taken: 'Ada', free: 'Cleo' })) {
    await name.fill(text)
    await hear(`name > ${said}, typed`)
    // "Ada" is taken because a player registered under it before the page opened. The free name is
    // typed but not saved here, since saving would close the dialog before the text about the
    // visitor has been tried.
    if (said !== 'free') await press(`name > ${said}`, save)
  }
  await bio.fill('Write to me@example.com')
  await press('name > contact', save)
  await bio.fill('I trade breakouts.')
  await hear('name > corrected')
  await save.click()
  await name.waitFor({ state: 'hidden' })
  await hear('ended')

  await press('again', button('Try again, 2 left'))
  await press('again > not yet', dialog.getByRole('button', { name: 'Keep training' }))
  await button('Try again, 2 left').click()
  await setMinute(20)
  await dialog.getByRole('button', { name: 'Start question' }).click()
  await dock.getByText('Day 0 of 10').waitFor()
  // The new attempt begins at day 0. With the old count of 7, the next `play(1)` would wait for
  // day 8.
  day = 0
  await hear('question 2')
  await play(1)
  await press('question 2 > end without a trade', button('End question'))
  await dialog.getByRole('button', { name: 'Cancel' }).click()
  await button('Leave training').click()
  await openLobby()
  await hear('lobby > question 2 under way')
  // A question of 20 days is opened while the second attempt is under way. It is not stepped, so
  // `day` stays at 1, and after "Go on" `play(2)` waits for days 2 and 3.
  await page.getByRole('button', { name: /^Train on hidden history/ }).click()
  await page.locator('.training-setup').getByRole('button', { name: 'Start' }).click()
  await dock.getByText('Day 0 of 20').waitFor()
  await hear("question of one's own")
  await press('question 2 > goes on', button('Go on'))
  await ticks.nth(0).click()
  await passClickGuard(page)
  await dock.locator('.training-quick__buttons > *').first().click()
  await button('Close position').waitFor()
  await play(2)
  await setMinute(22.5)
  await button('End question').click()
  await dialog.getByRole('button', { name: 'End question' }).click()
  await button('Try again, 1 left').waitFor()
  await hear('question 2 > ended')
  await button('Poster').click()
  await tellPoster(page)
  await hear('question 2 > poster')
  await page.keyboard.press('Escape')
  await press('board', button('Leaderboard'))
  await press('board > rewards', page.getByRole('dialog').getByRole('button', { name: 'Rewards' }))
})
