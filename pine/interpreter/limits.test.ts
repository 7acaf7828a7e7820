// Scripts that try to use up the worker. Each must end with the message of its limit.
import { expect, test } from 'vitest'
import { createBarColumns } from '#packages/core/bars/BarColumns.ts'
import { PineEngine } from '#pine/engine/PineEngine.ts'
import { MAX_INPUT_BARS } from '#pine/limits.ts'
import { printResult } from '#pine/samples/printResult.testing.ts'
import { runScript, testEngine } from '#pine/samples/runScript.testing.ts'
import { barsOf, SAMPLE_CHARTS } from '#pine/samples/sampleCharts.testing.ts'

const lines = (count: number, line: (index: number) => string) =>
  Array.from({ length: count }, (_, i) => line(i)).join('\n')
/**
 * Each of the 30 functions calls the next one twice, so f0 leads to 2^30, over a billion, calls of
 * f30 from a few short lines. The nesting is only 31 calls deep, well below the limit of 200, so
 * the series cells have to run out instead.
 */
const doublingCalls = (last: string) =>
  `${lines(30, (i) => `f${i}() => f${i + 1}() + f${i + 1}()`)}\nf30() => ${last}\nf0()`

// The sizes are picked so that one limit is met before the others. "ab" reaches 2^17 = 131072
// characters at its 16th doubling, while joins of 2000 characters stay small and use up the total
// of 100000000 after about 50000 passes, long before the loop limit. An array of 1e9 breaks the
// shared cell limit; one of 100001 fits there but is one element too long for a single array.
test.each([
  { name: 'an endless while', source: 'while true\n    x = 1', message: 'while 循环超过最大迭代次数 1000000' },
  { name: 'an endless for', source: 'for i = 0 to 1e300\n    x = 1', message: 'for 循环超过最大迭代次数 1000000' },
  {
    name: 'a function that calls itself',
    source: 'f(x) => f(x) + f(x)\nf(1)',
    message: 'Maximum call stack depth exceeded (200)',
  },
  {
    name: 'a field that makes its own type',
    source: 'type Node\n    Node next = Node.new()\nNode.new()',
    message: 'Maximum call stack depth exceeded (200)',
  },
  { name: 'calls that double', source: doublingCalls('1'), message: '运行时序列超过上限 30000000 单元格' },
  {
    name: 'averages that double',
    source: doublingCalls('ta.sma(close, 2)'),
    message: '运行时序列超过上限 30000000 单元格',
  },
  {
    name: 'a text that doubles',
    source: 's = "ab"\nwhile true\n    s += s',
    message: '运行时字符串超过单值上限 100000 字符（字符串拼接 请求 131072）',
  },
  {
    name: 'many texts',
    source: `s = "${'a'.repeat(1000)}"\nwhile true\n    t = s + s`,
    message: '运行时字符串累计超过上限 100000000 字符（触发类型 字符串拼接）',
  },
  {
    name: 'a huge array',
    source: 'type Point\n    float x\narray.new<Point>(1e9)',
    message: 'Runtime collections exceed aggregate limit 50000000 cells (array.new)',
  },
  {
    name: 'a long array',
    source: 'type Point\n    float x\narray.new<Point>(100001)',
    message: '集合元素超过上限 100000（请求 100001）',
  },
  {
    name: 'a title of lists that double',
    source: `a = [1]\n${lines(40, () => 'a := [a, a]')}\nplot(1, a)`,
    message: '运行时字符串超过单值上限 100000 字符',
  },
  { name: 'a break outside every loop', source: 'break', message: 'break 不在循环内' },
])('$name', ({ source, message }) => {
  // The message may carry a bar prefix, so only a part of it is compared. A run without errors
  // yields undefined here and fails too.
  expect(runScript(source, {}, SAMPLE_CHARTS.oneDay).errors.at(-1)?.message).toContain(message)
})

test.each([
  { name: 'a long sum', source: `plot(${Array(990).fill('close').join(' + ')})`, plot: 9900 },
  {
    name: 'a long chain of calls',
    source: `${lines(199, (i) => `f${i}() => f${i + 1}() + 1`)}\nf199() => 0\nplot(f0())`,
    plot: 199,
  },
  {
    name: 'a ring of objects that is copied',
    source:
      'type Node\n    Node next\n    float x\na = Node.new(na, 1)\na.next := a\nb = a.copy()\na.x := 2\nplot(b.next.next.x)',
    plot: 1,
  },
])('$name runs', ({ source, plot }) => {
  expect(printResult(runScript(source, {}, SAMPLE_CHARTS.oneDay))).toEqual([`plot Plot: ${plot}`])
})

// The plot stands before the failing call, so both bars keep their values, and each bar adds one
// error.
test('deep expressions within deep calls fail their bar, not the run', () => {
  const source = `plot(close)\nf(x) => ${'-'.repeat(400)}f(x)\nf(1)`
  const { plots, errors } = runScript(source, {}, SAMPLE_CHARTS.twoDays)
  expect({ values: [...plots[0]!.values], errorCount: errors.length }).toEqual({ values: [10, 12], errorCount: 2 })
})

test('only the first ten failures are recorded', () => {
  const { errors } = testEngine.execute('break', barsOf(Array(20).fill(1)))
  // All 20 bars fail. Slicing from index 8 would show a third entry if an eleventh failure were
  // recorded.
  expect(errors.map(({ message }) => message.split(']')[0]).slice(8)).toEqual(['[bar 8', '[bar 9'])
})

// The limit itself is still allowed. One bar more refuses the whole input, so not even the plot is
// left, whereas no bars at all is no error.
test.each([
  { barCount: 0, plotCount: 0, errors: [] },
  { barCount: MAX_INPUT_BARS, plotCount: 1, errors: [] },
  { barCount: MAX_INPUT_BARS + 1, plotCount: 0, errors: ['输入 K 线超过上限 100000（请求 100001）'] },
])('$barCount bars', ({ barCount, plotCount, errors }) => {
  const result = testEngine.execute('indicator("A")\nplot(ta.sma(close, 2) + close[1])', createBarColumns(barCount))
  expect({ barCount, plotCount: result.plots.length, errors: result.errors.map(({ message }) => message) }).toEqual({
    barCount,
    plotCount,
    errors,
  })
})

test('outputs beyond their budget are dropped with one report, and the run goes on', () => {
  const source = `if bar_index < 2\n${lines(35, (i) => `    plot(${i}, "${i}")`)}`
  const { plots, errors } = testEngine.execute(source, createBarColumns(MAX_INPUT_BARS))
  // With 100000 bars, 33 plots fit into 10000000 cells, which means roughly three cells per bar
  // for a plot. The script plots on two bars, yet the report comes once.
  expect(plots).toHaveLength(33)
  expect(errors).toEqual([{ message: '渲染输出超过上限 10000000 单元格（触发类型 plot）', type: 'runtime' }])
})

// A table takes 100 x 100 = 10000 from the output budget, which would add up to 2000000 over 200
// bars if nothing were given back.
test('a large table may be made anew on every bar', () => {
  const source = 'indicator("T")\nt = table.new(position.top_right, 100, 100)\nt.cell(0, 0, "x")'
  const { tables, errors } = testEngine.execute(source, barsOf(Array(200).fill(1)))
  expect({ tableCount: tables.length, errors }).toEqual({ tableCount: 1, errors: [] })
})

test('plots after the hundredth are left out, with a warning on each bar', () => {
  const { plots, logs } = runScript(
    lines(102, () => 'plot(close)'),
    {},
    SAMPLE_CHARTS.twoDays,
  )
  expect(plots).toHaveLength(100)
  // Two plots are surplus on each of the two bars, but a bar warns once, so there are two entries
  // and not four.
  expect(logs).toEqual(Array(2).fill({ level: 'warn', message: 'plot 输出已达上限 100，多余的将被忽略' }))
})

test.each([
  {
    name: 'a later bar ends the run',
    chart: SAMPLE_CHARTS.twoDays,
    error: { message: '脚本执行超时', type: 'runtime' },
  },
  {
    name: 'on the last bar the result is kept',
    chart: SAMPLE_CHARTS.oneDay,
    error: { message: '[bar 0] 脚本执行超时', line: 1, column: 1, type: 'timeout' },
  },
])('when time runs out, $name', ({ chart, error }) => {
  // Time moves only when the engine reads the clock, so the timeout comes after a few readings,
  // whatever the speed of the machine.
  let nowMs = 0
  const engine = new PineEngine({ clock: () => (nowMs += 500) })
  expect(engine.execute('while true\n    x = 1', chart.bars).errors).toEqual([error])
})

test("the broker's work counts towards the time", () => {
  let nowMs = 0
  const engine = new PineEngine({ clock: () => (nowMs += 100) })
  // 5000 passes are far below the loop limit, so the clock has to end this run.
  const orders = 'for i = 1 to 5000\n    strategy.entry("L" + str.tostring(i), strategy.long)'
  const { errors } = engine.execute(`strategy("S")\n${orders}`, SAMPLE_CHARTS.twoDays.bars)
  expect(errors).toEqual([{ message: '脚本执行超时', type: 'runtime' }])
})
