/*
 * Trains without an account, first on the visitor's own chart and then on a dealt question of 10
 * bars, and ends in the records that both have left. `quickTrade` is the shared path: pick a size,
 * open, step, close. Bars are counted by the caller, so each call has to start from the bar that
 * the dock shows.
 */
import { test } from 'vitest'
import { enterText } from '#e2e/harness/enterText.ts'
import { openAccustomed } from '#e2e/workbench/openAccustomed.ts'
import { pressRow } from '#e2e/workbench/openWorkbench.ts'
import { endQuestion, passClickGuard } from './finishQuestion.ts'

test('what a visitor trains on tells what is written down of it, round by round and in their records', async () => {
  const { page, hear, press, hearChoices } = await openAccustomed(
    'e2e/training/toldRounds.txt',
    () => Promise.resolve(),
    {
      path: '/?symbol=600519',
      account: undefined,
      hovered: '.training-lobby, .training-dock, .training-hub',
      viewport: { width: 1440, height: 900 },
    },
  )
  const dock = page.locator('.training-dock')
  const button = (name: string | RegExp) => dock.getByRole('button', { name, exact: true })
  const radio = (name: string) => dock.getByRole('radio', { name, exact: true })
  const ticks = dock.locator('.training-slider__ticks > *')
  const playTo = async (bar: number) => {
    await button('Step forward').click()
    // The total is left open because the own chart and the dealt question differ in length. The "
    // of" after the number keeps bar 1 from matching bar 10.
    await dock.getByText(new RegExp(`^Bar ${bar} of`)).waitFor()
  }
  const close = async () => {
    await passClickGuard(page)
    await button('Close position').click()
    // Waiting for the last trade makes sure that the round is over before the next step or `hear`.
    await dock.getByRole('group', { name: 'Last trade' }).waitFor()
  }

  await pressRow(page, 'training')
  await hear('lobby')
  await press("lobby > today's question", page.getByRole('button', { name: /^Today's Arena/ }))
  await page.getByRole('button', { name: /^Train on hidden history/ }).click()
  await hearChoices('lobby', page.locator('.training-setup'))
  await press('own chart', page.getByRole('button', { name: 'Use this chart' }))
  // This click picks the place on the chart where the training begins; the dock appears only after
  // it.
  await page.locator('.chart-container').click({ position: { x: 400, y: 150 } })
  // The frame tells the price at the pointer.
  await page.mouse.move(0, 0)
  await dock.waitFor()
  await hear('own chart > begun')

  const quickTrade = async (tick: number, from: number, bars: number) => {
    await ticks.nth(tick).click()
    await passClickGuard(page)
    await dock.locator('.training-quick__buttons > *').first().click()
    await button('Close position').waitFor()
    // `from` is the bar shown now and `bars` the number of steps: `quickTrade(4, 0, 2)` waits for
    // bars 1 and 2, then closes. A wrong `from` would wait for a bar that doesn't come next.
    for (let bar = from + 1; bar <= from + bars; bar++) await playTo(bar)
    await close()
  }
  await quickTrade(4, 0, 2)
  await hear('round 1')
  await press('round 1 > again', button('Trade it again'))
  // Trading again goes back to bar 0, hence the 0. The practice ends on bar 3, from where the plan
  // below plays to 4 and 5.
  await quickTrade(0, 0, 3)
  await hear('practice')

  await radio('Plan').click()
  await radio('Long').click()
  await radio('Next open').click()
  for (const [kind, factor] of [
    ['Stop', 0.9],
    ['Target', 1.3],
  ] as const) {
    await button(new RegExp(`^${kind} [0-9-]`)).click()
    const field = page.getByRole('textbox', { name: `Price: ${kind}` })
    // Each factor applies to the price that the field itself proposes: a proposed stop of 90
    // becomes 81.00.
    await enterText(field, (Number(await field.inputValue()) * factor).toFixed(2))
    await field.waitFor({ state: 'hidden' })
  }
  await playTo(4)
  await playTo(5)
  await hear('round 3 > open')
  await close()
  await hear('round 3')
  await press('forget', button('Start over'))
  await page.keyboard.press('Escape')
  await endQuestion(page)
  await hear('ended')
  await button('Leave training').click()

  await pressRow(page, 'training')
  await page.getByRole('button', { name: '10 bars' }).click()
  // The page deals by itself, and so draws the same question in every run.
  await page.evaluate(() => (Math.random = () => 0.5))
  await page.locator('.training-setup').getByRole('button', { name: 'Start' }).click()
  await dock.getByText('Bar 0 of 10').waitFor()
  await hear('question')
  // The dock was last set to "Plan", which lacks the quick buttons that `quickTrade` needs.
  await radio('Quick').click()
  await quickTrade(3, 0, 2)
  await hear('question > round 1')
  await endQuestion(page)
  await press('question > revealed', button('Reveal'))
  await press('question > again', button('Try again'))
  // This attempt is ended without any trade of its own.
  await endQuestion(page)
  await press('question > goes on', button('Go on'))
  await button('Leave training').click()

  await pressRow(page, 'training')
  await page.getByRole('button', { name: /^My records/ }).click()
  await hear('records')
  await press('records > rounds', page.locator('.legacy-records').getByRole('button'))
  await press('board', page.getByRole('tab', { name: 'Leaderboard' }))
})
