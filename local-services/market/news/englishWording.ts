/*
 * Supplies the English titles and texts for the same facts that the Chinese wording takes, under
 * the same type, so the news desk can use either without knowing which. Helpers turn standings and
 * numbers into phrases, and the table combines them; each function depends on its argument and on
 * the constants here alone. Directions are put into words such as up, fell or loss, while the
 * figures beside them are printed without a sign. The currency code goes in front of an amount.
 */
import type { ShareStanding } from '#local-services/market/days/boardStandings.ts'
import type { Wording } from './wording.ts'

/**
 * Indexed by market code and placed before words such as "close" or "boards", so the names have to
 * work as adjectives.
 */
const MARKET_NAMES = { CN: 'Mainland', HK: 'Hong Kong', US: 'US' }
/**
 * Periods that start in January, not single quarters, since output is told for the year so far.
 * Quarter 1 is at index 0, so quarter 3 reads "the first three quarters".
 */
const QUARTERS = ['the first quarter', 'the first half', 'the first three quarters', 'the full year']
/**
 * Months count from 1, so readers of this list subtract one: month 3 finds March at index 2.
 */
const MONTHS = 'January February March April May June July August September October November December'.split(' ')

const nameOf = ({ share }: ShareStanding) => share.names.en
/**
 * The share's own currency code is used as it stands, so no table of currency names is needed
 * here.
 */
const priceOf = ({ share, price }: ShareStanding) => `${share.currency} ${price.toFixed(2)}`
/**
 * Gives the size of a move only. Titles like "Sellers push ... lower" already state the direction,
 * and a minus sign would contradict them.
 */
const percent = (value: number) => `${Math.abs(value).toFixed(2)}%`
/**
 * For places that need the direction too: -2.5 gives "down 2.50%", and 0 gives "up 0.00%".
 */
const change = (value: number) => `${value < 0 ? 'down' : 'up'} ${percent(value)}`
/**
 * The step is at a thousand million: 2500000000 becomes "2.50 billion" and 345600000 becomes
 * "345.6 million". Smaller amounts stay in millions, so 400000 reads "0.4 million". The comparison
 * looks at the signed value, so a loss must come in as a positive amount to reach billions.
 */
const money = (amount: number) =>
  amount >= 1e9 ? `${(amount / 1e9).toFixed(2)} billion` : `${(amount / 1e6).toFixed(1)} million`
const turnoverOf = ({ share, turnover }: ShareStanding) => `${share.currency} ${money(turnover)}`
/**
 * A verb in the past tense for the macro figures, with one decimal: -0.34 gives "fell 0.3%". It
 * follows its subject directly, as in "prices fell 0.3%".
 */
const moved = (value: number) => `${value < 0 ? 'fell' : 'rose'} ${Math.abs(value).toFixed(1)}%`

/**
 * The desk takes a remainder by the length of each list, so ways can be added or removed freely as
 * long as one is left. Adding one changes which wording a given event gets, for days that are
 * written from then on. In rise and fall, the fixed 7% in the titles has to agree with the
 * threshold at which happenings are found.
 */
export const ENGLISH_WORDING: Wording = {
  happenings: {
    limitUp: [
      (event) => ({
        title:
          event.days > 1
            ? `${nameOf(event)} at its limit for day ${event.days}`
            : `${nameOf(event)} reaches its upper limit`,
        content: `${event.share.displaySymbol} stands at ${priceOf(event)}, ${change(event.changePct)}, with ${turnoverOf(event)} traded.`,
      }),
      (event) => ({
        title: event.isFromOpening
          ? `${nameOf(event)} opens at the upper limit`
          : `${nameOf(event)} is locked limit-up`,
        content: `The share can rise no further than ${priceOf(event)} today. So far ${turnoverOf(event)} have changed hands.`,
      }),
    ],
    limitDown: [
      (event) => ({
        title: event.isFromOpening
          ? `${nameOf(event)} opens at the lower limit`
          : `${nameOf(event)} falls to its lower limit`,
        content: `${event.share.displaySymbol} is ${change(event.changePct)} at ${priceOf(event)}, with ${turnoverOf(event)} traded.`,
      }),
    ],
    limitUpOpened: [
      (event) => ({
        title: `${nameOf(event)} slips from its limit`,
        content: `Sellers have brought the share back to ${priceOf(event)}, still ${change(event.changePct)} on the day.`,
      }),
    ],
    limitDownOpened: [
      (event) => ({
        title: `${nameOf(event)} leaves its lower limit`,
        content: `Buyers have lifted the share to ${priceOf(event)}, ${change(event.changePct)} on the day.`,
      }),
    ],
    rise: [
      (event) => ({
        title: `${nameOf(event)} jumps more than 7%`,
        content: `${event.share.displaySymbol} trades at ${priceOf(event)}, ${change(event.changePct)}, on a turnover of ${turnoverOf(event)}.`,
      }),
      (event) => ({
        title: `Strong buying takes ${nameOf(event)} ${percent(event.changePct)} higher`,
        content: `The share has come to ${priceOf(event)}, and ${turnoverOf(event)} have been traded today.`,
      }),
      (event) => ({
        title: `${nameOf(event)} extends its gain to ${percent(event.changePct)}`,
        content: `The last price is ${priceOf(event)}. Turnover so far: ${turnoverOf(event)}.`,
      }),
    ],
    fall: [
      (event) => ({
        title: `${nameOf(event)} drops more than 7%`,
        content: `${event.share.displaySymbol} trades at ${priceOf(event)}, ${change(event.changePct)}, on a turnover of ${turnoverOf(event)}.`,
      }),
      (event) => ({
        title: `Sellers push ${nameOf(event)} ${percent(event.changePct)} lower`,
        content: `The share has come back to ${priceOf(event)}, with ${turnoverOf(event)} traded today.`,
      }),
    ],
    listing: [
      (event) => ({
        title: `${nameOf(event)} starts trading`,
        content: `Issued at ${event.share.currency} ${event.issuePrice.toFixed(2)}, the new share stood at ${priceOf(event)} after its first minute, ${change(event.changePct)}.`,
      }),
    ],
    boardLeads: [
      ({ market, board }) => ({
        title: `${board.board.names.en} ahead of all ${MARKET_NAMES[market]} boards`,
        content: `The board is ${change(board.changePct)}. ${nameOf(board.leader)} has gained most, and stands at ${priceOf(board.leader)}, ${change(board.leader.changePct)}.`,
      }),
      ({ market, board }) => ({
        title: `${MARKET_NAMES[market]} trading: ${nameOf(board.leader)} ${change(board.leader.changePct)} in a strong board`,
        content: `${board.board.names.en} as a whole: ${change(board.changePct)}, more than any other board, on a turnover of ${board.leader.share.currency} ${money(board.turnover)}.`,
      }),
    ],
    close: [
      ({ market, index, turnover, rise, fall, board, weakest }) => ({
        title: `${MARKET_NAMES[market]} close: ${nameOf(index)} ${change(index.changePct)}, ${board.board.names.en} on top`,
        content: `The ${nameOf(index)} ended at ${index.price.toFixed(2)}. ${rise} shares rose and ${fall} fell, on a turnover of ${index.share.currency} ${money(turnover)}. ${board.board.names.en}: ${change(board.changePct)}, with ${nameOf(board.leader)} ${change(board.leader.changePct)}. ${weakest.board.names.en} came last, ${change(weakest.changePct)}.`,
      }),
    ],
  },
  // The title gives the change on a year earlier, and the text adds the change on the month before
  // and the average for the year so far. The year appears only in the text.
  prices: ({ year, month, yearly, monthly, thisYear }) => ({
    title: `Mainland consumer prices ${moved(yearly)} in ${MONTHS[month - 1]}`,
    content: `Compared with the month before, prices ${moved(monthly)}. So far in ${year}, they ${moved(thisYear)} on average from a year earlier.`,
  }),
  // Growth goes straight to toFixed rather than through moved, because the verb "grew" is fixed; a
  // negative figure would keep its minus sign. The total value is not told in this edition.
  output: ({ year, quarter, total, sectors }) => ({
    title: `Mainland output grew ${total.yearly.toFixed(1)}% in ${QUARTERS[quarter - 1]} of ${year}`,
    content: `Agriculture grew ${sectors.pi.yearly.toFixed(1)}%, industry ${sectors.si.yearly.toFixed(1)}% and services ${sectors.ti.yearly.toFixed(1)}%.`,
  }),
  television: [
    ({ en }) => ({
      title: `Steady progress on ${en}`,
      content: `Several regions have set out this year's work on ${en}, and will report on it regularly.`,
    }),
    ({ en }) => ({
      title: `New plans for ${en}`,
      content: `Officials are asking for opinions on ${en}, and want each place to go at its own pace.`,
    }),
    ({ en }) => ({
      title: `On the spot: ${en}`,
      content: `Reporters visited towns and villages to hear what people there say about ${en}.`,
    }),
    ({ en }) => ({
      title: `Experts discuss ${en}`,
      content: `Those present agreed to plan for the long term, and to put quality before speed.`,
    }),
  ],
  sources: {
    news: 'Simulated newswire',
    major_news: 'Simulated headlines',
    cctv_news: 'Simulated television',
    anns_d: 'Simulated announcement',
  },
  announcements: {
    // "Rose" or "fell" describes the three days as a whole, while the percentage belongs to today
    // and may point the other way. CNY is written out because these notices concern mainland
    // shares, and the facts passed in hold no currency.
    unusualMoves: ({ name, isRise, changePct, close }) => ({
      title: `${name}: notice of unusual trading`,
      content: `Over three trading days the share ${isRise ? 'rose' : 'fell'} far more than the market. Today it closed at CNY ${close.toFixed(2)}, ${change(changePct)}. The company knows of no event that it should have disclosed.`,
    }),
    // Takes the bare name, since the notice goes out in the morning before there is a price to
    // tell.
    firstDay: (name) => ({
      title: `${name}: first day of trading`,
      content: `The company's shares are listed from today. Prices may move strongly on the first day.`,
    }),
    // Quarter 4 is titled as the year's results, the others as Q1 to Q3. An undefined growth
    // removes the comparison, but a growth of 0 keeps it as "up 0.00%". A net income of -50000000
    // reads as a loss of 50.0 million, with the sign turned into the word.
    report: ({ name, currency, year, quarter, revenue, netIncome, revenueGrowth }) => ({
      title: quarter === 4 ? `${name} reports its ${year} results` : `${name} reports Q${quarter} ${year}`,
      content: `Revenue was ${currency} ${money(revenue)}${revenueGrowth === undefined ? '' : `, ${change(revenueGrowth)} from a year earlier`}. Net ${netIncome < 0 ? 'loss' : 'income'} was ${currency} ${money(Math.abs(netIncome))}.`,
    }),
    // The record date decides who is entitled, so it opens the text. New shares are given per
    // share held: 0.5 becomes 5 for every 10, and 0 drops the clause.
    payout: ({ name, currency, year, cash, newShares, recordDate, exDate }) => ({
      title: `${name} pays ${currency} ${cash} per share for ${year}`,
      content: `Holders on ${recordDate} are entitled to it${newShares > 0 ? `, and to ${Math.round(10 * newShares)} new shares for every 10` : ''}. The ex-date is ${exDate}.`,
    }),
  },
}
