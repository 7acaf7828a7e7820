/*
 * Runs small Pine scripts through two static checks without executing a bar: which symbols and
 * timeframes the script's `request.security` calls may ask for, and whether a look-ahead request
 * can expose a bar that hasn't closed. The first check must return each candidate or throw when it
 * can't tell; the second answers true whenever one possible value is unshifted. Both are also
 * given call chains that grow exponentially, so a check that expands each call plainly would not
 * finish.
 */
import { describe, expect, test } from 'vitest'
import { pivotPoints } from '#pine/templates/indicatorCodes.ts'
import { analyzeCrossSymbolRequests, type PreflightOptions } from './CrossSymbolPreflight.ts'
import { hasUnsafeLookahead } from './hasUnsafeLookahead.ts'

/**
 * `n` starts at 0, so thirty lines define f1 to f30 on top of a separate f0. Expanded plainly, f30
 * reaches f0 2^30 times, about a billion.
 */
const lines = (count: number, line: (n: number) => string) =>
  Array.from({ length: count }, (_, n) => line(n)).join('\n')

/** Thirty functions, each of which calls the one before it twice. `f30` is the last. */
const doubling = (first: string, [left, right] = ['x', 'x']) =>
  `f0(x) => ${first}\n${lines(30, (n) => `f${n + 1}(x) => f${n}(${left}) + f${n}(${right})`)}`

describe('the symbols of a script', () => {
  // The spread comes last, so a case can replace the ticker or prefix. Results are in upper case:
  // `own` becomes `OWN`, and the prefix `sh` gives `SH:600036`.
  const symbolsOf = (code: string, libraries: string[] = [], options: PreflightOptions = {}) =>
    analyzeCrossSymbolRequests([code, ...libraries], { ticker: 'own', prefix: 'sh', ...options }).symbols
  // `symbol` is pasted in as Pine source, so a literal needs its own quotes while a variable has
  // none.
  const request = (symbol: string) => `request.security(${symbol}, "D", close)`

  // The order of the expected symbols counts. An `if` without `else` keeps the earlier value as a
  // second candidate, giving B then A; with an `else`, both branches overwrite it and A
  // disappears. The score of ten conditions has more texts than the limit of 128, but must not
  // fail, because no request uses it.
  test.each([
    [request('syminfo.tickerid'), ['OWN']],
    [request('input.symbol("aapl")'), ['AAPL']],
    [request('input.string("a", "Pick", options = ["b", "a"])'), ['A', 'B']],
    [`s = "a"\nif close > open\n    s := "b"\n${request('s')}`, ['B', 'A']],
    [`s = "a"\nif close > open\n    s := "b"\nelse\n    s := "c"\n${request('s')}`, ['B', 'C']],
    [`s = switch\n    close > open => "a"\n    => "b"\n${request('s + ".sz"')}`, ['A.SZ', 'B.SZ']],
    [request('ticker.new(syminfo.prefix, "600036")'), ['SH:600036']],
    [request('ticker.renko("a")'), ['__RENKO__:A']],
    [`get(s, suffix = ".sh") => ${request('s + suffix')}\nplot(get("a") / get("b", suffix = ".sz"))`, ['A.SH', 'B.SZ']],
    [`score = ${Array.from({ length: 10 }, () => '(close > open ? 1 : 0)').join(' + ')}\n${request('"a"')}`, ['A']],
    [`method daily(string s) => ${request('s')}\nx = "a"\nx.daily()`, ['A']],
    [`type T\n    int n\nmethod ask(T t, string s) => ${request('s')}\nT.new(1).ask("a")`, ['A']],
    [`${doubling(request('x'))}\nf30("a")`, ['A']],
    [`${doubling('x', ['x + 1', 'x + 2'])}\nplot(f30(0))\n${request('"a"')}`, ['A']],
  ])('%#: %j', (code, symbols) => expect(symbolsOf(code)).toEqual(symbols))

  test('come from libraries and from what the user has put into an input', () => {
    const library = `library("Tools")\nexport get(s) => ${request('s')}`
    const code = 'import me/Tools/1 as tools\ntools.get(input.symbol("a", "Other"))'
    // The user's "b" joins the default "a" instead of replacing it. The source that doesn't parse
    // is skipped without an error.
    expect(symbolsOf(code, [library, 'broken(('], { inputOverrides: new Map([['Other', 'b']]) })).toEqual(['A', 'B'])
    // Passing the library twice declares `get` twice, and the call can't choose between them.
    expect(() => symbolsOf(code, [library, library])).toThrow('ambiguous function "tools.get"')
  })

  test.each([
    ['1h', ['D']],
    ['1d', []],
  ])('the timeframes of the pivot points on %s', (timeframe, periods) => {
    const code = pivotPoints((chinese) => chinese)
    const { timeframesBySymbol } = analyzeCrossSymbolRequests([code], { ticker: 'own', timeframe })
    // The entry for `OWN` must exist even when no other timeframe is requested, since spreading
    // undefined would throw.
    expect([...timeframesBySymbol.get('OWN')!]).toEqual(periods)
  })

  test.each([
    [`\n${request('str.format("{0}", 1)')}`, 'cannot statically resolve request.security symbol at 2:'],
    [`f() => f()\n${request('f()')}`, 'cannot statically resolve'],
    [`${doubling('x')}\n${request('f30("a")')}`, 'cannot statically resolve'],
    [lines(129, (n) => request(`"s${n}"`)), 'candidate limit exceeded: 128'],
  ])('cannot be told in case %#', (code, message) => expect(() => symbolsOf(code)).toThrow(message))
})

describe('a look-ahead', () => {
  const ahead = (expression: string, mode = 'barmerge.lookahead_on') =>
    `request.security(syminfo.tickerid, "D", ${expression}, lookahead = ${mode})`

  // An offset that may be 0 counts as none, as with `input.int(1)`, which has no minimum. `up`
  // holds only constants, yet the condition that picks them reads the current bar.
  test.each([
    ahead('close'),
    ahead('close - close[1]'),
    ahead('close[0]'),
    ahead('[high[1], low]'),
    ahead('ta.atr(14)'),
    ahead('ta.highest(10)'),
    ahead('ta.cci(20)'),
    `f() =>\n    close = close\n    close\n${ahead('f()')}`,
    `src = close\nf() =>\n    src = 2 * src\n    src\n${ahead('f()')}`,
    ahead('ta.tr + close[1]'),
    ahead('close[barstate.isrealtime ? 1 : 0]'),
    ahead('close[input.int(1)]'),
    ahead('"close"'),
    ahead('close', '"lookahead_on"'),
    'request.security("A", "D", close, barmerge.gaps_off, barmerge.lookahead_on)',
    `mode = input.bool(false) ? barmerge.lookahead_on : barmerge.lookahead_off\n${ahead('close', 'mode')}`,
    `src = close[1]\nif volume > 0\n    src := close\n${ahead('src')}`,
    `up = 0\nif close > open\n    up := 1\n${ahead('up')}`,
    `f(x) => x[1] + close\n${ahead('f(close)')}`,
    `get(x) => ${ahead('x')}\nget(close[1]) + get(close)`,
    `${doubling('x')}\n${ahead('f30(close)')}`,
  ])('is unsafe in %j', (code) => expect(hasUnsafeLookahead(code)).toBe(true))

  // `minval = 1` rules out an offset of 0. `mean` is judged by the arguments of each call, so
  // `mean(close)` outside the request doesn't matter.
  test.each([
    ahead('close[1]'),
    ahead('(close - open)[2]'),
    ahead('ta.atr(14)[1]'),
    ahead('close', 'barmerge.lookahead_off'),
    '// barmerge.lookahead_on\nrequest.security("A", "D", close)',
    `length = input.int(20)\n${ahead('ta.sma(close[1], length)')}`,
    `back = input.int(1, minval = 1)\n${ahead('close[back]')}`,
    `mode = barmerge.lookahead_off\n${ahead('close', 'mode')}`,
    `mean(x) => ta.sma(x, 5)\nplot(mean(close))\n${ahead('mean(close[1])')}`,
    `get(x) => ${ahead('x[1]')}\nget(close)`,
    `${doubling('x')}\n${ahead('f30(close[1])')}`,
  ])('is safe in %j', (code) => expect(hasUnsafeLookahead(code)).toBe(false))

  test('counts in a library only where the script calls it', () => {
    const library = `library("Tools")\nexport peek() => ${ahead('close')}\nexport plain() => close`
    // Both scripts get the same library, so only the function called can change the answer.
    const calling = (name: string) => hasUnsafeLookahead(`import me/Tools/1 as tools\ntools.${name}()`, [library])
    expect([calling('peek'), calling('plain')]).toEqual([true, false])
  })
})
