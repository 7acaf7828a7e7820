/*
 * Builds the mainland futures from the product list: a main and an index contract, or one gold
 * product, for each product, a run of monthly contracts for a given day, and on request a single
 * contract that has expired. The builders start from the facts that productFacts gives, then add
 * or override what sets their kind apart. The price model depends on the product alone, so its
 * contracts share one model key. Delivery months travel as a running number, year times twelve
 * plus month less one, so adding one crosses the end of a year.
 */
import {
  contractNameOf,
  FUTURES_PRODUCTS,
  INDEX_CONTRACT_DIGITS,
  PICKER_FUTURES_PRODUCTS,
  type FuturesProduct,
} from '#packages/core/markets/futures/futuresProducts.ts'
import { dayOfDate, type Day } from '#packages/core/markets/zones/days.ts'
import { CONTRACT_LIFE_MONTHS, contractDigits, expiryDay, LISTED_MONTHS, nearestMonth } from './deliveryMonths.ts'
import { defineInstrument, type Instrument, type InstrumentFacts, type PriceModel } from './Instrument.ts'

/**
 * Symbols keep the short code on the left (RB2702.SHF), while ids and exchange-first aliases use
 * the name on the right (SHFE.rb2702).
 */
const EXCHANGES = { SHF: 'SHFE', DCE: 'DCE', ZCE: 'CZCE', CFX: 'CFFEX', INE: 'INE', GFEX: 'GFEX', SGE: 'SGE' }

/** Products that move together, each with its reference price. */
const FAMILIES: { market: string; marketShare?: number; volatility: number; prices: Record<string, number> }[] = [
  {
    market: 'precious',
    marketShare: 0.9,
    volatility: 0.01,
    prices: { AU: 780, AG: 9000, PT: 420, PD: 360, AU_TD: 778, MAU_TD: 778, AG_TD: 8980, AU9999: 779, AU9995: 778 },
  },
  {
    market: 'metals',
    volatility: 0.011,
    prices: {
      CU: 78000,
      AL: 20500,
      ZN: 22500,
      NI: 122000,
      SN: 265000,
      PB: 17000,
      SS: 13000,
      AO: 3100,
      AD: 20000,
      BC: 70000,
      SI: 9000,
      LC: 75000,
      PS: 45000,
    },
  },
  {
    market: 'steel',
    volatility: 0.014,
    prices: {
      RB: 3300,
      HC: 3400,
      WR: 3450,
      I: 780,
      J: 1700,
      JM: 1150,
      SF: 5700,
      SM: 5900,
      FG: 1150,
      SA: 1350,
      ZC: 800,
    },
  },
  {
    market: 'oil',
    volatility: 0.014,
    prices: {
      SC: 510,
      FU: 2950,
      LU: 3550,
      BU: 3500,
      RU: 15500,
      NR: 12500,
      BR: 11800,
      EG: 4400,
      L: 7300,
      PP: 7100,
      V: 5000,
      EB: 7400,
      PG: 4400,
      BZ: 6100,
      TA: 4800,
      MA: 2400,
      PF: 6500,
      UR: 1750,
      SH: 2550,
      PX: 6800,
      PR: 6000,
      PL: 6500,
      EC: 1700,
    },
  },
  {
    market: 'farm',
    volatility: 0.009,
    prices: {
      M: 3000,
      C: 2300,
      P: 8800,
      Y: 8100,
      A: 4100,
      B: 3700,
      CS: 2600,
      JD: 3400,
      LH: 13800,
      RR: 3600,
      SR: 5700,
      CF: 13800,
      OI: 9500,
      RM: 2550,
      AP: 8000,
      PK: 8100,
      CJ: 10000,
      CY: 20000,
      WH: 3100,
      PM: 3000,
      JR: 2700,
      RI: 2500,
      RS: 5200,
    },
  },
  { market: 'wood', volatility: 0.01, prices: { SP: 5300, OP: 4200, BB: 150, FB: 1280, LG: 810 } },
  { market: 'CN', marketShare: 0.96, volatility: 0.012, prices: { IF: 4100, IH: 2800, IC: 6200, IM: 6600 } },
  { market: 'bonds', marketShare: 0.9, volatility: 0.0018, prices: { T: 108, TL: 117, TS: 102.4, TF: 105.8 } },
]

/**
 * Start of each product's price model, and the earliest day on which a dated contract can count as
 * listed.
 */
const FIRST_DAY = dayOfDate(2016, 1, 4)
/**
 * In yuan and the same for each product, so a dearer contract trades fewer lots.
 */
const DAILY_TURNOVER = 6e10

/** Main and index contracts, and the gold exchange's products. */
export function continuousFutures(): Instrument[] {
  return FUTURES_PRODUCTS.flatMap((product) =>
    product.indexSymbol ? [mainContract(product), indexContract(product, product.indexSymbol)] : [goldProduct(product)],
  )
}

/** The contracts on offer on a day. */
export function datedFutures(day: Day): Instrument[] {
  // Offers LISTED_MONTHS consecutive months per product, starting with the nearest one.
  return PICKER_FUTURES_PRODUCTS.flatMap((product) =>
    Array.from({ length: LISTED_MONTHS }, (_, i) => datedContract(product, nearestMonth(day) + i)),
  )
}

/** A contract that has expired, which watchlists and links may still name. */
export function expiredContract(productCode: string, digits: string, day: Day): Instrument | undefined {
  // Only products of the picker have dated contracts; for another code the result is undefined.
  const product = PICKER_FUTURES_PRODUCTS.find((candidate) => candidate.productCode === productCode)
  // Digits are two for the year and two for the month: 2702 gives 2027 * 12 + 2 - 1 = 24325.
  const month = (2000 + Number(digits.slice(0, 2))) * 12 + Number(digits.slice(2)) - 1
  // Turning the month back into digits rejects impossible input: 2713 would roll over into January
  // 2028, whose digits differ. The contract must also have expired after the first modelled day,
  // and lie before the nearest month, since later ones belong to datedFutures.
  const hasTraded = contractDigits(month) === digits && expiryDay(month) > FIRST_DAY && month < nearestMonth(day)
  return product && hasTraded ? datedContract(product, month) : undefined
}

function mainContract(product: FuturesProduct): Instrument {
  const facts = productFacts(product)
  // The facts are spread first, so that the id and productKind below replace those of
  // productFacts. RB gets cn.futures-continuous.shfe.rb.
  return defineInstrument({
    ...facts,
    instrumentId: `cn.futures-continuous.${facts.exchange}.${product.productCode}`.toLowerCase(),
    displaySymbol: product.mainSymbol,
    names: { zh: `${product.name}主连`, en: `${product.productCode} Continuous` },
    aliases: [
      `KQ.m@${exchangeFirst(product)}`,
      `${product.productCode}主力`,
      `${product.productCode}主连`,
      `${product.name}主力`,
    ],
    productKind: 'futures-continuous',
    marketGroup: 'continuous',
    futures: { kind: 'main' },
  })
}

/**
 * Its id is told apart from those of the dated contracts by INDEX_CONTRACT_DIGITS alone, which
 * stand where a delivery month would.
 */
function indexContract(product: FuturesProduct, indexSymbol: string): Instrument {
  return defineInstrument({
    ...productFacts(product, INDEX_CONTRACT_DIGITS),
    displaySymbol: indexSymbol,
    names: { zh: `${product.name}指数`, en: `${product.productCode} Index` },
    aliases: [`KQ.i@${exchangeFirst(product)}`],
    marketGroup: 'continuous',
    futures: { kind: 'index' },
  })
}

/**
 * Serves both the contracts on offer and the expired ones, so a contract keeps the same id, symbol
 * and listing days after it expires.
 */
function datedContract(product: FuturesProduct, deliveryMonth: number): Instrument {
  const digits = contractDigits(deliveryMonth)
  return defineInstrument({
    ...productFacts(product, digits),
    displaySymbol: `${product.productCode}${digits}.${product.exchange}`,
    names: { zh: contractNameOf(product, digits), en: product.productCode + digits },
    // Zhengzhou, and every broker, write its contracts with three digits: TA702.
    aliases: [
      exchangeFirst(product) + digits,
      ...(product.exchange === 'ZCE' ? [product.productCode + digits.slice(1)] : []),
    ],
    marketGroup: 'monthly',
    listedDay: Math.max(FIRST_DAY, expiryDay(deliveryMonth - CONTRACT_LIFE_MONTHS) + 1),
    lastDay: expiryDay(deliveryMonth),
    futures: { kind: 'dated', deliveryMonth },
  })
}

function goldProduct(product: FuturesProduct): Instrument {
  return defineInstrument({
    ...productFacts(product),
    displaySymbol: product.mainSymbol,
    names: { zh: product.name, en: product.name },
    marketGroup: 'gold-exchange',
    futures: { kind: 'index' },
  })
}

/**
 * What all kinds of contract have in common. The digits go into the id only; without them the id
 * names the product itself. An underscore becomes a hyphen there, so AU_TD ends in au-td.
 */
function productFacts(
  product: FuturesProduct,
  digits = '',
): Omit<InstrumentFacts, 'displaySymbol' | 'names' | 'marketGroup'> {
  const exchange = EXCHANGES[product.exchange]
  return {
    instrumentId: `cn.futures.${exchange}.${product.productCode.replace('_', '-')}${digits}`.toLowerCase(),
    market: 'FUTURES',
    type: 'futures',
    assetClass: 'cn-futures',
    productKind: 'futures',
    exchange,
    currency: 'CNY',
    tickSize: product.priceTick,
    multiplier: product.multiplier,
    model: modelOf(product),
  }
}

/**
 * Finds the family that lists the product, and takes the price from it. The key has no delivery
 * month, and other tables refer to it in this form, such as futures:IF for what tracks the CSI
 * 300.
 */
function modelOf({ productCode, multiplier }: FuturesProduct): PriceModel {
  const family = FAMILIES.find(({ prices }) => productCode in prices)
  // A product added to FUTURES_PRODUCTS needs a price in FAMILIES first, or building the
  // continuous contracts throws here.
  if (!family) throw new Error(`The futures product ${productCode} has no reference price`)
  const { market, marketShare = 0.5, volatility, prices } = family
  const referencePrice = prices[productCode]!
  // A lot is worth price times multiplier. At 3300 yuan and a multiplier of 10, 6e10 of turnover
  // makes 1,818,182 lots.
  const dailyLots = Math.round(DAILY_TURNOVER / referencePrice / multiplier)
  return {
    key: `futures:${productCode}`,
    firstDay: FIRST_DAY,
    referencePrice,
    volatility,
    market,
    marketShare,
    dailyLots,
  }
}

/** Zhengzhou and the financial exchange write their products in capitals. */
function exchangeFirst({ exchange, productCode }: FuturesProduct): string {
  return `${EXCHANGES[exchange]}.${exchange === 'ZCE' || exchange === 'CFX' ? productCode : productCode.toLowerCase()}`
}
