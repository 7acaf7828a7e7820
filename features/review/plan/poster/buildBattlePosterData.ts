/*
 * Turns a review plan and its day into the plain values that the poster draws. It is a pure step
 * between plan and picture: lists are cut to what fits, missing texts become empty strings, and
 * most labels are translated with the given function. Each stock gets a single tag, chosen by a
 * fixed order of reasons. The plan itself is left unchanged.
 */
import type { Translate } from '#app/i18n/i18n.ts'
import { formatDate } from '#app/i18n/time/dateTexts.ts'
import type { MarketFact } from '#features/review/market/marketFacts.ts'
import type { PlanSector, ReviewPlan, ReviewPlanTarget, Stance } from '#features/review/plan/ReviewPlan.ts'
import { MAX_PLAN_TARGETS } from '#features/review/window/reviewSteps.ts'
import { SHOW_INFORMATIONAL_FOOTER } from '#packages/core/markets/edition.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import type { ReviewMarket } from '#packages/core/review/reviewMarkets.ts'
import { OFFICIAL_SITE_ORIGIN } from '#services/config/options.ts'
import { formatMoneyflowBadge } from '#state/review/model/model.ts'

const MAX_SECTORS = 6
const MAX_SECTOR_STOCKS = 4
const MAX_QUOTE_LENGTH = 60

interface PosterDay {
  reviewDate: string
  reviewMarket: ReviewMarket
  /** The day of the figures that the plan rests on. Empty when it isn't known. */
  marketTradeDate: string
  memo: string
}

export interface PosterTarget {
  symbol: string
  name: string
  /**
   * Stays undefined when no change is known, so that the poster can tell this from a change of 0.
   */
  pct: number | undefined
  tag: string | undefined
  stance: Stance
  stanceLabel: string
  priceLevel: string
  condition: string
}

export interface BattlePosterData {
  dateLabel: string
  weekdayLabel: string
  /** Absent when nobody knows how the market felt. */
  market?: { score: number; label: string; tone: MarketFact['tone'] }
  facts: Pick<MarketFact, 'label' | 'tone'>[]
  sectors: { name: string; meta: string }[]
  targets: PosterTarget[]
  watchMetaLabel: string
  quote: string
  siteUrl: string
  disclaimer: string
}

export function buildBattlePosterData(plan: ReviewPlan, day: PosterDay, t: Translate): BattlePosterData {
  const { reviewDate, reviewMarket, marketTradeDate, memo } = day
  // This fact feeds the mood and is taken out of the other facts below, even when it carries no
  // mood of its own.
  const sentiment = plan.marketFacts.find(({ kind }) => kind === 'sentiment')
  const targets = plan.observationTargets.slice(0, MAX_PLAN_TARGETS).map((target) => posterTarget(target, t))
  // An empty trade date falls back on the review date, which is why this tests for emptiness and
  // not just for undefined.
  const shownDate = marketTradeDate || reviewDate
  // JavaScript reads a date without a time as midnight UTC. Formatting in UTC keeps the weekday,
  // where a zone west of it would give the day before.
  const weekday = formatDate(shownDate, 'weekday', { timeZone: 'UTC' })
  // Spreading undefined adds nothing, so the market is absent as a key when there is no mood. The
  // count in the watch label is taken after the cut: 12 planned stocks give "10 in the plan". The
  // site's address loses its scheme for print.
  return {
    dateLabel: shownDate.replaceAll('-', '.'),
    weekdayLabel: `${weekday} · ${t(`reviewFlow.globalMarket.markets.${reviewMarket}`)}`,
    ...(sentiment?.mood && {
      market: { ...sentiment.mood, score: Math.round(sentiment.mood.score), tone: sentiment.tone },
    }),
    facts: plan.marketFacts.filter((fact) => fact !== sentiment).map(({ label, tone }) => ({ label, tone })),
    sectors: plan.mainline.slice(0, MAX_SECTORS).map((sector) => ({ name: sector.name, meta: sectorMeta(sector, t) })),
    targets,
    watchMetaLabel: t('reviewFlow.battlePlan.posterWatchMeta', { count: targets.length }),
    quote: shortened(memo.trim(), MAX_QUOTE_LENGTH),
    siteUrl: OFFICIAL_SITE_ORIGIN.replace(/^\w+:\/\//, ''),
    disclaimer: t(SHOW_INFORMATIONAL_FOOTER ? 'common.informationalOnly' : 'reviewFlow.battlePlan.disclaimer'),
  }
}

function sectorMeta({ count = 0, stocks = [] }: PlanSector, t: Translate): string {
  // Is negative when the names all fit: six stocks give 2 more, three give −1 and no extra entry.
  const more = stocks.length - MAX_SECTOR_STOCKS
  // The slice is a new array, so the entry pushed next doesn't end up in the plan's own list.
  const names = stocks.slice(0, MAX_SECTOR_STOCKS)
  if (more > 0) names.push(t('reviewFlow.recap.posterSectorMore', { count: more }))
  const named = names.join(t('configUi.common.listSeparator'))
  return [count > 0 && t('reviewFlow.recap.keySectorCount', { count }), named].filter(Boolean).join(' · ')
}

function posterTarget(target: ReviewPlanTarget, t: Translate): PosterTarget {
  // A stock without a decision counts as "observe", so the poster has a stance for each. Empty
  // defaults for price and condition let them be trimmed without a check.
  const { symbol, name, lastPct, stance = 'observe', priceLevel = '', condition = '' } = target
  return {
    symbol,
    name,
    pct: lastPct,
    tag: targetTag(target, t),
    stance,
    stanceLabel: t(`reviewFlow.recap.stance.${stance}`),
    priceLevel: priceLevel.trim(),
    condition: condition.trim(),
  }
}

/** The one thing that says most about why the stock is here. */
function targetTag(target: ReviewPlanTarget, t: Translate): string | undefined {
  // The first reason that holds wins: limit-up, Dragon-Tiger list, votes, moneyflow, then
  // promoted. A changed order changes the tags of stocks that have several reasons.
  const { limitUp, onDragon, resonanceLong: long, resonanceShort: short, moneyflowWan, promoted } = target
  if (limitUp) return t('reviewFlow.convergeBadge.limitUp')
  if (onDragon) return t('reviewFlow.convergeBadge.dragon')
  // Both counts must be known, but 0 is enough: 0 long and 2 short still makes a tag of votes and
  // hides the moneyflow.
  if (isFiniteNumber(long) && isFiniteNumber(short))
    return t('reviewFlow.convergeBadge.resonanceVotes', { long, short })
  if (isFiniteNumber(moneyflowWan)) return formatMoneyflowBadge(moneyflowWan, t)
  return promoted ? t('reviewFlow.recap.promoted') : undefined
}

function shortened(text: string, length: number): string {
  // Splitting into code points keeps a cut from falling inside an emoji's surrogate pair. The
  // ellipsis comes on top of the limit, so a cut text has 61 characters at a limit of 60, and one
  // of exactly 60 stays whole.
  const characters = Array.from(text)
  return characters.length > length ? `${characters.slice(0, length).join('')}…` : text
}
