/*
 * Asks a test agent about support, resistance and trend lines, and checks the prices that come
 * back. Each question goes through one helper, which sends it with a chart of 600519.SH and
 * reduces the answer to its text, its chart operations and its alert. A wish to be told must set
 * an alert at the level, while a mere question must name levels and set none. The clock is set
 * before the agent registers and stands still, since the expected prices hold for that day only.
 */
import { afterAll, expect, test } from 'vitest'
import { AgentClient, chartOf, question } from '#local-services/operations/agent/agent.testing.ts'
import { TestServices } from '#local-services/services.testing.ts'
import type { Adjustment } from '#packages/core/wire/bars.ts'

const services = await TestServices.open()
// Other days have other levels.
services.clock.set({ startMs: Date.parse('2026-03-06T15:30:00+08:00'), speed: 0 })
const agent = new AgentClient(services, await services.register())
afterAll(() => services.close())

async function ask(text: string, adjustment: Adjustment = 'raw') {
  const chartDisplay = {
    chartType: 'candle',
    scale: 'linear',
    volumePane: false,
    magnet: 'off',
    switches: {},
    panels: [],
  }
  // A text that names no instrument is about this one, which is why "its support" gives an alert
  // on 600519.SH.
  const context = chartOf(services, '600519.SH', { adjustment })
  // Without a proposal the three parts are undefined and join to two spaces, not to an empty
  // string, so a test for "no alert" has to trim.
  const { action, answer } = await agent.answer(question({ question: text, origin: 'typed', context, chartDisplay }))
  const { symbol, condition, price } = action?.alertProposal ?? {}
  return { told: answer.interpretation, ops: action?.chartOps, alert: [symbol, condition, price].join(' ') }
}

// Support gives price_below and resistance price_above. A price in the sentence, such as 1500,
// goes before the level that would be worked out.
test.each<{ text: string; adjustment?: Adjustment; alert: string }>([
  { text: 'Tell me when it falls to its support', alert: '600519.SH price_below 1975.42' },
  { text: 'Alert me at the resistance of AAPL', alert: 'AAPL price_above 233.12' },
  // The number belongs to the name of the index.
  { text: '沪深300 跌到支撑位时提醒我', alert: '000300.SH price_below 4732.41' },
  { text: '跌破1500支撑时提醒我', alert: '600519.SH price_below 1500' },
  // The chart shows 2295.98 there, which is not what the share costs.
  { text: 'Tell me when it falls to its support', adjustment: 'hfq', alert: '600519.SH price_below 1976.28' },
])('"$text" sets an alert: $alert', async ({ text, adjustment, alert }) => {
  expect((await ask(text, adjustment)).alert).toBe(alert)
})

test.each(['Where is the support?', '告诉我支撑位在哪里', '告訴我沪深300的壓力', '支持線を教えて', '지지선 알려줘'])(
  '"%s" is answered, and sets no alert',
  async (text) => {
    // Only the form of a level is checked, four digits and two decimals as in 1975.42, so the
    // wording is free to differ by language.
    const { told, alert } = await ask(text)
    expect({ hasLevels: /\d{4}\.\d\d/.test(told), alert: alert.trim() }).toEqual({ hasLevels: true, alert: '' })
  },
)

test('a trend line is told with its two turns, and drawn through them', async () => {
  const { told, ops } = await ask('Draw a trend line')
  // Extra fields pass toMatchObject, but the arrays must match in length: one operation with one
  // shape through exactly these two points.
  const points = [
    { timeMs: Date.parse('2026-01-08T00:00:00+08:00'), price: 2211.69 },
    { timeMs: Date.parse('2026-03-04T00:00:00+08:00'), price: 2099.44 },
  ]
  expect(told).toContain('joins the highs at 2211.69 and 2099.44')
  expect(ops).toMatchObject([{ kind: 'draw', shapes: [{ type: 'ray', points, tone: 'resistance' }] }])
})
