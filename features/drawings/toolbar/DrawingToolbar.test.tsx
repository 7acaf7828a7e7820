/*
 * Drives the drawing bar, the panel of drawings and the phone sheet in a real browser, and checks
 * what reaches the drawings store, the saved sets or the event bus. Elements are found mostly by
 * role and accessible name, and the language is set to English before each test, so the names are
 * the English labels. No chart is rendered: tests that need drawings write the active drawings'
 * state themselves, and some answer a command in the chart's place. What a subscription returns
 * goes to onTestFinished, so it runs when the test ends.
 */
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { speak } from '#app/i18n/speak.testing.ts'
import { ConfirmDialog } from '#app/kit/dialog/confirm/ConfirmDialogHost.tsx'
import { keepDoubleClicks } from '#app/kit/interaction/keepDoubleClicks.ts'
import '#app/kit/theme/theme.testing.ts'
import { keepToasts } from '#app/kit/toast/keepToasts.testing.ts'
import { ToastHost } from '#app/kit/toast/ToastHost.tsx'
import { useActiveDrawingRecords, useActiveDrawings } from '#chart/host/drawings/commands/activeDrawings.ts'
import { DrawingObjectsTabs } from '#features/drawings/objects/DrawingObjectsPanel.tsx'
import { MobileDrawingControls } from '#features/drawings/phone/MobileDrawingControls.tsx'
import type { DrawingRecord } from '#packages/core/drawings/DrawingRecord.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { useDrawingTemplatesStore } from '#state/drawings/DrawingTemplatesStore.ts'
import { useDrawingsStore } from '#state/drawings/DrawingsStore.ts'
import { pushAppHistoryAction } from '#state/workspace/appHistory.ts'
import { openWorkspace } from '#state/workspace/workspace.testing.ts'
import { DrawingToolbar } from './DrawingToolbar.tsx'

const store = useDrawingsStore.getState
const button = (name: string) => page.getByRole('button', { name, exact: true })
/**
 * Anchored at the start only, so that text after the label, such as a shortcut, does not spoil the
 * match.
 */
const trendLine = () => page.getByRole('menuitemradio', { name: /^Trend line/ })

/**
 * The toast host stands beside the bar because the Undo of a deletion appears there and not in the
 * bar.
 */
const mount = () =>
  render(
    <div style={{ width: 40, height: 600 }}>
      <DrawingToolbar />
      <ToastHost />
    </div>,
  )

beforeEach(async () => {
  await page.viewport(900, 700)
  await openWorkspace()
  await speak('en')
})

test('one flyout is open at a time, and a choice takes the tool in hand and closes it', async () => {
  await mount()
  await button('Shapes').click()
  await button('Lines').click()
  // A locator that matches two elements is an error here, so this also fails if the Shapes flyout
  // stays open.
  await expect.element(page.getByRole('menu')).toHaveAccessibleName('Lines')
  await trendLine().click()
  await expect.element(page.getByRole('menu')).not.toBeInTheDocument()
  expect(store()).toMatchObject({ currentTool: 'trendLine', stayDrawingMode: false, recentTools: ['trendLine'] })
})

test('a double click on a group keeps its tool in hand, and another lets go of keeping', async () => {
  await mount()
  // The cursor is in hand at first, so the group takes a tool with stays set. The second double
  // click finds a tool of the group already in hand and just flips the flag from true to false.
  await button('Lines').dblClick()
  expect(store()).toMatchObject({ currentTool: 'trendLine', stayDrawingMode: true })
  await button('Lines').dblClick()
  expect(store().stayDrawingMode).toBe(false)
})

test('the keyboard reaches a tool’s star, which does not pick the tool, and its pin, which keeps it', async () => {
  await mount()
  await button('Lines').click()
  await expect.element(trendLine()).toHaveFocus()
  // Focus begins on the row's item. One step right is the star, and the unchanged cursor shows
  // that Enter there did not pick the tool.
  await userEvent.keyboard('{ArrowRight}{Enter}')
  expect(store()).toMatchObject({ favoriteTools: ['trendLine'], currentTool: 'cursor' })
  // Focus is still on the star, so one more step right reaches the pin.
  await userEvent.keyboard('{ArrowRight}{Enter}')
  expect(store()).toMatchObject({ currentTool: 'trendLine', stayDrawingMode: true })
})

test('a chart type without a time axis leaves only the cursor', async () => {
  useActiveDrawings.setState({ canDraw: false })
  await mount()
  // The button is disabled, and without force the click would wait for it to be enabled until it
  // timed out.
  await button('Lines').dblClick({ force: true })
  await expect.element(button('Cursor')).toBeEnabled()
  expect(store().currentTool).toBe('cursor')
})

test('one press locks or hides all drawings, and the next frees them', async () => {
  const sent: unknown[] = []
  onTestFinished(eventBus.on('drawing:setLock', (command) => void sent.push(command)))
  onTestFinished(eventBus.on('drawing:setVisibility', (command) => void sent.push(command)))
  await mount()
  for (const isPressed of [false, true]) {
    // Set by hand, since nothing here answers the commands. A count above zero is needed, or the
    // buttons would be disabled.
    useActiveDrawings.setState({ count: 2, areAllLocked: isPressed, areAllHidden: isPressed })
    for (const name of ['Lock all drawings', 'Hide all drawings']) await button(name).click()
  }
  // The first round starts from unlocked and shown, so it locks and hides. The second starts from
  // locked and hidden and sends the opposite. Note that one command says locked and the other
  // visible, so their values run against each other.
  expect(sent).toEqual([{ locked: true }, { visible: false }, { locked: false }, { visible: true }])
})

test('the magnet takes the strength that is chosen, and marks it', async () => {
  await mount()
  const strength = (name: string) => page.getByRole('menuitemradio', { name })
  for (const name of ['Strong', 'Weak']) {
    await button('Magnet').click()
    await strength(name).click()
    // The flyout closes a moment after the choice, so the next round waits until it has gone
    // before it presses the button again.
    await expect.element(page.getByRole('menu')).not.toBeInTheDocument()
  }
  expect(store().magnetMode).toBe('weak')
  await button('Magnet').click()
  await expect.element(strength('Weak')).toBeChecked()
})

test('a key right after a choice closes the flyout, and acts outside it', async () => {
  await mount()
  const targets: (string | null)[] = []
  // Records where the key lands. The label Magnet is that of the button which opened the flyout,
  // so focus must have left the menu by then.
  onTestFinished(listen(document, 'keydown', ({ target }) => void targets.push((target as Element).ariaLabel)))
  await button('Magnet').click()
  await page.getByRole('menuitemradio', { name: 'Strong' }).click()
  await userEvent.keyboard('e')
  // Calling elements() reads the page at once, without retries. The menu must be gone because of
  // the key, not because the 300 ms delay has run out.
  expect({ menus: page.getByRole('menu').elements(), targets }).toEqual({ menus: [], targets: ['Magnet'] })
})

test('the search offers the recent tools and the crosshair, and Enter takes the best match', async () => {
  // Set before the search opens, because the search fixes its offer at that moment.
  useDrawingsStore.setState({ recentTools: ['rectangle'] })
  await mount()
  await button('Search drawing tools').click()
  // A function, so that each poll reads the rows afresh.
  const offered = () =>
    page
      .getByRole('menuitemradio')
      .elements()
      .map(({ textContent }) => textContent)
  await expect.poll(offered).toEqual(['Rectangle', 'Crosshair'])
  // Typed without a click into the field, so this also needs the flyout to have put focus there.
  await userEvent.keyboard('trend{Enter}')
  await expect.element(page.getByRole('menu')).not.toBeInTheDocument()
  expect(store().currentTool).toBe('trendLine')
})

test('a saved set tells what it holds, and is renamed and deleted alone', async () => {
  const drawing = (id: string, type: string): DrawingRecord => ({ id, type, points: [] })
  const pair = [drawing('a', 'trendLine'), drawing('b', 'trendLine'), drawing('c', 'horizontalLine')]
  const { saveComposition } = useDrawingTemplatesStore.getState()
  // Pair holds three drawings despite its name, two of them of one type, so its summary has to
  // count them. One gets pair.slice(2), which is just the horizontal line.
  for (const [name, drawings] of Object.entries({ Pair: pair, One: pair.slice(2) })) saveComposition(name, drawings)
  await render(
    <div style={{ width: 280, height: 600 }}>
      <DrawingObjectsTabs />
      <ConfirmDialog />
    </div>,
  )
  await page.getByRole('tab', { name: 'Sets' }).click()
  await page.getByRole('button', { name: /^Pair/ }).click()
  await expect.element(page.getByRole('region', { name: 'Pair' })).toHaveTextContent('Trend line ×2, Horizontal line')
  await button('Rename Pair').click()
  await userEvent.keyboard('Three{Enter}')
  // The button is found by the new name, which proves the renaming. The exact match on Delete then
  // means the dialog's button and not this one.
  await button('Delete Three').click()
  await button('Delete').click()
  await expect.element(button('Delete Three')).not.toBeInTheDocument()
  expect(useDrawingTemplatesStore.getState().compositions.map(({ name }) => name)).toEqual(['One'])
})

test('the list tells of each drawing what it is, the topmost first, and finds it by any of its words', async () => {
  const records: DrawingRecord[] = [
    { id: 'a', type: 'trendLine', points: [], metadata: { name: 'Mine', groupName: 'Highs' } },
    {
      id: 'b',
      type: 'rectangle',
      points: [],
      text: 'A gap',
      metadata: { source: 'ai-analysis' },
      style: { timeframeVisibility: { '*': false } },
    },
  ]
  useActiveDrawingRecords.setState({ records })
  await render(
    <div style={{ width: 280, height: 600 }}>
      <DrawingObjectsTabs />
    </div>,
  )
  // The text of a row's parts is read as one string, which is why the expected values have no
  // spaces between the parts.
  const rows = () => [...document.querySelectorAll('.drawing-objects__name')].map(({ textContent }) => textContent)
  // The second record comes first, as later records lie on top. Its parts come from the type, the
  // metadata source and the timeframe visibility; those of the other come from its name, type and
  // group.
  const [ai, own] = ['RectangleAIOther timeframes', 'MineTrend lineHighs']
  await expect.poll(rows).toEqual([ai, own])
  // The word gap occurs only in the drawing's own text, which the row does not show, and highs
  // matches Highs regardless of case.
  for (const [word, found] of Object.entries({ gap: ai, trend: own, highs: own })) {
    await page.getByLabelText('Search drawings').fill(word)
    await expect.poll(rows).toEqual([found])
  }
})

test('several selected drawings are locked, hidden, aligned, grouped and deleted together', async () => {
  const sent: object[] = []
  const commands = ['setLockByIds', 'setVisibilityByIds', 'align', 'updateMetadataByIds', 'deleteByIds'] as const
  // The commands are recorded without their names, so the final comparison tells them apart by
  // order and content. The last one, with nothing but ids, is the deletion.
  for (const name of commands) onTestFinished(eventBus.on(`drawing:${name}`, (command) => void sent.push(command)))
  // The two selected drawings are locked and the third is not. The button is still expected to
  // read Unlock, and c must not turn up in a command.
  const records = ['a', 'b', 'c'].map((id): DrawingRecord => ({
    id,
    type: 'trendLine',
    points: [],
    locked: id !== 'c',
  }))
  useActiveDrawingRecords.setState({ records })
  const ids = ['a', 'b']
  useDrawingsStore.setState({ selectedDrawingIds: ids })
  await render(
    <div style={{ width: 280, height: 600 }}>
      <DrawingObjectsTabs />
    </div>,
  )
  for (const name of ['Unlock', 'Hide', 'Align left', 'Group']) await button(name).click()
  // Group asks for a name first, and its command is sent once Enter confirms it.
  await userEvent.keyboard('Highs{Enter}')
  await button('Delete').click()
  expect(sent).toEqual([
    { ids, locked: false },
    { ids, visible: false },
    { ids, mode: 'left' },
    { ids, groupName: 'Highs' },
    { ids },
  ])
})

test('what a search hides is spared, and a double click deletes one drawing', async () => {
  const deleted: unknown[] = []
  onTestFinished(eventBus.on('drawing:deleteByIds', ({ ids }) => void deleted.push(ids)))
  onTestFinished(
    eventBus.on('drawing:deleteById', ({ id }) => {
      deleted.push(id)
      // Takes the record out as a chart would, so that the list really moves between the two
      // clicks of the double click.
      useActiveDrawingRecords.setState(({ records }) => ({ records: records.filter((record) => record.id !== id) }))
    }),
  )
  const records = ['a', 'b', 'c'].map((id): DrawingRecord => ({
    id,
    type: 'trendLine',
    points: [],
    metadata: { name: id === 'b' ? 'Low' : `High ${id}` },
  }))
  useActiveDrawingRecords.setState({ records })
  // All three are selected, but the search for high hides Low, so the deletion may name only a and
  // c.
  useDrawingsStore.setState({ selectedDrawingIds: ['a', 'b', 'c'] })
  await render(
    <div style={{ width: 280, height: 600 }}>
      <DrawingObjectsTabs />
    </div>,
  )
  await page.getByLabelText('Search drawings').fill('high')
  await button('Delete').click()
  // Brings every row back. High c is then the topmost, and once it is deleted another row moves up
  // under the pointer, where the second click must not delete it.
  await page.getByLabelText('Search drawings').fill('')
  onTestFinished(keepDoubleClicks())
  await button('Delete High c').dblClick()
  // The inner array is the command for several drawings, the bare c the one for a single drawing.
  expect(deleted).toEqual([['a', 'c'], 'c'])
})

test('a phone’s sheet sets the magnet, stars a tool that is held, and takes one in hand', async () => {
  await render(<MobileDrawingControls onClose={() => {}} />)
  await page.getByRole('radio', { name: 'Strong' }).click()
  // The right click plays the part of the hold: it stars the tool and leaves the cursor in hand.
  // The plain click after it takes the tool and leaves the star.
  await button('Trend line').click({ button: 'right' })
  expect(store()).toMatchObject({ magnetMode: 'strong', favoriteTools: ['trendLine'], currentTool: 'cursor' })
  await button('Trend line').click()
  expect(store()).toMatchObject({ favoriteTools: ['trendLine'], currentTool: 'trendLine' })
})

test('the offer to undo a deletion goes when another step would be undone instead', async () => {
  keepToasts()
  const recordStep = () => pushAppHistoryAction({ label: 'step', undo() {}, redo() {} })
  // Plays the chart's part by recording a step while the command is being sent. The action looks
  // up the next undo step straight after sending, so the step has to be there by then.
  onTestFinished(eventBus.on('drawing:deleteAll', recordStep))
  useActiveDrawings.setState({ count: 2 })
  await mount()
  await button('Delete all drawings').click()
  await expect.element(button('Undo')).toBeVisible()
  // A second step is now the next to be undone, so the offer would no longer mean the deletion.
  recordStep()
  await expect.element(button('Undo')).not.toBeInTheDocument()
})

test('a collapsed bar stays collapsed', async () => {
  const first = await mount()
  await button('Collapse drawing tools').click()
  // Unmounting drops the component's state, so the second mount can know of the collapse only from
  // what was stored.
  await first.unmount()
  await mount()
  await expect.element(button('Expand drawing tools')).toBeVisible()
})
