/*
 * Leads one question of 40 days from the lobby through trades, a plan and orders to its
 * evaluation, poster and review, and calls `hear` or `hearChoices` with a label at each state
 * worth noting. The steps depend on each other: `day` counts on through `play` and goes into the
 * labels, and each trade or order needs the position left by those before it. `tellDrawnTexts`
 * enters the page before it loads, so that texts drawn on a canvas can be read as well.
 */
import { test } from 'vitest'
import { enterText } from '#e2e/harness/enterText.ts'
import { openAccustomed } from '#e2e/workbench/openAccustomed.ts'
import { pressRow } from '#e2e/workbench/openWorkbench.ts'
import { passClickGuard } from './finishQuestion.ts'
import { tellDrawnTexts, tellPoster } from './tellDrawnTexts.ts'

test('a question of one’s own tells what is written down of it, from its choice to its review', async () => {
  const { page, hear, hearChoices } = await openAccustomed('e2e/training/told.txt', () => Promise.resolve(), {
    path: '/?symbol=600519',
    hovered: '.training-lobby, .training-dock, .training-capsule, .drill-review__bar',
    viewport: { width: 1440, height: 900 },
    prepare: (opened) => opened.addInitScript(tellDrawnTexts),
  })
  const dock = page.locator('.training-dock')
  // Looks in the dock only. A dialog may have a button of the same name, such as "End question",
  // and is searched through the page instead.
  const button = (name: string | RegExp) => dock.getByRole('button', { name, exact: true })
  let day = 0
  const play = async (days: number) => {
    // `last` is fixed at the start while `day` rises. From day 1, `play(2)` sets it to 3, waits
    // for days 2 and 3 one by one, and then hears "day 3" once.
    for (const last = day + days; day < last;) {
      await button('Step forward').click()
      await dock.getByText(`Day ${++day} of 40`).waitFor()
    }
    await hear(`day ${day}`)
  }

  await pressRow(page, 'training')
  await hear('lobby')
  await page.getByRole('button', { name: /^Today's Arena/ }).click()
  await hear("lobby > today's question")
  await page.getByRole('button', { name: /^Train on hidden history/ }).click()
  const setup = page.locator('.training-setup')
  await hearChoices('lobby', setup)
  await setup.getByRole('textbox').fill('2')
  await hear('lobby > too short')
  await setup.getByRole('button', { name: '40 days' }).click()
  await setup.getByRole('button', { name: 'Start' }).click()
  await dock.waitFor()
  await hear('question')

  // The ticks are counted from zero, and the labels carry that number, not the size that it stands
  // for.
  const ticks = dock.locator('.training-slider__ticks > *')
  const trade = async (tick: number) => {
    await ticks.nth(tick).click()
    await hear(`day ${day} > size ${tick}`)
    await passClickGuard(page)
    await dock.locator('.training-quick__buttons > *').first().click()
    await hear(`day ${day} > traded ${tick}`)
  }
  // These trades fall on days 0, 1, 3 and 4, and the position is closed on day 7. Tick 3 is used
  // twice, but the day keeps its labels apart.
  await trade(3)
  await play(1)
  await trade(4)
  await play(2)
  await trade(3)
  await play(1)
  await trade(1)
  await play(3)
  await passClickGuard(page)
  await button('Close position').click()
  await hear('closed')
  await hearChoices('closed', dock.locator('.training-stats'))

  await dock.getByRole('radio', { name: 'Plan' }).click()
  await hear('plan')
  /** Multiplies a price or, where there is none yet, the present one. */
  const setPrice = async (kind: string, factor: number) => {
    // The button shows its kind followed by a price or a dash, and the pattern takes either. A
    // field that opens with 10.00 and a factor of 1.3 is filled with 13.00.
    await button(new RegExp(`^${kind} [0-9-]`)).click()
    const field = page.getByRole('textbox', { name: `Price: ${kind}` })
    await enterText(field, (Number(await field.inputValue()) * factor).toFixed(2))
    // The field goes away once the price is taken, so what is heard next already has it.
    await field.waitFor({ state: 'hidden' })
    await hear(`day ${day} > ${kind}`)
  }
  await dock.getByRole('radio', { name: 'Short' }).click()
  // With a present price of 10 this makes an entry of 13, a stop of 18 and a target of 7: a short
  // trade has its stop above and its target below. The entry is far enough away that the plan
  // still waits after a day and can be withdrawn.
  await setPrice('Entry', 1.3)
  await setPrice('Stop', 1.8)
  await setPrice('Target', 0.7)
  await hearChoices('plan', dock.locator('.training-reward'))
  await play(1)
  await button('Withdraw plan').click()
  await hear('plan > withdrawn')

  await dock.getByRole('radio', { name: 'Short' }).click()
  await dock.getByRole('radio', { name: 'Next open' }).click()
  // Exits this far off leave the position open over the next two days, for reducing and adding.
  await setPrice('Stop', 1.5)
  await setPrice('Target', 0.6)
  await ticks.nth(2).click()
  // What was sold short today can be bought back tomorrow.
  await play(2)
  await button('Reduce').click()
  await hear('reduce')
  await dock.getByRole('radio', { name: 'At a price' }).click()
  const price = dock.getByRole('textbox', { name: 'Price' })
  const present = Number(await price.getAttribute('placeholder'))
  // With a present price of 10 the field gets 20, 12 and then 8. The last one stays in it, so the
  // order applied below buys back under the market and has to wait.
  for (const [name, factor] of Object.entries({ 'too high': 2, higher: 1.2, lower: 0.8 })) {
    await price.fill((present * factor).toFixed(2))
    await hear(`reduce > ${name}`)
  }
  await ticks.nth(1).click()
  await button('Apply').click()
  await hear('reduce > waits')
  await button('Add').click()
  await hear('add')
  await ticks.nth(3).click()
  await button('Apply').click()
  await hear('add > now')
  await play(1)
  await button('Leave training').click()
  await hear('leave')
  // Escape declines to leave, and the position is still there to be closed.
  await page.keyboard.press('Escape')
  // Another round begins, in which nothing is traded.
  await button('Close position').click()
  await dock.getByRole('group', { name: 'Last trade' }).waitFor()

  await button('End question').click()
  await hear('end')
  await page.getByRole('alertdialog').or(page.getByRole('dialog')).getByRole('button', { name: 'End question' }).click()
  await dock.locator('.drill-reveal').waitFor()
  await hear('ended')
  await button('Reveal').click()
  await button('Hide again').waitFor()
  await hear('ended > revealed')
  await button('Hide again').click()
  await hear('ended > hidden')
  await button('Evaluate').click()
  await button('Evaluate again').waitFor()
  await hear('ended > evaluated')
  await button('Evaluate again').click()
  await hear('ended > evaluated > again')
  // Cuts off the evaluation's stream, so that the second try fails and its message can be heard.
  // It comes only now because the first evaluation had to succeed.
  await page.route('**/turns/stream', (route) => route.abort())
  await page
    .getByRole('alertdialog')
    .or(page.getByRole('dialog'))
    .getByRole('button', { name: 'Evaluate again' })
    .click()
  await button('Evaluate again').waitFor()
  await hear('ended > evaluated > failed')
  await button('Poster').click()
  await tellPoster(page)
  await hear('poster')
  // The poster has to be closed before the review's button can be used.
  await page.keyboard.press('Escape')
  await button('Review').click()
  const review = page.getByRole('group', { name: 'Review', exact: true })
  await review.waitFor()
  await hear('review')
  await review.getByRole('button', { name: 'Next round' }).click()
  await hear('review > a trade')
  await review.getByRole('radio', { name: 'Bar by bar' }).click()
  // Taking hold of the slider stops the playing, and End puts it on the last bar, so the state
  // heard does not depend on how far it had played.
  await review.getByRole('slider').press('End')
  await hear('review > bar by bar')
})
