/*
 * Renders the watchlist in a real browser and checks what a user would see and what the stores
 * then hold. Before each test a workspace gets four A-shares and one US stock, while fetch and the
 * price subscription are replaced by stubs that record their calls. The tests act by clicks, keys
 * and touches, or write to the stores as a sync or another tab would, and then poll until the rows
 * follow. Prices arrive through tick or publishWatchlistRowQuotes, not through the stubbed fetch.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { hintsIn } from '#agent/answers/blocks/blocks.testing.ts'
import { speak } from '#app/i18n/speak.testing.ts'
import { ConfirmDialog } from '#app/kit/dialog/confirm/ConfirmDialogHost.tsx'
import '#app/kit/theme/theme.testing.ts'
import { realtimeDataManager } from '#market-data/live/realtimeDataManager.ts'
import { canonicalSymbolKey } from '#packages/core/instruments/canonicalSymbolKey.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import type { ResonanceRequest } from '#packages/core/wire/analyses.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { adoptCredentials } from '#services/auth/credentials.ts'
import { ResonancePanelStore } from '#state/analyses/ResonancePanelStore.ts'
import { persistenceManager } from '#state/persistence/PersistenceManager.ts'
import { useShortcutDispatcher } from '#state/shortcuts/shortcutDispatcher.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { listUsStock, openWorkspace, usStock, workspace } from '#state/workspace/workspace.testing.ts'
import { shareOf, showAsSignedIn, TestPanel, tick } from './panel.testing.tsx'
import { WatchlistGroupSheet } from './phone/WatchlistGroupSheet.tsx'
import { publishWatchlistRowQuotes } from './quotes/rowQuotes.ts'
import { WatchlistPane } from './WatchlistPanel.tsx'

/**
 * The last digits matter: the fetch stub reads them as the number of long votes, so other codes
 * would change the order by votes. The cast gives the array the four fixed places that map's type
 * does not carry.
 */
const [A, B, C, D] = ['600001', '600002', '600003', '600004'].map(shareOf) as [
  StockInfo,
  StockInfo,
  StockInfo,
  StockInfo,
]
const US_STOCK: StockInfo = { code: 'AAPL', name: 'Qiaomo Software', market: 'US', type: 'stock' }

/**
 * Queries the document anew at each call, because rows come, go and move while a test runs.
 */
const rows = () => [...document.querySelectorAll<HTMLElement>('.watchlist-row')]
const names = () => rows().map((row) => row.querySelector('.watchlist-row__name')!.textContent)
/**
 * Finds a row by its name, so names must differ within a list. For a stock that is not shown,
 * indexOf gives -1 and the result is undefined in spite of the type.
 */
const rowOf = ({ name }: StockInfo) => rows()[names().indexOf(name)]!
/**
 * Compares the whole list in order, so a row too many fails as surely as one out of place. It must
 * be awaited, or the test goes on before the rows have settled.
 */
const expectRows = (...stocks: StockInfo[]) => expect.poll(names).toEqual(stocks.map(({ name }) => name))
/**
 * Writes past the store's own actions, which lets a test change the list as if from outside the
 * panel.
 */
const setList = (...watchlist: StockInfo[]) => useAppStore.setState({ watchlist })
/**
 * Reads what was saved, which may lag behind the screen; callers poll it.
 */
const storedPins = () => persistenceManager.load('watchlistPinnedSymbols')

/**
 * Holds subscribed codes and fetched URLs together, so one empty array proves that neither kind of
 * request was made.
 */
let requests: string[]

beforeEach(async () => {
  await openWorkspace()
  await speak('en')
  setList(A, B, C, D, US_STOCK)
  // The stubs push to whatever array this variable holds at the time, so a late call from an
  // earlier test is counted in the current one.
  requests = []
  vi.spyOn(realtimeDataManager, 'subscribe').mockImplementation(({ code }) => void requests.push(code))
  // Each share gets one short vote, and as many long ones as its last digit says. No other request is ever answered.
  vi.stubGlobal('fetch', (url: string, { body }: { body: string }) => {
    requests.push(url)
    if (url.endsWith(DATA_ROUTES.resolve)) return Promise.resolve(resolve(JSON.parse(body)))
    // A promise that stays pending gives the caller neither data nor an error, so no failure note
    // gets in the way of a test.
    if (!url.endsWith(DATA_ROUTES.resonance)) return new Promise(() => {})
    // The three counts add up to six for any number of long votes: 600003 gets 3 long, 1 short and
    // 5 - 3 = 2 neutral, shown as 3/6.
    const vote = (bullish: number) => ({
      timeframes: { '1d': { indicatorCounts: { bullish, bearish: 1, neutral: 5 - bullish } } },
    })
    const { items } = JSON.parse(body) as ResonanceRequest
    // Answers are keyed by the symbol as it was sent. Its last character has to be the digit; a
    // symbol ending in .SH would give NaN votes.
    return Promise.resolve(
      Response.json({ results: Object.fromEntries(items.map(({ symbol }) => [symbol, vote(Number(symbol.at(-1)))])) }),
    )
  })
  // Registered for each test, so the stubs go even when the test fails, and a stub that a test put
  // over this fetch goes with them.
  onTestFinished(() => {
    vi.unstubAllGlobals()
    vi.restoreAllMocks()
  })
})

/** Shares of Hong Kong are listed from 00700 on. The catalogue fails over 00009. */
function resolve({ lookups }: { lookups: string[] }): Response {
  // One such lookup fails the whole request, and with it the good codes in the same batch.
  if (lookups.some((lookup) => lookup.startsWith('00009'))) return new Response('', { status: 400 })
  const results = lookups.map((lookup) => {
    // Keeps the five digits, so 00700.HK becomes 00700.
    const code = lookup.slice(0, 5)
    const instrumentId = `cn.stock.hkex.${code}`
    const instrument = {
      instrumentId,
      displaySymbol: lookup,
      name: `Share ${code}`,
      assetClass: 'hk-stock',
      status: 'active',
    }
    // Comparing as text works because the codes are padded to the same length: 00005 comes before
    // 00700 and is not found, 02800 comes after it and is.
    return code < '00700' ? { lookup, status: 'not_found' } : { lookup, status: 'resolved', instrumentId, instrument }
  })
  return Response.json({ results })
}

/**
 * Works through the row's own menu and returns after the press, so callers still have to wait for
 * the new order or for the saved pins.
 */
async function pin(stock: StockInfo): Promise<void> {
  await userEvent.click(rowOf(stock), { button: 'right' })
  await page.getByRole('menuitem', { name: 'Pin to top' }).click()
}

/** Drops on the lower half of the target. */
async function drag(stock: StockInfo, target: StockInfo, meanwhile = async () => {}): Promise<void> {
  // Both events share one object, so what dragstart puts into it can be read at the drop.
  const dataTransfer = new DataTransfer()
  // The events have to bubble, because React listens at the root and not on the row.
  const send = (type: string, row: HTMLElement) =>
    row.dispatchEvent(
      new DragEvent(type, { bubbles: true, dataTransfer, clientY: row.getBoundingClientRect().bottom - 2 }),
    )
  send('dragstart', rowOf(stock))
  // The drag has to be rendered before the list changes under it; otherwise the change would come
  // before the drag and prove nothing.
  await expect.poll(() => rowOf(stock).dataset['dragging']).toBe('true')
  await meanwhile()
  // The target is looked up only now, since the callback may have replaced or moved the rows.
  send('drop', rowOf(target))
  // Asks for no dragging row anywhere, which also holds when the dragged one has left the list.
  await expect.poll(() => document.querySelector('[data-dragging]')).toBeNull()
}

// It stands first, because the reads that the other tests leave unanswered are tried again after those have ended.
test('a panel that is not shown asks for nothing; shown, it tags the A-shares and sorts by their votes', async () => {
  // The votes are switched on and the user is signed in before the hidden render, so the empty
  // request list can be put down to the panel being hidden.
  ResonancePanelStore.getState().setWatchlistEnabled(true)
  showAsSignedIn()
  adoptCredentials('ann', 'ann')
  const screen = await render(<TestPanel enabled={false} />)
  expect(requests).toEqual([])

  await screen.rerender(<TestPanel />)
  await page.getByRole('button', { name: 'Sort by long votes' }).click()
  // The votes are 4, 3, 2 and 1, which turns the A-shares round. The US stock stays beneath them,
  // in the section of its own market.
  await expectRows(D, C, B, A, US_STOCK)
  // While votes decide the order, a row can't be dragged, because the order on screen is not the
  // user's own.
  expect({ tag: rowOf(C).textContent, draggable: rowOf(C).draggable }).toEqual({
    tag: expect.stringContaining('3/6'),
    draggable: false,
  })
  expect(rowOf(C).querySelector('[role="img"]')).toHaveAccessibleName('Long 3 · Short 1 · Neutral 2')
  expect(hintsIn(screen.container)).toContain('Return to your own order')

  // The next locator names no item, so it works as long as this menu has a single checkbox.
  // Pressing it brings the user's own order back.
  await page.getByRole('button', { name: 'Watchlist actions' }).click()
  await page.getByRole('menuitemcheckbox').click()
  await expectRows(A, B, C, D, US_STOCK)
})

test('nothing can be asked about a live price while the chart replays older ones', async () => {
  useAppStore.setState({ replayMode: true })
  await render(<TestPanel />)
  await userEvent.click(rowOf(A), { button: 'right' })
  // The item stays in the menu and is marked as disabled, so the check is for the attribute and
  // not for its absence.
  await expect
    .element(page.getByRole('menuitem', { name: 'Ask AI about this' }))
    .toHaveAttribute('aria-disabled', 'true')
})

test('a new price changes its own row only, and no column moves', async () => {
  showAsSignedIn()
  // Nothing flashes while the first poll is under way, and here it would never be answered.
  await render(<TestPanel enabled={false} />)
  // A price of 101 shows as +1.00%, which puts the previous close at 100. The later 88.8 is
  // therefore (88.8 - 100) / 100 = −11.20%.
  tick([A, B, C, D], 101)
  await expect.element(rowOf(B)).toHaveTextContent('101.00+1.00%')
  // The last two cells are price and change. Both texts change their length between the ticks, so
  // the right edges would shift if the widths followed the content.
  const edgesOf = () => [...rowOf(B).children].slice(-2).map((cell) => cell.getBoundingClientRect().right)
  const edges = edgesOf()
  const changed = new Set<Element | null | undefined>()
  // The search begins at the parent of what changed. A change to a cell or its text leads to the
  // row, while one to the row element itself or outside the rows adds null or undefined, and the
  // comparison with row B alone fails.
  const observer = new MutationObserver((records) =>
    records.forEach(({ target }) => changed.add(target.parentElement?.closest('.watchlist-row'))),
  )
  observer.observe(document.querySelector('.watchlist')!, {
    subtree: true,
    childList: true,
    characterData: true,
    attributes: true,
  })

  tick([B], 88.8)
  await expect.element(rowOf(B)).toHaveTextContent('88.80−11.20%')
  // Disconnecting drops records that are still queued. The wait above has already let those of
  // this tick arrive.
  observer.disconnect()
  expect({ changed: [...changed], edges: edgesOf() }).toEqual({ changed: [rowOf(B)], edges })
  expect(rowOf(B).querySelector('.m-flash-down')).not.toBeNull()
})

test('a row without a live price says why, and only a live one has a colour', async () => {
  showAsSignedIn()
  await render(<TestPanel enabled={false} />)
  const now = Date.now()
  // The base is a live quote: 99 against a close of 100 gives -1 and −1%. The four rows below each
  // vary it in the fields that matter to them.
  const quote = {
    price: 99,
    preClose: 100,
    previousSettlement: null,
    change: -1,
    changePercent: -1,
    time: now,
    eventTime: now,
    receivedAt: now,
    source: 'http' as const,
    isSuspended: false,
  }
  // The offset is written out, so the instant is the same whatever the time zone of the machine.
  const old = Date.parse('2026-01-05T14:30+08:00')
  // D differs from A in eventTime alone, so it is the time of the price, and not that of its
  // receipt, that makes a row old.
  publishWatchlistRowQuotes({
    [canonicalSymbolKey(A)]: quote,
    [canonicalSymbolKey(B)]: { ...quote, isSuspended: true, changePercent: 0 },
    [canonicalSymbolKey(C)]: { ...quote, price: 0, isPermissionDenied: true },
    [canonicalSymbolKey(D)]: { ...quote, eventTime: old },
  })
  const shown = () =>
    [A, B, C, D].map((stock) => {
      const [price, change] = [...rowOf(stock).children].slice(-2) as [HTMLElement, HTMLElement]
      const reasons = [...rowOf(stock).querySelectorAll('svg[aria-label]')].map((icon) =>
        icon.getAttribute('aria-label'),
      )
      // A missing attribute joins as an empty text, so the live row reads 99.00||−1.00%|-1, with
      // nothing between the bars for muted. The old price keeps its −1.00% but has sign 0, hence
      // no colour.
      return [price.textContent, price.dataset['muted'], change.textContent, change.dataset['sign'], ...reasons].join(
        '|',
      )
    })
  await expect
    .poll(shown)
    .toEqual([
      '99.00||−1.00%|-1',
      '99.00|true|Suspended|0',
      '--|true|||Your account has no access to this price',
      '99.00|true|−1.00%|0|Price as of 01-05 14:30',
    ])
})

test('a filter that finds nothing says so and leads back, and the instrument on the chart joins the list', async () => {
  showAsSignedIn()
  setList(A, B)
  const screen = await render(<TestPanel current={A} />)
  await expectRows(A, B)
  tick([A, B], 101)
  await expect.element(rowOf(A)).toHaveAttribute('aria-current', 'true')
  // Pairs the text of each side with its title, because the title tells what the next press would
  // do and changes once the filter is on.
  const sides = () =>
    Array.from(document.querySelectorAll<HTMLElement>('.watchlist__side'), (own) => `${own.textContent}: ${own.title}`)
  await expect
    .poll(sides)
    .toEqual(['Up 2: Show only the rising · 0 unchanged', 'Down 0: Show only the falling · 0 unchanged'])
  // A side with a count of 0 can still be pressed, which is how the empty filter is reached.
  await page.getByRole('button', { name: 'Falling: 0' }).click()
  await expect.element(page.getByText('Nothing here is falling')).toBeVisible()
  expect(sides()).toEqual(['Up 2: Show only the rising · 0 unchanged', 'Down 0: Stop showing only the falling'])
  await page.getByRole('button', { name: 'Show all' }).click()
  await expectRows(A, B)

  // The instrument on the chart is now one that the list lacks, which brings up the button to add
  // it.
  await screen.rerender(<TestPanel current={C} />)
  await page.getByRole('button', { name: 'Add 600003' }).click()
  // Sorted before the comparison, so the test fixes which stocks are in the list and not where the
  // new one goes.
  await expect
    .poll(() =>
      workspace()
        .watchlist.map(({ name }) => name)
        .sort(),
    )
    .toEqual(['600001', '600002', '600003'])
  await expect.element(page.getByRole('button', { name: 'Add 600003' })).not.toBeInTheDocument()
})

test('a drag moves the instrument that was taken, whatever the filter and another device do to the list', async () => {
  showAsSignedIn()
  await render(<TestPanel />)
  // Four rise and C falls, so under the rising filter C is hidden but still has its place in the
  // stored list.
  tick([A, B, D, US_STOCK], 101)
  tick([C], 99)
  await page.getByRole('button', { name: 'Falling: 1' }).click()
  await expectRows(C)
  await page.getByRole('button', { name: 'Rising: 4' }).click()
  // The target belongs to another market, so the drop leaves the order as it was.
  await drag(B, US_STOCK)
  await expectRows(A, B, D, US_STOCK)

  // A leaves the list during the drag. B was at index 1 when taken and is at 0 at the drop, where
  // index 1 of the new list is C; a remembered index would therefore move the wrong stock.
  await drag(B, D, async () => {
    setList(B, C, D, US_STOCK)
    await expectRows(B, D, US_STOCK)
  })
  // Reads the store and not the screen, to see that the hidden C has kept its place at the front.
  expect(workspace().watchlist).toEqual([C, D, B, US_STOCK])

  // This time the dragged stock itself is removed meanwhile. The drop must not bring it back.
  await drag(D, B, async () => {
    setList(C, B, US_STOCK)
    await expectRows(B, US_STOCK)
  })
  expect(workspace().watchlist).toEqual([C, B, US_STOCK])
})

test('a pin follows its row to a new key, and is pruned only against the loaded list', async () => {
  // Without its instrument id the stock is pinned under a different key. Once the list holds the
  // full C, the saved pin has to change to the key made from the id.
  const { instrumentId: _, ...bare } = C
  setList(A, bare)
  await render(<TestPanel />)
  await pin(bare)
  setList(A, C)
  await expect.poll(storedPins).toEqual([`instrument:${C.instrumentId}`])

  showAsSignedIn()
  // The pinned stock is missing here, but this write does not mark the list as loaded, so the pin
  // has to survive. That it did shows below, where C comes before A although the list is A, C.
  setList(B)
  await expectRows(B)
  useAppStore.setState({ watchlist: [A, C], isWatchlistLoaded: true })
  await expectRows(C, A)
  // The list now counts as loaded, so a pin whose stock is gone is dropped from what is saved.
  setList(A)
  await expect.poll(storedPins).toEqual([])
})

test('a row tells of its own group and its own day, and a group keeps its stocks under a new name', async () => {
  workspace().addWatchlistGroup('Coins')
  workspace().addWatchlistGroup('Macro')
  // Times without an offset are read as local, here the noon of the day that the title must show.
  // C gets no time, and its title ends without a day.
  const added = { '600001.SH': '2026-03-02T12:00', '600002.SH': '2026-03-05T12:00' }
  const watchlistAddedAt = Object.fromEntries(Object.entries(added).map(([code, time]) => [code, Date.parse(time)]))
  useAppStore.setState({ watchlistAddedAt })
  // The dialog is rendered beside the panel because deleting a group asks through it; without it
  // the test would find nothing to confirm.
  await render(
    <>
      <TestPanel />
      <ConfirmDialog />
    </>,
  )
  await userEvent.click(rowOf(B), { button: 'right' })
  await page.getByRole('menuitem', { name: 'Choose groups' }).click()
  await page.getByRole('menuitemcheckbox', { name: 'Macro' }).click()
  // Puts the state told to a screen reader next to the tick that is seen, so the two cannot drift
  // apart unnoticed.
  const checked = () =>
    Array.from(document.querySelectorAll('[role="menuitemcheckbox"]'), (item) => {
      return `${item.textContent} ${item.ariaChecked}${item.querySelector('.lucide-check') ? ' ✓' : ''}`
    })
  await expect.poll(checked).toEqual(['Coins false', 'Macro true ✓'])
  await userEvent.keyboard('{Escape}')
  const titles = () => rows().map((row) => row.querySelector<HTMLElement>('.watchlist-row__identity')!.title)
  // Waits for the one title that changes; after that the three can be compared at once.
  await expect.poll(() => titles()[1]).toContain('Macro')
  expect(titles().slice(0, 3)).toEqual([
    '600001 · 600001.SH · Added 03/02/2026',
    '600002 · 600002.SH · Macro · Added 03/05/2026',
    '600003 · 600003.SH',
  ])

  await page.getByRole('tab', { name: 'Macro' }).click()
  await page.getByRole('button', { name: 'Watchlist actions' }).click()
  await page.getByRole('menuitem', { name: 'Rename group' }).click()
  await expect.element(page.getByRole('textbox', { name: 'Name' })).toHaveValue('Macro')
  // A group's own name does not count as taken, so the form can be sent as it opens. Coins belongs
  // to another group and is refused.
  await expect.element(page.getByRole('button', { name: 'Rename' })).toBeEnabled()
  await page.getByRole('textbox', { name: 'Name' }).fill('Coins')
  await expect.element(page.getByText('Enter a name that no other group has')).toBeVisible()
  await page.getByRole('textbox', { name: 'Name' }).fill('Rates')
  await page.getByRole('button', { name: 'Rename' }).click()
  await expect.element(page.getByRole('tab', { name: 'Rates', selected: true })).toBeVisible()
  // The renamed group still holds B and is still the chosen tab, so neither may hang on the name.
  await expectRows(B)
  // The counts stand in the titles. With B in a group, 4 of 5 are ungrouped; once the group is
  // deleted it is 5 again, and the panel goes back to the full list.
  const tabTitles = () => [...document.querySelectorAll<HTMLElement>('[role="tab"] span')].map(({ title }) => title)
  expect(tabTitles()).toEqual(['All · 5', 'Ungrouped · 4', 'Coins · 0', 'Rates · 1', 'Holdings'])

  await page.getByRole('button', { name: 'Watchlist actions' }).click()
  await page.getByRole('menuitem', { name: 'Delete group' }).click()
  await page.getByRole('dialog', { name: 'Delete "Rates"?' }).getByRole('button', { name: 'Delete group' }).click()
  await expect.poll(tabTitles).toEqual(['All · 5', 'Ungrouped · 5', 'Coins · 0', 'Holdings'])
  await expectRows(A, B, C, D, US_STOCK)
})

test('the sheet of a phone renames, deletes and makes groups, and changes only those of its stock that were pressed', async () => {
  for (const name of ['Coins', 'Macro', 'Rates']) workspace().addWatchlistGroup(name)
  // B starts in all three groups, so it can be seen which memberships the sheet takes away and
  // which it leaves.
  workspace().setStockGroups(
    '600002.SH',
    workspace().watchlistGroups.map(({ id }) => id),
  )
  await render(<WatchlistGroupSheet stock={B} open onClose={() => {}} />)
  await page.getByRole('button', { name: 'Rename Macro' }).click()
  await page.getByRole('textbox', { name: 'Rename Macro' }).fill('Bonds')
  await userEvent.keyboard('{Enter}')
  await page.getByRole('button', { name: 'Delete Coins' }).click()
  // The first press on delete only asks; the group goes with the second one.
  expect(workspace().watchlistGroups).toHaveLength(3)
  await page.getByRole('button', { name: 'Delete now' }).click()
  // B is in Rates, so this press takes it out. The new group below takes B in by itself, which
  // leaves Bonds and Metals.
  await page.getByRole('button', { name: 'Rates', exact: true }).click()
  await page.getByRole('textbox', { name: 'New group' }).fill('Metals')
  await userEvent.keyboard('{Enter}')
  const { watchlistGroups, watchlistGroupAssign } = workspace()
  // An id whose group is gone gives undefined, so a leftover membership in the deleted group would
  // show in the comparison.
  const nameOf = (groupId: string) => watchlistGroups.find(({ id }) => id === groupId)?.name
  expect({
    groups: watchlistGroups.map(({ name }) => name),
    own: watchlistGroupAssign['600002.SH']?.map(nameOf),
  }).toEqual({ groups: ['Bonds', 'Rates', 'Metals'], own: ['Bonds', 'Metals'] })
})

test('groups that find no room stand in a menu, each with its own count', async () => {
  const names = ['Semiconductors', 'Power equipment', 'Food and drink', 'Oil and coal']
  for (const name of names) workspace().addWatchlistGroup(name)
  // The first two groups are skipped, because it is the later ones that are expected in the menu.
  // The fourth gets two stocks and the third one, so mixed-up counts would show.
  const [, , third, fourth] = workspace().watchlistGroups
  for (const stock of ['600001.SH', '600002.SH']) workspace().setStockGroups(stock, [fourth!.id])
  workspace().setStockGroups('600003.SH', [third!.id])
  await render(<TestPanel />)
  await page.getByRole('button', { name: 'More groups' }).click()
  const folded = () => Array.from(document.querySelectorAll('[role="menuitem"]'), ({ textContent }) => textContent)
  // The text of an item runs name and count together, as in "Oil and coal2". The last two items
  // are compared, whatever stands before them.
  await expect.poll(() => folded().slice(-2)).toEqual(['Food and drink1', 'Oil and coal2'])
  await page.getByRole('menuitem', { name: 'Oil and coal' }).click()
  // Choosing a folded group has to bring it out as the selected tab.
  await expect.element(page.getByRole('tab', { name: 'Oil and coal', selected: true })).toBeVisible()
  await expectRows(A, B)
})

test('a list without rows says why, and a failure leads to another try', async () => {
  // Takes the place of the store's own retry, so the press can be counted and the error stays in
  // the store.
  const retryLoadWatchlist = vi.fn(() => Promise.resolve())
  setList()
  useAppStore.setState({ watchlistError: 'The list could not be loaded', retryLoadWatchlist })
  await render(<TestPanel />)
  await expect.element(page.getByText('Your watchlist is empty')).toBeVisible()
  await page.getByRole('button', { name: 'Try again' }).click()
  expect(retryLoadWatchlist).toHaveBeenCalledOnce()
  // A group without stocks has its own text, different from that of an empty list.
  workspace().addWatchlistGroup('Coins')
  await page.getByRole('tab', { name: 'Coins' }).click()
  await expect.element(page.getByText('This group is empty')).toBeVisible()
})

/** Slides the row of a phone's list by so many CSS px, which shows its actions. */
function swipe(stock: StockInfo, byPx: number): void {
  // Found once and kept for the whole gesture, since touch events go to the element where the
  // touch began even if the list changes under it.
  const target = rowOf(stock)
  const send = (type: string, x: number) => {
    const touches = [new Touch({ identifier: 1, target, clientX: 200 + x, clientY: 200 })]
    target.dispatchEvent(new TouchEvent(type, { bubbles: true, cancelable: true, touches }))
  }
  send('touchstart', 0)
  // The finger moves in two steps at the same height: for 160, first 80 and then 160.
  send('touchmove', byPx / 2)
  send('touchmove', byPx)
  send('touchend', byPx)
}

test('on a phone, each action works on its own row, and a market is moved by its menu', async () => {
  // The mark sits on the root element, which outlives the test, so it has to be taken off again or
  // the later tests would run in the phone's layout.
  document.documentElement.dataset['mobileUi'] = 'v2'
  onTestFinished(() => {
    delete document.documentElement.dataset['mobileUi']
  })
  await render(<TestPanel />)
  await expectRows(A, B, C, D, US_STOCK)
  // A slide to the right brings up the pin, the one to the left further down brings up removal.
  // Names match as parts of longer ones by default, hence exact.
  swipe(C, 160)
  await page.getByRole('button', { name: 'Pin', exact: true }).click()
  await expectRows(C, A, B, D, US_STOCK)
  swipe(B, -230)
  await page.getByRole('button', { name: 'Remove', exact: true }).click()
  await expectRows(C, A, D, US_STOCK)
  // The pattern is bound to the start alone, because the name of a section goes on with its count.
  // The locator searches anew at each use, so it still finds the section after a move.
  const market = page.getByRole('button', { name: /^A-shares/ })
  // One step down and one step up must end where they began, with the pinned C first among the
  // A-shares both times.
  for (const [step, rows] of [
    ['Move down', [US_STOCK, C, A, D]],
    ['Move up', [C, A, D, US_STOCK]],
  ] as const) {
    await market.click({ button: 'right' })
    await page.getByRole('menuitem', { name: step }).click()
    await expectRows(...rows)
  }
})

test('pasted codes are read for the chosen market, and what is not listed or no code is named', async () => {
  setList(A)
  await render(<TestPanel />)
  await page.getByRole('button', { name: 'Watchlist actions' }).click()
  await page.getByRole('menuitem', { name: 'Import codes' }).click()
  // The market is chosen before the codes are typed, because the same digits are read differently
  // for another one.
  await page.getByLabelText('Market of the codes').selectOptions('HK stocks')
  const codes = page.getByLabelText('Codes', { exact: true })
  const preview = page.getByRole('dialog').getByText(/^Found/)
  // 9 is padded to 00009, on which the catalogue stub fails. 701 would be listed but shares the
  // request, so both count as unchecked and not as unlisted.
  await codes.fill('9 701')
  await expect.element(preview).toHaveTextContent('Found 0 to import · 2 could not be checked')
  // 700 and 2800 become 00700 and 02800 and are found, 5 becomes 00005 and is not listed, and ???
  // is no code at all.
  await codes.fill('700 2800 ??? 5')
  await expect.element(preview).toHaveTextContent('Found 2 to import · 1 not listed · 1 not recognized')
  // The first line, with the counts, has been checked above and is left out.
  expect(
    [...document.querySelectorAll('.watchlist-import__preview p')].slice(1).map((line) => line.textContent),
  ).toEqual([
    'Share 00700, Share 02800',
    'Left out: 00005.HK',
    'The companies here are invented, even behind codes that you know.',
    'Not recognized: ???',
  ])
  await page.getByRole('button', { name: 'Import', exact: true }).click()
  await expect.poll(() => workspace().watchlist.map(({ code }) => code)).toEqual(['600001', '00700.HK', '02800.HK'])
})

test('a stock that another tab has pinned stays so when this one pins the next', async () => {
  await render(<TestPanel />)
  await expectRows(A, B, C, D, US_STOCK)
  // Changes the saved pins without going through the panel, which has to pick the change up.
  await persistenceManager.persistFromCloud('watchlistPinnedSymbols', [`instrument:${C.instrumentId}`])
  await expectRows(C, A, B, D, US_STOCK)
  await pin(D)
  // Two pins must be saved. If the panel wrote back just what it had known at its first render,
  // the pin on C would be lost.
  await expect.poll(storedPins).toHaveLength(2)
  // The newest pin goes to the top, above the older one.
  await expectRows(D, C, A, B, US_STOCK)
  await userEvent.click(rowOf(C), { button: 'right' })
  await page.getByRole('menuitem', { name: 'Unpin' }).click()
  // Once unpinned, C returns to its place in the user's own order, behind A and B.
  await expectRows(D, A, B, C, US_STOCK)
  await userEvent.click(rowOf(B), { button: 'right' })
  await page.getByRole('menuitem', { name: 'Remove from watchlist' }).click()
  await expectRows(D, A, C, US_STOCK)
})

test('the keyboard moves rows and sections, folds, and removes', async () => {
  await render(<TestPanel />)
  rowOf(A).focus()
  // The first arrow moves the focus from A to B. With Alt held, the next one moves the row itself,
  // which puts B behind C.
  await userEvent.keyboard('{ArrowDown}{Alt>}{ArrowDown}{/Alt}')
  await expectRows(A, C, B, D, US_STOCK)
  await userEvent.keyboard('{Delete}')
  // The focus goes to the row that took the place of the removed one, so the keys keep working
  // without a click.
  await expect.element(rowOf(D)).toHaveFocus()
  // Two tabs lead from the row to the heading of the US market, where the arrows move the whole
  // section.
  await userEvent.keyboard('{Tab}{Tab}{ArrowUp}')
  await expectRows(US_STOCK, A, C, D)
  // Down and up again without another tab shows that the heading keeps the focus while its section
  // moves.
  await userEvent.keyboard('{ArrowDown}')
  await expectRows(A, C, D, US_STOCK)
  await userEvent.keyboard('{ArrowUp}')
  await expectRows(US_STOCK, A, C, D)
  await page.getByRole('button', { name: /^A-shares/ }).click()
  await expectRows(US_STOCK)
  // Expanding must bring back the same order, with the moved market still in front.
  for (const [item, stocks] of [
    ['Collapse all', []],
    ['Expand all', [US_STOCK, A, C, D]],
  ] as const) {
    await page.getByRole('button', { name: 'Watchlist actions' }).click()
    await page.getByRole('menuitem', { name: item }).click()
    await expectRows(...stocks)
  }
})

test('Delete follows the stock on the chart, takes one however long it is held, and the keys go on from its place', async () => {
  const stocks = ['AAA', 'BBB', 'CCC', 'DDD'].map((code) => usStock(code, { instrumentId: listUsStock(code) }))
  const [first, second, third, fourth] = stocks as [StockInfo, StockInfo, StockInfo, StockInfo]
  setList(...stocks)
  // Mounts the shortcut dispatcher together with the pane, so that keys pressed anywhere on the
  // page are handled too.
  function Workbench() {
    useShortcutDispatcher()
    return <WatchlistPane />
  }
  await render(<Workbench />)
  // Reads the open stock from the store, since no chart is rendered here.
  const expectOpen = (stock: StockInfo) => expect.poll(() => workspace().currentSymbol?.code).toBe(stock.code)
  await userEvent.click(rowOf(first))
  await expectOpen(first)
  await userEvent.keyboard('{PageDown}')
  await expectOpen(second)
  await expect.element(rowOf(second)).toHaveFocus()

  // Holds the key down for five keydown events before letting go. One stock may go, not one per
  // repeat.
  await userEvent.keyboard('{Delete>5/}')
  await expectRows(first, third, fourth)
  // The open stock is no longer in the list, yet the next one is the third, which stands where the
  // second was.
  await userEvent.keyboard('{PageDown}')
  await expectOpen(third)
  // After this removal the list is first, fourth. Going up from the gap leads to the first.
  await userEvent.keyboard('{Delete}{PageUp}')
  await expectOpen(first)
})

test('when a filter has hidden the stock on the chart, the keys go on from its place in the whole list', async () => {
  const stocks = ['AAA', 'BBB', 'CCC', 'DDD', 'EEE'].map((code) => usStock(code, { instrumentId: listUsStock(code) }))
  const [first, second, third, fourth, fifth] = stocks as [StockInfo, StockInfo, StockInfo, StockInfo, StockInfo]
  setList(...stocks)
  showAsSignedIn()
  function Workbench() {
    useShortcutDispatcher()
    return <WatchlistPane />
  }
  await render(<Workbench />)
  // One stock rises and four fall, so each filter shows exactly what the other hides.
  tick([third], 101)
  tick([first, second, fourth, fifth], 99)
  // Each round opens the third stock under one filter and then hides it with the other. Down must
  // lead to the fourth and up to the second, its neighbours in the whole list and not the ends of
  // the filtered one.
  for (const [key, neighbor] of [
    ['PageDown', fourth],
    ['PageUp', second],
  ] as const) {
    await page.getByRole('button', { name: 'Rising: 1' }).click()
    await userEvent.click(rowOf(third))
    await expect.poll(() => workspace().currentSymbol?.code).toBe(third.code)
    await page.getByRole('button', { name: 'Falling: 4' }).click()
    await expectRows(first, second, fourth, fifth)
    await userEvent.keyboard(`{${key}}`)
    await expect.poll(() => workspace().currentSymbol?.code).toBe(neighbor.code)
  }
})

test('the keys go on from the place of the stock on the chart when its market has been folded since an earlier visit', async () => {
  const apple = usStock('AAA', { instrumentId: listUsStock('AAA') })
  const tencent: StockInfo = { code: '00700', name: 'Share 00700', market: 'HK', type: 'stock' }
  setList(A, tencent, apple)
  function Workbench() {
    useShortcutDispatcher()
    return <WatchlistPane />
  }
  const { unmount } = await render(<Workbench />)
  // Folds the section, whose state has to outlast the unmount below.
  await page.getByRole('button', { name: 'HK stocks 1' }).click()
  await expectRows(A, apple)
  await unmount()
  // The stock is opened while no pane is mounted, so the new one has not seen its row and must
  // work out the place from the list.
  useAppStore.setState({ currentSymbol: tencent })
  await render(<Workbench />)
  // In the list the folded stock stands between A and the US one, so down leads to the latter.
  await userEvent.keyboard('{PageDown}')
  await expect.poll(() => workspace().currentSymbol?.code).toBe(apple.code)
})

test("a row's menu goes when the account changes", async () => {
  showAsSignedIn()
  await render(<TestPanel />)
  await userEvent.click(rowOf(A), { button: 'right' })
  // Waits until the menu is there; otherwise its absence after the change of account would prove
  // nothing.
  await expect.element(page.getByRole('menu')).toBeVisible()
  showAsSignedIn('bob')
  await expect.element(page.getByRole('menu')).not.toBeInTheDocument()
})

test('the prices go when the user signs out', async () => {
  showAsSignedIn()
  await render(<TestPanel />)
  tick([A], 101)
  await expect.element(rowOf(A)).toHaveTextContent('101.00+1.00%')
  useAuthStore.setState({ isLoggedIn: false, user: null })
  await expect.element(page.getByText('Prices show once you sign in')).toBeVisible()
  // Price and change each fall back to "--", and the row's text runs them together into four
  // dashes.
  expect(rowOf(A).textContent).toMatch(/----$/)
})

test('a list says so when its prices could not be loaded, until one comes', async () => {
  // Replaces the stub from beforeEach, whose clean-up removes this one as well. Here every request
  // is answered, with an error.
  vi.stubGlobal('fetch', () => Promise.resolve(new Response('', { status: 500 })))
  showAsSignedIn()
  await render(<TestPanel />)
  const note = page.getByText('Failed to load prices')
  await expect.element(note).toBeVisible()
  // A price for a single row is enough for the note to go, although the others still have none.
  tick([A], 101)
  await expect.element(note).not.toBeInTheDocument()
})
