// Market FX: currencies, spot commodities, international futures, world indices and coins.
import type { SessionProfileId } from '#packages/core/markets/sessions/SessionProfile.ts'
import { dayOfDate } from '#packages/core/markets/zones/days.ts'
import { defineInstrument, type Instrument, type InstrumentFacts } from './Instrument.ts'

type Row = [
  symbol: string,
  zh: string,
  en: string,
  price: number,
  tickSize: number,
  volatility: number,
  follows: string,
]

interface Group extends Pick<InstrumentFacts, 'type' | 'assetClass' | 'productKind' | 'marketGroup' | 'exchange'> {
  sessionProfile: SessionProfileId
  /** A venue of its own; its symbols are written `venue:BTCUSDT`, unless it is the default one. */
  venue?: string
  marketShare: number
  dailyTurnover: number
  rows: Row[]
}

const DEFAULT_VENUE = 'binance'

const COINS: Row[] = [
  ['BTC/USDT', '比特币', 'Bitcoin', 90000, 0.01, 0.025, 'coins'],
  ['ETH/USDT', '以太坊', 'Ether', 3200, 0.01, 0.033, 'coins'],
  ['SOL/USDT', 'Solana', 'Solana', 160, 0.01, 0.04, 'coins'],
  ['XRP/USDT', '瑞波币', 'XRP', 2.2, 0.0001, 0.038, 'coins'],
  ['LTC/USDT', '莱特币', 'Litecoin', 95, 0.01, 0.036, 'coins'],
  ['DOGE/USDT', '狗狗币', 'Dogecoin', 0.18, 0.00001, 0.045, 'coins'],
  ['SHIB/USDT', '柴犬币', 'Shiba Inu', 0.00002, 0.00000001, 0.045, 'coins'],
]

const SPOT = {
  type: 'futures',
  assetClass: 'commodity',
  productKind: 'commodity-spot',
  exchange: 'OTC',
  marketShare: 0.85,
  dailyTurnover: 9e8,
} as const
const FUTURES = {
  type: 'futures',
  assetClass: 'global-futures',
  productKind: 'global-futures',
  marketShare: 0.85,
  dailyTurnover: 6e8,
} as const
const WORLD_INDEX = {
  type: 'index',
  assetClass: 'world-index',
  productKind: 'world-index',
  marketGroup: 'world',
  exchange: 'OTC',
  marketShare: 0.6,
  dailyTurnover: 2e10,
} as const
const CRYPTO = {
  type: 'crypto',
  marketGroup: 'crypto',
  sessionProfile: 'crypto-24x7',
  marketShare: 0.7,
  dailyTurnover: 4e9,
} as const
const PERPETUAL = { ...CRYPTO, assetClass: 'perpetual', exchange: 'BINANCE', venue: 'binance' } as const

const GROUPS: Group[] = [
  {
    type: 'forex',
    assetClass: 'fx',
    productKind: 'forex-spot',
    marketGroup: 'forex',
    exchange: 'FX',
    sessionProfile: 'forex-spot',
    marketShare: 0.6,
    dailyTurnover: 0,
    rows: [
      ['EUR/USD', '欧元/美元', 'Euro / US Dollar', 1.12, 0.00001, 0.0045, 'against the dollar'],
      ['GBP/USD', '英镑/美元', 'British Pound / US Dollar', 1.31, 0.00001, 0.005, 'against the dollar'],
      ['AUD/USD', '澳元/美元', 'Australian Dollar / US Dollar', 0.66, 0.00001, 0.006, 'against the dollar'],
      ['NZD/USD', '新西兰元/美元', 'New Zealand Dollar / US Dollar', 0.6, 0.00001, 0.006, 'against the dollar'],
      ['USD/JPY', '美元/日元', 'US Dollar / Yen', 148, 0.001, 0.0055, 'yen'],
      ['EUR/JPY', '欧元/日元', 'Euro / Yen', 166, 0.001, 0.0055, 'yen'],
      ['GBP/JPY', '英镑/日元', 'British Pound / Yen', 194, 0.001, 0.006, 'yen'],
      ['USD/CHF', '美元/瑞士法郎', 'US Dollar / Swiss Franc', 0.85, 0.00001, 0.0045, 'dollar'],
      ['USD/CAD', '美元/加元', 'US Dollar / Canadian Dollar', 1.37, 0.00001, 0.0035, 'dollar'],
      ['USD/CNH', '美元/离岸人民币', 'US Dollar / Offshore Yuan', 7.15, 0.00001, 0.0022, 'dollar'],
      ['USD/SGD', '美元/新加坡元', 'US Dollar / Singapore Dollar', 1.31, 0.00001, 0.0025, 'dollar'],
      ['EUR/GBP', '欧元/英镑', 'Euro / British Pound', 0.855, 0.00001, 0.0035, 'euro'],
    ],
  },
  {
    ...SPOT,
    marketGroup: 'precious-metals',
    sessionProfile: 'intl-metals-spot',
    rows: [
      ['XAU/USD', '现货黄金', 'Gold Spot', 3350, 0.01, 0.01, 'precious'],
      ['XAG/USD', '现货白银', 'Silver Spot', 38, 0.001, 0.017, 'precious'],
      ['XPT/USD', '现货铂金', 'Platinum Spot', 1400, 0.01, 0.016, 'precious'],
    ],
  },
  {
    ...SPOT,
    marketGroup: 'energy',
    sessionProfile: 'intl-energy-spot',
    rows: [
      ['WTI/USD', '现货美国原油', 'WTI Crude Spot', 68, 0.01, 0.02, 'oil'],
      ['XBR/USD', '现货布伦特原油', 'Brent Crude Spot', 72, 0.01, 0.019, 'oil'],
    ],
  },
  {
    ...FUTURES,
    marketGroup: 'precious-metals',
    exchange: 'COMEX',
    sessionProfile: 'cme-metals',
    rows: [
      ['GC1', '纽约金', 'Gold Futures', 3370, 0.1, 0.01, 'precious'],
      ['SI1', '纽约银', 'Silver Futures', 38.3, 0.005, 0.017, 'precious'],
    ],
  },
  {
    ...FUTURES,
    marketGroup: 'intl-futures',
    exchange: 'COMEX',
    sessionProfile: 'cme-metals',
    rows: [['HG1', '纽约铜', 'Copper Futures', 4.6, 0.0005, 0.014, 'metals']],
  },
  {
    ...FUTURES,
    marketGroup: 'energy',
    exchange: 'NYMEX',
    sessionProfile: 'cme-energy',
    rows: [
      ['CL1', '美国原油', 'Crude Oil Futures', 68.3, 0.01, 0.02, 'oil'],
      ['HO1', '取暖油', 'Heating Oil Futures', 2.35, 0.0001, 0.019, 'oil'],
      ['NG1', '天然气', 'Natural Gas Futures', 3.4, 0.001, 0.032, 'gas'],
    ],
  },
  {
    ...FUTURES,
    marketGroup: 'intl-futures',
    exchange: 'CBOT',
    sessionProfile: 'cme-grains',
    rows: [
      ['ZC1', '美玉米', 'Corn Futures', 440, 0.25, 0.013, 'farm'],
      ['ZS1', '美大豆', 'Soybean Futures', 1050, 0.25, 0.011, 'farm'],
      ['ZW1', '美小麦', 'Wheat Futures', 550, 0.25, 0.016, 'farm'],
    ],
  },
  {
    ...FUTURES,
    marketGroup: 'intl-futures',
    exchange: 'CME',
    sessionProfile: 'cme-index',
    dailyTurnover: 8e9,
    rows: [
      ['ES1', '标普500期货', 'S&P 500 Futures', 6220, 0.25, 0.011, 'US'],
      ['NQ1', '纳指100期货', 'Nasdaq 100 Futures', 22600, 0.25, 0.014, 'US'],
      ['YM1', '道指期货', 'Dow Futures', 44100, 1, 0.01, 'US'],
    ],
  },
  {
    // Quoted around the clock, as their futures are.
    ...WORLD_INDEX,
    sessionProfile: 'cme-index',
    rows: [
      ['JPN225', '日本225', 'Japan 225', 40000, 0.1, 0.013, 'JP'],
      ['GER40', '德国40', 'Germany 40', 23000, 0.1, 0.011, 'Europe'],
      ['UK100', '英国100', 'UK 100', 8800, 0.1, 0.009, 'Europe'],
      ['FRA40', '法国40', 'France 40', 7800, 0.1, 0.011, 'Europe'],
      ['EU50', '欧洲50', 'Europe 50', 5400, 0.1, 0.011, 'Europe'],
      ['AUS200', '澳大利亚200', 'Australia 200', 8500, 0.1, 0.009, 'Australia'],
    ],
  },
  {
    ...CRYPTO,
    assetClass: 'crypto-spot',
    productKind: 'crypto-spot',
    exchange: 'BINANCE',
    venue: 'binance',
    rows: COINS,
  },
  { ...CRYPTO, assetClass: 'crypto-spot', productKind: 'crypto-spot', exchange: 'OKX', venue: 'okx', rows: COINS },
  {
    ...PERPETUAL,
    productKind: 'usd-m-perp',
    rows: [['BTC/USDT', '比特币永续', 'Bitcoin Perpetual', 90000, 0.01, 0.025, 'coins']],
  },
  {
    ...PERPETUAL,
    productKind: 'equity-perp',
    rows: [['AAPL/USDT', 'AAPL永续', 'AAPL Perpetual', 230, 0.01, 0.014, 'US']],
  },
  {
    ...PERPETUAL,
    productKind: 'commodity-perp',
    marketGroup: 'precious-metals',
    rows: [['XAU/USDT', '黄金永续', 'Gold Perpetual', 3350, 0.01, 0.009, 'precious']],
  },
  {
    ...PERPETUAL,
    productKind: 'index-perp',
    rows: [['US500/USDT', '美股500永续', 'US 500 Perpetual', 6200, 0.1, 0.009, 'US']],
  },
]

/** Currencies have no exchange that could count them; their volume is the number of price changes. */
const DAILY_PRICE_CHANGES = 180_000
const FIRST_DAYS = { crypto: dayOfDate(2019, 1, 1), other: dayOfDate(2012, 1, 2) }

export function globalMarkets(): Instrument[] {
  return GROUPS.flatMap((group) => group.rows.map((row) => fromRow(group, row)))
}

function fromRow(
  { rows: _rows, venue, marketShare, dailyTurnover, ...group }: Group,
  [symbol, zh, en, referencePrice, tickSize, volatility, market]: Row,
): Instrument {
  const joined = symbol.replace('/', '') + (group.assetClass === 'perpetual' ? 'PERP' : '')
  const hasPlainSymbol = !venue || (venue === DEFAULT_VENUE && group.assetClass !== 'perpetual')
  const displaySymbol = hasPlainSymbol ? symbol : `${venue}:${joined}`
  const provider = venue ?? 'infoway'
  return defineInstrument({
    ...group,
    instrumentId: `global.${group.assetClass}.${provider}.${joined.toLowerCase()}`,
    displaySymbol,
    names: { zh, en },
    aliases: (hasPlainSymbol ? [joined, ...(venue ? [`${venue}:${joined}`] : [])] : []).filter(
      (alias) => alias !== displaySymbol,
    ),
    market: 'FX',
    provider,
    currency: symbol.split('/')[1] ?? 'USD',
    tickSize,
    // One path for a pair, wherever it trades: two venues never drift apart.
    model: {
      key: symbol,
      firstDay: FIRST_DAYS[venue ? 'crypto' : 'other'],
      dailyLots: Math.round(dailyTurnover / referencePrice) || DAILY_PRICE_CHANGES,
      referencePrice,
      volatility,
      market,
      marketShare,
    },
  })
}
