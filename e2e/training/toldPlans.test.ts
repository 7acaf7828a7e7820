/*
 * Takes one question of 60 days through the life of a plan: typed, refused, corrected, filled at
 * the next open, changed while held, reloaded, closed and reviewed. The state at each stop is
 * named through `hear`, `press` or `walk`. Typed prices are multiples of the entry price read at
 * the beginning, so they keep their order whatever the chart shows. The day count runs through the
 * whole test, and each step relies on the position and orders left by the one before.
 */
import { test } from 'vitest'
import { enterText } from '#e2e/harness/enterText.ts'
import { openAccustomed } from '#e2e/workbench/openAccustomed.ts'
import { pressRow } from '#e2e/workbench/openWorkbench.ts'
import { passClickGuard } from './finishQuestion.ts'
import { tellDrawnTexts } from './tellDrawnTexts.ts'

test('a plan tells what is written down of it, refused, changed, in force, and after a reload', async () => {
  const { page, hear, press, walk } = await openAccustomed('e2e/training/toldPlans.txt', () => Promise.resolve(), {
    path: '/?symbol=600519',
    hovered: '.training-lobby, .training-dock, .training-capsule',
    viewport: { width: 1440, height: 900 },
    prepare: (opened) => opened.addInitScript(tellDrawnTexts),
  })
  const dock = page.locator('.training-dock')
  const button = (name: string | RegExp) => dock.getByRole('button', { name, exact: true })
  const radio = (name: string) => dock.getByRole('radio', { name, exact: true })
  // Exact matching is needed here, as "0%" is also a part of "50%".
  const tick = (percent: string) => dock.locator('.training-slider__ticks').getByText(percent, { exact: true })
  const playTo = async (day: number) => {
    // One step per call, so `day` has to be the shown day plus one.
    await button('Step forward').click()
    await dock.getByText(`Day ${day} of 60`).waitFor()
  }
  const start = async () => {
    await pressRow(page, 'training')
    await page.locator('.training-setup').getByRole('button', { name: 'Start' }).waitFor()
  }

  await start()
  const setup = page.locator('.training-setup')
  // Text is matched by default without regard to case and in parts, so "STAR" would also find the
  // "Start" button.
  await setup.getByText('STAR', { exact: true }).click()
  await setup.getByText('60 days').click()
  await setup.getByRole('button', { name: 'Start' }).click()
  await dock.waitFor()
  await button('Shading').click()
  const shades = page.getByRole('dialog', { name: 'Shading' }).getByRole('slider')
  await shades.first().press('Home')
  await shades.last().press('End')
  await hear('shading')
  await page.keyboard.press('Escape')
  await radio('Plan').click()
  await tick('25%').click()
  await hear('plan')

  const open = async (kind: string) => {
    // The name must go on with a digit or a hyphen after the kind. This finds the line's button by
    // its label without knowing the price in it.
    await button(new RegExp(`^${kind} [0-9-]`)).click()
    return page.getByRole('textbox', { name: `Price: ${kind}` })
  }
  const field = await open('Entry')
  // Read once, before anything is typed. Every price below is a multiple of this number, also
  // those typed days later.
  const price = Number(await field.inputValue())
  await enterText(field, 'cheap')
  await hear('entry > no price')
  await field.fill(price.toFixed(2))
  await hear('entry > corrected')
  await field.press('Enter')
  await field.waitFor({ state: 'hidden' })
  await radio('Long').click()
  /** Types a price that the line can't have, then one that it can. */
  const correct = async (kind: string, wrong: number, right: number, screen = kind) => {
    // `kind` finds the field, while `screen` names what is heard. The target can thus be corrected
    // a second time, as "held > Target", without using a name twice.
    const typed = await open(kind)
    await enterText(typed, (price * wrong).toFixed(2))
    await hear(`${screen} > refused`)
    await typed.fill((price * right).toFixed(2))
    await hear(`${screen} > corrected`)
    await typed.press('Enter')
    await typed.waitFor({ state: 'hidden' })
    await hear(screen)
  }
  // With an entry at 100, a long plan can't have its stop at 120 and gets 50, and can't have its
  // target at 80 and gets 140. The entry comes last because its wrong price, 160, is wrong only
  // against that target; 98 lies between the two lines.
  await correct('Stop', 1.2, 0.5)
  await correct('Target', 0.8, 1.4)
  await correct('Entry', 1.6, 0.98)
  const reward = dock.getByRole('textbox', { name: 'Other reward to risk' })
  // The steps build on each other: the side is turned to short and back, so the plan is long again
  // when it is cleared.
  await walk('reward', {
    none: () => enterText(reward, '0'),
    'of its own': () => enterText(reward, '1.5'),
    'the other side': () => radio('Short').click(),
    'the first side': () => radio('Long').click(),
  })
  await press('cleared', button('Clear'))
  await press('a side alone', radio('Long'))
  await radio('Next open').click()
  for (const [kind, factor] of [
    ['Stop', 0.4],
    ['Target', 1.7],
  ] as const) {
    const typed = await open(kind)
    await enterText(typed, (price * factor).toFixed(2))
    // No Enter is pressed here: `enterText` alone closes the field when the price is accepted,
    // whereas `fill` in `correct` leaves it open until Enter.
    await typed.waitFor({ state: 'hidden' })
  }
  await hear('next open')
  await press('next open > at a price', radio('At a price'))
  // The plan has to end on "Next open", since the first step is expected to open the position.
  await press('next open > again', radio('Next open'))
  await playTo(1)
  await button('Close position').waitFor()
  await playTo(2)
  await correct('Target', 0.3, 1.8, 'held > Target')

  await button('Add').click()
  await tick('75%').click()
  await hear('add > 75%')
  await button('Reduce').click()
  await hear('reduce')
  await button('Add').click()
  await radio('At a price').click()
  const orderPrice = dock.getByRole('textbox', { name: 'Price' })
  // The order is to wait and not to fill at once, so a long position adds far below the starting
  // price, at 0.6 of it, and closes far above, at 1.5.
  await orderPrice.fill((price * 0.6).toFixed(2))
  await tick('50%').click()
  await press('add > waits', button('Apply'))
  await button('Add').click()
  await radio('At a price').click()
  await hear('add > once more')
  await button('Add').click()
  await button('Reduce').click()
  await radio('At a price').click()
  await orderPrice.fill((price * 1.5).toFixed(2))
  await hear('close > a price')
  await radio('Now').click()
  await press('close > the same price', radio('At a price'))
  await tick('0%').click()
  await press('close > waits', button('Apply'))
  // Two orders wait by now, and a click on a locator with two matches would fail, so the first is
  // taken.
  await press('add > canceled', button('Cancel').first())

  await press('capsule', page.locator('.rail').getByRole('button', { name: 'Watchlist' }))
  await page.locator('.training-capsule').getByRole('button', { name: 'Step forward' }).click()
  await page.locator('.rail').getByRole('button', { name: 'Training' }).click()
  // The dock showed day 2 before it was folded, and the one step in the capsule makes it 3.
  await dock.getByText('Day 3 of 60').waitFor()
  await hear('from the capsule')

  await page.reload()
  // Locators are looked up anew at each use, so those made before the reload still serve. "Close
  // position" is found further down only if the position outlived the reload.
  await start()
  await hear('reloaded > lobby')
  await press('reloaded', page.locator('.training-setup').getByRole('button', { name: 'Start' }))
  await passClickGuard(page)
  await button('Close position').click()
  await dock.getByRole('group', { name: 'Last trade' }).waitFor()
  await hear('closed')
  await button('End question').click()
  await page.getByRole('alertdialog').or(page.getByRole('dialog')).getByRole('button', { name: 'End question' }).click()
  await button('Review').waitFor()
  await hear('ended')
  await button('Review').click()
  const review = page.getByRole('group', { name: 'Review', exact: true })
  const inReview = (name: string) => review.getByRole('button', { name, exact: true })
  await hear('review')
  await press('review > previous round', inReview('Previous round'))
  await press('review > next round', inReview('Next round'))
  await inReview('Play').click()
  // A bar that is shown already would not end the playing.
  await review.getByRole('slider').press('End')
  await review.getByRole('slider').press('Home')
  await hear('review > bar 1')
  // Four steps from bar 1 end on bar 5, so the "Back" that follows shows bar 4.
  for (let bar = 2; bar <= 5; bar++) await press(`review > bar ${bar}`, inReview('Forward'))
  await press('review > back', inReview('Back'))
  await review.getByRole('radio', { name: 'All at once' }).click()
  await press('review > left', inReview('Close review'))

  await start()
  await page.locator('.training-setup').getByRole('button', { name: 'Start' }).click()
  // The length is not chosen again: 60 days must have been kept from the first setup.
  await dock.getByText('Day 0 of 60').waitFor()
  await hear('next question')
  await button('Leave training').click()
  await start()
  await hear('lobby')
})
