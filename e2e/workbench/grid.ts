// Fills the grid and looks into its charts. It imports nothing of the test runner, because a bench uses it too.
import type { Page } from 'playwright'
import type { HostedChart } from '#chart/host/HostedChart.ts'

declare global {
  /** In the page: the newest chart of each index. */
  var gridCharts: HostedChart[]
}

/** Gives the grid's charts these instruments, each written as code, market and type, and waits for their bars. */
export async function showGrid(
  page: Page,
  layout: { rows: number; cols: number },
  instruments: string[],
): Promise<void> {
  await page.evaluate(
    (grid) => {
      workspaceState().setChartLayout(grid.layout)
      for (const [index, text] of grid.instruments.entries()) {
        const [code = '', market, type, name = ''] = text.split(' ')
        workspaceState().setChartSymbolAt(index, { code, market, type, name } as never)
      }
    },
    { layout, instruments },
  )
  await waitForCharts(
    page,
    instruments.map((text) => text.split(' ')[0]!),
  )
}

export async function waitForCharts(page: Page, codes: string[]): Promise<void> {
  await page.waitForFunction(
    (wanted) =>
      wanted.every((code, index) => {
        const chart = globalThis.gridCharts[index]
        if (!chart || chart.isDisposed || chart.session.symbol?.code !== code) return false
        return chart.session.freshness === 'fresh' && chart.controller.getViewport().getAllCandles().length > 0
      }),
    codes,
  )
}

export const NINE_INSTRUMENTS = [
  '600519 SH stock 岚川酒业',
  '000001 SH index 上证指数',
  '399001 SZ index 深证成指',
  'BTC/USDT FX crypto',
  'ETH/USDT FX crypto',
  'AAPL US stock',
  '00700 HK stock',
  '000001 SZ stock',
  '000300 SH index 沪深300',
]

/** An init script. */
export function exposeCharts(): void {
  globalThis.gridCharts = []
  globalThis.onChartCreated = (chart, workspace) => {
    gridCharts[chart.chartIndex] = chart
    Object.assign(globalThis, { hostedChart: gridCharts[0], workspaceState: workspace.getState })
  }
}
