/*
 * Runs the rankings in a browser against a stubbed fetch, from sign-in to paging, sorting, sectors
 * and questions to the agent. Each test adopts credentials and sets up serveRanking before it
 * renders, so that the first requests already meet the stub. The names of the served rows tell
 * their page and place, which lets a test see from the screen alone which answer is shown. Later
 * pages wait until the test calls answerNext, and that makes the state between request and answer
 * observable.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { page } from 'vitest/browser'
import { figuresIn } from '#agent/answers/blocks/blocks.testing.ts'
import { getAskAiMenuState } from '#agent/asking/entry/askAi.ts'
import { speak } from '#app/i18n/speak.testing.ts'
import { RankingsTab } from '#features/rankings/RankingsTab.tsx'
import { MEMBER_PAGE_ROWS, RANK_PAGE_ROWS } from '#packages/core/wire/marketBoards.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { adoptCredentials } from '#services/auth/credentials.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { rightPanelSectionStore } from '#state/workspace/ui/rightPanelSectionStore.ts'
import { openWorkspace, usStock, workspace } from '#state/workspace/workspace.testing.ts'
import { MarketRankingsView } from './MarketRankingsView.tsx'

const SORTED = { sorts: ['chg_pct', 'turnover', 'market_cap'], default_sort: 'chg_pct' }
const CATEGORIES = [
  { ...SORTED, key: 'stocks', type: 'ST' },
  { ...SORTED, key: 'industries', type: 'BK' },
  { ...SORTED, key: 'concepts', type: 'BK' },
]

/** The service's ranking, of which a test holds back each answer that isn't of the first page. */
function serveRanking() {
  // The resolvers of the waiting requests, oldest first. True lets the rows through, false turns
  // the answer into a status 500.
  const held: ((isAnswered: boolean) => void)[] = []
  const asked: string[] = []
  vi.stubGlobal('fetch', async (input: string) => {
    const { pathname, searchParams } = new URL(input)
    const query = Object.fromEntries(searchParams)
    if (pathname.endsWith('categories')) return Response.json({ ...query, categories: CATEGORIES })
    const number = Number(query['page'])
    const members = [{ symbol: 'PLUM', name: `Member of ${query['plate']}`, change_pct: -2, last: 9 }]
    // A request for the members of a sector is answered at once and isn't recorded in asked. The
    // member's name repeats the plate that was requested, so a wrong plate would show.
    if (query['plate']) return Response.json({ ...query, page: number, limit: MEMBER_PAGE_ROWS, total: 1, members })
    // One line for each request of a ranking page, such as "US chg_pct desc 1".
    asked.push(['market', 'sort', 'order', 'page'].map((name) => query[name]).join(' '))
    const isAnswered = number === 1 || (await new Promise<boolean>((resolve) => held.push(resolve)))
    if (!isAnswered) return Response.json({}, { status: 500 })
    const rows = Array.from({ length: RANK_PAGE_ROWS }, (_, place) => {
      // P2N1 is the first row of page 2. Outside the stocks a row also gets a plate code from its
      // category and place, such as "industries 2", and the second row of each page is marked as
      // delayed.
      const symbol = `P${number}N${place + 1}`
      const plate_code = query['key'] === 'stocks' ? undefined : `${query['key']} ${place + 1}`
      return {
        plate_code,
        delay: place === 1,
        instrument_id: `global.us-stock.infoway.${symbol}`,
        symbol,
        name: symbol,
        localizedNames: plate_code && { en: `Board ${symbol}` },
        last: 7,
        chg_pct: 1,
        turnover: 2e6,
        market_cap: 5e9,
      }
    })
    // The total makes exactly three pages, which the pager shows as "1 / 3".
    return Response.json({ ...query, page: number, limit: RANK_PAGE_ROWS, upstream_total: 3 * RANK_PAGE_ROWS, rows })
  })
  onTestFinished(() => void vi.unstubAllGlobals())
  async function answerNext(isAnswered: boolean): Promise<void> {
    // The click that causes a request returns before the request has reached the stub, so this
    // waits for one to be held.
    await expect.poll(() => held.length).toBeGreaterThan(0)
    held.shift()!(isAnswered)
  }
  return { asked, answerNext }
}

test('a replayed share’s row tells neither its price nor its change', async () => {
  await speak('en')
  await openWorkspace()
  adoptCredentials('ann', 'ann')
  useAuthStore.setState({ isLoggedIn: true })
  serveRanking()
  await render(<MarketRankingsView market="US" kind="stocks" active />)
  // The name must match exactly, since P1N1 is also the beginning of P1N10.
  const figuresOf = (name: string) =>
    page
      .getByRole('row')
      .filter({ has: page.getByRole('button', { name, exact: true }) })
      .element().textContent
  await expect.poll(() => figuresOf('P1N1')).toMatch(/1\.00%7\.00/)
  // A replay consists of the chart's current symbol and a cursor on it. Before this the row shows
  // its change and price, which proves that the later absence comes from the replay.
  workspace().setCurrentSymbol(usStock('P1N1'))
  useAppStore.setState({ replayChartIndex: 0, replayCursorTime: 1 })
  await expect.poll(() => figuresOf('P1N1')).not.toMatch(/1\.00%|7\.00/)
  // The neighbour isn't being replayed and keeps its figures: 2e6 reads 2.0M and 5e9 reads 5.0B.
  // Its question carries them as well, with rank 2 for the second place of page 1.
  expect(figuresOf('P1N2')).toBe('P1N2P1N2 · DelayedAI+1.00%7.002.0M5.0B')
  await page.getByRole('button', { name: /.+P1N2$/ }).click()
  expect(getAskAiMenuState()).toMatchObject({
    values: { price: '7.00', change: '+1.00%' },
    data: { board: { sortKey: 'chg_pct', rank: 2 }, quote: { price: 7, changePct: 1, amount: 2e6 } },
  })
})

test('the sectors are those of the market that was chosen last', async () => {
  await speak('en')
  await openWorkspace()
  adoptCredentials('ann', 'ann')
  useAuthStore.setState({ isLoggedIn: true })
  const { asked } = serveRanking()
  rightPanelSectionStore.getState().setSection('auction', 'plates')
  const marketOf = (name: string) =>
    page.getByRole('radiogroup', { name: 'Market of the sectors' }).getByRole('radio', { name })
  const { unmount } = await render(<RankingsTab />)
  await marketOf('HK').click()
  // The tab is taken down and rendered anew, so the choice of HK has to outlive the component.
  await unmount()
  await render(<RankingsTab />)
  await expect.element(marketOf('HK')).toBeChecked()

  // The header and the first two sectors are enough to see the columns and the delay mark.
  const boards = () => figuresIn(document.querySelector('[role="table"]')!).slice(0, 3)
  await expect
    .poll(boards)
    .toEqual([
      'Name Change↓ TurnoverMarket cap',
      'Board P1N1Show members +1.00% 2.0M5.0B',
      'Board P1N2Show members · Delayed +1.00% 2.0M5.0B',
    ])
  await page.getByRole('button', { name: 'Board P1N2', exact: true }).click()
  // Board P1N2 has the plate code "industries 2", so this member proves that the code was sent and
  // not the board's name.
  await expect.poll(() => figuresIn(document).at(-1)).toMatch(/^Member of industries 2/)
  await expect.element(page.getByRole('heading', { name: 'Board P1N2' })).toBeVisible()
  await page.getByRole('button', { name: 'Back to the ranking' }).click()
  await page.getByRole('tab', { name: 'Concepts' }).click()
  await page.getByRole('button', { name: 'Board P1N1', exact: true }).click()
  await expect.poll(() => figuresIn(document).at(-1)).toMatch(/^Member of concepts 1/)
  for (const name of ['CN', 'HK', 'US']) {
    await page.getByRole('radiogroup', { name: 'Lists' }).getByRole('radio', { name }).click()
    // Each market's list begins with the default sort, descending, at page 1.
    await expect.poll(() => asked.at(-1)).toBe(`${name} chg_pct desc 1`)
  }
  useAuthStore.setState({ isLoggedIn: false })
  await expect.element(page.getByText('Sign in to see the rankings.')).toBeVisible()
})

test('rows keep their page until the next has come or failed, that begins at its top, and another order at page 1', async () => {
  await speak('en')
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  adoptCredentials('ann', 'ann')
  useAuthStore.setState({ isLoggedIn: true })
  const { asked, answerNext } = serveRanking()
  // The low, fixed height makes the rows overflow. Without it the list could not be scrolled, and
  // the checks for a top of 0 would prove nothing.
  await render(
    <div style={{ display: 'flex', flexDirection: 'column', height: 300 }}>
      <MarketRankingsView market="US" kind="stocks" active />
    </div>,
  )
  const next = page.getByRole('button', { name: 'Next' })
  const rowOf = (name: string) => page.getByRole('button', { name, exact: true })
  const list = () => document.querySelector('.rankings-list')!
  await expect.element(rowOf('P1N1')).toBeVisible()
  list().scrollTo({ top: list().scrollHeight })

  await next.click()
  await expect.poll(() => list().getAttribute('aria-busy')).toBe('true')
  // While page 2 is held, the last rows of page 1 and its pager are still there.
  expect(list().textContent).toMatch(/P1N100.*1 \/ 3/)
  await answerNext(false)
  await expect.element(page.getByRole('alert')).toBeVisible()
  // After the failure the old rows are gone, so they can't be taken for page 2.
  await expect.element(rowOf('P1N1')).not.toBeInTheDocument()

  await page.getByRole('button', { name: 'Try again' }).click()
  await answerNext(true)
  await expect.element(rowOf('P2N1')).toBeVisible()
  await page.getByRole('button', { name: /.+P2N1$/ }).click()
  // The rank counts on across pages: the first row of page 2 follows all the rows of page 1.
  expect(getAskAiMenuState()?.data).toMatchObject({ board: { rank: RANK_PAGE_ROWS + 1 } })
  expect({ top: list().scrollTop, pager: /2 \/ 3/.test(list().textContent) }).toEqual({ top: 0, pager: true })

  list().scrollTo({ top: list().scrollHeight })
  await next.click()
  await answerNext(true)
  await expect.element(rowOf('P3N1')).toBeVisible()
  expect(list().scrollTop).toBe(0)
  const turnover = page.getByRole('columnheader', { name: 'Turnover' })
  // The first click on a new column sorts it descending, the second turns it round. The list
  // stands on page 3 here, and the first page is answered without being held.
  for (const direction of ['descending', 'ascending']) {
    await turnover.getByRole('button').click()
    await expect.element(turnover).toHaveAttribute('aria-sort', direction)
  }
  await expect.element(rowOf('P1N1')).toBeVisible()
  await next.click()
  await expect.poll(() => asked.at(-1)).toBe('US turnover asc 2')
  // The two requests before the last show that each change of order asked for page 1, and none for
  // page 3 in the new order. The last one is never answered, as only the request matters.
  expect(asked.slice(-3, -1)).toEqual(['US turnover desc 1', 'US turnover asc 1'])
})
