/*
 * Checks the path from bars through merged lines, fractals, strokes and segments to pivots and
 * trends, mostly through the public calculator. Prices are given as turning points, which a helper
 * turns into bars, and results are compared as short strings such as `bi 0-2 12..18`, that is
 * level, first and last stroke id, and core. One test builds its segments by hand to reach the
 * merging of pivots directly. The numbers are chosen so that each case meets one rule, and
 * changing a single price can move it to another.
 */
import { describe, expect, test } from 'vitest'
import { barsOfRanges, barsThrough, type Turn } from '#analysis/chanlun/bars.testing.ts'
import { buildZhongShus } from './pivots.ts'
import { ChanLunCalculator } from '#analysis/chanlun/ChanLunCalculator.ts'
import { createChanLunContext } from '#analysis/chanlun/ChanLunContext.ts'
import { DEFAULT_CHANLUN_PARAMS, type ChanLunParams } from '#packages/core/analysis/chanlun/chanLunParams.ts'

interface Case {
  name: string
  turns: Turn[]
  params?: Partial<ChanLunParams>
  expected: string[]
}

/**
 * One calculator serves the whole suite, so a result must not depend on the calculation before it.
 */
const calculator = new ChanLunCalculator()
const calculate = (turns: Turn[], params?: Partial<ChanLunParams>) => calculator.calculate(barsThrough(turns), params)

test('bars that contain each other merge the way the price came', () => {
  // oxfmt-ignore
  const bars = barsOfRanges([[10, 12], [9, 13], [11, 15], [12, 15], [10, 16], [8, 14], [9, 13], [7, 12], [7, 12], [8, 13]])
  const { mergedKlines, fenxings } = calculator.calculate(bars)
  // Each line reads as low@bar and high@bar. The third bar touches neither bound of the merged
  // 9..13 from inside, so a new line starts there.
  expect(mergedKlines.map((line) => `${line.low}@${line.lowIndex} ${line.high}@${line.highIndex}`)).toEqual([
    '9@1 13@1',
    '12@3 16@4',
    '8@5 13@6',
    '7@7 12@7',
    '8@9 13@9',
  ])
  expect(fenxings).toMatchObject([
    { type: 'top', index: 4, price: 16, isSure: true },
    { type: 'bottom', index: 7, price: 7, isSure: false },
  ])
})

describe('strokes', () => {
  // The dip to 17 is too short for a default stroke. It is dropped, and the higher top at 25 then
  // replaces the one at 20.
  const dip: Turn[] = [10, 20, [17, 3], 25, 15]

  test.each<Case>([
    { name: 'a short dip is no stroke, and the higher top counts', turns: dip, expected: ['10-25', '25-15'] },
    {
      name: 'a looser profile takes the dip',
      turns: dip,
      params: { biProfile: 'czsc' },
      expected: ['10-20', '20-17', '17-25', '25-15'],
    },
    { name: 'a profile overrules the length', turns: dip, params: { minBiKlines: 3 }, expected: ['10-25', '25-15'] },
    {
      name: 'a length that is no number is the default',
      turns: dip,
      params: { biProfile: 'custom', minBiKlines: NaN },
      expected: ['10-25', '25-15'],
    },
  ])('$name', ({ turns, params, expected }) => {
    expect(calculate(turns, params).bis.map((bi) => `${bi.startFx.price}-${bi.endFx.price}`)).toEqual(expected)
  })

  test('loose bounds take in a spike that was too short for a stroke', () => {
    const turns: Turn[] = [10, 20, [8, 2], [19, 2], 15]
    expect(calculate(turns, { strictBiBounds: false }).bis[1]).toMatchObject({ low: 8, endFx: { price: 15 } })
  })

  test('an unsure last stroke previews its pivot; once sure, the pivot stands and the next stroke forms', () => {
    // Here the last top is not yet followed by two merged lines, so its stroke is provisional and
    // cannot complete a pivot.
    const early = calculator.calculate(barsThrough([10, 20, 12, 18], 1))
    expect(early).toMatchObject({
      zhongShus: [],
      previewZhongShu: { id: 9999, zd: 12, zg: 18 },
      unfinishedBi: undefined,
    })
    expect(early.bis.map(({ status }) => status)).toEqual(['sealed', 'sealed', 'provisional'])

    // The strokes 10-20 and 12-18 give the core 12..18 and the extremes 10 and 20.
    expect(calculate([10, 20, 12, 18])).toMatchObject({
      zhongShus: [{ zd: 12, zg: 18, dd: 10, gg: 20 }],
      previewZhongShu: undefined,
      unfinishedBi: { direction: 'down', currentEndIndex: 18, mergedKlineCount: 3, reachedMinKlines: false },
    })
  })
})

// The strokes against a segment decide its end. In the second case they are 15..20, 18..25 and
// 12..22: the middle one has the highest top and overlaps the first, so the segment stops before
// it. With 28..35 in the middle there is a gap above 20, and the up strokes that follow must make
// a bottom of their own. Their lows 28, 24 and 26 do so, which confirms the break. A fall from 25
// to 5 passes the start at 10 and needs no fractal.
describe('segments', () => {
  test.each<Case>([
    { name: 'three strokes make an open one', turns: [10, 20, 15, 25], expected: ['up 0-2 open'] },
    {
      name: 'a top among the down strokes ends it',
      turns: [10, 20, 15, 25, 18, 22, 12],
      expected: ['up 0-2 type1_nogap', 'down 3-5 open'],
    },
    {
      name: 'after a gap that top is not enough',
      turns: [10, 20, 15, 35, 28, 32, 24],
      expected: ['up 0-5 open'],
    },
    {
      name: 'a bottom among the up strokes confirms the gap',
      turns: [10, 20, 15, 35, 28, 32, 24, 29, 26, 31],
      expected: ['up 0-2 type1_gap', 'down 3-5 type1_nogap', 'up 6-8 open'],
    },
    {
      name: 'falling below its start ends it too',
      turns: [10, 20, 15, 25, 5, 12],
      expected: ['up 0-2 type2'],
    },
    {
      name: 'by simple overlap, neighbours share a stroke',
      turns: [10, 20, 15, 25, 21, 30, 22],
      params: { segmentAlgorithm: 'simple_overlap' },
      expected: ['up 0-2 sure', 'up 2-5 open'],
    },
  ])('$name', ({ turns, params, expected }) => {
    // Simple overlap sets no break type, so its finished segments show as `sure`. For an unsure
    // segment the type is left out.
    const described = calculate(turns, params).xianDuans.map(
      ({ direction, startBi, endBi, isSure, breakType = 'sure' }) =>
        `${direction} ${startBi.id}-${endBi.id} ${isSure ? breakType : 'open'}`,
    )
    expect(described).toEqual(expected)
  })
})

describe('pivots', () => {
  // Nine strokes that swing inside or just past 12..18. Cut at five, the first pivot takes strokes
  // 0 to 4. The second starts at 5 with the core 14..17, and the last stroke, which rises to 18
  // with no stroke after it, stays out.
  const range = [10, 20, 12, 18, 13, 17, 14, 19, 13, 18]

  test.each<Case>([
    { name: 'a stroke that misses the core ends it', turns: [10, 20, 12, 30, 25, 35], expected: ['bi 0-2 12..20'] },
    { name: 'a piercing last stroke stays out', turns: [10, 20, 12, 18, 5], expected: ['bi 0-2 12..18'] },
    { name: 'it joins once the price is back', turns: [10, 20, 12, 18, 5, 15], expected: ['bi 0-4 12..18'] },
    {
      name: 'a long one has local cores',
      turns: range,
      expected: ['bi 0-8 12..18', 'core 3-5 14..17', 'core 6-8 14..18'],
    },
    {
      name: 'the limit cuts it',
      turns: range,
      params: { maxZhongShuElements: 5.9 },
      expected: ['bi 0-4 12..18', 'bi 5-7 14..17'],
    },
    {
      name: 'a limit below three is the default, and nine strokes count as expanded in assisted mode',
      turns: range,
      params: { maxZhongShuElements: -3, signalMode: 'assisted' },
      expected: ['bi_expanded 0-8 12..18', 'core 3-5 14..17', 'core 6-8 14..18'],
    },
    { name: 'a shrinking core', turns: range.slice(0, 6), params: { zsProfile: 'ks' }, expected: ['bi 0-4 13..17'] },
    {
      name: 'strictly, it starts against its segment and waits for the next stroke',
      turns: range.slice(0, 7),
      params: { zsProfile: 'strict' },
      expected: ['bi 1-4 13..18'],
    },
  ])('$name', ({ turns, params, expected }) => {
    // Local cores come in the same list as the pivots, so the label tells them apart.
    const described = calculate(turns, params).zhongShus.map(
      ({ isLocalCore, level, startBiId, endBiId, zd, zg }) =>
        `${isLocalCore ? 'core' : level} ${startBiId}-${endBiId} ${zd}..${zg}`,
    )
    expect(described).toEqual(expected)
  })

  test('two pivots of segments whose cores overlap become one', () => {
    const ends = [10, 20, 12, 18, 5, 17, 11, 16]
    // Each leg becomes three strokes: from 10 to 20 the price goes to 17, back to 13 and on to 20.
    const zigzag = (from: number, to: number) => [0.7, 0.3, 1].map((share) => from + (to - from) * share)
    const turns = [10, ...ends.slice(1).flatMap((to, i) => zigzag(ends[i]!, to))]
    const { bis } = calculate(turns)
    const context = { ...createChanLunContext(barsThrough(turns), DEFAULT_CHANLUN_PARAMS), bis }
    // Segment n covers the strokes 3n to 3n + 2. Setting them by hand keeps the test independent
    // of how segments are found.
    context.xianDuans = ends
      .slice(1)
      .map((_, id) => ({ ...bis[3 * id]!, id, startBi: bis[3 * id]!, endBi: bis[3 * id + 2]!, biCount: 3 }))
    buildZhongShus(context)
    const ofSegments = context.zhongShus.filter(({ level }) => level === 'xd')
    // Segments 0 to 2 give the core 12..18, and the fall to 5 ends that pivot. The next one has
    // the core 11..17, which overlaps, so the two become one with the first core and the low of
    // the second.
    expect(ofSegments).toMatchObject([{ zd: 12, zg: 18, dd: 5, startBiId: 0, coreEndBiId: 8, endBiId: 20 }])
  })

  test('a pivot wholly above the one before makes an uptrend', () => {
    const { zhongShus, trendSegments } = calculate([10, 20, 12, 30, 25, 40, 35, 42])
    // The cores 12..20 and 35..40 lie apart, but the first pivot's high of 30 is above the
    // second's low of 25, so this is no trend yet.
    expect(zhongShus).toMatchObject([{ gg: 30 }, { dd: 25, channelDirection: 'consolidation' }])
    expect(trendSegments).toMatchObject([{ type: 'consolidation', zhongShuIds: [0, 1], low: 10, high: 42 }])
    // With this profile the rise from 12 to 40 joins the first pivot without raising its high of
    // 20. The second pivot then starts at the next stroke and has its low at 32, wholly above.
    expect(calculate([20, 10, 18, 12, 40, 32, 38, 33], { zsProfile: 'ks' }).trendSegments).toMatchObject([
      { type: 'uptrend' },
    ])
  })
})
