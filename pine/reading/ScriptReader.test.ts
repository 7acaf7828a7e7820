/*
 * Parses short Pine scripts, reads each one whole and compares the findings with the expected ones
 * as short texts. Both tables go through findingsIn, which builds the module, calls readScript and
 * flattens every finding to its line, code and subject. The first table holds scripts that must
 * give no finding, and the second pairs a script with its exact list. Since toEqual compares
 * arrays in order, a finding that is missing, added, repeated or out of place fails the case.
 */
import { expect, test } from 'vitest'
import { ScriptModule } from '#pine/interpreter/ScriptModule.ts'
import { PineParser } from '#pine/syntax/PineParser.ts'
import { readScript } from './readScript.ts'

/** Each finding as its line, its code and the name that it is about. */
function findingsIn(source: string): string[] {
  // Each source is parsed into a tree and a module of its own, so two cases never share a tree
  // even when their texts are alike.
  const { findings } = readScript(new ScriptModule(new PineParser().parse(source)))
  // Unknown names carry their subject in unknownName, and other codes carry it in params, of which
  // the first value counts. A finding of twoSeriesRsi is built with the function before the code,
  // so it shows as `3 twoSeriesRsi rsi` and its long formula stays out. The default `{}` lets
  // codes without params through.
  return findings.map(({ line, code, unknownName, params = {} }) => {
    // A code without a subject leaves `undefined` as the third part, and dropping that gives `2
    // loopCountsUp` without a space at its end.
    return [line, code, unknownName ?? Object.values(params)[0]].filter((part) => part !== undefined).join(' ')
  })
}

// These rows sit close to something that is reported and guard the exceptions. `for i = -3 to 0`
// passes because its start is a unary expression, and `on and … ta.crossover(…)` passes because an
// input has one value throughout a run. The first text of a row fills `%s` in the test's name.
test.each([
  ['a name in two sibling blocks', 'if close > open\n    x = 1\n    plot(x)\nelse\n    x = 2\n    plot(x)'],
  ['an outer variable that is set anew before it is read', 'x = 1\nif close > open\n    x = 2\nx := 3\nplot(x)'],
  ['a variable that is first written further down', 'f() => later\nplot(f())\nlater = 1'],
  ['a parameter called like a built-in one', 'f(close, time) => close + time\nplot(f(1, 2))'],
  ['a setting before an average', 'on = input.bool(true)\nx = on and not (on == false) and ta.crossover(close, open)'],
  ['a setting that a function is given', 'f(on, x) => on ? ta.sma(x, 5) : ta.ema(x, 5)\nf(input.bool(true), close)'],
  ['a look back at prices and variables', 'f(x) => x > x[1]\ny = open > 1 and f(close) and (close < open)[1]'],
  ['a request in a branch', 'if close > open\n    request.security("", "W", ta.sma(close, 5))'],
  ['an order of version 6', '//@version=6\nx = close > open and ta.crossover(close, open)'],
  ['loops that may be empty', 'for i = 0 to array.new_float().size() - 1\n    plot(i)\nfor i = -3 to 0\n    plot(i)'],
  ['na of a type', 'a = color(na)\nb = line(na)'],
  ['a request of what it knows', 'x = ta.sma(close, 5)\nrequest.security("", "W", nz(x) + math.max(high, hl2) * 2)'],
  [
    'what changes looks only',
    'plot(close, editable = false)\nfill(plot(1), plot(2), na, "Title")\ninput(5, "A", "B", 1)',
  ],
  ['any number of arguments', 'f(a, b = 2) => math.max(a, b, 3)\nx = str.format("{0}{1}", f(1), f(b = 1, a = 2))'],
  ['a result that a function ends with', 'f(a, b) =>\n    if close > open\n        array.concat(a, b)'],
  ['an RSI over a length', '//@version=4\nn = input(5)\nx = rsi(close, n)'],
  ['a request of a setting', 'n = 5\nif input.bool(true)\n    n := 9\nrequest.security("", "W", ta.sma(close, n))'],
  ['fields, enums and methods', 'type P\n    int a\nenum E\n    b\np = P.new(1)\np.a := p.copy().a\nx = E.b'],
])('no false alarm: %s', (_, source) => expect(findingsIn(source)).toEqual([]))

test.each([
  ['f(x) => ta.rsi(x, 5)\ny = close > open or f(close) > 50', ['2 skippedWhenTrue f']],
  ['if close > open\n    x = ta.cross(close, open)', ['2 skippedInBranch ta.cross']],
  ['x = switch\n    close > open => 1\n    ta.cross(close, open) => 2', ['3 skippedInBranch ta.cross']],
  ['f(on) => on ? ta.sma(close, 5) : 0\nf(true)\nf(close > open)', ['1 skippedInBranch ta.sma']],
  ['x = close > open ? (ta.sma(close, 5) > 9)[1] : 0', ['1 skippedHistory']],
  ['if close > open\n    x = close * 2\n    y = (x - open)[1]', ['3 skippedHistory']],
  ['method up(float x) => ta.rsi(x, 5) > 50\ny = open > 1 and close.up()', ['2 skippedWhenFalse close.up']],
  ['f(x) => x > x[1]\ny = open > 1 and f(close - open)', ['2 skippedWhenFalse f']],
  ['var x = 1\nplot(x)\nif close > open\n    x = 2', ['4 changesOuter x']],
  ['n = 5\nfor i = n to 0\n    plot(i)', ['2 loopCountsUp']],
  ['for i = 9 to 0 by 3\n    plot(i)\nfor i = 9 to 0 by -3\n    plot(i)', ['1 loopNeverRuns']],
  ['tick = syminfo.mintick\nrequest.security("", "W", close / tick)', ['2 outsideRequest syminfo.mintick']],
  ['request.security("", "W", ta.supertrend(3, 10))', ['1 notInRequest ta.supertrend()']],
  ['[a, b] = ta.supertrend(3, 10)\nrequest.security("", "W", b)', ['2 chartValueOnly b']],
  [
    '[a, b, c] = ta.bb(close, 20, 2)\nrequest.security("", "W", a > b)',
    ['2 chartValueOfTuple a', '2 chartValueOfTuple b'],
  ],
  ['x = 0\nif close > open\n    x := 1\nrequest.security("", "W", x)', ['4 chartValue x']],
  ['get(x) => request.security("", "W", x)\ny = 0\ny += 1\nget(y)', ['4 chartValue y']],
  ['f(x) =>\n    s = x\n    s := nz(s[1]) + x\nrequest.security("", "W", f(close))', ['4 notInRequest s']],
  [
    'f(x) =>\n    y = x\n    if x > 9\n        y := 1\n    y\nrequest.security("", "W", f(close))',
    ['6 refusedStatement f'],
  ],
  ['tf = input.timeframe("")\nrequest.security("", tf, close)', ['2 emptyTimeframe']],
  ['x = time_close("4X", "0930-1030")', ['1 unknownTimeframe 4X']],
  ['count := 1', ['1 unknownName count']],
  [
    'x = 1\nif open > 1\n    x == 2\nf(a) =>\n    a == 3\n    a == 4\nplot(f(x) ? 1 : 0)',
    ['3 assignsNothing x := …', '5 assignsNothing a := …'],
  ],
  ['f(a) =>\n    for i = 1 to 3\n        a == i\nplot(f(2) ? 1 : 0)', []],
  ['x = close open', ['1 withoutEffect open']],
  ['f(x) =>\n    return x\nf(1)', ['2 unknownName return']],
  ['indicator("A", "B", true)', ['1 extraArgument indicator']],
  ['indicator("A", timeframe = "W", overley = true)', ['1 declaredTimeframe', '1 unknownArgument indicator']],
  ['x = ta.vwap(hlc3, true, 1)\nlog.info("{0}", x)', ['1 extraArgument ta.vwap', '2 extraArgument log.info']],
  ['a = array.from(1, 2)\nx = a.max(1)\na.concat(a)', ['2 extraArgument a.max', '3 withoutResult a.concat']],
  ['f(x) => x\nf(1, 2)\nf(1, y = 2)', ['2 extraArgument f', '3 unknownArgument f']],
  ['barcolor(color.red, -1)\nplot(close, offest = 5)', ['1 extraArgument barcolor', '2 unknownArgument plot']],
  ['[a, b] = request.security_lower_tf("", "1", [open, close])', ['1 lowerTimeframeTuple']],
  ['//@version=4\nup = rma(high, 3)\nx = rsi(up, rma(low, 3))', ['3 twoSeriesRsi rsi']],
  ['l = line.new(0, 1, 2, 3)\nl.set_x2(5)', ['2 unknownFunction l.set_x2']],
  ['"""open\nplot(close)', ['1 endlessText']],
])('%j', (source, findings) => expect(findingsIn(source)).toEqual(findings))
