// Makes the teaching films in `screenshots/films/`, and prints their rows of `TEACH_FILMS`. `learning-…` belong into
// `public/teachvideo/`, the agent's into its folder there, and the backtest's beside the code of the videos.
import { test } from 'vitest'
import { operationsClient, registerAccount } from '#e2e/harness/accounts.ts'
import { untilDrawable } from '#e2e/drawings/drawingJourney.ts'
import { rowOf } from '#e2e/indicators/indicatorJourney.ts'
import { waitForSeries } from '#e2e/liveChart/openChart.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { openWorkbench } from '#e2e/workbench/openWorkbench.ts'
import { Film, FILM_PAGE } from './films/Film.ts'

/**
 * Relative to the directory of the run. `Film.save` creates it and adds `.mp4` and `-poster.jpg`
 * to the name.
 */
const FOLDER = 'screenshots/films'

/**
 * Starts each journey with a newly registered account, which gets its display name before the page
 * opens, so that the film shows it from the first picture. The right panel is collapsed unless the
 * caller passes false, as the journey that adds to the watchlist does.
 */
async function openFilm({ hidesPanel = true } = {}) {
  const client = operationsClient()
  const account = await registerAccount()
  await client.call(OPERATIONS_ROUTES.me, { token: account.token, method: 'PATCH', body: { name: '小禾' } })
  const page = await openWorkbench('/', { ...FILM_PAGE, account })
  // The callback runs in the page and can't see `hidesPanel`, which is why that is handed over as
  // an argument.
  await page.evaluate((isCollapsed) => {
    workspaceState().setTheme('classic-dark')
    workspaceState().setRightPanelCollapsed(isCollapsed)
  }, hidesPanel)
  // The parts around the chart load after it.
  await page.waitForTimeout(3000)
  return { page, film: new Film(page) }
}

test('indicators', async () => {
  const { page, film } = await openFilm()
  // `say` takes a picture with the new caption, and the caption stays under all later pictures
  // until the next `say`. So the words come before the step that they announce.
  await film.say('给图表加指标：点上方的指标图标')
  await film.press(page.locator('[data-row="indicators"]'), { until: page.locator('.indicator-modal') })
  await film.say('输入名称，简称也行')
  await film.type('boll')
  await film.say('点一下，布林带就加到图上')
  await film.press(rowOf(page).locator('.indicator-row__toggle'))
  await film.press(page.locator('.indicator-modal__search input'), { holdMs: 200 })
  // Selects the "boll" left in the field, so that typing replaces it; otherwise the search would
  // be for "bollmacd". Keys sent straight to the page add no scene to the film.
  await page.keyboard.press('Control+A')
  await film.say('再加一个 MACD，它在图的下方')
  await film.type('macd')
  await film.press(rowOf(page).locator('.indicator-row__toggle'))
  await film.say('点右边的小图标，可以改参数和颜色')
  await film.press(rowOf(page).locator('button:has(.lucide-settings-2)'), {
    until: page.locator('.indicator-settings'),
    holdMs: 2500,
  })
  await page.keyboard.press('Escape')
  // The next `say` takes its picture after a fixed half second, so the settings have to be gone
  // before it.
  await page.locator('.indicator-settings').waitFor({ state: 'detached' })
  await film.say('两个指标都在图上了', 2500)
  await film.say('换成周线，指标也跟着换')
  await film.press(page.getByRole('button', { name: '周线' }).first(), { holdMs: 3500 })
  await film.save(`${FOLDER}/learning-indicators`)
})

test('choosing a stock', async () => {
  const { page, film } = await openFilm({ hidesPanel: false })
  // Matches only in the layer that is not inert and in a list that is no longer busy, so waiting
  // for the first option also waits for the loading. A locator is looked up anew at each use, so
  // this one serves every list that the picker shows.
  const options = page.locator('.picker__layer:not([inert]) [role="listbox"][aria-busy="false"]').getByRole('option')
  await film.say('换一只股票：点左上角的名称')
  await film.press(page.locator('[data-guide-target="stock-picker-btn"]'), { until: options.first() })
  await film.say('可以按市场挑选')
  await film.press(page.locator('.picker__header').getByRole('button', { name: '港股' }), { until: options.first() })
  await film.say('也可以输入代码、名称或拼音首字母')
  await film.press(page.locator('.picker').getByRole('combobox').first(), { holdMs: 200 })
  // Typed two letters to a picture: "hs", then "hsyh", each held for 180 ms before the result is
  // awaited.
  await film.type('hsyh', { until: options.first() })
  await film.say('点星标，加入自选股')
  await film.press(page.locator('.picker__layer:not([inert]) button:has(.lucide-star)').first())
  await film.say('点名称，图表就换过去')
  await film.press(options.first())
  await page.keyboard.press('Escape')
  await page.locator('.picker').waitFor({ state: 'detached' })
  // The last caption says that the chart has changed, so the new series must be there before its
  // picture is taken.
  await waitForSeries(page)
  await film.say('图表换好了，自选股里也有了它', 4500)
  await film.save(`${FOLDER}/learning-stock-picker`)
})

test('replay', async () => {
  const { page, film } = await openFilm()
  const control = (icon: string) => page.locator(`.replay-controls button:has(.lucide-${icon})`)
  await film.say('回放：回到过去，一根一根地看 K 线', 2500)
  await film.press(page.locator('[data-row="replay"]'), { until: page.locator('.scissors-hint') })
  await film.say('在图上点一根 K 线，从那里开始')
  const toWindow = await untilDrawable(page)
  // `pressAt` clicks at a place of the page, so the place on the chart is converted first.
  const [x, y] = toWindow({ x: 420, y: 180 })
  await film.pressAt({ x, y }, { until: page.locator('.replay-controls') })
  await film.say('后面的行情先藏起来。先想想：接下来会涨还是跌？', 3500)
  await film.say('点一下，走一根')
  // Each press adds three scenes, the arrival, the click and the result, so these four make
  // twelve.
  for (let bar = 0; bar < 4; bar++) await film.press(control('step-forward'), { holdMs: 700 })
  await film.say('也可以让它自己走')
  await film.press(control('play'), { holdMs: 400 })
  // A film holds only still pictures, so the running replay is sampled eight times. Each sample
  // takes over half a second to make but is held for 0.3 s, so the replay looks faster in the film
  // than it was.
  for (let bar = 0; bar < 8; bar++) await film.show(300)
  await film.press(control('pause'), { holdMs: 500 })
  await film.say('看完了，点叉号回到现在')
  await film.press(control('x'), { holdMs: 3000 })
  await film.save(`${FOLDER}/learning-replay`)
})

test('the agent', async () => {
  const { page, film } = await openFilm()
  const panel = page.locator('.agent-panel')
  await film.say('看不懂这张图？问问 Agent')
  await film.press(page.locator('[data-row="agent"]'), { until: panel.locator('textarea') })
  await film.say('用平常的话提问就行')
  await film.press(panel.locator('textarea'), { holdMs: 300 })
  await film.type('支撑和压力在哪里？')
  await page.keyboard.press('Enter')
  await panel.locator('[data-turn-id]').first().waitFor()
  const mark = panel.getByRole('button', { name: '标到图上' })
  // No picture is taken during this wait, so a slow answer doesn't lengthen the film.
  await mark.waitFor()
  await film.say('它读的就是这张图，答案里有每个价位', 4000)
  await film.say('点「标到图上」，价位就画到图上')
  await film.press(mark, { holdMs: 3000 })
  await film.say('还可以接着问')
  await film.press(panel.locator('textarea'), { holdMs: 300 })
  await film.type('最近为什么跌？')
  await page.keyboard.press('Enter')
  // Counted from zero, so this waits for a second turn beside the first; `first()` would be
  // satisfied by the old one.
  await panel.locator('[data-turn-id]').nth(1).waitFor()
  await film.show(4000)
  await film.save(`${FOLDER}/agent-intro-2`)
})

test('a strategy backtest', async () => {
  const { page, film } = await openFilm()
  await film.say('想知道一个策略过去表现如何？先打开脚本库')
  await film.press(page.locator('[data-row="strategy"]'), { until: page.locator('[role^="menuitem"]').first() })
  await film.press(page.locator('[role^="menuitem"]').filter({ hasText: '脚本库' }), {
    until: page.locator('.gallery-row').first(),
  })
  await film.say('选一个现成的策略')
  await film.press(page.locator('.gallery-row', { hasText: 'MACD' }).first().getByRole('button').last())
  await page.locator('.script-studio [data-guide-target="run-btn"]').waitFor()
  await film.say('点「运行回测」，设置先不用改')
  await film.press(page.locator('.script-studio [data-guide-target="run-btn"]'))
  // The backtest runs between two pictures: `until` holds back that of the result until the report
  // is there.
  await film.press(page.locator('.ks-dialog__footer [type="submit"]'), {
    until: page.getByTestId('backtest-report'),
  })
  await film.say('下面是结果：收益、回撤和每一笔交易', 3500)
  await film.say('图上的箭头，是它买卖的位置', 3000)
  await film.say('点一笔交易，图表就带你过去')
  // Only rows that can take the focus are matched, and the first of them is pressed.
  await film.press(page.locator('.report-trades tbody tr[tabindex]').first(), { holdMs: 3500 })
  await film.save(`${FOLDER}/strategy-backtest`)
})
