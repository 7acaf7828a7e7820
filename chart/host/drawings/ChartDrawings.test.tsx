/*
 * Drives charts in a real browser page and compares what a chart shows with what the drawings
 * store holds and what the app history can undo. Each test starts from one freshly opened
 * workspace with bars already committed, mounts one or two charts, and acts through a chart's
 * manager, the event bus, or real keys and clicks. The charts hand themselves over through a probe
 * component into a shared array, so the helpers that read a chart work only after mounting has
 * finished. Positions are pixels on the canvas, turned into time and price by the chart itself.
 * Store reads are polled where a save may come later, and read at once where it must already have
 * happened.
 */
import { useEffect } from 'react'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render, renderHook } from 'vitest-browser-react'
import { speak } from '#app/i18n/speak.testing.ts'
import { useEscapeClose } from '#app/kit/focus/useEscapeClose.ts'
import '#app/kit/theme/theme.testing.ts'
import { generateBars } from '#chart/engine/bars/generateBars.testing.ts'
import { ChartContainer } from '#chart/host/ChartContainer.tsx'
import { useHostedChart, type HostedChart } from '#chart/host/HostedChart.ts'
import { IntradayChart } from '#chart/host/intraday/IntradayChart.tsx'
import { DrawingObjectsTabs } from '#features/drawings/objects/DrawingObjectsPanel.tsx'
import { chartSnapshotStore } from '#market-data/charts/chartSnapshotStore.ts'
import type { DrawingRecord } from '#packages/core/drawings/DrawingRecord.ts'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'
import type { Point } from '#packages/core/math/Point.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { onDrawingsCommitted, replaceDrawings, useDrawingsStore } from '#state/drawings/DrawingsStore.ts'
import { useDrawingTemplatesStore } from '#state/drawings/DrawingTemplatesStore.ts'
import { startWorkspace } from '#state/lifecycle/startWorkspace.ts'
import { persistenceManager } from '#state/persistence/PersistenceManager.ts'
import { useShortcutDispatcher } from '#state/shortcuts/shortcutDispatcher.ts'
import { redoAppHistory, undoAppHistory, useAppHistoryStore } from '#state/workspace/appHistory.ts'
import { openWorkspace, usStock, workspace } from '#state/workspace/workspace.testing.ts'
// Loaded ahead, so that the wait for the first chart does not include the time to serve its code.
import './ChartDrawings.tsx'
import { useActiveDrawings, type DrawingCommands } from './commands/activeDrawings.ts'
import { rememberText } from './text/recentTexts.ts'

/**
 * Each instrument and both charts get these same daily bars, so a change of instrument does not
 * alter what a pixel means in time and price.
 */
const BARS = generateBars({ count: 300, intervalMs: DAY_MS })
const [A, B] = [
  { x: 100, y: 200 },
  { x: 300, y: 150 },
]
/**
 * A point on the segment from A to B, for grabbing the line: it rises 50 px over 200 px, so at x
 * 150 it has gone 12.5 px up from 200, which is 187.5, rounded to 188.
 */
const ON_LINE = { x: 150, y: 188 }

/**
 * Indexed by chartIndex and filled by Probe. The array itself is constant, and mount empties it in
 * place.
 */
const charts: HostedChart[] = []
/**
 * The getter, not a state: calling store() gives the state of that moment, so a test must not keep
 * its result across a change.
 */
const store = useDrawingsStore.getState
/**
 * The assertions hold only once mount has waited for the chart's drawings to exist.
 */
const editorOf = (index = 0) => charts[index]!.status.getState().drawings!
const managerOf = (index = 0) => editorOf(index).manager
/**
 * An instrument without an entry in the store gives undefined, which counts here as an empty list.
 */
const idsOf = (list: readonly { id: string }[] = []) => list.map(({ id }) => id)
const shownIds = (index = 0) => idsOf(managerOf(index).getDrawings())
/**
 * The default key lets the function be handed to expect.poll as it is, which then watches AAPL.
 */
const savedIds = (key = 'AAPL') => idsOf(store().drawingsMap[key])
/**
 * Depends on the view of that chart at the time of the call: after a scroll or zoom the same pixel
 * gives another time or price.
 */
const at = (place: Point, index = 0) => managerOf(index).scene.pointUnder(place)
const canvas = () => page.elementLocator(charts[0]!.controller.getContext().canvas)

/**
 * Reads the pixels A and B off the first chart, so that chart must be mounted and have a viewport.
 * Only time and price are kept from what lies under a pixel, and fields in `more` replace the
 * defaults, points included.
 */
function line(id: string, more?: Partial<DrawingRecord>): DrawingRecord {
  return {
    id,
    type: 'trendLine',
    points: [A, B].map((place) => at(place)).map(({ time, price }) => ({ time, price })),
    ...more,
  }
}

beforeEach(async () => {
  await page.viewport(1200, 700)
  await openWorkspace()
  // The tests find buttons, menu items and fields by their English names.
  await speak('en')
  workspace().setChartLayout({ rows: 1, cols: 2 })
  show('AAPL')
})

/**
 * Puts both charts on one instrument, the first through the current symbol and the second through
 * its override. The bars are committed within the same call, so a test has nothing to wait for
 * before it looks at the store.
 */
function show(code: string): void {
  workspace().setCurrentSymbol(usStock(code))
  workspace().setChartOverride(1, usStock(code))
  for (const chartId of ['chart-0', 'chart-1']) {
    const { symbol, timeframe } = workspace().getChartSession(chartId)
    // The snapshot is committed under the id of the request just begun, with the symbol and
    // timeframe that this chart's session has now.
    const requestId = chartSnapshotStore.beginRequest(chartId, symbol, timeframe)
    chartSnapshotStore.commitSnapshot(chartId, BARS, { requestId, symbol, timeframe, freshness: 'fresh' })
  }
}

function Probe() {
  const chart = useHostedChart()
  // Runs again when the context gives another chart, so the array holds the latest one for its
  // index. The void keeps the assigned chart from being returned to React as a cleanup function.
  useEffect(() => void (charts[chart.chartIndex] = chart), [chart])
  return null
}

/**
 * The shortcut dispatcher is installed once for the group, not once per chart. Two charts of 580
 * px fit side by side in the 1200 px viewport, and only the first is active.
 */
function Charts({ count }: { count: number }) {
  useShortcutDispatcher()
  return Array.from({ length: count }, (_, index) => (
    <div key={index} style={{ float: 'left', width: 580, height: 600 }}>
      <ChartContainer chartIndex={index} isActive={index === 0}>
        <Probe />
      </ChartContainer>
    </div>
  ))
}

/** With `lines` null, the charts show what the store has. */
async function mount({ count = 1, lines = [] as string[] | null } = {}) {
  // Without this, charts left from an earlier mount in the same test could satisfy the readiness
  // check below.
  charts.length = 0
  const screen = await render(<Charts count={count} />)
  // A viewport is the last thing needed before pixels can be turned into prices, which line() does
  // just below.
  const isReady = (chart: HostedChart) => chart.status.getState().drawings?.manager.scene.viewport
  await expect.poll(() => charts.filter(isReady).length).toBe(count)
  const records = lines?.map((id) => line(id))
  if (records?.length) replaceDrawings('AAPL', records)
  // With `lines` null nothing is written, and the chart must arrive at the ids the store has at
  // this moment.
  await expect.poll(shownIds).toEqual(lines ?? savedIds())
  return screen
}

test('showing, panning and leaving a chart saves nothing, nor does a passing AI drawing', async () => {
  const commits = vi.fn()
  // Listening starts before mount, so the list that mount puts in with replaceDrawings must not
  // count as a commit either.
  onTestFinished(onDrawingsCommitted(commits))
  await mount({ lines: ['a'] })
  managerOf().addExternalDrawing(line('ai-1', { metadata: { source: 'ai-analysis' } }))
  charts[0]!.controller.scrollToIndex(100)
  // Going to another instrument and back drops the AI drawing, since it was never saved: only 'a'
  // is shown again.
  show('MSFT')
  expect(shownIds()).toEqual([])
  show('AAPL')
  expect({ shown: shownIds(), commits: commits.mock.calls }).toEqual({ shown: ['a'], commits: [] })
})

test('ten instruments in one breath each keep their own line, and no undo carries one to another', async () => {
  await mount()
  const codes = 'ABCDEFGHIJ'.split('')
  // Nothing is awaited inside this loop, so each change of instrument follows directly on an
  // unsaved line. The line's id is the code itself, which makes the comparison below a plain list
  // of codes.
  for (const code of codes) {
    show(code)
    managerOf().addExternalDrawing(line(code))
  }
  show('A')
  expect(codes.map((code) => savedIds(code).join())).toEqual(codes)
  // Properties are evaluated in order, so the first undo takes back the line on A and the second
  // finds nothing, although nine other instruments have a line of their own.
  expect({ first: undoAppHistory()?.label, second: undoAppHistory() }).toEqual({
    first: 'Add external drawing',
    second: undefined,
  })
  await expect.poll(() => savedIds('A')).toEqual([])
  redoAppHistory()
  await expect.poll(() => codes.map((code) => savedIds(code).join())).toEqual(codes)
})

test('back on an instrument, undo and redo leave what was drawn elsewhere meanwhile', async () => {
  await mount({ lines: ['a'] })
  const theirs = line('theirs')
  // Both updates are expected to come back as one step: the undo below goes from 4 straight to the
  // original 2, not to 3.
  for (const lineWidth of [3, 4]) managerOf().updateStyleById('a', { lineWidth })
  show('MSFT')
  // Another line arrives in the store while the chart shows MSFT. Undo must therefore change only
  // 'a' and not restore a whole earlier list, which would lose it.
  replaceDrawings('AAPL', [...store().drawingsMap['AAPL']!, theirs])
  show('AAPL')
  const look = () => ({ ids: shownIds(), width: managerOf().getDrawingById('a')!.style.lineWidth })
  undoAppHistory()
  expect(look()).toEqual({ ids: ['a', 'theirs'], width: 2 })
  redoAppHistory()
  expect(look()).toEqual({ ids: ['a', 'theirs'], width: 4 })
  // A step of which nothing is left is passed over.
  managerOf().addExternalDrawing(line('mine'))
  await expect.poll(savedIds).toContain('mine')
  // The new list has no 'a', so the step that changed its width has no target left. Undo takes
  // back 'mine' and then reports nothing, rather than a step without effect.
  replaceDrawings('AAPL', [theirs, line('mine')])
  await expect.poll(shownIds).toEqual(['theirs', 'mine'])
  expect([undoAppHistory()?.label, undoAppHistory()]).toEqual(['Add external drawing', undefined])
})

test('a second chart follows a drag live, and what it draws meanwhile survives the drag', async () => {
  await mount({ count: 2, lines: ['a'] })
  const previews = vi.spyOn(managerOf(1), 'setRemotePreviewDrawings')
  managerOf().handleMouseDown(at(ON_LINE))
  managerOf().handleMouseMove(at({ ...ON_LINE, y: 260 }))
  // While the button is down, the second chart is given the dragged position as a preview.
  await expect.poll(() => previews.mock.lastCall?.[0]).toEqual(managerOf().exportDrawings())

  // This saves from the second chart in the middle of the first one's drag. The store gets both
  // lines, and the drag must go on.
  managerOf(1).addExternalDrawing(line('theirs'))
  await expect.poll(savedIds).toEqual(['a', 'theirs'])
  expect(managerOf().isDragging()).toBe(true)
  // Taken before the button is released, because the release must commit just this position.
  const [moved] = managerOf().exportDrawings()
  managerOf().handleMouseUp()
  await expect.poll(() => managerOf(1).exportDrawings()).toMatchObject([moved, { id: 'theirs' }])
  // The last preview call carries an empty list, which clears the preview once the real move has
  // arrived.
  expect({ shown: shownIds(), preview: previews.mock.lastCall }).toEqual({ shown: ['a', 'theirs'], preview: [[]] })
  undoAppHistory()
  await expect.poll(savedIds).toEqual(['a', 'theirs'])
})

test('each undo takes back one move of a line, on whichever of two charts it was made, also when both are new', async () => {
  const first = await mount({ count: 2 })
  const seen: (number | undefined)[][] = []
  // Waits until both charts show the same ids, then notes the price of the line's first point on
  // each, or undefined while there is no line.
  const look = async () => {
    await expect.poll(() => shownIds(1)).toEqual(shownIds())
    seen.push([0, 1].map((index) => managerOf(index).getDrawings()[0]?.points[0]!.price))
  }
  await look()
  managerOf().addExternalDrawing(line('a'))
  await look()
  // The entries are [0, 0], [1, 0] and [2, 1]: two moves on the first chart, then one on the
  // second. Each move goes 20 px down, so the third must grab the line at 188 + 40 = 228.
  for (const [moves, index] of [0, 0, 1].entries()) {
    const from = { ...ON_LINE, y: ON_LINE.y + moves * 20 }
    managerOf(index).handleMouseDown(at(from, index))
    managerOf(index).handleMouseMove(at({ ...from, y: from.y + 20 }, index))
    managerOf(index).handleMouseUp()
    await look()
  }
  // Empties `seen` for the second half and keeps the five states: no line, the line added, and
  // three moves. Five different prices show that no move was without effect.
  const states = seen.splice(0)
  expect(new Set(states.map(([left]) => left)).size).toBe(5)

  await first.unmount()
  // With no chart mounted there is nothing to apply a step to. The steps must survive this call,
  // as the new charts go through them below.
  expect(undoAppHistory()).toBeUndefined()
  await mount({ count: 2, lines: null })
  await look()
  for (const travel of [undoAppHistory, redoAppHistory]) {
    // Four steps lie between five states. The look after mounting plus four undos gives the states
    // backwards, and four redos give them forwards without the first, which was just seen.
    for (let press = 1; press < 5; press++) {
      travel()
      await look()
    }
  }
  expect(seen).toEqual([...states.toReversed(), ...states.slice(1)])
})

test('a line that is being placed outlasts a list from the cloud', async () => {
  await mount()
  store().setCurrentTool('trendLine')
  managerOf().handleMouseDown(at(A))
  replaceDrawings('AAPL', [line('cloud')])
  // Gives work queued by the replacement a turn before the second point is placed.
  await Promise.resolve()
  managerOf().handleMouseDown(at(B))
  // The finished line comes after the one from the cloud, under a generated id, so it was neither
  // dropped nor did it overwrite the new list.
  await expect.poll(savedIds).toEqual(['cloud', expect.stringMatching(/^drawing_/)])
  expect(store().currentTool).toBe('cursor')
})

test('a new line takes one of the texts that were written last', async () => {
  await mount()
  for (const text of ['older', 'newer']) rememberText('trendLine', text)
  store().setCurrentTool('trendLine')
  for (const place of [A, B]) {
    managerOf().handleMouseDown(at(place))
    managerOf().handleMouseUp()
  }
  // Picks the older text, so that a line which merely took the latest one would fail.
  await page.getByRole('button', { name: 'older' }).click()
  expect(managerOf().exportDrawings()).toMatchObject([{ text: 'older' }])
})

test('what is being typed outlasts a list from the cloud', async () => {
  await mount({ lines: ['a'] })
  editorOf().open('a')
  await expect.element(page.getByRole('textbox', { name: 'Text of the drawing' })).toHaveFocus()
  await userEvent.keyboard('high')
  replaceDrawings('AAPL', [...store().drawingsMap['AAPL']!, line('cloud')])
  await Promise.resolve()
  // The last letter goes to whatever has focus. 'highs' comes out only if the field kept its text,
  // its focus and its caret through the replacement.
  await userEvent.keyboard('s')
  editorOf().commit()
  await expect.poll(() => store().drawingsMap['AAPL']).toMatchObject([{ text: 'highs' }, { id: 'cloud' }])
})

test('an undo takes back the line that is being placed, and no older one', async () => {
  await mount()
  managerOf().addExternalDrawing(line('older'))
  store().setCurrentTool('trendLine')
  managerOf().handleMouseDown(at(A))
  eventBus.emit('drawing:undo')
  // The half-placed line is what this one undo uses up, so the finished older one stays.
  expect({ shown: shownIds(), isEditing: managerOf().isEditing() }).toEqual({ shown: ['older'], isEditing: false })
})

test('another account during a drag gets none of the drawings', async () => {
  // startWorkspace returns its own teardown, which is run when the test ends.
  onTestFinished(startWorkspace())
  await mount({ lines: ['a'] })
  managerOf().handleMouseDown(at(ON_LINE))
  managerOf().handleMouseMove(at({ ...ON_LINE, y: 260 }))
  // Waits for the new namespace's store to load before the instrument is set again, so that show()
  // does not work on a state about to be replaced.
  const signIn = async (namespace: string) => {
    persistenceManager.setNamespace(namespace)
    await expect.poll(() => workspace().isStoreLoaded).toBe(true)
    show('AAPL')
  }
  await signIn('first')
  await signIn('second')
  // Ends a drag begun two accounts ago. Committing it now would write the first user's line into
  // the second account.
  managerOf().handleMouseUp()
  expect({ shown: shownIds(), saved: store().drawingsMap }).toEqual({ shown: [], saved: {} })
})

test('keys in the text editor stay in the text, and a change of instrument commits it', async () => {
  await mount({ lines: ['a'] })
  // Here `force` skips the check that nothing else covers the canvas at that place.
  await canvas().dblClick({ position: ON_LINE, force: true })
  await expect.element(page.getByRole('textbox', { name: 'Text of the drawing' })).toHaveFocus()
  await userEvent.keyboard('lost{Escape}')
  expect(managerOf().getDrawings()[0]).toMatchObject({ text: '', selected: true })

  editorOf().open('a')
  await expect.element(page.getByRole('textbox', { name: 'Text of the drawing' })).toHaveFocus()
  // Backspace must delete the letter s and not the drawing, and Enter must break the line and not
  // close the editor: 'highs' becomes 'high', then a second line 'side'.
  await userEvent.keyboard('highs{Backspace}{Enter}side')
  show('MSFT')
  expect(store().drawingsMap['AAPL']).toMatchObject([{ text: 'high\nside' }])
})

test('Escape in a new text takes the drawing away, and its undo step with it', async () => {
  await mount({ lines: ['a'] })
  store().setCurrentTool('text')
  managerOf().handleMouseDown(at(B))
  managerOf().handleMouseUp()
  await expect.element(page.getByRole('textbox', { name: 'Text of the drawing' })).toHaveFocus()
  await userEvent.keyboard('unwanted{Escape}')
  // The history is checked too, because a remaining step would make the next undo appear to do
  // nothing.
  expect({ shown: shownIds(), steps: useAppHistoryStore.getState().done }).toEqual({ shown: ['a'], steps: [] })
})

test('Escape takes back the drag, then the selection, then the tool; Delete and undo use the page’s keys', async () => {
  await mount({ lines: ['a'] })
  const before = managerOf().exportDrawings()
  managerOf().handleMouseDown(at(ON_LINE))
  managerOf().handleMouseMove(at({ ...ON_LINE, y: 260 }))
  await userEvent.keyboard('{Escape}')
  expect(managerOf().exportDrawings()).toEqual(before)

  eventBus.emit('drawing:select', { id: 'a' })
  // Alt+T picks the trend line tool while 'a' is selected. The one Escape clears the selection and
  // leaves the tool.
  await userEvent.keyboard('{Alt>}t{/Alt}{Escape}')
  expect([store().selectedDrawingId, store().currentTool]).toEqual([null, 'trendLine'])
  // Whoever acts on a cancel marks the request as handled. The first puts the tool back to the
  // cursor, and the second finds nothing to cancel and stays unmarked, so it remains free for
  // others.
  const requests: { handled?: boolean }[] = [{}, {}]
  for (const request of requests) eventBus.emit('action:cancel', request)
  expect({ tool: store().currentTool, requests }).toEqual({ tool: 'cursor', requests: [{ handled: true }, {}] })

  eventBus.emit('drawing:select', { id: 'a' })
  await userEvent.keyboard('{Delete}')
  expect(savedIds()).toEqual([])
  await userEvent.keyboard('{Control>}z{/Control}')
  expect(savedIds()).toEqual(['a'])
})

test('Escape takes back a line that was begun after a panel had opened, and then closes the panel', async () => {
  await mount()
  const onClose = vi.fn()
  // The panel's Escape handler is registered before the line is begun, so the line must win by
  // being the later one.
  await renderHook(() => useEscapeClose(onClose))
  await userEvent.keyboard('{Alt>}t{/Alt}')
  managerOf().handleMouseDown(at(A))
  managerOf().handleMouseMove(at(B))
  const escape = async () => {
    await userEvent.keyboard('{Escape}')
    return { isDrawing: managerOf().isEditing(), closed: onClose.mock.calls.length }
  }
  // The calls run in order: the first Escape ends the line with the panel still open, and only the
  // second closes the panel.
  expect([await escape(), await escape()]).toEqual([
    { isDrawing: false, closed: 0 },
    { isDrawing: false, closed: 1 },
  ])
})

test.each(['kagi', 'renko', 'range', 'line_break', 'point_figure', 'intraday'] as const)(
  'no command and no undo reaches the lines that are not shown on a chart of the kind %s',
  async (kind) => {
    const screen = await mount({ lines: ['a', 'b'] })
    // These steps give the commands below something to act on: an undo step, a selection, a copied
    // drawing and a saved composition. Without them, a command that did nothing would prove
    // little.
    managerOf().updateStyleById('a', { lineWidth: 4 })
    eventBus.emit('drawing:select', { id: 'a' })
    eventBus.emit('drawing:copy')
    const set = useDrawingTemplatesStore.getState().saveComposition('Set', managerOf().exportDrawings())
    await expect.poll(() => store().drawingsMap['AAPL']).toMatchObject([{ style: { lineWidth: 4 } }, {}])
    const before = managerOf().exportDrawings()

    if (kind === 'intraday') await screen.rerender(<IntradayChart isActive symbol={usStock('AAPL')} />)
    else workspace().updateChartSettings({ chartType: kind })
    await expect.poll(() => useActiveDrawings.getState().canDraw).toBe(false)
    // The first in the list lies at the back. That is why 'a' is sent to the front and 'b' to the
    // back below: each would change the order if the command got through.
    const [id, ids] = ['a', ['a', 'b']]
    const commands: Partial<DrawingCommands> = {
      'drawing:select': { id },
      'drawing:setLock': { locked: true },
      'drawing:setVisibility': { visible: false },
      'drawing:toggleVisible': { id, visible: false },
      'drawing:toggleLock': { id, locked: true },
      'drawing:setVisibilityByIds': { ids, visible: false },
      'drawing:setLockByIds': { ids, locked: true },
      'drawing:updateMetadata': { id, name: 'New' },
      'drawing:updateMetadataByIds': { ids, groupName: 'New' },
      'drawing:bringToFront': { id },
      'drawing:sendToBack': { id: 'b' },
      'drawing:align': { mode: 'left' },
      'drawing:paste': undefined,
      'drawing:apply-composition': { id: set.success ? set.id : '', mode: 'replace' },
      'drawing:delete': undefined,
      'drawing:deleteById': { id },
      'drawing:deleteByIds': { ids },
      'drawing:deleteAll': undefined,
      'drawing:undo': undefined,
    }
    for (const [name, payload] of Object.entries(commands)) eventBus.emit(name as keyof DrawingCommands, payload)

    // Brings back a kind of chart that shows the lines; for the intraday case the rerender also
    // puts the ordinary chart back in its place.
    workspace().updateChartSettings({ chartType: 'candle' })
    await screen.rerender(<Charts count={1} />)
    await expect.poll(() => useActiveDrawings.getState()).toMatchObject({ count: 2, canDraw: true })
    expect(managerOf().exportDrawings()).toEqual(before)
  },
)

test('the arrows and Enter place a line, also where the magnet holds the crosshair', async () => {
  await mount()
  store().setMagnetMode('strong')
  await userEvent.keyboard('{Alt>}t{/Alt}{ArrowDown}{Enter}{ArrowRight>5/}{ArrowUp>30/}{Enter}')
  const [start, end] = managerOf().exportDrawings()[0]!.points
  // Five presses to the right must give two points exactly five daily bars apart, and the presses
  // upwards a higher price, even with the strong magnet.
  expect({ bars: (end!.time - start!.time) / DAY_MS, rises: end!.price > start!.price }).toEqual({
    bars: 5,
    rises: true,
  })
  expect(store().currentTool).toBe('cursor')
})

test('the menu’s submenu is entered and left by the arrow keys', async () => {
  await mount({ lines: ['low', 'top'] })
  await canvas().click({ position: ON_LINE, button: 'right', force: true })
  await expect.element(page.getByRole('menuitem', { name: 'Properties' })).toHaveFocus()
  // Four steps down from Properties reach Order. The right arrow opens its submenu, and the left
  // arrow closes it with focus back on Order.
  await userEvent.keyboard('{ArrowDown>4/}{ArrowRight}{ArrowLeft}')
  await expect.element(page.getByRole('menuitem', { name: 'Order', expanded: false })).toHaveFocus()
  await userEvent.keyboard('{ArrowRight}{ArrowDown}{Enter}')
  await expect.poll(savedIds).toEqual(['top', 'low'])
  await expect.element(page.getByRole('menu')).not.toBeInTheDocument()
})

test('each item of the menus does what it says', async () => {
  await mount({ lines: ['a'] })
  // Names match on a part unless `exact` is set, so 'Hide' would also fit 'Hide all drawings'.
  const choose = async (name: string, position = ON_LINE) => {
    await canvas().click({ position, button: 'right', force: true })
    await page.getByRole('menuitem', { name, exact: true }).click()
  }
  const look = () =>
    managerOf()
      .getDrawings()
      .map(({ locked, visible }) => ({ locked, visible }))
  const before = { locked: false, visible: true }
  // Each item is undone before the next is tried, so each starts from a single visible, unlocked
  // line.
  for (const [item, expected] of Object.entries({
    Duplicate: [before, before],
    Lock: [{ ...before, locked: true }],
    Hide: [{ ...before, visible: false }],
    Delete: [],
  })) {
    await choose(item)
    expect(look(), item).toEqual(expected)
    undoAppHistory()
    expect(look(), `${item}, undone`).toEqual([before])
  }

  await choose('Copy')
  // Right of the segment, which ends at x 300, so the click opens the menu of the chart and not
  // that of the drawing.
  const besideLine = { x: 450, y: 400 }
  await choose('Paste drawing', besideLine)
  expect(look()).toEqual([before, before])
  for (const [item, visible] of [
    ['Hide all drawings', false],
    ['Show all drawings', true],
  ] as const) {
    await choose(item, besideLine)
    expect(look(), item).toEqual([
      { ...before, visible },
      { ...before, visible },
    ])
  }
  // Read before the zoom, as Reset view must lead back to this width.
  const viewport = charts[0]!.controller.getViewport()
  const width = viewport.getCandleWidth()
  charts[0]!.controller.zoomByDelta(2)
  await choose('Reset view', besideLine)
  expect(viewport.getCandleWidth()).toBe(width)
  // After a menu that was used by mouse, focus returns to the element around the chart's
  // container, but without drawing the focus ring.
  const stop = charts[0]!.container.parentElement!
  const ring = getComputedStyle(stop, '::after').content
  expect({ hasFocus: document.activeElement === stop, ring }, 'of a mouse').toEqual({ hasFocus: true, ring: 'none' })
})

test('the menu of one of several selected drawings is about all of them', async () => {
  await mount({ lines: ['other', 'a', 'b'] })
  const looks = () =>
    managerOf()
      .getDrawings()
      .map(({ locked, visible }) => (locked ? 'locked' : visible ? 'shown' : 'hidden'))
  const before = ['shown', 'shown', 'shown']
  for (const [item, expected] of Object.entries({
    Duplicate: [...before, 'shown', 'shown'],
    Lock: ['shown', 'locked', 'locked'],
    Hide: ['shown', 'hidden', 'hidden'],
    Delete: ['shown'],
  })) {
    // The selection is made anew in each round. 'other' has the same points but is not selected,
    // so it must come through each command unchanged.
    for (const id of ['a', 'b']) managerOf().selectDrawing(managerOf().getDrawingById(id)!, 'add')
    await canvas().click({ position: ON_LINE, button: 'right', force: true })
    await page.getByRole('menuitem', { name: item, exact: true }).click()
    expect(looks(), item).toEqual(expected)
    undoAppHistory()
    expect(looks(), `${item}, undone`).toEqual(before)
  }
})

test('the panel moves an anchor, hides the line on a group of timeframes, and gives its whole look back from a template', async () => {
  await mount({ lines: ['a'] })
  const drawing = managerOf().getDrawings()[0]!
  editorOf().showProperties(drawing)
  await page.getByRole('tab', { name: 'Points' }).click()
  await page.getByRole('group', { name: 'Point 2' }).getByLabelText('Price').fill('123.5')
  await userEvent.keyboard('{Enter}')

  await page.getByRole('tab', { name: 'Timeframes' }).click()
  // Switches the whole group off, after which its first timeframe is switched on again. So 1m is
  // true and 5m false, and the group reports a mixed state.
  await page.getByRole('button', { name: 'Minutes ON' }).click()
  await page.getByRole('button', { name: 'Expand Minutes' }).click()
  await page.getByRole('group', { name: 'Minutes' }).getByRole('button').first().click()
  await expect.element(page.getByRole('button', { name: 'Minutes Some' })).toHaveAttribute('aria-pressed', 'mixed')

  await page.getByRole('tab', { name: 'Templates' }).click()
  await page.getByLabelText('Template name').fill('Thin')
  await page.getByRole('button', { name: 'Save', exact: true }).click()
  const [thin] = managerOf().exportDrawings()
  const choose = async (menu: string, choice: string) => {
    await page.getByRole('button', { name: menu }).first().click()
    await page.getByRole('menuitemradio', { name: choice }).click()
  }
  await choose('Line width', '4 px')
  await choose('Line style', 'Dotted')
  await page.getByRole('tab', { name: 'Style' }).click()
  await page.getByRole('switch', { name: 'Extend left' }).click()
  const changed = { lineWidth: 4, lineStyle: 'dotted', extendLeft: true }
  // Compares the whole record, so the three changes must have touched nothing else in it.
  expect(managerOf().exportDrawings()).toEqual([{ ...thin, style: { ...thin!.style, ...changed } }])

  await page.getByRole('tab', { name: 'Templates' }).click()
  await page.getByRole('button', { name: 'Thin', exact: true }).click()
  expect(managerOf().exportDrawings()).toEqual([thin])
  expect(thin).toMatchObject({
    points: [{}, { price: 123.5 }],
    style: { lineWidth: 2, timeframeVisibility: { '1m': true, '5m': false } },
  })

  await page.getByRole('tab', { name: 'Timeframes' }).click()
  // The chart shows daily bars, so this hides the line on the very chart being looked at.
  await page.getByRole('button', { name: 'Days ON' }).click()
  await expect.element(page.getByText('1 drawing hidden on this timeframe')).toBeVisible()
})

test('a drawing that has outlived its timeframe no longer counts as hidden', async () => {
  await mount()
  const [own, notice] = ['custom_90m', page.getByText('1 drawing hidden on this timeframe')]
  workspace().addCustomTimeframe({ id: own, label: '90m' })
  // Hidden on each timeframe but the custom one, which the chart is not on, so it counts as hidden
  // at first. Once that timeframe is removed, there is none left to switch to, and the notice
  // goes.
  managerOf().addExternalDrawing(line('a', { style: { timeframeVisibility: { '*': false, [own]: true } } }))
  await expect.element(notice).toBeVisible()
  workspace().removeCustomTimeframe(own)
  await expect.element(notice).not.toBeInTheDocument()
})

test.each([
  { name: 'a coin', stock: { code: 'BTC/USDT', market: 'FX', type: 'crypto' }, lotSize: 0.00001, decimals: 5 },
  { name: 'a mainland share', stock: { code: '600519', market: 'SH', type: 'stock' }, lotSize: 100, decimals: 0 },
  { name: 'what the catalogue knows', stock: { ...usStock('AAPL'), lotSize: 0.1 }, lotSize: 0.1, decimals: 1 },
] as const)('a position on $name begins with lots of $lotSize', async ({ stock, lotSize, decimals }) => {
  await mount()
  workspace().setCurrentSymbol({ name: '', ...stock })
  const drawing = { id: 'a', type: 'longPosition', points: [A, B].map((place) => at(place)) }
  managerOf().addExternalDrawing(drawing)
  // The precision follows from the lot: 0.00001 needs 5 decimals, 0.1 needs 1, and 100 needs none.
  const { config } = managerOf().exportDrawings()[0]!
  expect(config).toMatchObject({ lotSize, quantityPrecision: decimals })
})

test('a position’s fields take numbers as people type them, and drop what is unusable or escaped', async () => {
  await mount()
  // Entry 100, target 106 and stop 97. The target lies 6 above the entry, so a ratio of 3 leaves a
  // risk of 2 and moves the stop to 98, while the target stays.
  const points = [100, 106, 97].map((price, index) => ({ time: at(index === 1 ? B : A).time, price }))
  managerOf().addExternalDrawing({ id: 'a', type: 'longPosition', points })
  editorOf().showProperties(managerOf().getDrawings()[0]!)
  // Thousands separators and full-width digits are understood. The negative lot is refused and the
  // leverage is given up with Escape, so both keep their value of 1.
  for (const [name, typed, key] of [
    ['Account size', '250,000', '{Enter}'],
    ['Risk (%)', '０。５', '{Tab}'],
    ['Risk/reward', '3', '{Enter}'],
    ['Lot size', '-5', '{Enter}'],
    ['Leverage', '10', '{Escape}{Tab}'],
  ] as const) {
    await page.getByRole('textbox', { name }).fill(typed)
    await userEvent.keyboard(key)
  }
  expect(managerOf().exportDrawings()).toMatchObject([
    { points: [{}, {}, { price: 98 }], config: { accountSize: 250_000, riskPercent: 0.5, lotSize: 1, leverage: 1 } },
  ])
})

test('the tools of the last line make way for the points of the next', async () => {
  await mount({ lines: ['a'] })
  managerOf().selectDrawing(managerOf().getDrawings()[0]!)
  const tools = page.getByRole('group', { name: 'Trend line' })
  await expect.element(tools).toBeVisible()
  store().selectDrawingTool('trendLine')
  // The panel must still be in the document, only not visible, while a tool is chosen. The
  // selection is kept, so its tools return with the cursor.
  await expect.element(page.elementLocator(document.querySelector('.drawing-panel')!)).not.toBeVisible()
  store().selectDrawingTool('cursor')
  await expect.element(tools).toBeVisible()
})

test('a typed angle is the one that the line then has', async () => {
  await mount()
  managerOf().addExternalDrawing(line('a', { type: 'trendAngle' }))
  editorOf().showProperties(managerOf().getDrawings()[0]!)
  const angle = page.getByRole('textbox', { name: 'Angle' })
  // Typed with the typographic minus sign, which is not the hyphen that the field shows
  // afterwards.
  await angle.fill('−30')
  await userEvent.keyboard('{Enter}')
  await expect.element(angle).toHaveValue('-30.0')
})

test('the objects panel aligns, groups, locks and hides the selected rows, each as one step', async () => {
  await mount({ lines: ['a', 'b', 'c'] })
  // Raises the second point of 'c' above those of the others, so that aligning to the top has a
  // height to move 'b' to.
  managerOf().updatePointPriceById('c', 1, at({ x: 0, y: 80 }).price)
  const before = managerOf().exportDrawings()
  await render(<DrawingObjectsTabs />)
  const button = (name: string) => page.getByRole('button', { name, exact: true })
  // The rows run from front to back, so the first two are 'c' and 'b', and 'a' must stay as it
  // was.
  for (const row of [0, 1])
    await button('Trend line')
      .nth(row)
      .click({ modifiers: ['Shift'] })
  for (const name of ['Align top', 'Group']) await button(name).click()
  await userEvent.keyboard('Highs{Enter}')
  for (const name of ['Lock', 'Hide']) await button(name).click()
  const changed = { locked: true, visible: false, metadata: { groupName: 'Highs' } }
  const top = { price: expect.closeTo(before[2]!.points[1]!.price) }
  expect(managerOf().exportDrawings()).toMatchObject([before[0], { ...changed, points: [{}, top] }, changed])
  // Align, group, lock and hide make four steps; typing the group's name belongs to the second.
  for (let step = 0; step < 4; step++) undoAppHistory()
  expect(managerOf().exportDrawings()).toEqual(before)
})

test('each button of a row changes its own drawing, and the next press takes that back', async () => {
  await mount({ lines: ['a', 'b', 'c'] })
  // The name becomes part of the button labels, which tells this row's buttons from those of the
  // other two.
  managerOf().updateMetadataById('b', { name: 'Mine' })
  await render(<DrawingObjectsTabs />)
  const look = () =>
    managerOf()
      .exportDrawings()
      .map(({ id, locked, visible }) => id + (locked ? ' locked' : '') + (visible === false ? ' hidden' : ''))
  // Each row starts from the result of the one before, so their order matters.
  for (const [name, drawings] of [
    ['Send Mine to back', ['b', 'a', 'c']],
    ['Bring Mine to front', ['a', 'c', 'b']],
    ['Lock Mine', ['a', 'c', 'b locked']],
    ['Unlock Mine', ['a', 'c', 'b']],
    ['Hide Mine', ['a', 'c', 'b hidden']],
    ['Show Mine', ['a', 'c', 'b']],
    ['Delete Mine', ['a', 'c']],
  ] as const) {
    await page.getByRole('button', { name, exact: true }).click()
    await expect.poll(look, { message: name }).toEqual(drawings)
  }
})

test('a replacing composition is one undo step, and makes the AI’s drawings the user’s own', async () => {
  await mount({ lines: ['a'] })
  // Locked and labelled as the AI left it. Once applied, the copy is unlocked and has the label as
  // its ordinary name.
  const ai = line('ai-1', { locked: true, metadata: { source: 'ai-analysis', aiLabel: 'Support' } })
  const saved = useDrawingTemplatesStore.getState().saveComposition('Set', [ai])
  eventBus.emit('drawing:apply-composition', { id: saved.success ? saved.id : '', mode: 'replace' })
  await expect.poll(() => store().drawingsMap['AAPL']).toMatchObject([{ locked: false, metadata: { name: 'Support' } }])
  // Removing 'a' and adding the composition must be one step, so a single undo brings 'a' back
  // alone.
  undoAppHistory()
  expect(shownIds()).toEqual(['a'])
})
