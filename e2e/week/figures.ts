// The figures of an instrument, which every screen must show alike.
import type { Locator } from 'playwright'
import { expect } from 'vitest'
import type { Trader } from './Trader.ts'

export interface Figures {
  price: string
  change: string
}

/** As the bars of the daily chart have them. */
export function readChart({ page }: Trader): Promise<Figures> {
  return page.evaluate(() => {
    const { close, length } = hostedChart.controller.getViewport().getAllCandles()
    const [before, last] = [close[length - 2]!, close[length - 1]!]
    const percent = (last / before - 1) * 100
    return { price: last.toFixed(2), change: `${percent < 0 ? '−' : '+'}${Math.abs(percent).toFixed(2)}%` }
  })
}

export async function expectFigures(shown: Locator | string, figures: Partial<Figures>): Promise<void> {
  for (const figure of Object.values(figures)) {
    if (typeof shown === 'string') expect(shown).toContain(figure)
    else await shown.getByText(figure).first().waitFor()
  }
}
