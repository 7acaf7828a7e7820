/*
 * Checks `analyzePineCompatibility` from outside: a script's text goes in, and the counts, names,
 * places and wording of its report are compared. Cases that look at wording set the interface
 * language first, because the sentences are translated while the report is built.
 */
import { expect, test } from 'vitest'
import { speak } from '#app/i18n/speak.testing.ts'
import { analyzePineCompatibility } from './analyzePineCompatibility.ts'

/**
 * Answers one path only. For others the analysis turns to the built-in libraries, which is how the
 * last row of the table finds its import.
 */
const resolveImport = (path: string) => (path === 'me/Lib/1' ? 'library("Lib")\nexport f(x) => x' : undefined)

// A row holds a script, its number of supported uses and its unsupported names in order. In the
// second row `shape.tri` is used twice and listed once: five uses less two leave `plot`, `ta.sma`
// and `color.red`.
test.each([
  ['indicator("A")', 0, []],
  ['plot(ta.sma(close, 5), color = color.red, style = shape.tri)\nx = shape.tri', 3, ['shape.tri']],
  ['request.dividends("A")\nta.nothing()\nconstructor()', 0, ['request.dividends', 'ta.nothing', 'constructor']],
  ['request.security("A", "4H", close)\nrequest.security("B", "4H", close)', 0, ['request.security("4H")']],
  ['type P\n    int x\nmethod grow(P p) => p\np = P.new()\np.grow()\nP.shrink()', 2, ['P.shrink']],
  ['import me/Lib/1 as lib\nlib.f(1)\nlib.g(1)', 2, ['lib.g']],
  ['import you/Lib/1 as lib\nlib.push(1)', 0, ['import you/Lib/1 as lib', 'lib.push']],
  ['import any/SignalUtils/1 as s\ns.crossCount(close, open, 5)', 2, []],
])('%j', (source, supported, names) => {
  const report = analyzePineCompatibility(source, { resolveImport })!
  expect({ supported: report.supported, names: report.unsupported.map((issue) => issue.name) }).toEqual({
    supported,
    names,
  })
})

test('an issue has the place of its first use, and a suggestion in the interface language', async () => {
  await speak('en')
  expect(analyzePineCompatibility('x = 1\nticker.renko(1)\nticker.renko(2)')).toMatchObject({
    total: 2,
    unsupported: [{ line: 2, column: 7, suggestion: expect.stringContaining('ordinary bars') }],
  })
})

test('a refused timeframe has the advice of the log', async () => {
  await speak('en')
  const suggestion = expect.stringContaining('timeframe.change("12M")')
  expect(analyzePineCompatibility('request.security("", "12M", high)')?.unsupported).toMatchObject([{ suggestion }])
})

test('what is found in a library stands at its import', async () => {
  await speak('en')
  const report = analyzePineCompatibility('x = 1\nimport me/Lib/1 as lib\nlib.f(1)', {
    resolveImport: () => 'library("Lib")\n\nexport f(x) => ta.smaa(x, 5)',
  })
  expect(report?.unsupported).toMatchObject([
    { line: 2, name: 'ta.smaa', message: 'Library `me/Lib/1`, line 3: Unknown function: ta.smaa' },
  ])
})

test('a script that does not parse has no report', () => {
  expect(analyzePineCompatibility('x = (')).toBeUndefined()
})
