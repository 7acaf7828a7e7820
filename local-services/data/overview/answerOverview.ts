/*
 * Builds the overview of one stock market: how many shares rose and fell, which boards lead, and a
 * temperature from 0 to 100. All of it comes from one list of quotes taken for a single nowMs, so
 * the parts agree with each other. The shares are quoted first, the boards are worked out from
 * them, and the counts of moves feed both the summary and the temperature. The same counting
 * serves the whole market and the members of a single board.
 */
import { readChoice, type Query } from '#local-services/http/readRequest.ts'
import type { Turns } from '#local-services/http/turns.ts'
import type { BoardKind } from '#local-services/market/catalogue/boards.ts'
import { boardStandings } from '#local-services/market/days/boardStandings.ts'
import type { SimulatedMarket } from '#local-services/market/SimulatedMarket.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { roundTo } from '#packages/core/math/roundTo.ts'
import { formatSigned, withRealMinus } from '#packages/core/numbers/decimals.ts'
import {
  OVERVIEW_LANGUAGES,
  type BoardLeader,
  type BoardSummary,
  type MarketOverviewReply,
  type OverviewLanguage,
} from '#packages/core/wire/marketBoards.ts'
import { nameIn, quoteShares, readStockMarket, type QuotedBoard, type QuotedShare } from './readStockMarket.ts'

/** The sizes of a move, in percent. Each bucket reaches from the one before it up to `below`. */
const BUCKETS = [
  { below: 3, name: 'less_than_three' },
  { below: 5, name: 'three_to_five' },
  { below: 7, name: 'five_to_seven' },
  { below: 10, name: 'seven_to_ten' },
  { below: Infinity, name: 'more_than_ten' },
]
const LEADER_COUNT = 6
/** How much each part counts in the temperature. */
const WEIGHTS = { breadth: 0.5, valuation: 0.25, activity: 0.25 }

/**
 * Each language needs the same keys. The temperatures run from cold to warm, because temperatureOf
 * picks them by position.
 */
const TEXTS = {
  'zh-CN': {
    summary: (shares: number, rise: number, fall: number, lead: string) =>
      `${shares}只股票中${rise}只上涨，${fall}只下跌。${lead}`,
    lead: (name: string, change: string) => `${name}板块领先，${change}。`,
    temperatures: ['偏冷', '温和', '偏热'],
  },
  en: {
    summary: (shares: number, rise: number, fall: number, lead: string) =>
      `Of ${shares} shares, ${rise} are up and ${fall} are down. ${lead}`,
    lead: (name: string, change: string) => `The strongest board is ${name}, ${change}.`,
    temperatures: ['Cool', 'Mild', 'Warm'],
  },
}

/**
 * The market and the language are read before any share is quoted, so a bad request is refused
 * without that work.
 */
export async function answerOverview(
  market: SimulatedMarket,
  query: Query,
  nowMs: number,
  turns: Turns,
): Promise<MarketOverviewReply> {
  const code = readStockMarket(query['market'])
  const language = readChoice('lang', query['lang'] ?? OVERVIEW_LANGUAGES[0], OVERVIEW_LANGUAGES)
  const shares = await turns.run(quoteShares(market, code, nowMs))
  // The lead sentence and the leaders take the boards in the order in which they are returned
  // here, so that order has to be strongest first.
  const boards = boardStandings(shares, code)
  const listBoards = (kind: BoardKind) =>
    boards.filter(({ board }) => board.kind === kind).map((board) => toSummary(board, language))
  // The overview is as recent as its most recent quote, which can be earlier than nowMs when the
  // market rests.
  const asOfMs = Math.max(...shares.map(({ quote }) => quote.asOfMs))
  const breadth = countMoves(shares)

  const { summary, lead } = TEXTS[language]
  const [first] = boards
  // Without a board there is no lead sentence, and the trim below removes the space that the
  // English summary leaves before it.
  const leadText = first ? lead(nameIn(language, first.board), signedPercent(first.changePct)) : ''
  return {
    market: code,
    lang: language,
    as_of_ms: asOfMs,
    breadth: { ...breadth, as_of_ms: asOfMs },
    summary: summary(shares.length, breadth.rise, breadth.fall, leadText).trim(),
    leaders: boards.slice(0, LEADER_COUNT).map((board) => toLeader(board, language)),
    industries: listBoards('industry'),
    concepts: listBoards('concept'),
    temperature: {
      ...temperatureOf(shares, breadth, nowMs, language),
      updated_unix: Math.floor(asOfMs / 1000),
      stale: false,
    },
  }
}

/**
 * Each share falls into exactly one bucket, so the buckets add up to rise + fall + flat.
 */
function countMoves(shares: readonly QuotedShare[]) {
  const buckets: Record<string, number> = { flatline: 0 }
  // Every bucket starts at zero, so the reply also names those that no share falls into.
  for (const side of ['rise', 'fall']) for (const { name } of BUCKETS) buckets[`${side}_${name}`] = 0
  const counts = { rise: 0, fall: 0, flat: 0 }
  for (const { quote, changePct } of shares) {
    // Flat is decided by the two prices and not by a rounded percentage, so the smallest move
    // still counts as a rise or a fall.
    if (quote.last === quote.previousClose) {
      counts.flat++
      buckets['flatline']!++
      continue
    }
    const side = changePct > 0 ? 'rise' : 'fall'
    counts[side]++
    // The first bucket whose bound lies above the size wins: a change of −3 is not below 3 and
    // counts as fall_three_to_five. The last bound is Infinity, so a bucket is found for sizes
    // above ten as well.
    buckets[`${side}_${BUCKETS.find(({ below }) => Math.abs(changePct) < below)!.name}`]!++
  }
  return { ...counts, buckets }
}

/** From the breadth, the prices against what the companies are worth, and the turnover against a usual day's. */
function temperatureOf(
  shares: readonly QuotedShare[],
  { rise, fall }: { rise: number; fall: number },
  nowMs: number,
  language: OverviewLanguage,
) {
  // With 30 shares up and 10 down this is 75. Flat shares do not count, and if nothing moved the
  // value is the neutral 50.
  const breadth = rise + fall > 0 ? (100 * rise) / (rise + fall) : 50
  const prices = shares.reduce((sum, { share, quote }) => sum + quote.last / share.model.referencePrice, 0)
  // The average of price over reference price: 1 gives 50, 1.2 gives 60, and from 2 upwards it
  // stays at 100.
  const valuation = clamp(50 + 50 * (prices / shares.length - 1), 0, 100)
  const usual = shares.reduce((sum, at) => sum + usualTurnover(at, nowMs), 0)
  const traded = shares.reduce((sum, { quote }) => sum + quote.turnover, 0)
  // The usual turnover gives 50, twice as much or more gives 100. Before any trading time has gone
  // there is nothing to compare with, so it is 50.
  const activity = usual > 0 ? clamp((50 * traded) / usual, 0, 100) : 50
  // The weights add up to 1, which keeps the result from 0 to 100. Parts of 75, 60 and 50 give
  // 37.5 + 15 + 12.5 = 65, a warm market. The word is chosen before rounding, so 59.96 is shown as
  // 60 but still called mild.
  const temp = WEIGHTS.breadth * breadth + WEIGHTS.valuation * valuation + WEIGHTS.activity * activity
  return {
    temp: roundTo(temp, 1),
    temp_intro: TEXTS[language].temperatures[temp < 40 ? 0 : temp < 60 ? 1 : 2]!,
    valuation: roundTo(valuation, 1),
    sentiment: roundTo((breadth + activity) / 2, 1),
  }
}

/** A usual day's turnover, as far as the quote's day has gone. */
function usualTurnover({ share: { model, lotSize, schedule }, quote }: QuotedShare, nowMs: number): number {
  const windows = schedule.windowsOf(schedule.lastOpenedDay(nowMs))
  const openMs = windows.reduce((sum, { startMs, endMs }) => sum + endMs - startMs, 0)
  // Clamping counts a window that is over in full and one still to come as nothing. With two
  // windows of two hours, a time in the break between them gives half of the day; after the close
  // it is the whole day.
  const goneMs = windows.reduce((sum, { startMs, endMs }) => sum + clamp(nowMs, startMs, endMs) - startMs, 0)
  return (model.dailyLots * lotSize * quote.last * goneMs) / openMs
}

function toLeader({ board, members, changePct, leader }: QuotedBoard, language: OverviewLanguage): BoardLeader {
  return {
    code: board.code,
    name: nameIn(language, board),
    change_pct: roundTo(changePct, 2),
    leader_code: leader.share.displaySymbol,
    leader_name: nameIn(language, leader.share),
    leader_change_pct: roundTo(leader.changePct, 2),
    leader_last: leader.quote.last,
    ...countSides(members),
  }
}

function toSummary(
  { board, members, changePct, turnover, marketCap }: QuotedBoard,
  language: OverviewLanguage,
): BoardSummary {
  return {
    code: board.code,
    name: nameIn(language, board),
    change_pct: roundTo(changePct, 2),
    ...countSides(members),
    turnover,
    market_cap: Math.round(marketCap),
    volume: members.reduce((sum, { quote }) => sum + quote.volume, 0),
    // A board has no price of its own.
    last: null,
    change: null,
  }
}

/**
 * Picks the two counts, because the callers spread the result into a reply that has no place for
 * the flat ones and the buckets.
 */
function countSides(members: readonly QuotedShare[]): { rise: number; fall: number } {
  const { rise, fall } = countMoves(members)
  return { rise, fall }
}

function signedPercent(percent: number): string {
  return `${withRealMinus(formatSigned(percent, 2))}%`
}
