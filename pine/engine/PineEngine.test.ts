/*
 * Runs small scripts through the engine and checks what comes out at each stage: the issues found
 * on reading, the metadata of the declaration, the effect of the run's options, and the summaries
 * made from a result. Most tests go through `runScript`; those that need particular bars, the tree
 * or the interpreter call `testEngine` itself. Many cases sit right at a limit or a fallback, so
 * their numbers matter.
 */
import { describe, expect, test, vi } from 'vitest'
import { createBarColumns } from '#packages/core/bars/BarColumns.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { emptyScriptResult } from '#packages/core/scripts/PineScriptResult.ts'
import type { PineStrategyCommand } from '#packages/core/scripts/PineStrategyCommand.ts'
import type { PineExecuteOptions } from '#pine/PineExecuteOptions.ts'
import { printResult } from '#pine/samples/printResult.testing.ts'
import { runScript, testEngine } from '#pine/samples/runScript.testing.ts'
import { barsOf, SAMPLE_CHARTS } from '#pine/samples/sampleCharts.testing.ts'
import { buildStrategyStandardOutput } from './resultSummaries.ts'

describe('reading a script', () => {
  // `na(close > open)` passes without a version line and is refused under version 6. The last row
  // also begins with a byte order mark, which must not shift the reported position.
  test.each([
    { source: 'plot(close)', issues: [] },
    { source: 'x = na(close > open)', issues: [] },
    { source: ' \n', issues: [{ message: '脚本内容不能为空', line: 1, column: 1, type: 'parse' }] },
    {
      source: 'x =',
      issues: [
        {
          message: 'Expected expression after = at 1:1',
          line: 1,
          column: 1,
          type: 'parse',
          hint: '请在同一行开始写，只在运算符或逗号之后换行',
        },
      ],
    },
    {
      source: 'for i = 0 to',
      issues: [
        {
          message: 'Expected end expression in for at 1:1',
          line: 1,
          column: 1,
          type: 'parse',
          hint: '检查是否缺少闭合括号或引号',
        },
      ],
    },
    {
      source: '\uFEFF//@version=6\nx = na(close > open)',
      issues: [{ message: expect.stringContaining('不接受 bool 参数'), line: 2, column: 7, type: 'parse' }],
    },
  ])('validating $source', ({ source, issues }) => {
    expect(testEngine.validate(source)).toEqual(issues)
  })

  test('a blank line on top moves the lines of errors, although the tree is cached', () => {
    const source = 'for i = 0 to 1 by 0\n    x = 1'
    // The step of 0 fails only when the loop runs, so the line must come out right for each text.
    // Blank lines at the end do not even make a new tree: `toBe` asks for the same object.
    expect([source, `\n${source}`].map((text) => runScript(text).errors[0]?.line)).toEqual([1, 2])
    expect(testEngine.getCachedAst(`${source}\n\n`)).toBe(testEngine.getCachedAst(source))
  })

  test('a syntax error is the only content of the result', () => {
    // The valid `plot(close)` before the broken line leaves no trace, since nothing runs until the
    // whole script parses.
    expect(printResult(runScript('plot(close)\nx ='))).toEqual(['failure 2:1: Expected expression after = at 2:1'])
  })

  test('formatting trims lines and empty space, and leaves indentation alone', () => {
    // Three blank lines in the middle shrink to one, those at the start vanish, and the text ends
    // in a single line break.
    expect(testEngine.formatCode('\n\nif a  \n\n\n\n    b\t\n\n')).toBe('if a\n\n    b\n')
  })
})

describe('the declaration', () => {
  // Mixes literals with computed arguments, and adds values of a wrong type or range, to show
  // which of them reach the metadata.
  const STRATEGY = `strategy("Long" + " name", "L", true, initial_capital = 10 * 1000, commission_value = 0.5,
     default_qty_type = strategy.percent_of_equity, default_qty_value = 25, slippage = "wide", margin_long = -5,
     currency = currency.USD, close_entries_rule = "FIFO")`
  // What both ways of reading agree on. The commission of 0.5 percent is stored as the fraction
  // 0.005, and the negative margin is passed on as it stands.
  const common = {
    kind: 'strategy',
    shorttitle: 'L',
    overlay: false,
    language: 'pine',
    commission: 0.005,
    commissionType: 'percent',
    defaultQty: 25,
    defaultQtyValue: 25,
    marginLong: -5,
    unsupportedParams: ['currency'],
  }

  test('an editor sees its literals', () => {
    // Nothing is computed here: the joined title falls back to the default, and `10 * 1000` gives
    // no initial capital. `toEqual` would also report a slippage taken from "wide".
    expect(testEngine.extractMeta(STRATEGY)).toEqual({
      ...common,
      title: 'Pine Script',
      defaultQtyType: 'percent_of_equity',
    })
  })

  test('a run computes its arguments', () => {
    expect(runScript(STRATEGY).meta).toMatchObject({ ...common, title: 'Long name', initialCapital: 10_000 })
  })

  test('a commission in cash is an amount', () => {
    const meta = testEngine.extractMeta(
      'strategy("S", commission_type = strategy.commission.cash_per_order, commission_value = 5)',
    )
    // The 5 stays 5; only a percentage is divided by 100.
    expect(meta).toMatchObject({ commission: 5, commissionType: 'cash_per_order' })
  })

  test('only the first one counts', () => {
    const { meta, logs } = runScript('indicator("A", overlay = true)\nstrategy("B")')
    expect(meta).toMatchObject({ kind: 'indicator', title: 'A', overlay: true })
    expect(logs).toEqual([{ level: 'warn', barIndex: 0, message: expect.stringContaining('后续声明已被忽略') }])
  })

  test('a script that does not parse has the defaults', () => {
    // Keeps the expected warning out of the test output, and lets the test count it.
    const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
    expect(testEngine.extractMeta('x =')).toEqual({
      kind: 'indicator',
      title: 'Pine Script',
      overlay: false,
      language: 'pine',
    })
    expect(warn).toHaveBeenCalledOnce()
    warn.mockRestore()
  })
})

describe('the options of a run', () => {
  // Rows without a timeframe infer it from the gap between two bars. A gap of 17 hours (1020
  // minutes) is still intraday, 18 hours make a day, five days a week, and half a minute is raised
  // to one minute.
  test.each([
    { timeframe: '1mo', period: 'M', multiplier: 1, isIntraday: false },
    { timeframe: 'custom_2H', period: '120', multiplier: 120, isIntraday: true },
    { timeframe: '15x', period: '15x', multiplier: 15, isIntraday: true },
    { gapMinutes: 0.5, period: '1', multiplier: 1, isIntraday: true },
    { gapMinutes: 1020, period: '1020', multiplier: 1020, isIntraday: true },
    { gapMinutes: 1080, period: 'D', multiplier: 1, isIntraday: false },
    { gapMinutes: 7200, period: 'W', multiplier: 1, isIntraday: false },
  ])('the timeframe is $period', ({ timeframe, gapMinutes = 1, period, multiplier, isIntraday }) => {
    // Plotted values are numbers, so the period, a text, travels as the title of a plot, and the
    // boolean arrives as 0 or 1.
    const source = `plot(timeframe.multiplier, timeframe.period)\nplot(timeframe.isintraday, "intraday")`
    const { plots } = testEngine.execute(source, barsOf([1, 2], [0, gapMinutes * MINUTE_MS]), { timeframe })
    expect(plots.map(({ title, values }) => [title, values[0]])).toEqual([
      [period, multiplier],
      ['intraday', Number(isIntraday)],
    ])
  })

  // Only the length is overwritten and the columns stay empty, so that the limits can be tested
  // without filling hundreds of thousands of bars.
  const series = (length: number) => ({ bars: { ...createBarColumns(0), length } })
  const shared = series(300_000)
  // One more than half the limit, so that two lists make 100,002.
  const points = Array.from({ length: 50_001 }, () => ({ annDate: '20240101', value: 1 }))

  // In the third row 200,000 reserved bars and 300,000 shared ones come to exactly 500,000, which
  // is allowed: a series under two keys counts once. Two different series in the fourth exceed the
  // limit by one.
  test.each<[PineExecuteOptions, string | undefined]>([
    [{ auxiliaryBarReservation: 2.5 }, '附属 K 线预算占用无效'],
    [{ auxiliaryBarReservation: 500_001 }, '附属 K 线超过上限 500000（请求 500001）'],
    [{ auxiliaryBarReservation: 200_000, lowerTimeframeCandles: { 5: shared, 15: shared } }, undefined],
    [{ lowerTimeframeCandles: { 5: shared, 15: series(200_001) } }, '附属 K 线超过上限 500000（请求 500001）'],
    [{ financialData: { A: points, B: points } }, '财务数据点超过上限 100000（请求 100002）'],
  ])('auxiliary data, case %#', (options, message) => {
    expect(runScript('plot(close)', options).errors[0]?.message).toBe(message)
  })

  test('the host is asked once for each symbol, also for one that it does not know', () => {
    const getCrossSymbolCandles = vi.fn((symbol: string) => (symbol === 'none' ? undefined : series(300_000)))
    const { auxiliary } = testEngine.createInterpreter('x = 1', barsOf([1]), { getCrossSymbolCandles }).run
    // Case and surrounding spaces do not make a new symbol, so four requests ask the host twice.
    // That `none` is unknown must be remembered as well.
    for (const symbol of [' aapl ', 'AAPL', 'none', 'NONE']) auxiliary.getCrossSymbolCandles(symbol, 'D')
    expect(getCrossSymbolCandles).toHaveBeenCalledTimes(2)
    // The 300,000 bars of the first symbol still count, so a second series of that size makes
    // 600,000.
    expect(() => auxiliary.getCrossSymbolCandles('MSFT', 'D')).toThrow('附属 K 线超过上限 500000（请求 600000）')
  })

  test('without a resolver not even a shipped library is loaded', () => {
    const source = 'import someone/MathUtils/1 as m\nplot(m.lerp(0, 10, 0.25))'
    const run = (options: PineExecuteOptions) => printResult(runScript(source, options, SAMPLE_CHARTS.oneDay))
    expect(run({})).toEqual(['plot Plot: na', 'warn 0: 函数未定义: m.lerp'])
    // A resolver that finds nothing is enough to let the shipped library in: a quarter of the way
    // from 0 to 10 is 2.5.
    expect(run({ resolveImport: () => undefined })[0]).toBe('plot Plot: 2.5')
  })

  test('a script that assigns a price leaves the bars alone', () => {
    const bars = barsOf([1, 2, 3])
    const { plots } = testEngine.execute('close := close * 2\nplot(close + close[1])', bars)
    // The script sees its doubled closes 2, 4 and 6, also through `close[1]`: 4 + 2 = 6 and 6 + 4
    // = 10. The first bar has no earlier close.
    expect({ plotted: [...plots[0]!.values], closes: [...bars.close] }).toEqual({
      plotted: [NaN, 6, 10],
      closes: [1, 2, 3],
    })
  })
})

describe('summaries', () => {
  test('signals are the plots that sound like one, and the shapes on the last bar', () => {
    const { aiFeatures } = runScript(`plot(true, "Buy Signal")\nplot(na, "Sell")\nplot(close, "Close")
plotshape(barstate.islast, style = shape.flag)\nplotshape(barstate.isfirst, style = shape.square)`)
    // "Close" does not sound like a signal, and the square appears on the first bar only, so both
    // are missing. An na value counts as 0.
    expect(aiFeatures).toEqual({ 'script_buy signal': 1, script_sell: 0, script_shape_flag: 1 })
  })

  test('the latest 50 commands count, and cancellations among them give no signal', () => {
    // These are 51 commands, one more than the summary looks at, so the first entry drops out. The
    // 48 cancellations are part of the count of 50 but not of the signals.
    const strategyCommands: PineStrategyCommand[] = [
      { kind: 'entry', barIndex: 0, id: 'too old', direction: 'long' },
      ...Array.from({ length: 48 }, () => ({ kind: 'cancel', barIndex: 1, id: 'L' }) as const),
      { kind: 'entry', barIndex: 2, id: 'S', direction: 'short', qty: 3 },
      { kind: 'exit', barIndex: 3, fromId: 'S', loss: 5 },
    ]
    expect(buildStrategyStandardOutput({ ...emptyScriptResult(), strategyCommands })).toEqual({
      lastSignalsCount: 50,
      signals: [
        { barIndex: 2, type: 'entry', direction: 'short', id: 'S' },
        { barIndex: 3, type: 'exit', fromId: 'S' },
      ],
    })
  })
})
