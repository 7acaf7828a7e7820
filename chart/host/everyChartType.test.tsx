/*
 * Mounts a chart of each listed type in a browser and checks that one screen position stands for
 * the same bar everywhere. The crosshair's time is the reference: the context menu must report the
 * same time, the range told to the agent must contain it, and a click while the replay's start is
 * being chosen must put the replay cursor on it. The position is worked out once, and hover, menu
 * and click share it.
 */
import { afterEach, beforeEach, expect, onTestFinished, test } from 'vitest'
import { page } from 'vitest/browser'
import { currentAgentChartContext } from '#agent/asking/charts/agentChartContext.ts'
import { generateBars } from '#chart/engine/bars/generateBars.testing.ts'
import { addContextMenuRows, contextMenuEntries } from '#chart/host/context-menu/contextMenuRows.ts'
import { COIN, loadBars, mountChart, unmountCharts } from '#chart/host/mountChart.testing.tsx'
import type { ChartType } from '#packages/core/chart/ChartSettings.ts'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'
import { openWorkspace, workspace } from '#state/workspace/workspace.testing.ts'

const BARS = generateBars({ count: 1500, intervalMs: DAY_MS })
/** CSS px. */
const Y = 200
/** The price series are drawn on the bars' own axis, except for those of the last four. */
const TYPES: ChartType[] = ['candle', 'kagi', 'renko', 'range', 'line_break', 'point_figure']

beforeEach(() => openWorkspace())
afterEach(unmountCharts)

test.each(TYPES)(
  'on a %s chart a click means the bar under it, for the replay, the menu and the agent',
  async (type) => {
    const chart = await mountChart(BARS)
    workspace().setCurrentSymbol({ ...COIN, instrumentId: 'global.crypto.btc-usdt' })
    loadBars(BARS)
    workspace().updateChartSettings({ chartType: type })
    const { controller } = chart
    const { container, main } = controller.getCanvasElements()
    // The slot below is measured only after the engine has taken the new type, because the
    // position has to belong to the layout that is then hovered.
    await expect.poll(() => controller.getContext().chartType).toBe(type)
    const { x } = controller.slotOfBar(controller.barAt(120)!)
    // A missing time is NaN here and in menuTime. A difference with NaN is never 0, so two missing
    // times cannot pass for equal.
    const crosshairTime = () => controller.getContext().mousePosition?.time ?? NaN
    let menuTime = NaN
    const probe = { id: 'probe', group: 'view', labelKey: '', icon: () => null }
    onTestFinished(addContextMenuRows('chart', [{ ...probe, run: ({ barTime = NaN }) => (menuTime = barTime) }]))
    const openMenu = () => {
      const { left, top } = main.getBoundingClientRect()
      const request = { x: left + x, y: top + Y, target: { kind: 'chart' } } as const
      const row = contextMenuEntries(chart, request).find(({ id }) => id === 'probe')
      row!.run()
    }

    await page.elementLocator(container).hover({ position: { x, y: Y } })
    // The comma runs the menu's row first and then compares, so each try of the poll reads a fresh
    // bar time.
    await expect.poll(() => (openMenu(), menuTime - crosshairTime())).toBe(0)
    // Without a context both ends are NaN, and the comparison below is false.
    const { visibleFromMs = NaN, visibleToMs = NaN } = currentAgentChartContext() ?? {}
    expect(visibleFromMs <= menuTime && menuTime <= visibleToMs, 'the agent is told of the bar').toBe(true)

    workspace().setReplayMode(true)
    await expect.element(page.getByText('Choose the bar to start from')).toBeVisible()
    await page.elementLocator(container).click({ position: { x, y: Y } })
    await expect.poll(() => workspace().replayCursorTime).toBe(menuTime)
    const { start, end } = controller.getViewport().getVisibleRange()
    expect(start, 'bars are left in view').toBeLessThanOrEqual(end)
  },
)
