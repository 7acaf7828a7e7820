/*
 * Builds invented shares for six overseas markets, and named indices and funds for Hong Kong and
 * the United States. The MARKETS table drives it: its counts and code makers decide which shares
 * exist, and its prices and turnovers set their scale. Both kinds of instrument pass through
 * listing for symbol, id and trading units; shares then get an invented company and name, while
 * indices and funds get a price model here.
 */
import type { OverseasMarket } from '#packages/core/markets/marketCode.ts'
import { dayOfDate } from '#packages/core/markets/zones/days.ts'
import { conceptsOf, inventCompany, inventName, OVERSEAS_CONCEPTS, OVERSEAS_INDUSTRIES } from './companies.ts'
import { defineInstrument, type Instrument, type InstrumentFacts } from './Instrument.ts'

/**
 * Shares are numbered on from here across all markets: Hong Kong takes 480 to 519, the United
 * States 520 to 579. Changing a count or the order of MARKETS gives later shares other numbers,
 * and so may rename them.
 */
const FIRST_NAME_NUMBER = 480

/**
 * Makes a function from position to code, padded with zeros: numbered(700, 53, 5) gives 00700,
 * then 00753.
 */
const numbered = (first: number, step: number, digits: number) => (i: number) =>
  String(first + i * step).padStart(digits, '0')
/** Four letters that end in Q, as no well-known ticker does. */
const lettered = (i: number) => `${'BDFHKLMNRSTV'[i % 12]}${'AEIOU'[i % 5]}${'LNRSVXZ'[i % 7]}Q`

const HALF_PAY = { payers: 0.5, givers: 0 }

/**
 * The satisfies clause makes the compiler demand a row for each OverseasMarket, while the rows
 * keep their own types. Price is also the average share price behind an index.
 */
const MARKETS = {
  HK: {
    count: 40,
    code: numbered(700, 53, 5),
    exchange: 'HKEX',
    currency: 'HKD',
    tickSize: 0.01,
    lotSize: 100,
    price: 45,
    turnover: 6e8,
    dividends: HALF_PAY,
  },
  US: {
    count: 60,
    // The letters cycle by 12, 5 and 7, so a code repeats only after 420 shares. Position 1 gives
    // DENQ.
    code: (i: number) => (i === 0 ? 'AAPL' : lettered(i)),
    exchange: 'NASDAQ',
    currency: 'USD',
    tickSize: 0.01,
    lotSize: 1,
    price: 110,
    turnover: 8e8,
    dividends: HALF_PAY,
  },
  JP: {
    count: 12,
    code: numbered(7203, 131, 4),
    exchange: 'XTKS',
    currency: 'JPY',
    tickSize: 1,
    lotSize: 100,
    price: 3500,
    turnover: 2e10,
  },
  KR: {
    count: 12,
    code: numbered(5930, 4110, 6),
    exchange: 'KRX',
    currency: 'KRW',
    tickSize: 50,
    lotSize: 1,
    price: 90000,
    turnover: 1.5e11,
  },
  IN: {
    count: 12,
    // Without the suffix, the bare code that listing adds as an alias would equal an American
    // symbol.
    code: (i: number) => `${lettered(i)}IND`,
    exchange: 'XNSE',
    currency: 'INR',
    tickSize: 0.05,
    lotSize: 1,
    price: 1400,
    turnover: 6e9,
  },
  TW: {
    count: 12,
    code: numbered(2330, 47, 4),
    exchange: 'TWSE',
    currency: 'TWD',
    tickSize: 0.1,
    lotSize: 1000,
    price: 220,
    turnover: 6e9,
  },
} satisfies Record<OverseasMarket, object>

/** The shares that examples and defaults name. */
const KNOWN_PRICES: Record<string, number> = { '00700.HK': 480, AAPL: 230, '7203.JP': 2800 }

/**
 * The price is a level for an index and the price of one unit for a fund. Codes with their market
 * suffix, such as HSI.HK, are keys in the tables of trackers and usual names, so a change here
 * must be made there too.
 */
const INDICES_AND_FUNDS: [
  market: OverseasMarket,
  type: 'index' | 'etf',
  code: string,
  zh: string,
  en: string,
  price: number,
][] = [
  ['HK', 'index', 'HSI', '恒生指数', 'Hang Seng Index', 24000],
  ['HK', 'index', 'HSCEI', '恒生国企指数', 'Hang Seng China Enterprises', 8800],
  ['HK', 'index', 'HSTECH', '恒生科技指数', 'Hang Seng Tech', 5400],
  ['HK', 'etf', '02800', '港股蓝筹ETF', 'Hong Kong Blue Chip ETF', 24.5],
  ['HK', 'etf', '02828', '国企指数ETF', 'China Enterprises ETF', 90],
  ['HK', 'etf', '03033', '港股科技ETF', 'Hong Kong Tech ETF', 15.4],
  ['US', 'index', 'SPX', '标普500', 'S&P 500', 6200],
  ['US', 'index', 'IXIC', '纳斯达克综合指数', 'Nasdaq Composite', 20500],
  ['US', 'index', 'DJI', '道琼斯工业指数', 'Dow Jones Industrial', 44000],
  ['US', 'etf', 'SPY', '美国大盘ETF', 'US Large Cap ETF', 620],
  ['US', 'etf', 'QQQ', '美国科技ETF', 'US Tech 100 ETF', 550],
  ['US', 'etf', 'IWM', '美国小盘ETF', 'US Small Cap ETF', 225],
]

export function overseasStocks(): Instrument[] {
  const places = (Object.keys(MARKETS) as OverseasMarket[]).flatMap((market) =>
    Array.from({ length: MARKETS[market].count }, (_, i) => ({ market, i })),
  )
  return [
    ...places.map(({ market, i }, number) => stock(market, i, FIRST_NAME_NUMBER + number)),
    ...INDICES_AND_FUNDS.map(indexOrFund),
  ]
}

function stock(market: OverseasMarket, i: number, number: number): Instrument {
  const facts = listing(market, 'stock', MARKETS[market].code(i))
  // Positions restart in each market, so the first share of every market gets the same industry.
  const industry = OVERSEAS_INDUSTRIES[(i + 5) % OVERSEAS_INDUSTRIES.length]!
  // The symbol must be known by now, as it also looks up a fixed price; for most shares that is
  // undefined.
  const company = inventCompany(
    facts.displaySymbol,
    industry,
    { ...MARKETS[market], market },
    KNOWN_PRICES[facts.displaySymbol],
  )
  const concepts = conceptsOf(i, OVERSEAS_CONCEPTS)
  return defineInstrument({ ...facts, ...company, concepts, names: inventName(number, industry) })
}

function indexOrFund([market, type, code, zh, en, referencePrice]: (typeof INDICES_AND_FUNDS)[number]): Instrument {
  const facts = listing(market, type, code)
  const { turnover, lotSize, price } = MARKETS[market]
  // An index's volume counts shares of its members, so it is divided by their average price, not
  // by the level.
  const sharePrice = type === 'index' ? price : referencePrice
  // For HSI, 6e8 * 200 / 45 / 100 gives 26,666,667 lots. The multiplier 45 / 24000 then brings
  // level times volume back to a turnover of 1.2e11. A fund's multiplier is 1.
  const dailyLots = Math.round((turnover * (type === 'index' ? 200 : 15)) / sharePrice / lotSize)
  return defineInstrument({
    ...facts,
    names: { zh, en },
    multiplier: sharePrice / referencePrice,
    model: {
      key: facts.displaySymbol,
      firstDay: dayOfDate(2010, 1, 4),
      referencePrice,
      volatility: 0.011,
      market,
      marketShare: 0.96,
      dailyLots,
    },
  })
}

/**
 * American symbols stand bare with AAPL.US as alias; elsewhere it is the other way round, 00700.HK
 * with 00700.
 */
function listing(
  market: OverseasMarket,
  type: 'stock' | 'index' | 'etf',
  code: string,
): Omit<InstrumentFacts, 'names' | 'model'> {
  const { exchange, currency, tickSize, lotSize } = MARKETS[market]
  const region = market.toLowerCase()
  return {
    instrumentId: `global.${region}-${type}.infoway.${code.toLowerCase()}-${region}`,
    displaySymbol: market === 'US' ? code : `${code}.${market}`,
    aliases: [market === 'US' ? `${code}.US` : code],
    assetClass: `${region}-${type}`,
    // The picker shows the American indices beside their futures.
    marketGroup: market === 'US' && type === 'index' ? 'intl-futures' : region,
    market,
    type,
    exchange,
    currency,
    tickSize,
    lotSize,
  }
}
