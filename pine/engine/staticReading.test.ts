/*
 * Checks what can be read from a script or a timeframe without running a bar. Script texts go
 * through `parse`, and the tree then goes to the static checks or the printer; timeframe texts go
 * in directly. Completions need only parse.
 */
import { describe, expect, test } from 'vitest'
import type { ExpressionStatement } from '#pine/syntax/PineAst.ts'
import { PineParser } from '#pine/syntax/PineParser.ts'
import { collectPineV6StaticErrors } from './collectPineV6StaticErrors.ts'
import { PINE_COMPLETIONS } from './completions.ts'
import { normalizePineTimeframe, parsePineTimeframe } from './pineTimeframe.ts'
import { printSimpleSeriesExpression } from './printSimpleSeriesExpression.ts'

const parse = (source: string) => new PineParser().parse(source)

describe('version 6', () => {
  // The second and third rows mark how far a number is followed through names: `b = a` is still
  // reported, one more link `c = b` is not.
  test.each([
    ['if close\n    x = volume ? 1 : 0', ['numeric_as_bool', 'numeric_as_bool']],
    ['a = close\nb = a\nif b\n    x', ['numeric_as_bool']],
    ['a = close\nb = a\nc = b\nif c\n    x', []],
    ['a = 1\na = 1 > 0\nif a\n    x', []],
    ['float x = na\ny = not x', ['numeric_as_bool']],
    ['f(close) => close and true', []],
    ['nz(close > open)\nna(x = barstate.islast)\nfixnan(y, close > open)', ['bool_na_arg', 'bool_na_arg']],
  ])('%j', (source, codes) => {
    const { errors, warnings } = collectPineV6StaticErrors(parse(source))
    expect([...errors, ...warnings].map((issue) => issue.code)).toEqual(codes)
  })

  test('warnings beyond the fifth are summed up at the sixth', () => {
    // Five of the seven findings are listed singly. The sixth entry stands for the other 7 - 5 = 2
    // and carries the line of the first of them.
    const { warnings } = collectPineV6StaticErrors(parse('strategy.close("L", when = c)\n'.repeat(7)))
    expect(warnings.slice(5)).toMatchObject([
      { code: 'when_param', line: 6, message: 'v6: 同类写法还有 2 处未逐条列出' },
    ])
  })
})

// Bare `d` and `s` are no workspace identifiers, which need a count. They are read as periods, in
// either letter case and with a count of 1.
test.each([
  [' 2h ', '120', 7200],
  ['custom_3W', '3W', 21 * 86_400],
  ['1m', '1', 60],
  ['1M', 'M', 30 * 86_400],
  ['1q', '3M', 90 * 86_400],
  ['d', 'D', 86_400],
  ['s', '1S', 1],
])('the timeframe %j', (text, period, seconds) => {
  expect(parsePineTimeframe(text)).toMatchObject({ period, seconds })
})

// `0m` fails because a count cannot start with 0, and `1H` because a capital H is an hour only
// after `custom_`.
test.each(['', '0m', '1H', 'intraday'])('%j is no timeframe', (text) => {
  expect({ text: normalizePineTimeframe(text), info: parsePineTimeframe(text) }).toEqual({ text, info: undefined })
})

test.each([
  ['ta.sma(close, 14) - ta.ema(-close, 14)', '(ta.sma(close, 14) - ta.ema(-close, 14))'],
  ['not close ? "a" : (na)', '(not close ? "a" : (na))'],
  ['ta.sma(close, length = 14)', undefined],
  ['close[1] + 1', undefined],
  ['syminfo.mintick', undefined],
])('printing %s', (source, text) => {
  expect(printSimpleSeriesExpression((parse(source).body[0] as ExpressionStatement).expression)).toBe(text)
})

test('every completion inserts text that parses', () => {
  for (const { insertText } of PINE_COMPLETIONS) {
    // A placeholder such as `${1:length}` gives way to its default text, `length`. The second
    // argument of `expect` tells which completion failed.
    expect(() => parse(insertText.replace(/\$\{\d:(.*?)\}/g, '$1')), insertText).not.toThrow()
  }
})
