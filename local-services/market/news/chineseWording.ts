/*
 * Turns facts that are already worked out into Chinese titles and texts. The small helpers at the
 * top format names, prices, moves and amounts, and the exported table calls them from its
 * templates; nothing here keeps state or looks anything up in the market. Moves arrive in percent,
 * so 7 means 7%, and amounts arrive in whole units of currency. Where a list holds several ways to
 * tell the same thing, the news desk picks one by index, and the title and text it gets back
 * become part of the news item.
 */
import type { BoardStanding, ShareStanding } from '#local-services/market/days/boardStandings.ts'
import type { Wording } from './wording.ts'

/**
 * The keys are the codes of the followed markets, and the templates index this table with them
 * directly, so a further market needs an entry here too.
 */
const MARKET_NAMES = { CN: 'A股', HK: '港股', US: '美股' }
/**
 * A currency that is not listed is printed by its code, through the fallback at each lookup.
 */
const CURRENCIES: Record<string, string> = { CNY: '元', HKD: '港元', USD: '美元' }

const nameOf = ({ share }: ShareStanding) => share.names.zh
const codeOf = ({ share }: ShareStanding) => share.displaySymbol
const unitOf = ({ share }: ShareStanding) => CURRENCIES[share.currency] ?? share.currency
const priceOf = (state: ShareStanding) => `${state.price.toFixed(2)}${unitOf(state)}`
/**
 * The sign is dropped, so the words around it must give the direction: -3.456 becomes 3.46%.
 */
const percent = (value: number) => `${Math.abs(value).toFixed(2)}%`
/**
 * A move of exactly zero reads as a rise of 0.00%.
 */
const change = (value: number) => `${value < 0 ? '下跌' : '上涨'}${percent(value)}`
/**
 * From 1e8 on, amounts are given in 亿 with two decimals, below that in whole 万: 250000000 becomes
 * 2.50亿 and 12345678 becomes 1235万. A negative amount would always take the second branch, so
 * losses are passed in without their sign.
 */
const money = (amount: number) => (amount >= 1e8 ? `${(amount / 1e8).toFixed(2)}亿` : `${Math.round(amount / 1e4)}万`)
const turnoverOf = (state: ShareStanding) => `${money(state.turnover)}${unitOf(state)}`
const boardName = ({ board }: BoardStanding) => board.names.zh
/**
 * Unchanged members do not count as rising.
 */
const countRising = ({ members }: BoardStanding) => members.filter(({ changePct }) => changePct > 0).length
/**
 * Made for price indices: one decimal instead of two, and 下降 in place of the 下跌 used for shares.
 * So -0.34 gives 下降0.3%.
 */
const signed = (value: number) => `${value < 0 ? '下降' : '上涨'}${Math.abs(value).toFixed(1)}%`

/**
 * Lists may differ in length from kind to kind and from the other edition, because the index is a
 * remainder of the length. None may be empty, since a remainder of zero finds no entry. In
 * limitUp, days includes today, so the text about earlier days subtracts one: 3 days now means 2
 * before.
 */
export const CHINESE_WORDING: Wording = {
  happenings: {
    limitUp: [
      (event) => ({
        title: event.days > 1 ? `${nameOf(event)}连续第${event.days}日涨停` : `${nameOf(event)}封上涨停板`,
        content: `${nameOf(event)}（${codeOf(event)}）报${priceOf(event)}，达到当日涨幅上限${percent(event.changePct)}，成交${turnoverOf(event)}。`,
      }),
      (event) => ({
        title: event.isFromOpening ? `${nameOf(event)}开盘即涨停` : `${event.share.industry}股${nameOf(event)}触及涨停`,
        content: `截至发稿，${codeOf(event)}成交额${turnoverOf(event)}，股价停在${priceOf(event)}，该股属${event.share.industry}行业。`,
      }),
      (event) => ({
        title: `涨停！${nameOf(event)}报${priceOf(event)}`,
        content: `${nameOf(event)}今日${change(event.changePct)}${event.days > 1 ? `，此前已连续${event.days - 1}日涨停` : ''}，盘中成交${turnoverOf(event)}。`,
      }),
    ],
    limitDown: [
      (event) => ({
        title: event.isFromOpening ? `${nameOf(event)}一开盘就跌停` : `${nameOf(event)}跌停`,
        content: `${nameOf(event)}（${codeOf(event)}）跌至${priceOf(event)}，跌幅${percent(event.changePct)}，成交${turnoverOf(event)}。`,
      }),
      (event) => ({
        title: `${event.share.industry}股${nameOf(event)}触及跌停`,
        content: `该股最新价${priceOf(event)}，为当日下限价，成交额${turnoverOf(event)}。`,
      }),
    ],
    limitUpOpened: [
      (event) => ({
        title: `${nameOf(event)}打开涨停`,
        content: `${codeOf(event)}离开涨停价，现报${priceOf(event)}，涨幅收窄至${percent(event.changePct)}，成交增至${turnoverOf(event)}。`,
      }),
      (event) => ({
        title: `${nameOf(event)}涨停板松动，现涨${percent(event.changePct)}`,
        content: `卖盘涌出后，${nameOf(event)}回落到${priceOf(event)}，今日已成交${turnoverOf(event)}。`,
      }),
    ],
    limitDownOpened: [
      (event) => ({
        title: `${nameOf(event)}打开跌停`,
        content: `有买盘承接，${codeOf(event)}回升至${priceOf(event)}，跌幅收窄至${percent(event.changePct)}。`,
      }),
    ],
    rise: [
      (event) => ({
        title: `${nameOf(event)}拉升，涨超7%`,
        content: `${nameOf(event)}（${codeOf(event)}）现报${priceOf(event)}，${change(event.changePct)}，成交${turnoverOf(event)}。`,
      }),
      (event) => ({
        title: `异动：${event.share.industry}股${nameOf(event)}涨幅扩大至${percent(event.changePct)}`,
        content: `股价来到${priceOf(event)}，今日成交额${turnoverOf(event)}。`,
      }),
      (event) => ({
        title: `${nameOf(event)}大涨${percent(event.changePct)}`,
        content: `${codeOf(event)}盘中走强，最新价${priceOf(event)}，成交额达${turnoverOf(event)}。`,
      }),
    ],
    fall: [
      (event) => ({
        title: `${nameOf(event)}跳水，跌超7%`,
        content: `${nameOf(event)}（${codeOf(event)}）现报${priceOf(event)}，${change(event.changePct)}，成交${turnoverOf(event)}。`,
      }),
      (event) => ({
        title: `${event.share.industry}股${nameOf(event)}跌幅达${percent(event.changePct)}`,
        content: `卖压之下，股价退至${priceOf(event)}，今日成交额${turnoverOf(event)}。`,
      }),
    ],
    listing: [
      (event) => ({
        title: `新股${nameOf(event)}今日上市`,
        content: `${nameOf(event)}（${codeOf(event)}）首日交易，发行价${event.issuePrice.toFixed(2)}${unitOf(event)}，首分钟报${priceOf(event)}，${change(event.changePct)}。`,
      }),
    ],
    boardLeads: [
      ({ market, board }) => ({
        title: `${boardName(board)}板块领涨${MARKET_NAMES[market]}`,
        content: `${boardName(board)}板块${change(board.changePct)}，${countRising(board)}只成份股上涨，其中${nameOf(board.leader)}${change(board.leader.changePct)}，报${priceOf(board.leader)}。`,
      }),
      ({ market, board }) => ({
        title: `${MARKET_NAMES[market]}盘中：${boardName(board)}走强，${nameOf(board.leader)}涨${percent(board.leader.changePct)}`,
        content: `板块整体${change(board.changePct)}，在各板块中居首，成交${money(board.turnover)}${unitOf(board.leader)}；${nameOf(board.leader)}现报${priceOf(board.leader)}。`,
      }),
    ],
    close: [
      ({ market, index, turnover, rise, fall, board, weakest }) => ({
        title: `${MARKET_NAMES[market]}收盘：${nameOf(index)}${change(index.changePct)}，${boardName(board)}板块居首`,
        content: `${nameOf(index)}收报${index.price.toFixed(2)}点。${rise}只股票上涨，${fall}只下跌，成交${money(turnover)}${unitOf(index)}。${boardName(board)}板块${change(board.changePct)}，${nameOf(board.leader)}${change(board.leader.changePct)}；${boardName(weakest)}板块${change(weakest.changePct)}，排在末位。`,
      }),
    ],
  },
  // Three different comparisons are told apart here: with the same month a year ago, with the
  // month before, and the average of the year so far with that of the year before.
  prices: ({ year, month, yearly, monthly, thisYear }) => ({
    title: `${month}月居民消费价格同比${signed(yearly)}`,
    content: `${year}年${month}月，全国居民消费价格同比${signed(yearly)}，环比${signed(monthly)}；今年以来平均比上年同期${signed(thisYear)}。`,
  }),
  // Output is told for the year up to the quarter, so quarter 2 reads 上半年 in the title and 前2个季度
  // in the text. The total is already in 亿元 and is only rounded; passing it through money would
  // divide it again.
  output: ({ year, quarter, total, sectors }) => ({
    title: `${quarter === 1 ? '一季度' : quarter === 2 ? '上半年' : quarter === 3 ? '前三季度' : '全年'}国内生产总值同比增长${total.yearly.toFixed(1)}%`,
    content: `${year}年${quarter === 1 ? '一季度' : `前${quarter}个季度`}国内生产总值${Math.round(total.value)}亿元。第一产业增长${sectors.pi.yearly.toFixed(1)}%，第二产业增长${sectors.si.yearly.toFixed(1)}%，第三产业增长${sectors.ti.yearly.toFixed(1)}%。`,
  }),
  television: [
    ({ zh }) => ({
      title: `各地稳步推进${zh}`,
      content: `多地结合本地实际安排全年任务，${zh}有序开展，相关工作将定期公布进展。`,
    }),
    ({ zh }) => ({ title: `${zh}迎来新安排`, content: `有关部门就${zh}征求各方意见，强调因地制宜、量力而行。` }),
    ({ zh }) => ({
      title: `聚焦${zh}：一线见闻`,
      content: `记者走访多个城市和乡村，了解${zh}给生产和生活带来的变化。`,
    }),
    ({ zh }) => ({ title: `专家座谈${zh}`, content: `与会者认为，${zh}要重质量、讲实效，并做好长期规划。` }),
  ],
  sources: { news: '模拟快讯', major_news: '模拟要闻', cctv_news: '模拟电视新闻', anns_d: '模拟公告' },
  announcements: {
    // The two directions are independent: isRise is about the three days together, changePct about
    // today. A share can have risen over the three days and still read 下跌1.20% for today. The unit
    // is fixed at 元, as the desk writes this notice for mainland shares alone.
    unusualMoves: ({ name, isRise, changePct, close }) => ({
      title: `${name}：股票交易异常波动公告`,
      content: `公司股票连续3个交易日${isRise ? '涨幅' : '跌幅'}偏离值累计达到异常波动标准，今日${change(changePct)}，收于${close.toFixed(2)}元。经核查，公司没有应披露而未披露的重大事项。`,
    }),
    firstDay: (name) => ({
      title: `${name}：上市首日风险提示公告`,
      content: `公司股票今日起上市交易。公司提醒投资者注意首日交易风险，理性投资。`,
    }),
    report: ({ name, currency, year, quarter, revenue, netIncome, revenueGrowth }) => {
      // Quarter 4 is worded as the whole year, to match the four quarters that the desk adds up
      // for it.
      const [unit, isYear] = [CURRENCIES[currency] ?? currency, quarter === 4]
      // Without a figure to compare with, the clause is left out altogether, which differs from a
      // growth of 0, told as 增长0.00%.
      const growth =
        revenueGrowth === undefined ? '' : `，同比${revenueGrowth < 0 ? '下降' : '增长'}${percent(revenueGrowth)}`
      return {
        title: isYear ? `${name}：${year}年年度业绩` : `${name}：${year}年第${quarter}季度业绩`,
        content: `${isYear ? '全年' : '单季'}营业收入${money(revenue)}${unit}${growth}；${netIncome < 0 ? '净亏损' : '净利润'}${money(Math.abs(netIncome))}${unit}。`,
      }
    },
    // New shares come per share held and are told per ten: 0.3 becomes 3. With none, that clause
    // is left out. Cash is printed as it comes, without rounding.
    payout: ({ name, currency, year, cash, newShares, recordDate, exDate }) => ({
      title: `${name}：${year}年度权益分派实施公告`,
      content: `每股派发现金${cash}${CURRENCIES[currency] ?? currency}${newShares > 0 ? `，每10股转增${Math.round(10 * newShares)}股` : ''}。股权登记日${recordDate}，除权除息日${exDate}。`,
    }),
  },
}
