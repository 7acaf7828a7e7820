import { test } from 'vitest'
import { openAccustomed } from '#e2e/workbench/openAccustomed.ts'
import { pressRow } from '#e2e/workbench/openWorkbench.ts'
import { passClickGuard } from './finishQuestion.ts'

test('a question of one’s own tells what is written down of it, from its choice to its last trade', async () => {
  const { page, hear, hearChoices } = await openAccustomed('e2e/training/told.txt', () => Promise.resolve(), {
    path: '/?symbol=600519',
    hovered: '.training-lobby, .training-dock, .training-capsule',
    viewport: { width: 1440, height: 900 },
  })
  const dock = page.locator('.training-dock')
  const button = (name: string | RegExp) => dock.getByRole('button', { name, exact: true })
  let day = 0
  const play = async (days: number) => {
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

  const ticks = dock.locator('.training-slider__ticks > *')
  const trade = async (tick: number) => {
    await ticks.nth(tick).click()
    await hear(`day ${day} > size ${tick}`)
    await passClickGuard(page)
    await dock.locator('.training-quick__buttons > *').first().click()
    await hear(`day ${day} > traded ${tick}`)
  }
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
})
