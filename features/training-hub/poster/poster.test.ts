import { expect, test } from 'vitest'
import { buildCurveChart } from './buildPosterModel.ts'
import { fitText, wrapTextLines } from './fitText.ts'

test("the curve ends at the question's return, and tells no price", () => {
  const fill = (action: 'buy' | 'sell', price: number) => ({ time: 1, action, price })
  const trades = [
    { returnRate: 0.1, fills: [fill('buy', 12), fill('sell', 13)] },
    { returnRate: -0.2, fills: [fill('sell', 15), fill('buy', 18)] },
  ]
  const chart = buildCurveChart({ trades, returnRate: -0.12 })
  if (chart.layout !== 'curve') throw new Error('no curve')
  expect(chart.points.map(({ y }) => Math.round(y * 1000) / 1000)).toEqual([0, 0, 0.1, 0.1, -0.12, -0.12])
  expect(chart.points.at(-1)!.x).toBe(1)
})

test('texts shrink, break and are cut to their width', () => {
  // Each character is as wide as its font is high.
  const pen = {
    font: '',
    measureText: (text: string) => ({ width: Array.from(text).length * Number.parseInt(pen.font, 10) }),
  }
  const fontOf = (size: number) => `${size}px`
  const fit = (text: string) => [fitText(pen as never, { text, maxWidth: 100, sizes: [20, 10], fontOf }), pen.font]
  expect(fit('12345')).toEqual(['12345', '20px'])
  expect(fit('12345678')).toEqual(['12345678', '12px'])
  expect(fit('123456789012')).toEqual(['123456789…', '10px'])
  expect(wrapTextLines(pen as never, 'two words more and more', 100, 2)).toEqual(['two words', 'more and…'])
  expect(wrapTextLines(pen as never, '今日のアリーナ。答えは明日', 100, 2)).toEqual(['今日のアリーナ。', '答えは明日'])
})
