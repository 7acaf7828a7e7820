// What a gate can ask about the market itself.
import { changeOf, type Steps } from '#local-services/market/days/MarketDays.ts'
import {
  HUNDRED_MILLION,
  lastOf,
  PERCENT,
  percent,
  PERIOD,
  YI,
  type FieldParameter,
  type MarketAt,
} from '#local-services/operations/agent/screener/fields/Field.ts'
import { StockDay } from '#local-services/operations/agent/screener/StockDay.ts'
import { type Texts, text } from '#local-services/operations/api/languages.ts'
import type { ShareDay } from '#local-services/market/days/MarketDays.ts'

/**
 * `read` is a generator, because the shares of a day may take several steps to get. It receives
 * the parameters in the order in which `parameters` lists them, and gives undefined when there is
 * no figure for that moment.
 */
export interface MarketField {
  id: string
  label: Texts
  aliases?: string
  unit?: Texts
  place: 'breadth' | 'indices'
  kind: 'number' | 'percent'
  isCount?: boolean
  parameters?: readonly FieldParameter[]
  read: (at: MarketAt, parameters: readonly number[]) => Steps<number | undefined>
}

const SHARES_UNIT = text('家', '家', 'stocks', '銘柄', '종목')
const POINTS = text('点', '點', 'points', 'ポイント', '포인트')

/**
 * Each entry becomes three fields, and its id is the first part of theirs, as in `sseChange`.
 * Conditions refer to fields by id, so changing one here would leave saved conditions without
 * their field.
 */
const INDICES = [
  {
    id: 'sse',
    symbol: '000001.SH',
    name: text('上证指数', '上證指數', 'SSE Composite', '上海総合指数', '상하이종합지수'),
  },
  {
    id: 'szse',
    symbol: '399001.SZ',
    name: text('深证成指', '深證成指', 'SZSE Component', '深圳成分指数', '선전성분지수'),
  },
  {
    id: 'chinext',
    symbol: '399006.SZ',
    name: text('创业板指', '創業板指', 'ChiNext Index', '創業板指数', '창업판지수'),
  },
  { id: 'csi300', symbol: '000300.SH', name: text('沪深300', '滬深300', 'CSI 300', 'CSI 300', 'CSI 300') },
]

/** Undefined for a day on which nothing was traded. */
const ofShares = (count: (shares: readonly ShareDay[]) => number | undefined): MarketField['read'] =>
  function* read({ market, day, atMs }) {
    // Passes the steps of loading on to whoever runs the generator, and goes on once the day's
    // shares are there.
    const shares = yield* market.days.on(day, atMs)
    // Without this check an empty day would count 0 rising stocks, which can't be told from a day
    // on which none rose.
    return shares.length > 0 ? count(shares) : undefined
  }

/**
 * Goes through ofShares, so a count is also undefined on a day without shares, and 0 only if there
 * were shares and none of them matched.
 */
const countWhere = (holds: (share: ShareDay) => boolean) => ofShares((shares) => shares.filter(holds).length)

function indexFields({ id, symbol, name }: (typeof INDICES)[number]): MarketField[] {
  // Wraps a plain function in the generator that `read` has to be, so that whoever reads a field
  // needn't know whether it is about an index or about breadth.
  const ofIndex = (readIndex: (index: StockDay, parameters: readonly number[]) => number | undefined) =>
    // eslint-disable-next-line require-yield -- an index is read in one step
    function* read({ market, day, atMs }: MarketAt, parameters: readonly number[]): Steps<number | undefined> {
      // Looked up at each reading, in the catalogue of that moment. An index that isn't in it
      // gives undefined.
      const index = market.catalogueAt(atMs).findBySymbol(symbol)
      return index && readIndex(new StockDay(market, index, day, atMs), parameters)
    }
  // Chinese names are joined without a space, and the other three languages get one: 上证指数涨跌幅, but
  // `SSE Composite change`.
  const named = (after: Texts, joint = ''): Texts => ({
    'zh-CN': `${name['zh-CN']}${joint}${after['zh-CN']}`,
    'zh-TW': `${name['zh-TW']}${joint}${after['zh-TW']}`,
    en: `${name.en} ${after.en}`,
    ja: `${name.ja} ${after.ja}`,
    ko: `${name.ko} ${after.ko}`,
  })
  // A last level of 3,030 after a close of 3,000 is a change of 1 percent. The average is taken
  // from the daily line, whatever else a condition is about. Its series is named after the period
  // asked for, so a length of 20 is read from `ma20`, and the two have to stay in step.
  return [
    {
      id: `${id}Change`,
      label: named(text('涨跌幅', '漲跌幅', 'change', '騰落率', '등락률')),
      unit: PERCENT,
      place: 'indices',
      kind: 'percent',
      read: ofIndex(({ quote: { last, previousClose } }) => percent(last - previousClose, previousClose)),
    },
    {
      id: `${id}Close`,
      label: named(text('点位', '點位', 'level', '終値', '지수')),
      unit: POINTS,
      place: 'indices',
      kind: 'number',
      read: ofIndex(({ quote }) => quote.last),
    },
    {
      id: `${id}Average`,
      label: named(text('均线', '均線', 'moving average', '移動平均', '이동평균')),
      unit: POINTS,
      place: 'indices',
      kind: 'number',
      parameters: [{ label: PERIOD, usual: 20, min: 2, max: 250 }],
      read: ofIndex((index, [length]) =>
        lastOf(index.on('1d').indicator('MA', { periods: [length!] })[`ma${length}`] ?? []),
      ),
    },
  ]
}

/**
 * Shares without a change are neither advancers nor decliners, but they do count in the whole of
 * `advancerRate`: with 3,000 rising, 1,500 falling and 500 unchanged it is 60 percent. A share is
 * at its limit when its close equals the limit exactly, so one that touched it and fell back isn't
 * counted, nor is one without limits.
 */
export const MARKET_FIELDS: readonly MarketField[] = [
  {
    id: 'advancers',
    label: text('上涨家数', '上漲家數', 'Rising stocks', '値上がり銘柄数', '상승 종목 수'),
    unit: SHARES_UNIT,
    place: 'breadth',
    kind: 'number',
    isCount: true,
    read: countWhere((share) => changeOf(share) > 0),
  },
  {
    id: 'decliners',
    label: text('下跌家数', '下跌家數', 'Falling stocks', '値下がり銘柄数', '하락 종목 수'),
    unit: SHARES_UNIT,
    place: 'breadth',
    kind: 'number',
    isCount: true,
    read: countWhere((share) => changeOf(share) < 0),
  },
  {
    id: 'advancerRate',
    label: text('上涨家数占比', '上漲家數占比', 'Part of rising stocks', '値上がり銘柄の割合', '상승 종목 비율'),
    unit: PERCENT,
    place: 'breadth',
    kind: 'percent',
    read: ofShares((shares) => percent(shares.filter((share) => changeOf(share) > 0).length, shares.length)),
  },
  {
    id: 'marketTurnover',
    label: text('两市成交额', '兩市成交額', 'Turnover of the market', '市場の売買代金', '시장 거래대금'),
    unit: HUNDRED_MILLION,
    place: 'breadth',
    kind: 'number',
    read: ofShares((shares) => shares.reduce((sum, { report }) => sum + report.turnover, 0) / YI),
  },
  {
    id: 'limitUps',
    label: text('涨停家数', '漲停家數', 'Stocks at the limit up', 'ストップ高銘柄数', '상한가 종목 수'),
    unit: SHARES_UNIT,
    place: 'breadth',
    kind: 'number',
    isCount: true,
    read: countWhere(({ report }) => report.close === report.limits?.up),
  },
  {
    id: 'limitDowns',
    label: text('跌停家数', '跌停家數', 'Stocks at the limit down', 'ストップ安銘柄数', '하한가 종목 수'),
    unit: SHARES_UNIT,
    place: 'breadth',
    kind: 'number',
    isCount: true,
    read: countWhere(({ report }) => report.close === report.limits?.down),
  },
  ...INDICES.flatMap(indexFields),
]
