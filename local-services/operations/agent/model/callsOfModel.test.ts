/*
 * Sends tool calls as a language model might write them through an agent whose model follows a
 * script, and checks the text that the model is given back. `openReader` sets up the agent with
 * stored data and returns a function that asks one question per call and picks out the last tool
 * message. Two tests go through `AGENT_TOOLS`, one with an unknown argument and one with arguments
 * that `argumentOf` builds from each schema; the others compare chosen calls with expected text.
 * The calls of one test share an agent, so what one has changed may still stand for the next.
 */
import { expect, test } from 'vitest'
import { z } from 'zod'
import {
  AgentClient,
  CHART_DISPLAY,
  chartOf,
  openAgentWithModel,
  question,
} from '#local-services/operations/agent/agent.testing.ts'
import { AGENT_TOOLS } from '#local-services/operations/agent/tools/agentTools.ts'
import { storeSomeOfEverything } from '#local-services/operations/agent/tools/member/member.testing.ts'
import type { AgentChartContext } from '#packages/core/agent/AgentChartContext.ts'

/**
 * Makes one call and gives the text of its result. `args` may be a string for arguments that are
 * no plain object, such as JSON written twice. `chart` changes the main chart for this call alone.
 */
type Read = (name: string, args: object | string, chart?: Partial<AgentChartContext>) => Promise<string>

/** Returns what a model reads of its call, beside the daily chart of a mainland share and the weekly one of Apple. */
async function openReader(ownSymbol = 'AAPL'): Promise<Read> {
  const { model, services } = await openAgentWithModel()
  const agent = new AgentClient(services, await services.register())
  await storeSomeOfEverything(agent, ownSymbol)
  const beside = chartOf(services, 'AAPL', { chartId: 'chart-1', interval: '1w' })
  return async (name, args, chart) => {
    // Made anew for each call, so that an interval or a selected range given for one doesn't stay
    // for the next.
    const context = chartOf(services, '600519.SH', chart)
    const layout = { rows: 1, cols: 2, activeChartId: 'chart-0', panes: [context, beside] }
    // The turn takes two replies: the first makes the call, and the text ends the turn once the
    // result has gone back to the model.
    model.follow({ calls: [[name, args]] }, { text: 'Fine.' })
    await agent.answer(question({ context, layout, chartDisplay: CHART_DISPLAY }))
    // The last request is the one that brought the result. Without a message of the role `tool`
    // this throws, so a call that got no result can't pass for one with an empty result.
    return model.asked.at(-1)!.body.messages.findLast(({ role }) => role === 'tool')!.content
  }
}

test('every tool refuses an argument that it does not know, and names those that exist', async () => {
  const read = await openReader()
  // Names are gathered instead of checked one by one, so that a failure shows each tool concerned.
  const silent: string[] = []
  for (const name of Object.keys(AGENT_TOOLS)) {
    // Arguments that a tool needs are left out as well, and the refusal must still speak of the
    // unknown one.
    const told = await read(name, { nonsense: 1 })
    if (!told.includes('There is no argument') || !told.includes('Those that exist')) silent.push(name)
  }
  expect(silent).toEqual([])
})

/** What a model may give in place of what a tool takes. Of other arguments, it gives those that a call needs. */
const GIVEN: Record<string, unknown> = {
  instrumentId: 'AAPL',
  instrumentIds: ['AAPL', 'BTC/USDT'],
  instrument: 'AAPL',
  interval: '1w',
  indicatorId: 'RSI',
  line: 'RSI',
  code: 'strategy("Long")\nif close > open\n    strategy.entry("L", strategy.long)',
  dataset: 'daily_basic',
  groupId: 'g',
  script: 'Mine',
  scripts: ['Mine'],
}

// In the second row, a bare code or a list in one string must lead to the full symbol, and a month
// stands where a date is expected.
test.each([
  { name: 'symbols, plain dates and nulls', symbol: 'AAPL', date: '2026-03-03', given: {} },
  {
    name: 'bare codes, names and months',
    symbol: '600526.SH',
    date: '2026-02',
    given: { instrumentId: '600526', instrumentIds: '澄岳银行 600526, BTC/USDT', instrument: '600526' },
  },
])('every tool takes $name, and does what it was asked or says what would do', async ({ symbol, date, given }) => {
  const read = await openReader(symbol)
  const wrong: string[] = []
  for (const [name, { args }] of Object.entries(AGENT_TOOLS)) {
    // The input side is what a caller may write, before defaults and transforms apply. The model's
    // own tool descriptions are made from the same side.
    const schema = z.toJSONSchema(args, { io: 'input' }) as Schema
    // The row's values are spread last and win: `instrumentId` is `600526` in the second row and
    // stays `AAPL` in the first.
    const values = argumentOf(schema, { date, values: { ...GIVEN, ...given } }) as Record<string, unknown>
    const told = await read(name, values)
    // A refusal is a sentence, not only a code.
    if (told.startsWith('{"error":') ? !told.includes(' ') : !tellsOf(told, { symbol, date }, values)) {
      wrong.push(`${name} ${JSON.stringify(values)}: ${told.slice(0, 300)}`)
    }
  }
  expect(wrong).toEqual([])
})

/**
 * The parts of a JSON schema that `argumentOf` reads. Other keywords, such as limits and patterns,
 * have no influence on the values it builds.
 */
interface Schema {
  type?: string
  format?: string
  anyOf?: Schema[]
  oneOf?: Schema[]
  const?: unknown
  enum?: unknown[]
  properties?: Record<string, Schema>
  required?: string[]
  items?: Schema
}

/**
 * What takes precedence over a value made up from the type. `date` goes to any field whose format
 * begins with `date`, unless `values` has an entry for its name.
 */
interface Written {
  date: string
  /** By the name of the argument. */
  values: Record<string, unknown>
}

/**
 * Builds a value for a schema by going down through its variants, properties and items. With the
 * date 2026-03-03, a record that needs `day` of the format `date` and may have `bars`, an integer,
 * becomes `{ day: '2026-03-03', bars: null }`. The root has an empty name, so no entry of `values`
 * can replace the whole record.
 */
function argumentOf(schema: Schema, written: Written, name = '', isNeeded = true): unknown {
  const { type, format, items, properties, required = [] } = schema
  const variants = schema.anyOf ?? schema.oneOf
  // The first variant stands for all. It keeps the name and the need, so a value given by name
  // still wins inside it.
  if (variants) return argumentOf(variants[0]!, written, name, isNeeded)
  // This comes before the check for need, so an optional argument with a known name is filled too,
  // at whatever depth it stands.
  if (written.values[name] !== undefined) return written.values[name]
  if (format?.startsWith('date')) return written.date
  // A record is walked even if it is optional; its own optional fields then become null.
  if (properties) {
    return Object.fromEntries(
      Object.entries(properties).map(([key, value]) => [key, argumentOf(value, written, key, required.includes(key))]),
    )
  }
  // Models often write null for what they leave out, and a tool has to take it so.
  if (!isNeeded) return null
  // The item inherits the name of its list, and counts as needed because a list without it would
  // be empty.
  if (type === 'array') return [argumentOf(items!, written, name)]
  // A fixed value comes first, then the first choice of an enum, then a plain value for the type.
  // Strings and schemas without a type end at `Any`.
  return schema.const ?? schema.enum?.[0] ?? { number: 1, integer: 1, boolean: true }[type!] ?? 'Any'
}

/**
 * Tells whether a result speaks of what was asked for. An argument that the tool doesn't have is
 * no condition. Given `600526`, the text must contain `600526.SH`, which shows that the code was
 * resolved; an empty table names no symbol and passes by its `totalRows: 0`. The month 2026-02 is
 * found within any day of it, such as 2026-02-25.
 */
function tellsOf(
  told: string,
  { symbol, date }: { symbol: string; date: string },
  { instrumentId, instrumentIds, interval, ...given }: Record<string, unknown>,
) {
  return (
    ((instrumentId ?? instrumentIds) === undefined || told.includes(symbol) || told.includes('totalRows: 0')) &&
    (interval === undefined || told.includes('1w')) &&
    ((given['date'] ?? given['fromDate']) === undefined || told.includes(date))
  )
}

test('a call does what it says, or is refused with what would do', async () => {
  const read = await openReader()
  // Neither shape has times. A rectangle gets two that differ, which the backreference in its
  // pattern checks, whereas a trend line is refused.
  const zone = { type: 'rectangle', points: [{ price: 1700 }, { price: 1750 }] }
  const line = { type: 'trendLine', points: [{ price: 1700 }, { price: 1750 }] }
  // A string must occur in the result, and a pattern must match it. Refusals arrive as JSON, so a
  // quotation mark inside their sentence has a backslash before it.
  const cases: [name: string, args: object, told: string | RegExp][] = [
    ['calculate_summary', { instrumentId: 'AAPL', interval: null }, /^\S.* AAPL, 1d, /],
    ['calculate_summary', { bars: 5 }, 'barCount: 5'],
    ['calculate_summary', { toDate: '2026-03-05' }, '"fromDate\\" is missing'],
    ['read_report', { instrumentId: 'Nobody' }, 'stands for no single instrument'],
    ['read_report', { interval: 'soon' }, '15m, 1h, 1d, 1w'],
    ['read_indicator', {}, '"indicatorId\\" is missing'],
    // The daily bar of a mainland share begins at midnight in Shanghai.
    ['set_chart_view', { op: 'scroll_to', from: '2026-03-03' }, String(Date.parse('2026-03-03T00:00+08:00'))],
    ['draw_on_chart', { shapes: [zone] }, /"timeMs":(\d+),"price":1700\},\{"timeMs":(?!\1)/],
    ['draw_on_chart', { shapes: [line] }, 'of a point is missing'],
    ['screen_stocks', { where: { all: [{ field: 'pctChg', value: 5 }], any: [] } }, 'not valid'],
    ['screen_stocks', { universe: { industries: ['Banks'] } }, /totalMatched: [1-9]/],
    ['screen_stocks', { universe: { industries: ['Wizards'] } }, 'no industry'],
    ['screen_stocks', { universe: { sectors: ['Banks'] } }, 'industries, concepts'],
    ['screen_stocks', { universe: { excludeSt: 'maybe' } }, 'true or false'],
    ['set_workspace', { change: { what: 'switches', switches: { showGrid: '' } } }, 'set nothing'],
    ['manage_notification', { op: 'mark_read' }, 'Give either'],
    ['manage_alert', { op: 'pause' }, '"alertIds\\" is missing'],
    ['change_settings', {}, 'theme, brightness, priceColors, chartType'],
    ['read_indicator', { indicatorId: 'Magic' }, 'no such indicator. Others are MA'],
  ]
  // The arguments are the message of a failed check, as the expected text alone wouldn't tell
  // which case it was.
  for (const [name, args, told] of cases) expect(await read(name, args), JSON.stringify(args)).toMatch(told)
})

// Covers other spellings of names, numbers, lists, dates and intervals. Case matters where it
// changes the meaning: `1M` is a month and `1m` a minute, while `1D` can only be a day.
test('a value in another form is taken when it can mean only one thing', async () => {
  const read = await openReader()
  const stocks = await read('screen_stocks', { where: { field: 'pctChg', op: '>', value: 3 } })
  // Takes a stock as a table shows it, with its name before its symbol, to give that text back as
  // an argument below. If no row matches, the destructuring of null stops the test here.
  const [, name = '', symbol = ''] = /\| ([A-Z][\w ]+) (\d{6}\.\w\w) \|/.exec(stocks)!
  // The group leaves out the suffix, so the bare six digits are what the filter by `symbols` has
  // to understand.
  const [, listed = ''] = /(\d{6})\.\w\w/.exec(await read('read_dragon_tiger_market', {}))!
  // Deviates twice from the usual shape: the type is in snake case, and a single point stands in
  // place of a list.
  const line = (price: unknown) => ({ type: 'horizontal_line', points: { price } })
  // In the patterns, `[^]*` also runs across line breaks. The `\b` after `EMA5` keeps `EMA50` from
  // passing for it.
  const cases: [name: string, args: object | string, told: string | RegExp][] = [
    ['calculate_summary', { instrumentId: `${name} ${symbol}`, bars: '5' }, /\d{6}\.\w\w, 1d, [^]*barCount: 5/],
    ['calculate_summary', { instrumentId: `${name} (${symbol})` }, symbol],
    ['calculate_summary', { instrument_id: 600519 }, '600519.SH'],
    ['calculate_summary', { bars: '5 days' }, 'bars: '],
    ['calculate_summary', JSON.stringify('{"bars":5}'), 'barCount: 5'],
    ['functions.calculate_summary', 'null', '600519.SH, 1d'],
    ['Calculate-Summary', {}, '600519.SH, 1d'],
    ['calculate_sumary', {}, 'The nearest one is calculate_summary.'],
    ['calculate_summary', { interval: '1D' }, ', 1d, '],
    ['calculate_summary', { interval: '1Q' }, ', 1q, '],
    ['calculate_summary', { interval: '60m' }, ', 1h, '],
    ['calculate_summary', { interval: '1M' }, ', 1mo, '],
    ['calculate_summary', { interval: '1m' }, ', 1m, '],
    ['calculate_summary', { interval: 'W' }, ', 1w, '],
    // No month has this number.
    ['calculate_summary', { fromDate: '25.02.2026', toDate: '02/25/2026' }, ', 1d, 2026-02-25\n'],
    ['read_resonance_score', { timeframes: 'daily' }, '1d'],
    ['read_market_overview', { market: 'us' }, 'US'],
    ['change_watchlist', { op: 'Add', instrumentIds: 'AAPL' }, '"displaySymbol":"AAPL"'],
    ['draw_on_chart', { shapes: JSON.stringify([line(1700)]) }, '"price":1700'],
    ['draw_on_chart', { shapes: line('1,700') }, '"price":1700'],
    ['set_chart_indicator', { op: 'open', indicatorId: 'RSI', params: { period: '21' } }, '"period":21'],
    ['read_indicator', { indicatorId: 'EMA', params: '{"periods":["50"]}' }, 'EMA50'],
    ['read_indicator', { indicatorId: 'EMA', params: { period: 50 } }, 'EMA50'],
    ['read_indicator', { indicator_id: 'EMA(50)', symbol: 'AAPL', timeframe: '1w' }, /AAPL, 1w[^]*EMA50/],
    ['read_indicator', { indicatorId: 'MACD 6, 13, 5' }, /fast: 6\s+slow: 13\s+signal: 5/],
    ['set_workspace', { what: 'grid', grid: '2x2' }, '"layout":"2x2"'],
    ['draw_on_chart', { shapes: { type: 'horizontalLine', price: 1700 } }, '"price":1700'],
    ['set_chart_indicator', { op: 'open', indicatorId: 'RSI', color: 'red' }, /"colors":\["#\w{6}"\]/],
    ['set_chart_indicator', { op: 'open', indicatorId: 'Bollinger Bands' }, '"indicatorId":"BOLL"'],
    ['set_chart_indicator', { op: 'open', indicatorId: 'RSI14' }, '"period":14'],
    ['set_chart_indicator', { op: 'open', indicatorId: 'EMA', params: { periods: '50' } }, '"periods":[50]'],
    ...['5,200', '[5, 200]', ['5,200'], [5, '200']].map((periods): [string, object, string] => [
      'set_chart_indicator',
      { op: 'open', indicatorId: 'MA', params: { periods } },
      '"periods":[5,200]',
    ]),
    ['set_chart_indicator', { op: 'open', indicatorId: 'ema', params: { period: '5, 200' } }, '"periods":[5,200]'],
    ['read_indicator', { indicatorId: 'EMA', params: { periods: '5,200' } }, /EMA5\b[^]*EMA200/],
    ['read_resonance_score', { timeframes: '1d, weekly' }, /Daily[^]*Weekly/],
    ['read_dragon_tiger_market', { symbols: listed }, RegExp(`totalRows: 1\n[^]*${listed}`)],
    ['change_watchlist', { op: 'add', instrumentIds: `AAPL, ${name} ${symbol}` }, RegExp(`"AAPL"[^]*"${symbol}"`)],
    ['find_instruments', { names: '600519, AAPL' }, /"600519.SH"[^]*"AAPL"/],
    ['calculate_summary', { fromDate: '2025-12', toDate: '2025' }, ', 1d, 2025-12-01 to 2025-12-31\n'],
    ['set_chart_indicator', { op: 'open', indicatorId: 'RSI', style: { lineVisibility: 'true' } }, '[true]'],
    ['change_settings', { priceColors: { up: '#F00', down: 'green' } }, /"up":"#FF0000","down":"#\w{6}"/],
    ['set_workspace', { change: { what: 'Settings', settings: { verticalScale: '1.5' } } }, '"verticalScale":1.5'],
    [
      'set_research_tool',
      { op: 'configure', tool: 'SMC', params: { swingLength: '20', showFVG: 'off' } },
      '20,"showFVG":false',
    ],
    ['create_price_alert', { instrumentId: ['AAPL'], price: '$9,000', direction: '', repeat: 1 }, '"price":9000'],
    ['screen_stocks', { where: { all: { field: 'PctChg', op: '>', value: '3' } } }, /totalMatched: [1-9]/],
    ['screen_stocks', { where: { field: 'industry', value: 'Banks' } }, /totalMatched: [1-9]/],
    [
      'screen_stocks',
      { where: [{ field: 'pctChg', value: 0 }], universe: { industries: 'Banks' } },
      /totalMatched: [1-9]/,
    ],
  ]
  for (const [tool, args, told] of cases) expect(await read(tool, args), JSON.stringify([tool, args])).toMatch(told)
  // All six mean one day, even the one in UTC: its midnight is 08:00 in Shanghai, within the same
  // daily bar.
  for (const date of ['2026/03/03', '20260303', 'Mar 3, 2026', '2026-03-03T00:00:00Z', '2026年3月3日', 20_260_303]) {
    const told = await read('calculate_summary', { fromDate: date, toDate: date })
    // The line break right after the date shows that the range is a single day, since a longer one
    // goes on with `to`.
    expect(told, String(date)).toContain(', 1d, 2026-03-03\n')
    const view = await read('set_chart_view', { op: 'scroll_to', from: date })
    expect(view, String(date)).toContain(`"barMs":${Date.parse('2026-03-03T00:00+08:00')}`)
  }
  // A year opens with its first day as a start and closes with its last as an end. Here one is a
  // number and the other a string.
  const year = await read('set_chart_view', { op: 'zoom_range', from: 2025, to: '2025' })
  const [fromMs, toMs] = ['2025-01-01', '2025-12-31'].map((date) => Date.parse(`${date}T00:00+08:00`))
  expect(year).toContain(`"fromMs":${fromMs},"toMs":${toMs}`)
  // A time in seconds has to be told from one in milliseconds: 1772467200 must come back as
  // 1772467200000. The same argument has taken 2025 as a year and 20260303 as a day.
  const seconds = Date.parse('2026-03-03T00:00+08:00') / 1000
  expect(await read('set_chart_view', { op: 'scroll_to', from: seconds })).toContain(`"barMs":${seconds}000`)
})

test('a model reads the names, dates and units that the answer shows', async () => {
  const read = await openReader()
  const told = {
    stocks: await read('screen_stocks', { where: { field: 'pctChg', op: '>', value: 0 } }),
    quote: await read('read_realtime_quote', { instrumentIds: ['AAPL'] }),
    band: await read('read_indicator', { indicatorId: 'BOLL' }),
    patterns: await read('read_trend_line', { instrumentId: 'AAPL', interval: '1w' }),
    bars: await read('calculate_summary', { fromDate: '2026-03-02', toDate: '2026-03-04' }),
  }
  // The plus sign can be demanded because the filter lets through nothing but gains.
  expect(told.stocks).toMatch(/\| [A-Z][a-z]+ [A-Z][a-z]+ \d{6}\.\w\w \| [\d.,]+ \| \+[\d.]+% \|/)
  expect(told.stocks).not.toContain('cn.stock.')
  // As the head of the chart shows them.
  expect(told.quote).toMatch(/change: [+-][\d.]+\n[^]*previousClose: [\d.]+\n/)
  // A row gives the line's value, then the signed distance from it, first as a price and then in
  // percent.
  expect(told.band).toMatch(/priceFromLines:\n[^]*\| Upper \| [\d.]+ \| [+-][\d.]+ \| [+-][\d.]+% \|/)
  expect(told.quote).toMatch(/Turnover \| [\d.]+[MB]/)
  expect(told.patterns).toMatch(/^\S.* AAPL, 1w/)
  expect(told.bars).toMatch(/^\S.*, 1d, 2026-03-02 to 2026-03-04\n/)
  // A coin's day ends at midnight, when the next one begins.
  const coin = { instrumentId: 'BTC/USDT' }
  // The day of the latest bar is read from the heading of one tool, and another tool must name the
  // same one.
  const [, day] = /1d, .* to (\S+)/.exec(await read('calculate_summary', coin))!
  expect(await read('analyze_structure', { ...coin, primary: '1d' })).toContain(`latestBar: ${day}\n`)
  // What only the program uses would take the room of figures.
  expect(Object.values(told).join('\n')).not.toMatch(/\b\d{13}\b|ref-\d|retrievedAt/)
})

test('a bar has the same name in results and in calls as on the chart', async () => {
  const read = await openReader()
  // Mainland charts name an intraday bar by its close.
  const [opening, next] = [Date.parse('2026-03-03T10:30+08:00'), Date.parse('2026-03-03T10:45+08:00')]
  // The range holds opening times, 10:30 and 10:45, while the result must name the same bars by
  // their closes, 10:45 and 11:00.
  const chosen = { interval: '15m', selectedRange: { fromMs: opening, toMs: next } }
  expect(await read('calculate_summary', {}, chosen)).toContain(
    '15m, 2026-03-03T10:45:00+08:00 to 2026-03-03T11:00:00+08:00',
  )
  // The last member is the opening of the bar that must be found. A close of 10:45 leads to 10:30,
  // and a bare date to the day's first bar at 09:30. 2026-03-04 is a Wednesday, so its week opens
  // on Monday the 2nd. The last case names the chart beside, which is weekly and opens at midnight
  // UTC, whatever interval the main chart has.
  const cases: [interval: string, args: object, opening: string][] = [
    ['15m', { from: '2026-03-03T10:45:00+08:00' }, '2026-03-03T10:30+08:00'],
    ['15m', { from: '2026-03-03 13:15' }, '2026-03-03T13:00+08:00'],
    ['15m', { from: '2026-03-03' }, '2026-03-03T09:30+08:00'],
    ['1d', { from: '2026-03-03T15:00:00+08:00' }, '2026-03-03T00:00+08:00'],
    ['1w', { from: '2026-03-04' }, '2026-03-02T00:00+08:00'],
    ['1mo', { from: '2026-03-04' }, '2026-03-01T00:00+08:00'],
    ['15m', { from: '2026-03-04', chartId: 'chart-1' }, '2026-03-02T00:00Z'],
  ]
  for (const [interval, args, expected] of cases) {
    const told = await read('set_chart_view', { op: 'scroll_to', ...args }, { interval })
    expect(told, JSON.stringify([interval, args])).toContain(`"barMs":${Date.parse(expected)}`)
  }
})
