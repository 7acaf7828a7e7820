/*
 * Turns the figures of one finished question into the words, tones and chart data of a poster, and
 * draws nothing itself. The model is built in one pass: texts come from translation keys, the
 * figures below the chart from a helper, and the chart from one of two builders. Data with bars
 * becomes candles; data without them becomes a curve of the account's return. No state outlives a
 * call, so the same data, language and surroundings give the same model.
 */
import type { Translate } from '#app/i18n/i18n.ts'
import {
  formatTrainingPercent,
  formatWholePercent,
  returnTone,
  type ReturnTone,
} from '#features/training/archive/trainingFormat.ts'
import { buildHonorArt, type BadgeArtRecord } from '#features/training-hub/honors/badgeArt.ts'
import { honorTooltipTitle } from '#features/training-hub/honors/honorTexts.ts'
import { honorTone } from '#features/training-hub/model/honors.ts'
import { elapsedText } from '#features/training-hub/hub/hubTexts.ts'
import { SECOND_MS } from '#packages/core/markets/zones/days.ts'
import { compoundReturns } from '#packages/core/training/summarizeTrainingRounds.ts'
import type { PosterBar, PosterData } from './posterData.ts'

const SEPARATOR = ' · '
const SHOWN_TAGS = 2

/** A place on the poster's chart: `x` counts bars or goes from 0 to 1, `y` is a price or a return. */
export interface PosterMark {
  x: number
  y: number
  action: 'buy' | 'sell'
}

export interface PosterTradeMarks {
  tone: ReturnTone
  marks: PosterMark[]
}

/**
 * `layout` also settles the units of the marks. With candles, `x` is an index into `bars` and `y`
 * a price; with a curve, `x` is a share of the width from 0 to 1 and `y` a return such as 0.1.
 */
export type PosterChart =
  | { layout: 'candles'; bars: readonly PosterBar[]; questionStart: number; trades: PosterTradeMarks[] }
  | { layout: 'curve'; points: { x: number; y: number }[]; trades: PosterTradeMarks[] }

/** Everything that a poster says, in its final words. */
export interface PosterModel {
  chart: PosterChart
  name: string
  avatar: string | null
  kindLabel: string
  headline: string
  headlineMuted: boolean
  meta: string
  tone: ReturnTone
  returnLabel: string
  returnText: string
  /** The day's rank, and how many did worse. Empty where nothing is known of them. */
  standing: string
  honor: { label: string; art: BadgeArtRecord } | null
  /** How the player trades. */
  tags: string
  stats: { label: string; value: string }[]
  caption: string
  slogan: string
  ctaTitle: string
  ctaSub: string
  legendBuy: string
  legendSell: string
  scan: string
  qrUrl: string
}

interface PosterSurroundings {
  avatar: string | null
  qrUrl: string
  /** The instrument's name and code. */
  instrumentTitle: string
  /** Writes the day of a moment. */
  dayOf: (timeMs: number) => string
  t: Translate
}

export function buildPosterModel(
  data: PosterData,
  { avatar, qrUrl, instrumentTitle, dayOf, t }: PosterSurroundings,
): PosterModel {
  const { kind, spoilerGuard, symbol, showSymbols, questionNo, finishedAtMs, returnRate, bars, player } = data
  const text = (name: string, values?: Record<string, string | number>) => t(`drillShareUi.poster.${name}`, values)
  const isOfficial = kind === 'official'
  // The instrument is named only if all three conditions hold. Otherwise the headline turns into a
  // muted sentence, which is the spoiler note while the guard is on and the "hidden" text in the
  // other cases.
  const hasSymbol = !spoilerGuard && showSymbols && symbol.name !== ''
  const kindName = isOfficial ? (spoilerGuard ? 'kindOfficialToday' : 'kindOfficial') : 'kindPersonal'
  // The guard is tested before the kind here, while the line above looks at it for official
  // questions only. Both agree because `buildPosterData` sets the guard for official questions
  // alone.
  const ctaSub = spoilerGuard ? 'ctaSubToday' : isOfficial ? 'ctaSubOfficial' : 'ctaSubPractice'
  return {
    chart: bars.length > 0 ? buildCandlesChart(data) : buildCurveChart(data),
    name: data.name ?? text('anonymous'),
    avatar,
    kindLabel: text(kindName),
    headline: hasSymbol ? instrumentTitle : text(spoilerGuard ? 'spoilerNote' : 'symbolHidden'),
    headlineMuted: !hasSymbol,
    meta: [
      dayOf(finishedAtMs),
      player.attemptSeq ? text('attemptSeq', { n: player.attemptSeq }) : text('questionNo', { n: questionNo }),
      t('drillShareUi.common.tfDay'),
    ].join(SEPARATOR),
    tone: returnTone(returnRate),
    returnLabel: text('statReturn'),
    returnText: formatTrainingPercent(returnRate ?? 0),
    standing: [
      player.dayRank ? text('badgeRank', { rank: player.dayRank }) : '',
      player.beatPercent ? text('beat', { n: player.beatPercent }) : '',
    ]
      .filter(Boolean)
      .join(SEPARATOR),
    honor: player.honor && {
      label: honorTooltipTitle(player.honor, t),
      art: buildHonorArt(player.honor.key, honorTone(player.honor), { leagueTier: player.honor.leagueTier }),
    },
    tags: player.styleTags
      .slice(0, SHOWN_TAGS)
      .map(({ key }) => t(`drillHonorUi.tag.${key}`))
      .join(SEPARATOR),
    stats: statsOf(data, t),
    caption: text('curveCaption'),
    slogan: text('slogan'),
    ctaTitle: text(isOfficial ? 'ctaChallenge' : 'ctaPractice'),
    ctaSub: text(ctaSub),
    legendBuy: text('markBuy'),
    legendSell: text('markSell'),
    scan: text('scan'),
    qrUrl,
  }
}

/**
 * The time is in the list whatever the data holds, so the list is never empty and `drawStats` can
 * divide by its length. The three trade figures come together or not at all.
 */
function statsOf(
  { trades, maxDrawdown, elapsedSeconds, player: { streakDays } }: PosterData,
  t: Translate,
): PosterModel['stats'] {
  const stat = (name: string, value: string) => ({ label: t(`drillShareUi.poster.${name}`), value })
  // A trade that ends at exactly 0 is no win, though it counts in the total. One gain among four
  // trades gives 1 / 4, shown as 25%.
  const wins = trades.filter(({ returnRate }) => returnRate > 0).length
  return [
    ...(trades.length > 0
      ? [
          stat('statTrades', String(trades.length)),
          stat('statWinRate', formatWholePercent(wins / trades.length)),
          stat('statDrawdown', formatTrainingPercent(maxDrawdown, 2, false)),
        ]
      : []),
    stat('statTime', elapsedText(elapsedSeconds * SECOND_MS, t)),
    ...(streakDays ? [stat('statStreak', t('drillShareUi.poster.streakValue', { count: streakDays }))] : []),
  ]
}

function buildCandlesChart({ bars, questionStart, trades }: PosterData): PosterChart {
  // Finds the last bar that begins at or before the fill, which needs bars in ascending time. A
  // fill older than the first bar gets -1 and loses its mark below.
  const indexOf = (time: number) => bars.findLastIndex((bar) => bar.time <= time)
  return {
    layout: 'candles',
    bars,
    questionStart,
    trades: trades.map(({ returnRate, fills }) => ({
      tone: returnTone(returnRate),
      // A long question shows its last days only.
      marks: fills.map(({ time, action, price }) => ({ x: indexOf(time), y: price, action })).filter(({ x }) => x >= 0),
    })),
  }
}

/** The account from fill to fill. It tells nothing of the price. */
export function buildCurveChart({ trades, returnRate }: Pick<PosterData, 'trades' | 'returnRate'>): PosterChart {
  const fillCount = trades.reduce((count, { fills }) => count + fills.length, 0)
  // Without fills there is nothing to place, so a straight line runs from 0 to the final return.
  // The empty `trades` also keeps the legend off the panel.
  if (fillCount === 0) {
    return {
      layout: 'curve',
      points: [
        { x: 0, y: 0 },
        { x: 1, y: returnRate ?? 0 },
      ],
      trades: [],
    }
  }
  const points = [{ x: 0, y: 0 }]
  // Returns of the trades walked so far. Each trade compounds them once before and once after
  // adding its own, so the push has to stay between the two calls.
  const earlier: number[] = []
  let placed = 0
  const marked = trades.map(({ returnRate: rate, fills }) => {
    const before = compoundReturns(earlier)
    earlier.push(rate)
    const after = compoundReturns(earlier)
    const marks = fills.map(({ action }, index) => {
      // Fills are spread evenly, not by time: four of them sit at 0.2, 0.4, 0.6 and 0.8, which
      // leaves 0 and 1 to the start and the end. Only a trade's last fill moves the curve to the
      // new return.
      const point = { x: ++placed / (fillCount + 1), y: index === fills.length - 1 ? after : before }
      points.push(point)
      return { ...point, action }
    })
    return { tone: returnTone(rate), marks }
  })
  // Trades without fills add no point of their own, but their returns are compounded into this
  // last one.
  points.push({ x: 1, y: compoundReturns(earlier) })
  return { layout: 'curve', points, trades: marked }
}
