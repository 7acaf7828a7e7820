// How the stocks did, and what is near the user's own stop or target.
import { StockDay } from '#local-services/operations/agent/screener/StockDay.ts'
import { ledgerText, nameIn } from '#local-services/operations/agent/wording/figures.ts'
import { fillText, text, type Language } from '#local-services/operations/api/languages.ts'
import type { ReviewRichText } from '#packages/core/canvas/ReviewCanvas.ts'
import { decimalSum } from '#packages/core/math/Decimal.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { dateKeyOfDay } from '#packages/core/markets/zones/days.ts'
import { holdingOnDay, type Ledger } from '#packages/core/review/ledger/holdingOnDay.ts'
import { readFigures, type Asking, type Figures } from './Asking.ts'
import { joinTold, plainTell, statedFact, tell, tellFact } from './facts.ts'
import type { Answer, Section } from './Section.ts'

const LEDGER = text('我的持仓账本', '我的持股帳本', 'My ledger', '自分の台帳', '내 장부')
const NAMES = {
  stock: text('股票', '股票', 'Stock', '銘柄', '종목'),
  price: text('收盘价', '收盤價', 'Close', '終値', '종가'),
  change: text('涨跌幅', '漲跌幅', 'Change', '騰落率', '등락률'),
  day: text('当天盈亏', '當天損益', 'Profit of the day', '当日損益', '당일 손익'),
  total: text('持仓盈亏', '持股損益', 'Profit so far', '保有損益', '보유 손익'),
  stop: text('距止损价', '距停損價', 'From the stop', '損切りとの差', '손절가 대비'),
  target: text('距目标价', '距目標價', 'From the target', '目標との差', '목표가 대비'),
}

/**
 * The words in braces are filled in by tell or fillText, so a renamed one must change in all five
 * languages and in the call. In the first three result texts {part} follows without a space: it
 * brings its own bracket or comma, and it can be left empty.
 */
const TEXTS = {
  these: text('这些股票', '這些股票', 'These stocks', 'これらの銘柄', '이 종목들'),
  ledger: text('你的持仓', '你的持股', 'Your holdings', '保有銘柄', '보유 종목'),
  won: text(
    '{stocks}当天盈利 {amount}{part}',
    '{stocks}當天獲利 {amount}{part}',
    '{stocks} gained {amount} on the day{part}',
    '{stocks}は当日{amount}の利益{part}',
    '{stocks}: 당일 {amount} 이익{part}',
  ),
  lost: text(
    '{stocks}当天亏损 {amount}{part}',
    '{stocks}當天虧損 {amount}{part}',
    '{stocks} lost {amount} on the day{part}',
    '{stocks}は当日{amount}の損失{part}',
    '{stocks}: 당일 {amount} 손실{part}',
  ),
  even: text(
    '{stocks}当天持平{part}',
    '{stocks}當天持平{part}',
    '{stocks} ended the day even{part}',
    '{stocks}は当日変わらず{part}',
    '{stocks}: 당일 보합{part}',
  ),
  part: text(
    '（{total} 笔中只算得出 {count} 笔）',
    '（{total} 筆中只算得出 {count} 筆）',
    ', counting {count} of {total} holdings',
    '（{total}件中{count}件のみ集計）',
    '({total}건 중 {count}건만 집계)',
  ),
  sides: text(
    '{up} 只上涨，{down} 只下跌',
    '{up} 檔上漲，{down} 檔下跌',
    '{up} rose and {down} fell',
    '{up}銘柄が上昇、{down}銘柄が下落',
    '{up}개 상승, {down}개 하락',
  ),
  extremes: text(
    '最强的是{best}，{bestChange}；最弱的是{worst}，{worstChange}。',
    '最強的是{best}，{bestChange}；最弱的是{worst}，{worstChange}。',
    'The strongest was {best} with {bestChange}, the weakest {worst} with {worstChange}.',
    '最も強かったのは{best}の{bestChange}、最も弱かったのは{worst}の{worstChange}。',
    '가장 강한 종목은 {best} {bestChange}, 가장 약한 종목은 {worst} {worstChange}입니다.',
  ),
  unknown: text(
    '{count} 只在当天或之后才记入，没有当天盈亏',
    '{count} 檔在當天或之後才記入，沒有當天損益',
    "The day's profit leaves out {count} of your holdings, entered that day or later",
    '当日以降に記録した{count}銘柄は当日損益に含まれません',
    '당일 이후 기록한 {count}종목은 당일 손익에서 제외',
  ),
  unlisted: text(
    '盈亏还计入了没有列出的 {count} 笔持仓：已隐藏、当天卖出，或不是 A 股',
    '損益還計入了沒有列出的 {count} 筆持股：已隱藏、當天賣出，或不是 A 股',
    'The profit also counts holdings that are hidden, were sold on the day, or are no A-shares: {count}',
    '損益には、一覧にない{count}件（非表示、当日売却、A株以外）も含みます',
    '손익에는 목록에 없는 {count}건(숨김, 당일 매도, A주 외)도 포함됩니다',
  ),
  near: text(
    '{count} 只已接近或越过你的价位',
    '{count} 檔已接近或越過你的價位',
    '{count} are near your levels or beyond them',
    '{count}銘柄が設定価格に接近または到達',
    '{count}개 종목이 설정한 가격에 근접했거나 넘었습니다',
  ),
  noneNear: text(
    '没有持仓接近止损价或目标价',
    '沒有持股接近停損價或目標價',
    'No holding is near its stop or target',
    '損切りや目標に近い銘柄はありません',
    '손절가나 목표가에 가까운 종목이 없습니다',
  ),
  noLevels: text(
    '这些股票还没有设止损价或目标价',
    '這些股票還沒有設停損價或目標價',
    'None of these stocks has a stop or target price yet',
    'これらの銘柄には損切り価格も目標価格もまだありません',
    '이 종목들에는 아직 손절가나 목표가가 없습니다',
  ),
  setLevels: text(
    '连接语言模型后，可以让 Agent 设置',
    '連接語言模型後，可以請 Agent 設定',
    'With a language model, the agent can set them',
    '言語モデルを使えば、エージェントが設定できます',
    '언어 모델을 사용하면 에이전트가 설정할 수 있습니다',
  ),
  belowStop: text(
    '{name}已跌破止损价，{distance}。',
    '{name}已跌破停損價，{distance}。',
    '{name} is below its stop, {distance}.',
    '{name}は損切り価格を下回っています（{distance}）。',
    '{name}: 손절가 아래입니다({distance}).',
  ),
  nearStop: text(
    '{name}距止损价只有 {distance}。',
    '{name}距停損價只有 {distance}。',
    '{name} is only {distance} from its stop.',
    '{name}は損切り価格まで{distance}です。',
    '{name}: 손절가까지 {distance}입니다.',
  ),
  reached: text(
    '{name}已到目标价，{distance}。',
    '{name}已到目標價，{distance}。',
    '{name} has reached its target, {distance}.',
    '{name}は目標価格に到達しました（{distance}）。',
    '{name}: 목표가에 도달했습니다({distance}).',
  ),
  nearTarget: text(
    '{name}距目标价 {distance}。',
    '{name}距目標價 {distance}。',
    '{name} is {distance} from its target.',
    '{name}は目標価格まで{distance}です。',
    '{name}: 목표가까지 {distance}입니다.',
  ),
}

/** In percent. Closer than that, a level may be reached on the next day. */
const NEAR = 5

/**
 * Works on positions in day.table.stocks, which is what entering holds. If the run covers the
 * whole ledger, the day's profit is summed twice: for the listed stocks and for all that is
 * counted. The headline takes the wider sum, the rows stay with the listed stocks, and the
 * difference becomes a note.
 */
export const answerDay: Answer = async (asking) => {
  const { day, date, entering, language, member, isWholeLedger } = asking
  const { stocks } = day.table
  const [price, change, total] = [
    await readFigures(asking, 'price'),
    await readFigures(asking, 'pctChg'),
    await readFigures(asking, 'holdingProfit'),
  ]
  // Stocks that aren't held get no entry, so the size of the map also decides whether the table
  // has the two profit columns at all.
  const profits = new Map(
    entering.flatMap((index) => {
      const held = member.held.get(stocks[index]!.instrument.instrumentId)
      return held ? [[index, dayProfitOf(held.ledgers, stocks[index]!)] as const] : []
    }),
  )
  const listed = sumDays([...profits.values()])
  // If the listed stocks have 3 known holdings and the ledger has 5, the headline tells the profit
  // of 5, and unlisted is 2. Without the whole ledger both sums are the same, and unlisted is 0.
  const { profit, knownCount: known, unknownCount: unknown } = isWholeLedger ? sumLedger(asking) : listed
  const unlisted = known - listed.knownCount
  // The 0 that stands for an unknown profit isn't told, since the headline leaves the result out
  // when known is 0.
  const sum = profit ?? 0
  // An unknown change is taken as 0, so it is neither up nor down, and the two counts may add up
  // to less than the number of stocks.
  const up = entering.filter((index) => (change.value(index) ?? 0) > 0).length
  const down = entering.filter((index) => (change.value(index) ?? 0) < 0).length
  // A single stock may give its name to the sum only if the sum holds nothing else. With one
  // listed holding and three in the ledger, 1 isn't 3, and the headline speaks of the holdings as
  // a whole.
  const isAllListed = known + unknown === listed.knownCount + listed.unknownCount
  const name = entering.length === 1 && isAllListed ? nameAt(asking, entering[0]!) : undefined
  const moved = name === undefined ? tell(TEXTS.sides[language], { up, down }) : tellFact(change.fact(entering[0]!))
  const sides = moved ?? plainTell('—')
  // The amount is shown without a sign because the text already says gained or lost, while the
  // fact keeps the signed sum as its value.
  const amount = statedFact(ledgerText(Math.abs(sum), language), sum, [LEDGER[language]], { isToned: true, date })
  const result = tell(TEXTS[sum > 0 ? 'won' : sum < 0 ? 'lost' : 'even'][language], {
    stocks: name ?? TEXTS[isWholeLedger ? 'ledger' : 'these'][language],
    amount,
    part: unknown > 0 ? fillText(TEXTS.part[language], { count: known, total: known + unknown }) : '',
  })
  const separator = language === 'en' || language === 'ko' ? '; ' : '；'
  return {
    headline:
      known > 0 ? joinTold([result, sides], separator) : joinTold([...(name ? [plainTell(name)] : []), sides], ' '),
    paragraphs: tellExtremes(asking, change),
    table: {
      columns: [NAMES.stock, NAMES.price, NAMES.change, ...(profits.size > 0 ? [NAMES.day, NAMES.total] : [])].map(
        (name) => name[language],
      ),
      rows: entering.map((index) => {
        // A stock with 120 in one account and an unknown profit in another gets no figure here,
        // though the 120 still counts in the headline.
        const ofStock = profits.get(index)
        // Of one account alone, it would stand for all that is held of the stock.
        const profit = ofStock?.unknownCount === 0 ? ofStock.profit : null
        const ofDay =
          profit !== null
            ? statedFact(signedMoney(profit, language), profit, [nameAt(asking, index), LEDGER[language]], {
                isToned: true,
                date,
              })
            : undefined
        const own = [tellFact(ofDay), tellFact(total.fact(index))]
        return {
          cells: [
            plainTell(nameAt(asking, index)),
            tellFact(price.fact(index)),
            tellFact(change.fact(index)),
            ...(profits.size > 0 ? own : []),
          ],
        }
      }),
    },
    notes: [
      ...(unknown > 0 ? [fillText(TEXTS.unknown[language], { count: unknown })] : []),
      ...(unlisted > 0 ? [fillText(TEXTS.unlisted[language], { count: unlisted })] : []),
    ],
  }
}

/**
 * toStop and toTarget are in percent, and their sign tells the side: below 0 the price is under
 * the stop, from 0 upward the target is reached. Only stocks with at least one of the two levels
 * are looked at and listed.
 */
export const answerNearLevels: Answer = async (asking) => {
  const { entering, language } = asking
  const [toStop, toTarget, price] = [
    await readFigures(asking, 'toStop'),
    await readFigures(asking, 'toTarget'),
    await readFigures(asking, 'price'),
  ]
  const planned = entering.filter((index) => toStop.value(index) !== undefined || toTarget.value(index) !== undefined)
  if (planned.length === 0) {
    return { ...EMPTY, headline: tell(TEXTS.noLevels[language]), notes: [TEXTS.setLevels[language]] }
  }
  const near = planned.flatMap((index) => {
    // The defaults for a missing level fail the comparisons below, so that it tells nothing.
    const [stop = Infinity, target = -Infinity] = [toStop.value(index), toTarget.value(index)]
    const name = nameAt(asking, index)
    const told: ReviewRichText[] = []
    // With NEAR at 5, a distance of 3 is near the stop and −2 is below it. There is no lower
    // limit, so −30 is told as well.
    if (stop <= NEAR) {
      told.push(tell(TEXTS[stop < 0 ? 'belowStop' : 'nearStop'][language], { name, distance: toStop.fact(index) }))
    }
    // The mirror image of the stop: −4 is near the target, 0 or 12 has reached it, and −8 stays
    // untold.
    if (target >= -NEAR) {
      told.push(tell(TEXTS[target >= 0 ? 'reached' : 'nearTarget'][language], { name, distance: toTarget.fact(index) }))
    }
    // One entry for each stock, even if both of its levels are near, so that near.length counts
    // stocks and not sentences.
    return told.length > 0 ? [told] : []
  })
  const told = near.flat()
  // With a single stock, shift takes its first sentence out of told for the headline, so that the
  // paragraphs don't repeat it. This has to happen before told is returned. With several stocks,
  // all sentences stay below the count. With none, shift gives undefined, and the text for no near
  // level steps in.
  const headline = near.length > 1 ? tell(TEXTS.near[language], { count: near.length }) : told.shift()
  return {
    headline: headline ?? tell(TEXTS.noneNear[language]),
    paragraphs: told,
    table: {
      columns: [NAMES.stock, NAMES.price, NAMES.stop, NAMES.target].map((name) => name[language]),
      rows: planned.map((index) => ({
        cells: [
          plainTell(nameAt(asking, index)),
          ...[price, toStop, toTarget].map(({ fact }) => tellFact(fact(index))),
        ],
      })),
    },
    notes: [],
  }
}

const EMPTY: Section = { headline: null, paragraphs: [], table: null, notes: [] }

function tellExtremes(asking: Asking, change: Figures): ReviewRichText[] {
  const known = asking.entering.filter((index) => change.value(index) !== undefined)
  // With one known change, the strongest and the weakest would be the same stock.
  if (known.length < 2) return []
  // Changes of 0.4, 3.1 and −2 give 3.1 as the best and −2 as the worst. The non-null marks hold
  // because unknown changes are filtered out above.
  const sorted = known.toSorted((a, b) => change.value(b)! - change.value(a)!)
  const [best, worst] = [sorted[0]!, sorted.at(-1)!]
  const parts = {
    best: nameAt(asking, best),
    bestChange: change.fact(best),
    worst: nameAt(asking, worst),
    worstChange: change.fact(worst),
  }
  return [tell(TEXTS.extremes[asking.language], parts)]
}

/**
 * The counts are of ledgers, not of stocks: a stock held in two accounts can add 2.
 */
interface DayProfit {
  /** Null where it isn't known of any holding. */
  profit: number | null
  knownCount: number
  unknownCount: number
}

/** Of all accounts that hold the stock. What was bought since then counts for neither number. */
function dayProfitOf(ledgers: readonly Ledger[], { market, instrument, day, atMs, quote }: StockDay): DayProfit {
  const prices = {
    price: quote.last,
    previousClose: quote.previousClose,
    // A function, so that the earlier day is only looked up if holdingOnDay asks for it. It gives
    // undefined if the market has no such day.
    rawCloseBefore: () => market.day(instrument, instrument.schedule.previousTradingDay(day), atMs)?.close,
  }
  const days = ledgers.map((ledger) => holdingOnDay(ledger, dateKeyOfDay(day), prices))
  return sumDays(
    days.map(({ profit, isUnknown }) => {
      // A ledger with neither a profit nor isUnknown adds 0 to both counts. One with 120, one
      // unknown and one of that kind make a profit of 120, with 1 known and 1 unknown.
      return { profit, knownCount: Number(profit !== null), unknownCount: Number(isUnknown) }
    }),
  )
}

/** The profit that the holdings panel, the battle plan and the agent tell of the day. */
function sumLedger({ day: { market, day, atMs }, member }: Asking): DayProfit {
  // Amounts are added without conversion, so holdings in other currencies must stay out.
  const ownCurrency = member.counted.filter(({ instrument }) => instrument.currency === 'CNY')
  // A StockDay is built for each ledger, since a counted holding need not be among the stocks of
  // the day's table.
  return sumDays(
    ownCurrency.map(({ instrument, ledger }) => dayProfitOf([ledger], new StockDay(market, instrument, day, atMs))),
  )
}

/**
 * Adds up ledgers to a stock and stocks to a total, which is why the counts are summed instead of
 * taking the number of entries. Null, for no known profit, stays apart from 0, an even day.
 */
function sumDays(days: readonly DayProfit[]): DayProfit {
  const known = days.map(({ profit }) => profit).filter(isFiniteNumber)
  return {
    profit: known.length > 0 ? known.reduce(decimalSum, 0) : null,
    knownCount: days.reduce((count, day) => count + day.knownCount, 0),
    unknownCount: days.reduce((count, day) => count + day.unknownCount, 0),
  }
}

/**
 * The index is a position in the day's table, not in entering.
 */
function nameAt({ day, language }: Asking, index: number): string {
  return nameIn(day.table.stocks[index]!.instrument, language)
}

/** The sign stands before the currency: "−CNY 687.00". */
function signedMoney(value: number, language: Language): string {
  const sign = value > 0 ? '+' : value < 0 ? '−' : ''
  return sign + ledgerText(Math.abs(value), language)
}
