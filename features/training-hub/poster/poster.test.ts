/*
 * Checks the path from a reviewed question to the finished words of its poster, without drawing on
 * a canvas. The curve and the text fitting are tested alone, with hand-made trades and a pen of
 * predictable width. The wording tests start from one sample of today's question and override a
 * few fields for each case. The last test plays a real training run and reads the poster's data
 * from its review.
 */
import { expect, test } from 'vitest'
import { t } from '#app/i18n/i18n.ts'
import { speak } from '#app/i18n/speak.testing.ts'
import { reviewOf } from '#features/training/review/review.testing.ts'
import { openTestRun, play, type TestBar } from '#packages/core/training/training.testing.ts'
import { buildCurveChart, buildPosterModel } from './buildPosterModel.ts'
import { fitText, wrapTextLines } from './fitText.ts'
import { buildPosterData, type PosterData } from './posterData.ts'

// The account goes to 1.1 and then to 1.1 × 0.8 = 0.88, which is -0.12. Each trade's first fill
// keeps the return from before it, so 0 and 0.1 appear twice.
test("the curve ends at the question's return, and tells no price", () => {
  const fill = (action: 'buy' | 'sell', price: number) => ({ time: 1, action, price })
  const trades = [
    { returnRate: 0.1, fills: [fill('buy', 12), fill('sell', 13)] },
    { returnRate: -0.2, fills: [fill('sell', 15), fill('buy', 18)] },
  ]
  const chart = buildCurveChart({ trades, returnRate: -0.12 })
  if (chart.layout !== 'curve') throw new Error('no curve')
  // Rounded to three decimals, because compounding leaves small floating-point remainders.
  expect(chart.points.map(({ y }) => Math.round(y * 1000) / 1000)).toEqual([0, 0, 0.1, 0.1, -0.12, -0.12])
  expect(chart.points.at(-1)!.x).toBe(1)
})

test('texts shrink, break and are cut to their width', () => {
  // Each character is as wide as its font is high.
  const pen = {
    font: '',
    // `parseInt` reads the leading number of a font such as "20px", so five characters at 20
    // measure exactly 100.
    measureText: (text: string) => ({ width: Array.from(text).length * Number.parseInt(pen.font, 10) }),
  }
  const fontOf = (size: number) => `${size}px`
  const fit = (text: string) => [fitText(pen as never, { text, maxWidth: 100, sizes: [20, 10], fontOf }), pen.font]
  expect(fit('12345')).toEqual(['12345', '20px'])
  // Eight characters measure 104 at 13 and 96 at 12, so 12 is the first size that fits. Twelve
  // characters are too wide even at 10, and nine are left beside the ellipsis.
  expect(fit('12345678')).toEqual(['12345678', '12px'])
  expect(fit('123456789012')).toEqual(['123456789…', '10px'])
  // The pen still has the 10px font of the last `fit`, so a line holds ten characters; these two
  // checks depend on running after it.
  expect(wrapTextLines(pen as never, 'two words more and more', 100, 2)).toEqual(['two words', 'more and…'])
  // Ten characters would fit, but the break behind 。 leaves eight of them, more than half, so it
  // is preferred.
  expect(wrapTextLines(pen as never, '今日のアリーナ。答えは明日', 100, 2)).toEqual(['今日のアリーナ。', '答えは明日'])
})

/**
 * One of the four trades gains, hence the win rate of 25%. There are no bars, as befits a guarded
 * question, and no fills, so the chart is the straight line to -0.02.
 */
const OF_TODAY: PosterData = {
  kind: 'official',
  spoilerGuard: true,
  name: 'Ada',
  finishedAtMs: 0,
  questionNo: 7,
  symbol: { code: '600000', name: 'Bank', market: 'SH', type: 'stock' },
  showSymbols: true,
  returnRate: -0.02,
  maxDrawdown: 0.05,
  elapsedSeconds: 485,
  trades: [0.1, -0.05, -0.06, -0.01].map((returnRate) => ({ returnRate, fills: [] })),
  bars: [],
  questionStart: 0,
  player: { dayRank: 4, beatPercent: 71, attemptSeq: 2, streakDays: 3, honor: null, styleTags: [] },
}
/**
 * The day is a fixed text, so the expected words do not depend on a time zone.
 */
const modelOf = (data: PosterData) =>
  buildPosterModel(data, { avatar: null, qrUrl: '', instrumentTitle: 'Bank 600000.SH', dayOf: () => 'Jun 18', t })

test('a poster tells the figures of its question, and of its player', async () => {
  // The language has to be set before the model is built, since the model holds finished texts and
  // not keys.
  await speak('en')
  const model = modelOf(OF_TODAY)
  expect(model).toMatchObject({
    returnText: '−2.00%',
    tone: 'down',
    standing: 'Daily rank #4 · Beat 71% of players',
  })
  expect(model.stats.map(({ label, value }) => `${label} ${value}`)).toEqual([
    'Trades 4',
    'Win rate 25%',
    'Max drawdown 5.00%',
    'Time 8m 05s',
    'Practice streak 3 days',
  ])
})

/**
 * Overrides replace whole fields, so the player is copied in full with only `attemptSeq` cleared.
 * Without that number the meta line falls back to the question's own.
 */
const NO_LONGER_OF_TODAY: Partial<PosterData> = {
  spoilerGuard: false,
  player: { ...OF_TODAY.player, attemptSeq: null },
}

test.each([
  {
    question: "today's question",
    changes: {},
    words: {
      kindLabel: "Today's Arena",
      headline: 'Symbol & chart revealed tomorrow',
      meta: "Jun 18 · Today's question 2 · Daily",
      ctaTitle: "Today's Arena. Can you beat me?",
      ctaSub: "Scan to join today's Arena — answer revealed tomorrow",
    },
  },
  {
    question: "an earlier day's question",
    changes: NO_LONGER_OF_TODAY,
    words: {
      kindLabel: 'Daily Arena',
      headline: 'Bank 600000.SH',
      meta: 'Jun 18 · Question 7 · Daily',
      ctaTitle: "Today's Arena. Can you beat me?",
      ctaSub: "Scan to join Kestrune's daily Arena",
    },
  },
  {
    question: "a question of one's own",
    changes: { ...NO_LONGER_OF_TODAY, kind: 'practice' as const },
    words: {
      kindLabel: 'Personal training',
      headline: 'Bank 600000.SH',
      meta: 'Jun 18 · Question 7 · Daily',
      ctaTitle: 'Trade blind. Build your edge.',
      ctaSub: 'Scan to try Kestrune K-line training',
    },
  },
  {
    question: 'a question whose instrument the player hides',
    changes: { ...NO_LONGER_OF_TODAY, showSymbols: false },
    words: { headline: 'Symbol hidden', headlineMuted: true },
  },
])('the poster of $question tells what it was, and invites to one like it', async ({ changes, words }) => {
  await speak('en')
  expect(modelOf({ ...OF_TODAY, ...changes })).toMatchObject(words)
})

test('what a poster tells of a trade is what the account made of it', () => {
  const bars: TestBar[] = [10, 10, 9, 12].map((price) => [price, price, price, price])
  // Half of the account goes in at 10. The fall to 9 costs 10% of that half, a drawdown of 0.05,
  // and the rise to 12 earns 20% of it, a return of 0.1.
  const plan = { side: 'long', entryCents: 1000, stopCents: 0, targetCents: 0, entryMode: 'market', size: 0.5 } as const
  const held = [1, 2, 3].map(() => ({ type: 'advance' }) as const)
  const run = play(openTestRun(bars), { type: 'set_plan', plan }, ...held, { type: 'finish' })
  // No profile or player is passed, so the defaults apply. The duration is turned from
  // milliseconds into 485 seconds.
  const data = buildPosterData(reviewOf(run, { durationMs: 485_000 }))
  expect(data).toMatchObject({ kind: 'practice', spoilerGuard: false, elapsedSeconds: 485 })
  expect(data.returnRate).toBeCloseTo(0.1)
  expect(data.maxDrawdown).toBeCloseTo(0.05)
  expect(data.trades).toMatchObject([
    {
      fills: [
        { action: 'buy', price: 10 },
        { action: 'sell', price: 12 },
      ],
    },
  ])
})
