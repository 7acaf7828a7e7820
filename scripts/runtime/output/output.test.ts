/*
 * Checks how script results reach the chart, how a backtest's window cuts the bars, and how the
 * title in a script's declaration is read and rewritten. The chart cases run real script code on
 * sample bars and look at the converted output, so they also depend on the engine. The window and
 * title cases are tables, in which each row holds an input and what must come of it.
 */
import { describe, expect, test } from 'vitest'
import { runScript } from '#pine/samples/runScript.testing.ts'
import { SAMPLE_CHARTS } from '#pine/samples/sampleCharts.testing.ts'
import { clipCandlesToBacktestRange, type BacktestRange } from './clipCandlesToBacktestRange.ts'
import {
  convertScriptResultToChartOutput,
  mergeScriptChartOutputs,
  pickKnownIndicatorType,
} from './convertScriptResultToChartOutput.ts'
import { readScriptDeclarationTitle, replaceScriptDeclarationTitle } from '#pine/reading/declarationTitle.ts'

/**
 * The default id contains a space, so the expected panel keys also show that ids are encoded.
 */
const convert = (code: string, id = 'my script') => convertScriptResultToChartOutput(runScript(code), id)

describe('outputs on the chart', () => {
  test('a script that is no overlay gets one sub-panel, but for what it forces onto the price', () => {
    const output = convert(
      'indicator("T")\na = plot(close, "RSI 14")\nb = hline(70)\nfill(a, b)\nplot(open, force_overlay = true)',
    )
    // The fill must carry the very ids of the converted plot and hline, since the chart joins them
    // by id. The forced plot is on panel 0 and therefore adds no sub-panel.
    expect(output).toMatchObject({
      overlayPlots: [{ panel: 0 }],
      subPanelResults: [{ type: 'Script_my%20script_P1', title: 'T', result: { type: 'RSI' } }],
      hlines: [{ panel: 1, scriptSubPanelKey: 'Script_my%20script_P1' }],
      fills: [{ plot1Id: output.subPanelPlots[0]!.plot.id, plot2Id: output.hlines[0]!.id }],
    })
  })

  test('shapes alone open a sub-panel too', () => {
    const [panel] = convert('indicator("Marks")\nplotshape(close > open, "Up")').subPanelResults
    expect(panel!.title).toBe('Marks')
    // The shape has no price of its own, so its series is 1 where the bar closed above its open
    // and NaN elsewhere.
    expect([...panel!.result.values['Up']!]).toEqual([1, 1, NaN, 1, NaN, 1])
  })

  test('every plot keeps its series and its place, whatever its title', () => {
    const { subPanelResults } = convert(
      'plot(1, "__proto__")\nplot(2, "A")\nplot(3, "20")\nplot(4, "constructor")\nplot(5, "A", color.red)',
    )
    // "20" would move to the front of the record as a key, and the second "A" would overwrite the
    // first. Both are therefore named after their place, 3 and 5.
    expect(Object.keys(subPanelResults[0]!.result.values)).toEqual([
      '__proto__',
      'A',
      'Plot#3',
      'constructor',
      'Plot#5',
    ])
  })

  test('of two scripts, the later one’s bar colour wins where it has one', () => {
    const merged = mergeScriptChartOutputs([
      convert('barcolor(#111111)\nplot(1)', 'a'),
      convert('barcolor(bar_index == 1 ? #222222 : na)\nplot(2)', 'b'),
    ])
    // The second script colours only bar 1. Its `na` on the other bars lets the first script's
    // colour through.
    expect(merged.barcolors!.slice(0, 3)).toEqual(['#111111', '#222222', '#111111'])
    // Both scripts use panel 1, and only the script's id in the key keeps the two apart.
    expect(merged.subPanelResults.map(({ type }) => type)).toEqual(['Script_a_P1', 'Script_b_P1'])
  })

  // "Smash" contains the letters of "MA" but not as a word, and the empty title must not match
  // anything.
  test.each([
    [['Signal', ' macd line '], 'MACD'],
    [['Smash', ''], null],
  ])('the indicator type of %j', (titles, type) => expect(pickKnownIndicatorType(titles)).toBe(type))
})

// The sample's day bars begin at midnight in Shanghai, on 4 to 8 and on 11 March.
test.each<[Partial<BacktestRange>, offset: number, length: number, clamped: boolean]>([
  [{ startDate: '2024-03-05', endDate: '2024-03-07' }, 1, 3, false],
  [{ startDate: '2024-03-09', endDate: '2024-03-10' }, 0, 0, false],
  [{ startDate: '2023-01-01', endDate: '2023-01-02' }, 0, 2, true],
  [{ startDate: '2025-01-01', endDate: '2025-01-04' }, 4, 2, true],
  [{ startDate: '2024-03-07', endDate: '2024-03-05' }, 0, 6, false],
  [{ startDate: 'soon', endDate: '2024-03-05', timeframe: '1h' }, 0, 6, false],
  [{ startDate: '2024-03-05', endDate: '2024-03-05', timeframe: '1h', candles: SAMPLE_CHARTS.hours.bars }, 4, 2, false],
])('the backtest window %#', (range, chartBarOffset, length, clamped) => {
  const symbol = { code: '600519', name: '', market: 'SH', type: 'stock' } as const
  // The row is spread last, so it can replace the day bars and the timeframe.
  const clipped = clipCandlesToBacktestRange({ candles: SAMPLE_CHARTS.days.bars, symbol, timeframe: '1d', ...range })
  // A window outside the bars keeps its length when moved. Two days of 2023 become 4 and 5 March,
  // offset 0. Four days of 2025 end at the start of 11 March and so begin 1 ms after 7 March does,
  // which leaves 8 and 11 March, offset 4.
  expect(clipped).toMatchObject({ chartBarOffset, btCandles: { length }, clamped })
})

// The first title looks like a replacement pattern of `String.replace` and must arrive literally.
// The others cover single quotes, which need escaping, a bracket inside an earlier string, and a
// declaration within a comment.
test.each([
  ['indicator("Old", overlay = true)', '$& $1', 'indicator("$& $1", overlay = true)'],
  ["x = 1\nstrategy( title = 'Old')", "It's", "x = 1\nstrategy( title = 'It\\'s')"],
  ['library("Old")', 'New', 'library("New")'],
  [
    'indicator(overlay = (true), shorttitle = "A)", title = "Old")',
    'New',
    'indicator(overlay = (true), shorttitle = "A)", title = "New")',
  ],
  ['// @indicator("Old")\nindicator("Other")', 'New', '// @indicator("New")\nindicator("Other")'],
])('the title of %j', (code, title, rewritten) => {
  expect(readScriptDeclarationTitle(code)).toBe('Old')
  expect(replaceScriptDeclarationTitle(code, title)).toBe(rewritten)
})

test.each(["Bob's average", 'The "fast" one', String.raw`C:\Users`])(
  'the title %j is read back and replaced whole',
  (title) => {
    const code = replaceScriptDeclarationTitle('indicator("Old", overlay = true)', title)
    expect(readScriptDeclarationTitle(code)).toBe(title)
    // The second replacement shows that an escaped quote or backslash isn't taken for the title's
    // end, which would leave a remnant behind.
    expect(replaceScriptDeclarationTitle(code, 'New')).toBe('indicator("New", overlay = true)')
  },
)
