import type { Reading } from '#local-services/operations/agent/tools/AgentTool.ts'
import { INDICES, marketOf, marketOfChart } from '#local-services/operations/agent/tools/market/readMarketOverview.ts'
import { BOARD_MARKETS, type BoardMarket } from '#local-services/market/catalogue/boards.ts'
import { COUNTRY_MARKETS } from '#packages/core/markets/marketCode.ts'
import { holdsAny } from '#local-services/operations/agent/answerer/question/words.ts'

const NAMED_MARKETS: Record<BoardMarket, RegExp> = {
  // Neither the index "SSE 50" nor "NVDA股价".
  CN: /(?<![a-z])A[股株주](?![价価가])|沪深(?!300)|两市|[上深]交所|(?:中国|大陆)(?:股[市票]|市场|株|市場)|陆股(?!通)|중국 ?(?:주식|증시|시장)|\ba[- ]shares\b|a-share|chinese|mainland|\b(?:in|on) (?:china|shanghai|shenzhen)\b|\bsz?se\b(?!:| (?:\d|comp|index))/i,
  // Not of "0700.HK".
  HK: /港股|港交所|hong kong|\bhkex\b(?!:)|(?<![\w.])hk(?!\w)|香港|홍콩/i,
  // "Does it help us?" names no market.
  US: /美股|美国|纽交所|\b(?:US|U\.S\.)(?!\w)|\b[Uu]s (?=stocks?\b|shares?\b|tech\b|(?:large|small|mid)[- ]caps?\b|markets?\b|equities\b)|\b[Ii]n the us\b|\b[Aa]merican?\b|[Ww]all [Ss]treet|\bNYSE\b(?!:)|\bNY\b(?!ダウ)|\b[Nn]ew [Yy]ork\b|米国|ニューヨーク|미국|뉴욕/,
}

export function marketNamedIn(question: string): BoardMarket | undefined {
  return BOARD_MARKETS.find((market) => NAMED_MARKETS[market].test(question))
}

/** Of these, no figures of the whole market are known. 今日股市 (today's market) is not 日股 (Japan's). */
export const OTHER_MARKETS =
  /(?<![今昨前当每单近本次两几\d])日股(?![票价])|(?<![茅平])台股(?![票价])|韩股|日本|台湾|韩国|印度|\b(?:japan|taiwan|korea|india)(?:n|ese)?\b|韓国|インド|일본|대만|한국|인도/i
/** "创业板涨幅最大的" */
const MAINLAND_BOARD = /创业板|科创板|北交所|\bchinext\b/i

/** Whether a question names such a market, or is asked beside one of its shares and names none. */
export function isOfOtherMarket(question: string, reading: Reading): boolean {
  if (marketNamedIn(question) || MAINLAND_BOARD.test(question)) return false
  return OTHER_MARKETS.test(question) || isBesideOtherMarket(reading)
}

export function isBesideOtherMarket({ request: { context }, markets }: Reading): boolean {
  const shown = context && markets.catalogue.find(context.instrumentId)
  return COUNTRY_MARKETS.some((market) => market === shown?.market)
}

const MARKET_INDEX = /大盘|(?<!板块|行业)指数(?!平|移|加)|\b(?:the )?(?:market|index|benchmark)\b|市場全体|시장|지수/gi

/** "Does it beat the market?" and "switch to the index" mean the one of the chart's market, unless a text names another. */
export function marketIndexIn(reading: Reading, text: string, market = marketOfChart(reading)): string[] {
  if (!holdsAny(text, MARKET_INDEX)) return []
  const index = reading.markets.catalogue.findBySymbol(INDICES[marketNamedIn(text) ?? market])
  return index ? [index.instrumentId] : []
}

/** "Does AAPL beat the market?" means that of AAPL, whatever the chart shows. Beside an index, the word is a part of its name. */
export function marketIndexBeside(instrumentId: string, text: string, reading: Reading): string[] {
  const instrument = reading.markets.catalogue.find(instrumentId)
  return instrument?.type === 'index' ? [] : marketIndexIn(reading, text, marketOf(instrument))
}

/** The symbol of the index that "美股" alone stands for, and not of whatever instrument has these characters in its name. */
export function marketIndexNamed(name: string): string | undefined {
  const market = marketNamedIn(name)
  return market && !/[\p{L}\d]/u.test(withoutMarketName(name)) ? INDICES[market] : undefined
}

/** Whether a name is no more than that: "大盘指数", but not "the Nikkei index". */
export function isMarketIndex(name: string): boolean {
  return !/[\p{L}\d]/u.test(name.replaceAll(MARKET_INDEX, ' '))
}

/** "港股里低估值的股票": the market is no condition on its stocks. */
export function withoutMarketName(question: string): string {
  return Object.values(NAMED_MARKETS).reduce((text, words) => text.replace(words, ' '), question)
}
