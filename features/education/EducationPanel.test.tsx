/*
 * Runs the education panel in a real browser page: candles are committed to the snapshot store
 * under 'chart-0', the panel is worked through its roles and labels, and the outcome is read from
 * the page or from events on the bus. Before each test the English texts and the workspace are
 * made ready, then AAPL is chosen and the panel rendered. Some tests unmount that panel and mount
 * another, to see what outlives it. The last one renders the video window as well, on a stubbed
 * fetch.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { page, userEvent } from 'vitest/browser'
import { getAskAiMenuState } from '#agent/asking/entry/askAi.ts'
import { speak } from '#app/i18n/speak.testing.ts'
import '#app/kit/theme/theme.testing.ts'
import { chartSnapshotStore } from '#market-data/charts/chartSnapshotStore.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { useTrainingBlindStore } from '#state/workspace/replay/useTrainingBlindStore.ts'
import { openWorkspace, usStock, workspace } from '#state/workspace/workspace.testing.ts'
import { EducationPanel } from './EducationPanel.tsx'
import { DIAGRAM_COLORS } from './lessons/kit/Diagram.tsx'
import { TeachVideoModal } from './videos/TeachVideoModal.tsx'

/** Quiet bars with one bullish engulfing, whose second bar is the one at this time. */
function barsAround(engulfingTime: number, firstTime: number, lastTime: number): Candle[] {
  // Both ends count, so 101 to 160 gives 60 bars, and time 150 stands at index 49.
  return Array.from({ length: lastTime - firstTime + 1 }, (_, index) => {
    const time = firstTime + index
    // The falling body runs from 12 to 11 and the rising one from 10 to 14, so the second covers
    // the first. The other bars open and close at 10 and have no body.
    const [open, close] = time === engulfingTime - 1 ? [12, 11] : time === engulfingTime ? [10, 14] : [10, 10]
    return { time, open, close, high: Math.max(open, close) + 1, low: Math.min(open, close) - 1, volume: 1 }
  })
}

const lesson = (name: string | RegExp) => page.getByRole('button', { name, expanded: true })
/**
 * Every listed match carries this title. A click through it needs exactly one match in the list,
 * as locators are strict; with more, take the first or the last.
 */
const matches = () => page.getByTitle('Show it on the chart')

/**
 * The lesson must be closed beforehand, as the first press would otherwise close it. The findings
 * are not awaited here, so the next step has to retry by itself, as a locator's click or a polled
 * expectation does.
 */
async function findEngulfing(): Promise<void> {
  await page.getByRole('button', { name: /^Engulfing/ }).click()
  await page.getByRole('button', { name: 'Find it on this chart' }).click()
}

const openPanel = () =>
  render(
    <div style={{ width: 296, height: 700 }}>
      <EducationPanel />
    </div>,
  )

/**
 * Kept so that a test can unmount the panel and open it again.
 */
let panel: Awaited<ReturnType<typeof openPanel>>

beforeEach(async () => {
  // The symbol is set in the opened workspace and the panel is rendered with its symbol, so these
  // steps keep their order.
  await Promise.all([speak('en'), openWorkspace()])
  workspace().setCurrentSymbol(usStock('AAPL'))
  panel = await openPanel()
})

test('a match keeps to its bars while earlier ones load, and rests on another timeframe', async () => {
  const marked: [number, number][] = []
  onTestFinished(eventBus.on('education:highlightPattern', ({ start, end }) => marked.push([start, end])))
  chartSnapshotStore.commitSnapshot('chart-0', barsAround(150, 101, 160))
  await findEngulfing()
  await matches().click()
  // A hundred earlier bars move the pair from 48 and 49 to 148 and 149. An index kept from the
  // scan would now mark two quiet bars.
  chartSnapshotStore.commitSnapshot('chart-0', barsAround(150, 1, 160))
  await matches().click()
  expect(marked).toEqual([
    [48, 49],
    [148, 149],
  ])
  // The findings belong to the timeframe of their scan. Under another one the row stays listed but
  // cannot be pressed.
  workspace().setTimeframe('1W')
  await expect.element(matches()).toBeDisabled()
})

test('a match is listed by the day of its last bar, which a blind question hides', async () => {
  // The bar's time becomes a day counted through January and on: 150 is day 50, which is February
  // 19, and 160 is day 60, which is March 1.
  const days = barsAround(150, 101, 160).map((bar) => ({ ...bar, time: Date.UTC(2026, 0, bar.time - 100) }))
  chartSnapshotStore.commitSnapshot('chart-0', days)
  await findEngulfing()
  await expect.element(matches()).toHaveTextContent('2026-02-19')
  // The question is anchored at the last bar, index 59, so the match that ends at index 49 reads
  // T−10.
  useTrainingBlindStore.getState().setTrainingBlind({ active: true, anchorTime: days.at(-1)!.time })
  await page.getByRole('button', { name: 'Find it on this chart' }).click()
  await expect.element(matches()).toHaveTextContent('T−10')
  await expect.element(matches()).not.toHaveTextContent('2026')
})

test('the surest match comes first, and each leads to its own bars', async () => {
  const marked = vi.fn()
  onTestFinished(eventBus.on('education:highlightPattern', ({ start, end }) => marked(start, end)))
  const bars = barsAround(150, 101, 160)
  // This adds a second, weaker pair at 54 and 55: a body of 1.2 barely covers one of 1, while the
  // pair at 48 and 49 has 4 over 1.
  Object.assign(bars[54]!, { open: 12, close: 11 })
  Object.assign(bars[55]!, { open: 10.9, close: 12.1 })
  chartSnapshotStore.commitSnapshot('chart-0', bars)
  await findEngulfing()
  const rows = () => matches().elements()
  // The rows are a plain reading of the page, so they are polled until the scan has been listed.
  // The later pair comes second, so a list that began with the newest would fail.
  await expect.poll(() => rows().map(({ textContent }) => /\d+%/.exec(textContent)?.[0])).toEqual(['100%', '72%'])
  await matches().last().click()
  expect(marked).toHaveBeenCalledExactlyOnceWith(54, 55)
  await expect.poll(() => rows().map((row) => row.getAttribute('aria-current'))).toEqual(['false', 'true'])
})

test('an open lesson gives its points and its tips under their names, and a second press closes it', async () => {
  const engulfing = page.getByRole('button', { name: /^Engulfing/ })
  await engulfing.click()
  await expect.element(page.getByRole('heading', { name: 'Trading tips' })).toBeVisible()
  await expect.element(engulfing).toHaveTextContent(/^EngulfingEasy/)
  // Each heading is followed directly by its list, so a pair holds the title and the first point.
  // Compared as an object, the pairs may come in either order.
  const lists = [...document.querySelectorAll('.lesson h4')].map((title) => [
    title.textContent,
    title.nextElementSibling!.firstElementChild!.textContent,
  ])
  expect(Object.fromEntries(lists)).toEqual({
    'Key points': 'Only the bodies count, not the shadows',
    'Trading tips': expect.stringMatching(/^Many put the stop/),
  })
  await engulfing.click()
  await expect.element(engulfing).toHaveAttribute('aria-expanded', 'false')
})

test('each lesson stands in its category with its level, and each category tells what it holds', async () => {
  await page.getByRole('radio', { name: /^Continuation/ }).click()
  const levels = () => Array.from(document.querySelectorAll('.lesson__head span'), ({ textContent }) => textContent)
  // The cards keep the order of the catalog, so a lesson added to this category or moved within it
  // changes this row.
  await expect.poll(levels).toEqual(['Easy', 'Medium', 'Medium', 'Hard', 'Easy', 'Hard', 'Easy'])
  await userEvent.hover(page.getByRole('radio', { name: /^Oscillators/ }))
  await expect.element(page.getByRole('tooltip')).toHaveTextContent('How far a move has stretched')
})

test('a question about a lesson names the day of its surest match', async () => {
  workspace().setCurrentSymbol({ ...usStock('AAPL'), instrumentId: 'global.stock.nasdaq.aapl' })
  const days = barsAround(150, 101, 160).map((bar) => ({ ...bar, time: Date.UTC(2026, 0, bar.time - 100) }))
  Object.assign(days[54]!, { open: 12, close: 11 })
  Object.assign(days[55]!, { open: 10.9, close: 12.1 })
  chartSnapshotStore.commitSnapshot('chart-0', days)
  await findEngulfing()
  // The question takes its day from the results at the time of the press, so the scan must have
  // been listed by then. The weaker pair ends on day 56, February 25, which would give away a
  // wrong choice.
  await expect.element(matches().last()).toHaveTextContent('72%')
  await page.getByRole('button', { name: /Ask AI/ }).click()
  expect(getAskAiMenuState()).toMatchObject({
    values: { lesson: 'Engulfing', symbol: 'Qiaomo Software', date: '2026-02-19' },
  })
})

test('a drawing has the colours of a rise and a fall where they belong', async () => {
  const colors = (selector: string) =>
    Array.from(document.querySelectorAll(`.lesson__diagram ${selector}`), (part) => part.getAttribute('fill'))
  await page.getByRole('button', { name: /^Engulfing/ }).click()
  await expect.poll(() => colors('g[fill][stroke]')).toEqual([DIAGRAM_COLORS.down, DIAGRAM_COLORS.up])
  await page.getByRole('radio', { name: /^Oscillators/ }).click()
  // The ground beyond the level that counts as high, and beyond the one that counts as low.
  const tints: (string | null)[][] = []
  // The heads are gathered once, while the change of category has left every lesson closed. An
  // open card adds buttons of its own to the list.
  for (const row of page.getByRole('list').getByRole('button').all()) {
    // Opening one lesson closes the one before, so the query below meets the parts of a single
    // diagram.
    await row.click()
    tints.push(colors('rect[width="280"]'))
  }
  const { upTint, downTint } = DIAGRAM_COLORS
  // Four of the five lessons tint the high ground first and then the low; the last one has no such
  // ground.
  expect(tints).toEqual([...Array.from({ length: 4 }, () => [upTint, downTint]), []])
})

test('a marked match is let go on the chart or with its list', async () => {
  const cleared = vi.fn()
  onTestFinished(eventBus.on('education:clearHighlight', cleared))
  chartSnapshotStore.commitSnapshot('chart-0', barsAround(150, 101, 160))
  await findEngulfing()
  await matches().click()
  await expect.element(matches()).toHaveAttribute('aria-current', 'true')
  eventBus.emit('education:clearHighlight', undefined)
  await expect.element(matches()).toHaveAttribute('aria-current', 'false')
  // The event sent above reached this spy too, so it is reset before the one from closing the list
  // is counted.
  cleared.mockClear()
  await page.getByRole('button', { name: 'Close', exact: true }).click()
  expect(cleared).toHaveBeenCalledOnce()
  await expect.element(page.getByRole('button', { name: 'Find it on this chart' })).toHaveFocus()
})

test('the panel comes back as it was left', async () => {
  await page.getByRole('radio', { name: /^Reversals/ }).click()
  await page.getByRole('button', { name: /^Head and shoulders/ }).click()
  // Unmounting drops the React state of the panel, so the category and the open lesson can come
  // back only if they were saved.
  await panel.unmount()
  await openPanel()
  await expect.element(lesson(/^Head and shoulders/)).toBeVisible()
})

test('a look at the chart, for which a phone leaves the panel, loses no match', async () => {
  chartSnapshotStore.commitSnapshot('chart-0', barsAround(150, 101, 160))
  await findEngulfing()
  await matches().click()
  // The findings and the mark have to live outside the component, or they would go with it here.
  await panel.unmount()
  await openPanel()
  await expect.element(matches()).toHaveAttribute('aria-current', 'true')
})

test('a replay gives nothing away of what is still to come', async () => {
  chartSnapshotStore.commitSnapshot('chart-0', barsAround(150, 101, 160))
  await findEngulfing()
  await expect.element(matches()).toBeEnabled()
  workspace().setReplayMode(true)
  // Index 40 shows the bars 0 to 40, which are 41. The pair at 48 and 49 is then still to come, so
  // the earlier match is disabled and a new scan finds none.
  workspace().setReplayIndex(40)
  await expect.element(matches()).toBeDisabled()
  await page.getByRole('button', { name: 'Find it on this chart' }).click()
  await expect.element(page.getByRole('listitem').getByText('None in the last 41 bars (Daily)')).toBeVisible()
})

test('a lesson stays open while the language changes', async () => {
  await page.getByRole('radio', { name: /^Reversals/ }).click()
  await page.getByRole('button', { name: /^Head and shoulders/ }).click()
  // The list of lessons is built anew for the new language. The open one is held by its id in the
  // panel above, so it is found again under its Japanese title.
  await speak('ja')
  await expect.element(lesson(/^三尊天井/)).toBeVisible()
})

test('by keyboard, a search leads into a lesson and to its button', async () => {
  const first = page.getByRole('radio', { name: /^Candles/ })
  // A plain focus() does not wait, and until the texts have loaded there are only placeholder
  // rows, so the radio must be seen first.
  await expect.element(first).toBeVisible()
  ;(first.element() as HTMLElement).focus()
  await userEvent.keyboard('{ArrowRight}')
  await expect.element(page.getByRole('radio', { name: /^Reversals/ })).toBeChecked()
  // A radio group is a single tab stop, so one Tab leads to the search field and the next to the
  // first lesson found.
  await userEvent.tab()
  await userEvent.keyboard('ascending tri')
  await userEvent.tab()
  await userEvent.keyboard('{Enter}')
  await expect.element(lesson(/^Ascending triangle/)).toHaveFocus()
  await expect.element(page.getByRole('img', { name: 'Ascending triangle' })).toBeVisible()
  await userEvent.tab()
  await expect.element(page.getByRole('button', { name: 'Find it on this chart' })).toHaveFocus()
})

test('a search goes through all categories, whose lessons are counted, and a view without candles is named', async () => {
  const count = () => document.querySelectorAll('.lesson').length
  // The count goes into the next expectation as a fixed number, so the lessons must be listed
  // before it is read.
  await expect.poll(count).toBeGreaterThan(0)
  await expect.element(page.getByRole('radio', { name: /^Candles/ })).toHaveTextContent(`Candles ${count()}`)
  // The engulfing lesson belongs to the candles, so with ChanLun chosen it is found only if the
  // search sets the category aside.
  await page.getByRole('radio', { name: /^ChanLun/ }).click()
  await page.getByLabelText('Search lessons').fill('buyers took back all')
  await expect.poll(count).toBe(1)
  await page.getByLabelText('Search lessons').fill('second bar covers')
  await expect.poll(count).toBe(1)
  workspace().setTimeframe('intraday')
  await findEngulfing()
  await expect.element(page.getByRole('alert')).toHaveTextContent(/has no candles/)
})

test('another place leads to a category, past what was searched for; rubbish leads nowhere', async () => {
  await expect.element(page.getByRole('radio', { name: /^Candles/ })).toBeChecked()
  // None of these is a non-empty string, so the listener has to drop them all. The cast lets them
  // past the type of the event.
  for (const category of ['', 7, null, undefined, {}]) {
    eventBus.emit('education-switch-category', { category } as { category: string })
  }
  await expect.element(page.getByRole('radio', { name: /^Candles/ })).toBeChecked()
  // If this word were kept, the list would still hold the one lesson that it finds, and Strokes
  // would not appear.
  await page.getByLabelText('Search lessons').fill('second bar covers')
  eventBus.emit('education-switch-category', { category: 'chanLun' })
  await expect.element(page.getByRole('radio', { name: /^ChanLun/ })).toBeChecked()
  await expect.element(page.getByRole('button', { name: /^Strokes/ })).toBeVisible()
})

test('a film tells its level, length and size, each level is shown alone, and the pressed one plays', async () => {
  const film = (id: string, type: string, more = {}) => ({
    id,
    title: `Film ${id}`,
    type,
    videoUrl: `/${id}.mp4`,
    ...more,
  })
  const films = [
    film('one', 'professional', { durationSec: 65, fileSize: 3 * 2 ** 20, description: 'About one' }),
    film('two', 'advanced', { durationSec: 600, fileSize: 2 ** 19, description: 'About two' }),
  ]
  // Each call gets a Response of its own, as a body can be read only once.
  vi.stubGlobal('fetch', () => Promise.resolve(Response.json({ success: true, data: films })))
  onTestFinished(() => void vi.unstubAllGlobals())
  await render(<TeachVideoModal open initialCategory="agent" onClose={() => {}} />)
  await expect.element(page.getByRole('button', { name: 'Play Film two' })).toBeVisible()
  const cards = () => [...document.querySelectorAll('.teach-videos__card')].map((card) => card.textContent)
  // Neither fetched film has this title, so the window brings it along itself and puts it first.
  expect(cards()[0]).toContain('Meet the Agent')
  // The 65 seconds read 1:05 and 3 times 1,048,576 bytes read 3.0MB; 600 seconds read 10:00 and
  // 524,288 bytes read 512.0KB. The type 'professional' is shown as Intermediate.
  for (const [level, shown] of [
    ['Intermediate', 'Intermediate · 1:05 · 3.0MBFilm oneAbout onePlay'],
    ['Advanced', 'Advanced · 10:00 · 512.0KBFilm twoAbout twoPlay'],
  ] as const) {
    await page.getByRole('button', { name: level, exact: true }).click()
    await expect.poll(cards).toEqual([shown])
  }
  await page.getByRole('button', { name: 'Play Film two' }).click()
  await expect.element(page.getByRole('dialog', { name: 'Film two' })).toHaveTextContent(/About two/)
  await page.getByRole('button', { name: 'All videos' }).click()
  await expect.element(page.getByRole('button', { name: 'Play Film one' })).toBeVisible()
})
