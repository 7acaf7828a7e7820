import { dayOfDate } from '#packages/core/markets/zones/days.ts'
import { MAINLAND_EXCHANGES } from './aShares.ts'
import { defineInstrument, type Instrument } from './Instrument.ts'

type Row = [
  symbol: `${string}.${keyof typeof MAINLAND_EXCHANGES}`,
  zh: string,
  en: string,
  group: string,
  price: number,
  volatility: number,
  market?: string,
  sector?: string,
]

/** Each trades fewer lots a day than the shares that it stands for. */
const INDICES: [dailyLots: number, ...row: Row][] = [
  [45e6, '000001.SH', '上证指数', 'SSE Composite', 'broad-base', 3400, 0.01],
  [40e6, '399001.SZ', '深证成指', 'SZSE Component', 'broad-base', 11000, 0.013],
  [40e6, '000300.SH', '沪深300', 'CSI 300', 'broad-base', 4100, 0.011],
  [20e6, '000016.SH', '上证50', 'SSE 50', 'broad-base', 2800, 0.01],
  [25e6, '000905.SH', '中证500', 'CSI 500', 'broad-base', 6200, 0.013],
  [22e6, '000852.SH', '中证1000', 'CSI 1000', 'broad-base', 6600, 0.015],
  [12e6, '399006.SZ', '创业板指', 'ChiNext Index', 'broad-base', 2400, 0.016],
  [8e6, '000688.SH', '科创50', 'STAR 50', 'broad-base', 1100, 0.017],
  [4.5e6, '899050.BJ', '北证50', 'BSE 50', 'broad-base', 1300, 0.019],
  [3.5e6, '000991.SH', '全指医药', 'Health Care Index', 'thematic-index', 8500, 0.014, 'CN', 'Health care'],
  [2.6e6, '931237.CSI', '半导体主题', 'Semiconductor Theme', 'thematic-index', 3600, 0.018, 'CN', 'Semiconductors'],
]

const FUNDS: Row[] = [
  ['510300.SH', '沪深300ETF', 'CSI 300 ETF', 'broad', 4.1, 0.011],
  ['159915.SZ', '创业板ETF', 'ChiNext ETF', 'broad', 2.4, 0.016],
  ['512800.SH', '银行ETF', 'Bank ETF', 'industry', 1.4, 0.011, 'CN', 'Banks'],
  ['512480.SH', '半导体ETF', 'Semiconductor ETF', 'industry', 1.1, 0.019, 'CN', 'Semiconductors'],
  ['515030.SH', '新能源车ETF', 'Electric Vehicle ETF', 'thematic', 1.5, 0.018, 'CN', 'Automobiles'],
  ['159819.SZ', '人工智能ETF', 'AI ETF', 'thematic', 1.2, 0.018, 'CN', 'Software'],
  ['518880.SH', '黄金ETF', 'Gold ETF', 'commodity', 7.6, 0.009, 'precious'],
  ['159985.SZ', '豆粕ETF', 'Soybean Meal ETF', 'commodity', 2, 0.01, 'farm'],
  ['513100.SH', '纳指ETF', 'US Tech ETF', 'qdii', 1.7, 0.013, 'US'],
  ['159920.SZ', '恒生ETF', 'Hong Kong ETF', 'qdii', 1.4, 0.013, 'HK'],
  ['511010.SH', '国债ETF', 'Treasury Bond ETF', 'bond', 140, 0.001, 'bonds'],
  ['511260.SH', '十年国债ETF', '10-Year Treasury ETF', 'bond', 134, 0.0015, 'bonds'],
  ['511880.SH', '日利货币ETF', 'Money Market ETF', 'other', 100.5, 0.0001, 'money'],
  ['159001.SZ', '添益货币ETF', 'Cash Reserve ETF', 'other', 100, 0.0001, 'money'],
]

const SHARES_PER_LOT = 100
const FUND_DAILY_TURNOVER = 1.5e9

/** The volume of an index is told in lots, that of a fund in shares. */
const KINDS = {
  index: { firstDay: dayOfDate(2010, 1, 4), tickSize: 0.01, lotSize: 1, averageSharePrice: 14 },
  etf: {
    firstDay: dayOfDate(2015, 1, 5),
    tickSize: 0.001,
    lotSize: SHARES_PER_LOT,
    averageSharePrice: undefined,
  },
}

export function mainlandIndicesAndFunds(): Instrument[] {
  return [
    ...INDICES.map(([dailyLots, ...row]) => fromRow(row, 'index', dailyLots)),
    ...FUNDS.map((row) => fromRow(row, 'etf', Math.round(FUND_DAILY_TURNOVER / row[4] / SHARES_PER_LOT))),
  ]
}

function fromRow(
  [symbol, zh, en, group, price, volatility, follows = 'CN', sector]: Row,
  type: keyof typeof KINDS,
  dailyLots: number,
): Instrument {
  const [code, market] = symbol.split('.') as [string, keyof typeof MAINLAND_EXCHANGES]
  const exchange = MAINLAND_EXCHANGES[market]
  const { firstDay, tickSize, lotSize, averageSharePrice = price } = KINDS[type]
  return defineInstrument({
    instrumentId: `cn.${type}.${exchange.toLowerCase()}.${code}`,
    displaySymbol: symbol,
    names: { zh, en },
    // A bare index code would be taken for the share that has the same digits.
    aliases: [...(type === 'etf' ? [code] : []), `${exchange}.${code}`],
    market,
    type,
    assetClass: `cn-${type}`,
    productKind: type,
    exchange,
    marketGroup: group,
    currency: 'CNY',
    tickSize,
    lotSize,
    // An index's volume counts the shares of its members, whose prices are far below the index level. The multiplier
    // corrects the turnover for that.
    multiplier: (averageSharePrice / price) * (SHARES_PER_LOT / lotSize),
    model: {
      key: symbol,
      firstDay,
      referencePrice: price,
      volatility,
      market: follows,
      marketShare: sector ? 0.65 : 0.96,
      sector,
      dailyLots,
    },
  })
}
