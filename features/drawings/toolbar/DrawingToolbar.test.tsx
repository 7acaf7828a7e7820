import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { speak } from '#app/i18n/speak.testing.ts'
import '#app/kit/theme/theme.testing.ts'
import { ToastHost } from '#app/kit/toast/ToastHost.tsx'
import { useActiveDrawings } from '#chart/host/drawings/commands/activeDrawings.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { useDrawingsStore } from '#state/drawings/DrawingsStore.ts'
import { pushAppHistoryAction } from '#state/workspace/appHistory.ts'
import { openWorkspace } from '#state/workspace/workspace.testing.ts'
import { DrawingToolbar } from './DrawingToolbar.tsx'

const store = useDrawingsStore.getState
const button = (name: string) => page.getByRole('button', { name, exact: true })
const trendLine = () => page.getByRole('menuitemradio', { name: /^Trend line/ })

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
  await expect.element(page.getByRole('menu')).toHaveAccessibleName('Lines')
  await trendLine().click()
  await expect.element(page.getByRole('menu')).not.toBeInTheDocument()
  expect(store()).toMatchObject({ currentTool: 'trendLine', stayDrawingMode: false, recentTools: ['trendLine'] })
})

test('a double click on a group keeps its tool in hand, and another lets go of keeping', async () => {
  await mount()
  await button('Lines').dblClick()
  expect(store()).toMatchObject({ currentTool: 'trendLine', stayDrawingMode: true })
  await button('Lines').dblClick()
  expect(store().stayDrawingMode).toBe(false)
})

test('the keyboard reaches a tool’s star, which does not pick the tool', async () => {
  await mount()
  await button('Lines').click()
  await expect.element(trendLine()).toHaveFocus()
  await userEvent.keyboard('{ArrowRight}{Enter}')
  expect(store()).toMatchObject({ favoriteTools: ['trendLine'], currentTool: 'cursor' })
})

test('a chart type without a time axis leaves only the cursor', async () => {
  useActiveDrawings.setState({ canDraw: false })
  await mount()
  await button('Lines').dblClick({ force: true })
  await expect.element(button('Cursor')).toBeEnabled()
  expect(store().currentTool).toBe('cursor')
})

test('the offer to undo a deletion goes when another step would be undone instead', async () => {
  const recordStep = () => pushAppHistoryAction({ label: 'step', undo() {}, redo() {} })
  onTestFinished(eventBus.on('drawing:deleteAll', recordStep))
  useActiveDrawings.setState({ count: 2 })
  await mount()
  await button('Delete all drawings').click()
  await expect.element(button('Undo')).toBeVisible()
  recordStep()
  await expect.element(button('Undo')).not.toBeInTheDocument()
})

test('a collapsed bar stays collapsed', async () => {
  const first = await mount()
  await button('Collapse drawing tools').click()
  await first.unmount()
  await mount()
  await expect.element(button('Expand drawing tools')).toBeVisible()
})
