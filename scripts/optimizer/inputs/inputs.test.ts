/*
 * Checks the way from a script's text to a sweep and back: inputs are read into rows, rows are
 * counted and expanded into combinations, and chosen values are written into the source. One
 * script with many kinds of input serves both the reading and the writing of choices. The
 * write-back cases compare the whole text, so a change outside the default fails them too.
 */
import { describe, expect, test } from 'vitest'
import { buildCombinations, planSweep } from '#scripts/optimizer/sweep/paramGrid.ts'
import { applyParamsToScript, applyParamToScript } from './applyParamToScript.ts'
import { readParamRows, type NumericParamRow } from './paramRows.ts'

const SCRIPT = `//@version=6
strategy("All kinds")
enum Side
    up = "Upwards"
    down
SLOW = 2 * 10
slow = input.int(SLOW + 1, "Slow", minval=15)
factor = input.float(0.2, "Factor", 0, 0.3, 0.1)
plain = input(14, "Plain")
span = input.int(20, "Span", options=[10, 20])
filter = input.bool(true, "Filter")
mode = input.string("EMA", "Mode", options=["EMA", 'say "$1"'])
side = input.enum(Side.up, "Side")
source = input.source(close, "Source")
tint = input.color(color.red, "Tint")
note = input.string("text", "Note")
fast = input.int(5, "Length", group="Fast")
long = input.int(20, "Length", group="Slow")
a = input.int(1, "Twice")
b = input.bool(true, "Twice")
`

test('numbers, switches and choices are offered, with ranges that hold the default and keep the bounds', () => {
  // An array in toMatchObject must match in length, so the missing Source, Tint, Note and Twice
  // are asserted to give no row. The two inputs titled Twice differ in kind, while the two titled
  // Length are both whole numbers and share one row. Slow defaults to 2 * 10 + 1 = 21, which the
  // steps 16, 21, 26 reach without going below its minval of 15.
  expect(readParamRows(SCRIPT)).toMatchObject([
    { title: 'Slow', min: 16, max: 41, step: 5, isWhole: true },
    { title: 'Factor', min: 0.1, max: 0.3, step: 0.1, isWhole: false },
    { title: 'Plain', min: 9, max: 24, step: 5 },
    { title: 'Span', options: [{ value: 10 }, { value: 20 }] },
    { title: 'Filter', options: [{ value: 0 }, { value: 1 }] },
    { title: 'Mode', options: [{ label: 'EMA' }, { label: 'say "$1"', value: 1 }] },
    { title: 'Side', options: [{ label: 'Upwards' }, { label: 'down', literal: 'Side.down' }] },
    { title: 'Length', inputCount: 2 },
  ])
  expect(readParamRows('x = (')).toBeUndefined()
})

describe('a range', () => {
  // The base range is valid, so each refused case below fails for the one field it overrides.
  const row = (range: Partial<NumericParamRow>): NumericParamRow => ({
    title: 'a',
    min: 1,
    max: 3,
    step: 1,
    isWhole: false,
    minval: 0,
    maxval: 100,
    ...range,
  })

  test('is stepped in decimals, and the last input varies fastest', () => {
    // Added up in binary floating point, 0.1 + 0.2 gives 0.30000000000000004, which is past the
    // max and would lose the last value of a.
    const combinations = buildCombinations([row({ min: 0.1, max: 0.3, step: 0.1 }), row({ title: 'b', max: 2 })])
    expect(combinations.map(({ a, b }) => `${a} ${b}`)).toEqual(['0.1 1', '0.1 2', '0.2 1', '0.2 2', '0.3 1', '0.3 2'])
  })

  test('may reach the script’s own bounds', () => {
    expect(planSweep([row({ min: 1, max: 100, step: 1 })])).toEqual({ ok: true, count: 100 })
  })

  // With the base of 1 to 3, a min of 4 lies above the max, and a max of 101 lies above the maxval
  // of 100. A step of 1e-9 gives about two billion values, so the count has to come from
  // arithmetic and not from a list.
  test.each([
    { range: { step: 0 }, reason: 'badRange' },
    { range: { min: 4 }, reason: 'badRange' },
    { range: { max: 101 }, reason: 'badRange' },
    { range: { isWhole: true, step: 0.5 }, reason: 'badRange' },
    { range: { step: 1e-9 }, reason: 'tooManyCombinations' },
  ])('with $range is refused before anything is built', ({ range, reason }) => {
    expect(planSweep([row(range)])).toMatchObject({ ok: false, reason })
  })
})

describe('writing a value back', () => {
  test.each([
    { name: 'by position', from: 'n = input.int(14, "Length")', to: 'n = input.int(20, "Length")' },
    { name: 'by name', from: `n = input(title='Length', defval = -1.5)`, to: `n = input(title='Length', defval = 20)` },
    { name: 'a whole expression', from: 'n = input.int((2) * 7, "Length")', to: 'n = input.int(20, "Length")' },
    { name: 'a call', from: 'n = input.int(math.max(1, 2), "Length")', to: 'n = input.int(20, "Length")' },
    { name: 'a switch', from: 'n = input.bool(false, "Length")', to: 'n = input.bool(true, "Length")' },
    {
      name: 'over several lines, after wide letters',
      from: '𠀀 = input.int(tooltip="😀", defval=7 , // seven\r\n  title="Length",\r\n)',
      to: '𠀀 = input.int(tooltip="😀", defval=20 , // seven\r\n  title="Length",\r\n)',
    },
    {
      name: 'every input of the title, as a run does',
      from: 'n = input.int(1, "Length") + input.int(100, "Length")',
      to: 'n = input.int(20, "Length") + input.int(20, "Length")',
    },
  ])('$name', ({ from, to }) => {
    // Neither line may change: the first is a comment, and the second has Length only as its group
    // and as part of a longer title. Standing in front, they also shift each offset in the tested
    // line.
    const lookAlikes = '// input.int(3, "Length")\ng = input.int(4, "Length 2", group="Length")\n'
    expect(applyParamToScript(lookAlikes + from, 'Length', 20)).toBe(lookAlikes + to)
  })

  test('choices are written as code, and a value without its input is named', () => {
    // Each value tests a way of writing: 1e-7 must come out without an exponent, Mode and Side
    // take the literal of their second option, and Gone has no input. The $1 in Mode must survive
    // as plain text.
    const params = { Factor: 1e-7, Filter: 0, Mode: 1, Side: 1, Gone: 3 }
    const { source, unwritten } = applyParamsToScript(SCRIPT, params, readParamRows(SCRIPT)!)
    // Only lines that do not occur in SCRIPT are kept, so these four are all that changed.
    expect(source.split('\n').filter((line) => !SCRIPT.includes(line))).toEqual([
      'factor = input.float(0.0000001, "Factor", 0, 0.3, 0.1)',
      'filter = input.bool(false, "Filter")',
      `mode = input.string("say \\"$1\\"", "Mode", options=["EMA", 'say "$1"'])`,
      'side = input.enum(Side.down, "Side")',
    ])
    expect(unwritten).toEqual(['Gone'])
  })
})
