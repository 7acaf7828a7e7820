// Invented companies. Every trait is a function of the company's symbol, the same under every seed.
import { hashText, uniform } from '#local-services/market/random.ts'
import { dayOfDate } from '#packages/core/markets/zones/days.ts'
import type { Instrument, Names, PriceModel } from './Instrument.ts'

/**
 * An industry's own names label its board, while `trade` goes into company names: 食品饮料 is the
 * industry, 酒业 the word in the name.
 */
interface Industry extends Names {
  /** The word in a company's name. */
  trade: Names
}

/**
 * Splits each pair at its first space, so the English part may contain spaces but the Chinese may
 * not. Neither may contain a comma followed by a space.
 */
const names = (text: string): Names[] =>
  text.split(', ').map((pair) => ({ zh: pair.slice(0, pair.indexOf(' ')), en: pair.slice(pair.indexOf(' ') + 1) }))

const TRADES = names(
  '酒业 Spirits, 银行 Bank, 微电 Semiconductor, 药业 Pharma, 汽车 Motors, 软件 Software, 电气 Electric, 地产 Properties, 矿业 Mining, 传媒 Media, 证券 Securities, 电器 Appliances, 化学 Chemical, 重工 Machinery, 航空 Aerospace, 通信 Telecom, 物流 Logistics, 农业 Agriculture, 能源 Energy, 商贸 Retail',
)

/**
 * Trades are joined by position, so both lists need the same order and length. A's shares take
 * their industry by number modulo this length, so even an entry added at the end moves many of
 * them to another industry.
 */
export const INDUSTRIES: Industry[] = names(
  '食品饮料 Food and beverages, 银行 Banks, 半导体 Semiconductors, 医药生物 Health care, 汽车 Automobiles, 计算机 Software, 电力设备 Power equipment, 房地产 Real estate, 有色金属 Metals, 传媒 Media, 非银金融 Financial services, 家用电器 Home appliances, 基础化工 Chemicals, 机械设备 Machinery, 国防军工 Defense, 通信 Telecommunications, 交通运输 Transport, 农林牧渔 Agriculture, 煤炭石油 Coal and oil, 商贸零售 Retail',
).map((industry, i) => ({ ...industry, trade: TRADES[i]! }))

export const CONCEPTS = names(
  '人工智能 Artificial intelligence, 新能源车 Electric vehicles, 光伏 Solar power, 储能 Energy storage, 机器人 Robotics, 低空经济 Low-altitude economy, 数据中心 Data centers, 创新药 Novel drugs, 国企改革 State enterprise reform, 高股息 High dividends, 消费电子 Consumer electronics, 卫星互联网 Satellite internet, 跨境电商 Cross-border commerce, 稀土永磁 Rare-earth magnets, 智能驾驶 Autonomous driving',
)

export const OVERSEAS_INDUSTRIES = INDUSTRIES.slice(0, 10)
/**
 * Matches the English text exactly; rewording that concept above without changing it here would
 * bring it back overseas.
 */
export const OVERSEAS_CONCEPTS = CONCEPTS.filter(({ en }) => en !== 'State enterprise reform')

const FIRST_SYLLABLES = names(
  '岚 Lan, 澄 Cheng, 屹 Yi, 珩 Heng, 砚 Yan, 栖 Qi, 沐 Mu, 钧 Jun, 璟 Jing, 朔 Shuo, 韶 Shao, 霁 Ji, 昀 Yun, 淳 Chun, 峤 Qiao, 瀚 Han, 旻 Min, 竺 Zhu, 涟 Lian, 黛 Dai, 汀 Ting, 棠 Tang, 骞 Qian',
)
const SECOND_SYLLABLES = names(
  '川 chuan, 岳 yue, 泽 ze, 辰 chen, 禾 he, 原 yuan, 舟 zhou, 林 lin, 衡 heng, 桥 qiao, 溪 xi, 峰 feng, 野 ye, 洲 zhou, 湾 wan, 宸 chen, 谷 gu, 庭 ting, 岭 ling, 石 shi, 帆 fan, 松 song, 涛 tao, 澜 lan, 坤 kun, 嵩 song, 翎 ling, 墨 mo, 台 tai',
)

/** Returns the one or two concepts of the company with this number in its market. */
export function conceptsOf(number: number, concepts: Names[]): string[] {
  // Number 23 with 15 concepts gives places 8 and 3. Number 0 gives 0 twice, which the set reduces
  // to one concept.
  const places = [number % concepts.length, Math.floor(number / 7) % concepts.length]
  return [...new Set(places)].map((place) => concepts[place]!.zh)
}

/** The lists' lengths have no common factor, so 667 numbers give different names. */
export function inventName(number: number, { trade }: Pick<Industry, 'trade'>): Names {
  const first = FIRST_SYLLABLES[number % FIRST_SYLLABLES.length]!
  const second = SECOND_SYLLABLES[number % SECOND_SYLLABLES.length]!
  return { zh: first.zh + second.zh + trade.zh, en: `${first.en}${second.en} ${trade.en}` }
}

const LISTINGS = { from: dayOfDate(2010, 1, 4), until: dayOfDate(2022, 1, 4) }
const SHARES_TRADED_DAILY = 0.015

interface CompanyMarket {
  market: string
  /** A typical share price and a typical day's turnover, in the market's currency. */
  price: number
  turnover: number
  lotSize: number
  firstDay?: number
  /** The part of its companies that pays dividends, and of those, the part that adds new shares too. */
  dividends?: { payers: number; givers: number }
}

/**
 * Each trait has its own index into the symbol's hash, so one can change without shifting the
 * others; renumbering them would reinvent every company. A known price replaces the draws with
 * fixed values.
 */
export function inventCompany(symbol: string, industry: Industry, home: CompanyMarket, knownPrice?: number) {
  const trait = (index: number) => uniform(hashText(symbol), index)
  // Multiplying three draws makes low prices common and high ones rare. With a typical price of 24
  // and draws of 0.5, the factor is 0.25 + 4 × 0.125 = 0.75 and the price 18.
  const referencePrice = knownPrice ?? Math.round(home.price * (0.25 + 4 * trait(0) * trait(0) * trait(1)) * 10) / 10
  const size = knownPrice ? 12 : 0.3 + 3 * trait(2) * trait(3)
  const earliest = home.firstDay ?? LISTINGS.from
  const model: PriceModel = {
    key: symbol,
    firstDay: earliest + (knownPrice ? 0 : Math.floor(trait(4) * Math.max(0, LISTINGS.until - earliest))),
    referencePrice,
    volatility: knownPrice ? 0.016 : 0.015 + 0.013 * trait(5),
    market: home.market,
    marketShare: 0.35,
    sector: industry.en,
    dailyLots: Math.round((home.turnover * size) / referencePrice / home.lotSize),
  }
  // Dividing by the daily share gives the share count, and the root makes large companies trade a
  // smaller part of it. At price 1500, turnover 5e8 and size 12, 40,000 lots a day give some 924
  // million shares, of which about 0.43% trade daily.
  return {
    model,
    industry: industry.zh,
    dividends: dividendsOf(home, knownPrice ? 0 : trait(6), knownPrice ? 1 : trait(7)),
    sharesOutstanding: Math.round((model.dailyLots * Math.sqrt(size)) / SHARES_TRADED_DAILY) * home.lotSize,
  }
}

/**
 * The second draw counts only among payers: with 1/3 and 0.3, about a tenth of all companies give
 * shares too. Known companies pass 0 and 1, which makes them pay cash only.
 */
function dividendsOf({ dividends }: CompanyMarket, payerLuck: number, giverLuck: number): Instrument['dividends'] {
  if (!dividends || payerLuck >= dividends.payers) return undefined
  return giverLuck < dividends.givers ? 'cashAndShares' : 'cash'
}
