// What moved the stocks, what they share, and how their charts look.
import { boardsOf } from '#local-services/market/catalogue/boards.ts'
import { boardStandings, type ShareStanding } from '#local-services/market/days/boardStandings.ts'
import type { StockDay } from '#local-services/operations/agent/screener/StockDay.ts'
import { MarketMoment } from '#local-services/operations/agent/tools/MarketMoment.ts'
import { reportOn } from '#local-services/operations/agent/tools/reportOn.ts'
import { nameIn, priceText } from '#local-services/operations/agent/wording/figures.ts'
import { text, type Language } from '#local-services/operations/api/languages.ts'
import type { ReviewFact, ReviewRichText } from '#packages/core/canvas/ReviewCanvas.ts'
import { formatFixed, formatSigned, withRealMinus } from '#packages/core/numbers/decimals.ts'
import { readFigures, type Asking, type Figures } from './Asking.ts'
import { plainTell, statedFact, tell, tellFact } from './facts.ts'
import type { Answer } from './Section.ts'

const NAMES = {
  stock: text('股票', '股票', 'Stock', '銘柄', '종목'),
  change: text('涨跌幅', '漲跌幅', 'Change', '騰落率', '등락률'),
  industry: text('行业', '產業', 'Industry', '業種', '업종'),
  industryChange: text('板块涨跌幅', '板塊漲跌幅', 'Sector change', 'セクター騰落率', '섹터 등락률'),
  volumeRatio: text('量比', '量比', 'Volume ratio', '出来高倍率', '거래량 비율'),
  flow: text('净流入', '淨流入', 'Net inflow', '純流入額', '순유입액'),
  trend: text('趋势', '趨勢', 'Trend', 'トレンド', '추세'),
  score: text('技术评分', '技術評分', 'Score', 'スコア', '기술 점수'),
  support: text('支撑', '支撐', 'Support', '支持線', '지지선'),
  resistance: text('压力', '壓力', 'Resistance', '抵抗線', '저항선'),
  median: text('中位数', '中位數', 'Median', '中央値', '중앙값'),
  here: text('这些股票', '這些股票', 'These stocks', 'これらの銘柄', '이 종목들'),
  market: text('全市场', '全市場', 'Whole market', '市場全体', '시장 전체'),
}

const TEXTS = {
  withIndustry: text(
    '{same} / {count} 只跟着行业走',
    '{same} / {count} 檔跟著產業走',
    '{same} of {count} moved with their industry',
    '{count}銘柄中{same}銘柄が業種に連れて動いた',
    '{count}개 중 {same}개가 업종을 따라 움직임',
  ),
  onTheirOwn: text(
    '{own} / {count} 只走出了自己的行情',
    '{own} / {count} 檔走出了自己的行情',
    '{own} of {count} moved on their own',
    '{count}銘柄中{own}銘柄が業種と別の動き',
    '{count}개 중 {own}개가 업종과 다르게 움직임',
  ),
  withIndustryAlone: text(
    '{name}跟着行业走',
    '{name}跟著產業走',
    '{name} moved with its industry',
    '{name}は業種に連れて動いた',
    '{name}: 업종을 따라 움직임',
  ),
  onItsOwn: text(
    '{name}走出了自己的行情',
    '{name}走出了自己的行情',
    '{name} moved on its own',
    '{name}は業種と別の動き',
    '{name}: 업종과 다르게 움직임',
  ),
  mover: text(
    '{name} {change}：{industry}板块 {sector}，量比 {ratio}，资金净流入 {flow}。',
    '{name} {change}：{industry}板塊 {sector}，量比 {ratio}，資金淨流入 {flow}。',
    '{name} {change}: its sector, {industry}, {sector}. Volume ratio {ratio}, net inflow {flow}.',
    '{name} {change}：セクター（{industry}）は{sector}、出来高倍率{ratio}、純流入額{flow}。',
    '{name} {change}: {industry} 섹터 {sector}, 거래량 비율 {ratio}, 순유입액 {flow}.',
  ),
  share: text(
    '{count} 只里有 {own} 只属于{name}，全市场只有 {market}',
    '{count} 檔裡有 {own} 檔屬於{name}，全市場只有 {market}',
    '{own} of {count} belong to {name}, against {market} of the whole market',
    '{count}銘柄中{own}銘柄が{name}（市場全体では{market}）',
    '{count}개 중 {own}개가 {name}(시장 전체는 {market})',
  ),
  scattered: text(
    '行业和概念分散，没有共同的题材',
    '產業和概念分散，沒有共同的題材',
    'They share no industry or concept',
    '共通の業種やテーマはありません',
    '공통된 업종이나 테마가 없습니다',
  ),
  part: text('占比', '占比', 'part', '割合', '비율'),
  trends: text(
    '{up} 只趋势向上，{down} 只向下，{flat} 只横盘',
    '{up} 檔趨勢向上，{down} 檔向下，{flat} 檔橫盤',
    '{up} trend up, {down} down, {flat} sideways',
    '上向き{up}、下向き{down}、横ばい{flat}',
    '상승 {up}, 하락 {down}, 횡보 {flat}',
  ),
  report: text('技术报告', '技術報告', 'Technical report', 'テクニカルレポート', '기술적 리포트'),
  cut: text(
    '只看了前 {count} 只',
    '只看了前 {count} 檔',
    'Only the first {count} were looked at',
    '最初の{count}銘柄だけを見ています',
    '처음 {count}개만 살펴봤습니다',
  ),
}

const TRENDS = {
  up: text('向上', '向上', 'Up', '上向き', '상승'),
  down: text('向下', '向下', 'Down', '下向き', '하락'),
  sideways: text('横盘', '橫盤', 'Sideways', '横ばい', '횡보'),
}

/**
 * Limits both the paragraphs about movers and the shared traits that are told.
 */
const MAX_MOVERS = 3
/** A report takes some milliseconds. */
const MAX_REPORTS = 40
/** A stock has followed its industry when that has moved at least so far in the same direction, as a part of its own way. */
const FOLLOWED_PART = 0.5
/** How much more often than in the market a trait must be found to count as shared. */
const SHARED = { part: 0.3, timesMarket: 1.5, stocks: 2 }

/**
 * Splits the stocks that moved into those that followed their industry and those that didn't, and
 * the larger group decides the headline. The moves of the industries come from changesByIndustry.
 * The table lists all entering stocks, moved or not.
 */
export const answerMovers: Answer = async (asking) => {
  const { date, day, entering, language } = asking
  const [change, ratio, flow] = [
    await readFigures(asking, 'pctChg'),
    await readFigures(asking, 'volumeRatio'),
    await readFigures(asking, 'netInflow'),
  ]
  const sectors = await changesByIndustry(asking)
  // Undefined where the industry has no standing, so that the text and the table get a missing
  // fact instead of a false 0%.
  const industryFact = (index: number): ReviewFact | undefined => {
    const { industry = '' } = day.table.stocks[index]!.instrument
    const moved = sectors.get(industry)
    if (moved === undefined) return undefined
    const source = [industryIn(industry, language), NAMES.industryChange[language]]
    return statedFact(changeIn(moved), moved, source, { isToned: true, date })
  }
  // A change that is 0 or unknown drops out, which also keeps the division below from dividing by
  // 0. The two groups can therefore add up to less than the count in the headline.
  const moved = entering.filter((index) => change.value(index))
  const withIndustry = moved.filter((index) => {
    const { industry = '' } = day.table.stocks[index]!.instrument
    // A stock at +4 in an industry at +2.1 gives about 0.53 and has followed it. With the industry
    // at −3 the quotient is negative, so the stock went its own way. An industry without a figure
    // counts as 0 and thus as not followed.
    return (sectors.get(industry) ?? 0) / change.value(index)! >= FOLLOWED_PART
  })
  const own = moved.length - withIndustry.length
  // A tie counts as moving with the industry.
  const isMostlyShared = withIndustry.length >= own
  const bySize = moved.toSorted((a, b) => Math.abs(change.value(b)!) - Math.abs(change.value(a)!))
  // Those that the headline counts come first, since they would be taken for them anyway.
  const isCounted = (index: number) => withIndustry.includes(index) === isMostlyShared
  // The sort is stable, so the order by size survives within each group. If most stocks followed
  // their industry, with −5, +3 and +1 among them, a stock at +6 that went its own way is left
  // out.
  const movers = bySize.toSorted((a, b) => Number(isCounted(b)) - Number(isCounted(a))).slice(0, MAX_MOVERS)
  return {
    headline:
      entering.length === 1
        ? tell(TEXTS[isMostlyShared ? 'withIndustryAlone' : 'onItsOwn'][language], {
            name: nameAt(asking, entering[0]!),
          })
        : tell(TEXTS[isMostlyShared ? 'withIndustry' : 'onTheirOwn'][language], {
            same: withIndustry.length,
            own,
            count: entering.length,
          }),
    paragraphs: movers.map((index) =>
      tell(TEXTS.mover[language], {
        name: nameAt(asking, index),
        change: change.fact(index),
        industry: industryIn(day.table.stocks[index]!.instrument.industry, language),
        sector: industryFact(index),
        ratio: ratio.fact(index),
        flow: flow.fact(index),
      }),
    ),
    table: {
      columns: [NAMES.stock, NAMES.change, NAMES.industry, NAMES.industryChange, NAMES.volumeRatio, NAMES.flow].map(
        (name) => name[language],
      ),
      rows: entering.map((index) => ({
        cells: [
          plainTell(nameAt(asking, index)),
          tellFact(change.fact(index)),
          plainTell(industryIn(day.table.stocks[index]!.instrument.industry, language)),
          tellFact(industryFact(index)),
          tellFact(ratio.fact(index)),
          tellFact(flow.fact(index)),
        ],
      })),
    },
    notes: [],
  }
}

/**
 * Compares how often an industry or concept occurs among the entering stocks and in the whole
 * table, and tells those that stand out. The table below the text is independent of that: it sets
 * medians of some figures side by side for the same two groups.
 */
export const answerCommon: Answer = async (asking) => {
  const { date, day, entering, language } = asking
  const { stocks } = day.table
  // The entering stocks are part of it, so a trait found in one of them has a market part above 0,
  // and the division in the sort below holds.
  const all = stocks.map((_, index) => index)
  const countOf = (indexes: readonly number[], name: string) =>
    indexes.filter((index) => traitsOf(stocks[index]!).includes(name)).length
  const shared = [...new Set(entering.flatMap((index) => traitsOf(stocks[index]!)))]
    .map((name) => {
      // Of 10 stocks, 4 with a trait make a part of 0.4. Against 0.05 of the market that passes;
      // against 0.3 it doesn't, since 0.45 would be needed. The minimum of 2 stocks keeps a single
      // one from making a trait shared in a small selection.
      const own = countOf(entering, name)
      return { name, own, part: own / entering.length, market: countOf(all, name) / all.length }
    })
    .filter(
      ({ own, part, market }) => own >= SHARED.stocks && part >= SHARED.part && part >= SHARED.timesMarket * market,
    )
    .toSorted((a, b) => b.part / b.market - a.part / a.market)
    .slice(0, MAX_MOVERS)
  // The traits arrive sorted by how far they exceed the market: 0.4 against 0.05 is 8 times as
  // much and stands before 0.6 against 0.2, which is 3 times. The first becomes the headline, the
  // others the paragraphs.
  const told = shared.map(({ name, own, market }) => {
    const title = industryIn(name, language)
    const source = [title, TEXTS.part[language]]
    const part = statedFact(`${formatFixed(100 * market, 1)}%`, 100 * market, source, { date })
    return tell(TEXTS.share[language], { count: entering.length, own, name: title, market: part })
  })
  const rows: (ReviewRichText | null)[][] = []
  for (const id of ['pctChg', 'pctChgDays', 'turnoverRate', 'volumeRatio', 'marketValue', 'pe']) {
    // The option ofMarket is set because the second median runs over the whole table and not only
    // over the entering stocks.
    const figures = await readFigures(asking, id, { ofMarket: true })
    // Both are positions of stocks, not values, so that fact can tell the figure of a real stock.
    const [here, market] = [medianOf(figures, entering), medianOf(figures, all)]

    rows.push([
      plainTell(figures.label),
      tellFact(here === undefined ? undefined : figures.fact(here)),
      tellFact(market === undefined ? undefined : figures.fact(market)),
    ])
  }
  return {
    headline: told[0] ?? tell(TEXTS.scattered[language]),
    paragraphs: told.slice(1),
    table: {
      columns: [NAMES.median, NAMES.here, NAMES.market].map((name) => name[language]),
      rows: rows.map((cells) => ({ cells })),
    },
    notes: [],
  }
}

/**
 * Makes one report for each stock, in order, and tallies the trends. The three counts in the
 * headline cover only the stocks looked at, so with 55 stocks they add up to 40, and a note says
 * so.
 */
export const answerTrends: Answer = async (asking) => {
  const { date, day, entering, language, turns } = asking
  const markets = new MarketMoment(day.market, day.atMs)
  const counts = { up: 0, down: 0, sideways: 0 }
  const rows: { cells: (ReviewRichText | null)[] }[] = []
  for (const index of entering.slice(0, MAX_REPORTS)) {
    const { instrument } = day.table.stocks[index]!
    const name = nameIn(instrument, language)
    const { report } = await reportOn({ instrument, interval: '1d', adjustment: 'qfq' }, { markets, language, turns })
    // The loop waits here whenever its turn is over, so that a long list of reports doesn't run
    // through in one go.
    if (turns.isOver) await turns.next()
    const { trend, score, support, resistance } = report
    // The trend must be a key of counts as well as of TRENDS. A further kind of trend would need
    // an entry in both and a place in the headline.
    counts[trend]++
    const told = (shown: string, value: number, label: string) =>
      tellFact(statedFact(shown, value, [name, label, TEXTS.report[language]], { date }))
    // A report may find no support or resistance; the cell then stays null.
    const level = (price: number | undefined, label: string) =>
      price === undefined ? null : told(priceText(instrument, price), price, label)
    rows.push({
      cells: [
        plainTell(name),
        plainTell(TRENDS[trend][language]),
        told(String(score), score, NAMES.score[language]),
        level(support, NAMES.support[language]),
        level(resistance, NAMES.resistance[language]),
      ],
    })
  }
  const { up, down, sideways: flat } = counts
  return {
    headline: tell(TEXTS.trends[language], { up, down, flat }),
    paragraphs: [],
    table: {
      columns: [NAMES.stock, NAMES.trend, NAMES.score, NAMES.support, NAMES.resistance].map((name) => name[language]),
      rows,
    },
    notes: entering.length > MAX_REPORTS ? [TEXTS.cut[language].replace('{count}', String(MAX_REPORTS))] : [],
  }
}

/** As the market's overview and the daily brief tell them, by the names of the industries of all stocks that are asked about. */
async function changesByIndustry({ day: { table }, entering, turns }: Asking): Promise<Map<string, number>> {
  // Only the industries of the entering stocks matter, but their moves come from all of their
  // traded stocks. That is why the loop below goes over the whole table.
  const industries = new Set(entering.map((index) => table.stocks[index]!.instrument.industry))
  const shares: ShareStanding[] = []
  for (const stock of table.stocks) {
    const { instrument: share, day, isTraded } = stock
    if (!isTraded || !industries.has(share.industry)) continue
    const { last: price, previousClose, turnover } = stock.quote
    // A last price of 10.50 after a close of 10.00 gives 5. It has to be in percent, as
    // answerMovers divides it by pctChg.
    shares.push({ share, day, price, turnover, changePct: 100 * (price / previousClose - 1) })
    if (turns.isOver) await turns.next()
  }
  // The keys are Chinese names because the industry of an instrument, with which answerMovers
  // looks them up, is one as well.
  return new Map(boardStandings(shares, 'CN', 'industry').map(({ board, changePct }) => [board.names.zh, changePct]))
}

/** The stock in the middle, whose figure then names a real source. */
function medianOf({ value }: Figures, indexes: readonly number[]): number | undefined {
  const known = indexes.filter((index) => value(index) !== undefined)
  // With 5 known stocks it takes the third, with 4 the second, which is the lower of the two in
  // the middle. With none the position is −1, and the result is undefined.
  return known.toSorted((a, b) => value(a)! - value(b)!)[Math.floor((known.length - 1) / 2)]
}

/**
 * Industry and concepts count alike as traits. Without an industry, the instrument's own list of
 * concepts may come back, so callers must only read it.
 */
function traitsOf({ instrument: { industry, concepts = [] } }: StockDay): string[] {
  return industry ? [industry, ...concepts] : concepts
}

/** Industries and concepts are known by their Chinese names. */
function industryIn(name = '', language: Language): string {
  // A name that matches no board is shown as it is, and a missing one as a dash. answerCommon
  // sends concepts through here too.
  const board = boardsOf('CN').find(({ names }) => names.zh === name)
  return board ? nameIn(board, language) : name || '—'
}

function nameAt({ day, language }: Asking, index: number): string {
  return nameIn(day.table.stocks[index]!.instrument, language)
}

function changeIn(value: number): string {
  return `${withRealMinus(formatSigned(value, 2))}%`
}
