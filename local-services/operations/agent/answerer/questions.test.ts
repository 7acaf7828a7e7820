// What people ask in a market workspace, and what each question must lead to without a language model.
import { afterAll, expect, test } from 'vitest'
import { AgentClient, chartOf, question } from '#local-services/operations/agent/agent.testing.ts'
import { TestServices } from '#local-services/services.testing.ts'
import type { AgentAction } from '#packages/core/agent/actions/AgentAction.ts'
import { turnActions } from '#packages/core/agent/actions/planTurn.ts'
import type { Turn } from '#packages/core/agent/Turn.ts'
import type { AgentIndicators } from '#packages/core/agent/workspaceState.ts'
import { INDICATOR_META_MAP } from '#packages/core/indicators/indicatorMeta.ts'
import { entry, holdingOf } from '#packages/core/review/ledger/ledger.testing.ts'
import { EMPTY_REVIEW_WORKFLOW } from '#packages/core/review/records/ReviewWorkflow.ts'
import { normalizeWatchItems } from '#packages/core/review/records/watchItems.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'

const services = await TestServices.open()
// During the afternoon of a Friday.
services.clock.set({ startMs: Date.parse('2026-03-06T14:10:00+08:00'), speed: 0 })
const agent = new AgentClient(services, await services.register())
afterAll(() => services.close())

const available = [...INDICATOR_META_MAP.values()].map(({ type, name }) => ({ id: type, name, panel: 'sub' as const }))
const average = { id: 'MA', instanceId: 'MA', params: { periods: [5, 10, 20] }, panel: 'main' as const }
const chartDisplay = {
  chartType: 'candle',
  scale: 'linear',
  volumePane: true,
  magnet: 'off',
  switches: { showGrid: true },
  panels: ['news', 'review'],
}

/** Asks one question after the other, as a page would whose chart each answer has changed. */
async function converse(texts: readonly string[]): Promise<Turn> {
  let turn: Turn | undefined
  const active: AgentIndicators['active'] = [{ ...average }]
  for (const text of texts) {
    turn = await agent.answer(
      question({
        question: text,
        origin: 'typed',
        context: chartOf(services, '600519.SH', { visibleToMs: Date.parse('2026-03-06T00:00:00+08:00') }),
        conversationId: turn?.conversationId,
        responseLanguage: /\p{Script=Han}/u.test(text) ? 'zh-CN' : 'en',
        indicators: { available, active },
        chartDisplay,
      }),
    )
    for (const action of turnActions(turn)) await carryOut(turn, action, active)
  }
  return turn!
}

/** Reports each change of the chart as done. Other actions wait for a click. */
async function carryOut(turn: Turn, action: AgentAction, active: AgentIndicators['active']): Promise<void> {
  if (!action.chartOps || action.requiresConfirmation) return
  const chartOpResults = action.chartOps.map((op, index) => {
    if (op.kind !== 'indicator') {
      return { index, status: 'applied', objectIds: 'shapes' in op ? op.shapes.map(({ id }) => id) : [] }
    }
    const { indicatorId: id } = op.indicator
    const params = op.indicator.params as Record<string, number | number[]> | undefined
    const shown = active.find((one) => one.id === id)
    if (shown) shown.params = { ...shown.params, ...params }
    else active.push({ id, instanceId: `${id}#layer`, params: { ...params }, panel: 'sub', colors: ['#000000'] })
    return { index, status: 'applied', objectIds: [shown?.instanceId ?? `${id}#layer`] }
  })
  await agent.call(`/turns/${turn.id}/actions/receipt`, {
    actionId: action.id,
    contextHash: turn.contextHash,
    state: 'applied',
    key: action.id,
    objectIds: [],
    chartOpResults,
  })
}

/** The text, and below it what the answer does: the values of each change without its ids. */
function look(turn: Turn): string {
  const done = turnActions(turn).map((action) => {
    const { chartOps, alertProposal, watchlistChange, symbolSwitch, settingsChange } = action
    const change = chartOps ?? alertProposal ?? watchlistChange ?? symbolSwitch ?? settingsChange ?? {}
    return `> ${JSON.stringify(change).replaceAll(/[{}[\]"]/g, '')}`
  })
  const unclear = (turn.targetClarifications ?? []).map(({ query }) => `? ${query}`)
  return [turn.answer.interpretation, ...done, ...unclear].join('\n')
}

test.each<[string, RegExp]>([
  // The chart, and a stretch of it
  ['这只股票现在怎么样', /^图中 \d+ 根日K线里，岚川酒业/],
  ['最近一周表现怎么样', /^2026-03-02 至 2026-03-06 的 5 根/],
  ['黄金还会涨吗', /^还不清楚问的是哪个标的/],
  ['AAPL or MSFT', /\? MSFT$/],
  ['sol最近七天跌了几个点', /根日K线里，Solana /],
  ['gbp to usd', /^British Pound/],
  ['hkd to cny', /^It is not clear[^]*\? hkd\/cny$/],
  ['港币兑人民币', /^还不清楚问的是哪个标的[^]*\? 港币兑人民币$/],
  ['美股昨晚涨了吗', /^2026-03-05，标普500 /],
  ['美股咋样', /^标普500 −0\.14%/],
  ['港股怎么样', /^恒生指数 −2\.15%.*\n目前 12 只股票上涨/],
  ['IF主力', /^(?:图中|最近).*沪深300主连|^沪深300主连/],
  ['基差', /没有考虑：基差。$/],
  ['持仓量', /没有考虑：持仓量。$/],
  ['这票啥时候分红', /^岚川酒业 · 分红/],
  ["how's the vix", /^It is not clear[^]*\? vix$/],
  ['沪深300股指期货多少点', /^沪深300主连现价/],
  ['금 시세', /\? 금 시세$/],
  ['Which coins are up the most today?', /Not taken into account: coins\.$/],
  ['港股今天收盘怎么样', /^恒生指数/],
  ['港股成交额多少', /^恒生指数/],
  ['大盘多少点', /^沪深300现价/],
  ['大盘周线', /^沪深300/],
  ['Show me the index weekly', /^CSI 300/],
  ['Say something about its recent trend', /Daily trend:/],
  ['该股怎么样', /根日K线里，岚川酒业/],
  ['纽约原油昨晚收盘', /^2026-03-05，美国原油/],
  ['20-day high', /at the highest .* over the 20 daily bars/],
  ['20天最高价', /的 20 根日K线里，岚川酒业最高/],
  ['How did it do on Black Friday?', /Not taken into account: Black Friday\.$/],
  ['what is a head and shoulders pattern', /^The help says:\s+- \*\*Head and shoulders/],
  ['analyst ratings', /Not taken into account: ratings, analyst\.$/],
  ['分析师评级', /没有考虑：分析师、评级。$/],
  ['AAPL 25年3月', /^2025-03-03 至 2025-03-31 /],
  ['AAPL in Jan 2025', / from 2025-01-02 to 2025-01-31 /],
  ['When was the last time it hit 2200?', /Not taken into account: 2200\.$/],
  ['RIVN price today', /^It is not clear[^]*\? RIVN$/],
  ['查一下中信银行上个月的最高价', /^还不清楚问的是哪个标的[^]*\? 中信银行$/],
  ["How high was 600000's RSI last week?", /^It is not clear[^]*\? 600000$/],
  ['Palantir price since 2025-10-01', /^It is not clear[^>]*\? Palantir$/],
  ['峤墨 3月以来 ROE', /^峤墨软件2025Q3[^]*没有考虑：3月、ROE。$/],
  ["What was BTC's VWAP in the last 10 days?", /^VWAP of Bitcoin[^]*Not taken into account: last 10 days\.$/],
  ['2025年、AAPLの上昇率はいくら', /^2025-01-02 至 2025-12-31 的 250 根[^>]*$/],
  ['What is the price of NYSE:KO?', /^It is not clear[^]*\? NYSE:KO$/],
  ['How much is NASDAQ:AA?', /^It is not clear[^]*\? NASDAQ:AA$/],
  ['打开 NYSE:KO', /^还不清楚问的是哪个标的[^]*\? NYSE:KO$/],
  ['把 SSE:600519 加入自选', /^\n> [^>]*600519\.SH[^>]*$/],
  ['恒晨药业今天涨了吗', /^还不清楚问的是哪个标的[^]*\? 恒晨药业$/],
  ['Did Zorblax fall yesterday?', /^It is not clear[^]*\? Zorblax$/],
  ['where is the shanghai composite', /^SSE Composite is at/],
  ['did oil fall', /^It is not clear[^]*\? oil$/],
  ['今年以来回撤多少', /最大回撤 8\.30%[^]*没有考虑：今年以来。$/],
  ['上次分红是什么时候', /^岚川酒业 · 分红/],
  ['사상 최고가는 언제야', /over the 4194 daily bars/],
  ['완성된 패턴이 뭐야', /^Recent patterns of Lanchuan Spirits/],
  ['介绍一下最新的形态', /^岚川酒业日线最近的形态/],
  ['Is there a Doji?', /^Recent patterns of Lanchuan Spirits/],
  ['is $rivn up', /^It is not clear[^]*\? rivn$/],
  ['do i need a visa for china', /this can't be answered/],
  ['What time does the NYSE open?', /America\/New_York/],
  ['港交所几点收盘', /Asia\/Hong_Kong/],
  ['ニューヨーク市場は何時に開く？', /America\/New_York/],
  ['When does Tokyo open?', /Not taken into account: Tokyo\.$/],
  ['IS IT UP TODAY?', /^Lanchuan Spirits rose/],
  ['AAPL的FVG在哪', /^(?!还不清楚)/],
  ['砚禾气车现在什么价', /^砚禾汽车现价/],
  ['哪个pe低 AAPL还是NILQ', /^峤墨软件 · 估值[^]*棠原微电 · 估值/],
  ['AAPL和NILQ的市盈率对比', /^峤墨软件 · 估值[^]*棠原微电 · 估值/],
  // A figure that is asked for is told, or named as not told
  ['毛利率多少', /没有考虑：毛利率。/],
  ['What is its free cash flow?', /Not taken into account: free cash flow\./],
  ['上市时间和发行价', /没有考虑：发行价。$/],
  ['哪年上市的，员工多少人', /^岚川酒业(?![^]*没有考虑)/],
  ['一手多少钱', /现价 2041\.71[^]*没有考虑：一手。$/],
  ['以太坊24小时涨跌幅', /没有考虑：24小时。$/],
  ['现在多少钱 市盈率呢', /^岚川酒业现价[^]*岚川酒业 · 估值/],
  ['5手多少钱', /没有考虑：5手。$/],
  ['昨天跌得最多的股票', /^选股只看最新一个交易日|^A股目前[^]*没有考虑：昨天。$/],
  ['100股现在多少钱', /现价 2041\.71[^]*没有考虑：100股。/],
  ['EUR/USD exchange rate', /^Euro(?![^]*Not taken into account)/],
  ['我该不该买欧元？', /^还不清楚问的是哪个标的[^]*\? 欧元$/],
  ['Should I buy euros?', /^It is not clear[^]*\? euros$/],
  ['茅台怎么样', /^还不清楚问的是哪个标的/],
  ['从年初到现在涨了多少', /^2026-01-05 至/],
  ['5月以来表现如何', /^2025-05-06 至/],
  ['过去三天怎么样', /^2026-03-04 至 2026-03-06 的 3 根/],
  ['周三收盘多少', /^2026-03-04，/],
  ['从3月2日到3月4日涨了多少', /^2026-03-02 至 2026-03-04 的 3 根/],
  ['What was the high last week and the low?', /from 2026-02-24 to 2026-02-27/],
  ['前天收盘多少', /^2026-03-04，/],
  ['日线怎么样', /^图中/],
  ['What was the close last Friday?', /on 2026-02-27 /],
  ['先週の水曜日の終値は？', /2026-02-25/],
  ['수요일 종가는 얼마였나요?', /2026-03-04/],
  ['highest price this year', /reached 2211\.69 at the highest .*−7\.69% from the high/],
  ['How far is it from the 52 week high?', /from 2025-03-07 to 2026-03-06.* from the high/],
  ['离前高还有多远', /距最高 −7\.69%/],
  ['5日线和10日线在哪', /MA5 2043\.51、MA10 2039\.47/],
  ['how far from 200dma', /over 200 daily bars stood at /],
  ['5d change', /over the 5 daily bars from 2026-03-02/],
  ['is it above the 200 day moving average', /over 200 daily bars stood at .* with the close below it/],
  ['300750涨停价是多少', /^还不清楚[^]*\? 300750$/],
  ['bitcoin price limit', /^Bitcoin has no price limits/],
  ['历史最高价是多少', /^2010-01-04 至 2026-03-06 的 4194 根日K线里，岚川酒业最高 2540\.93/],
  ['涨停价是多少', /当日涨停价 2211\.34（距现价 \+8\.31%），跌停价 1809\.28（−11\.38%）/],
  ['开盘价是多少', /今开 2004\.00/],
  ['下周一开盘吗', /^岚川酒业在 2026-03-09 开市/],
  ['下周开盘吗', /^岚川酒业在 2026-03-09 开市/],
  ['5月哪几天休市', /^岚川酒业在 2026-05-01 – 2026-05-05 休市，下一个交易日是 2026-05-06/],
  ['上周开盘了吗', /没有考虑：上周。$/],
  ['Is it open on March 1?', /^Lanchuan Spirits [^]*2027-03-01/],
  ['星期五一开盘跌了多少', /^2026-02-27/],
  ['5月1日开盘吗', /^岚川酒业在 2026-05-01 休市，下一个交易日是 2026-05-06/],
  ['春节开盘吗', /^岚川酒业在 2027-02-06 休市，[^]*(?<!春节。)$/],
  ['美国感恩节开市吗', /^标普500在 2026-11-26 休市/],
  ['昨天开盘了吗', /^岚川酒业在 2026-03-05 开市了/],
  ['Did AAPL trade last Sunday?', /was closed on 2026-03-01/],
  ['Last trading day of January', /on 2026-01-30 [^]*(?<!day\.)$/],
  ['2025年3月到6月的涨幅', /^2025-03-03 至 2025-06-30/],
  ['什么时候成立的', /公司成立于 1978 年/],
  ['别切周期，告诉我周线趋势', /^岚川酒业各周期的方向/],
  ['提醒别删，我就问问有几个', /预警/],
  ['set stop loss at 1900', /^No orders can be placed here/],
  ['买一是多少', /^岚川酒业买一 2041\.70/],
  ['Is the US market open on Good Friday?', /^S&P 500 doesn't trade on 2026-04-03/],
  ['合约到期日是哪天', /没有考虑：到期。$/],
  ['端午节开盘吗', /^岚川酒业在 2026-06-19 休市/],
  ['12/31 close', / on 2025-12-31 /],
  ['it sold off into the close, how bad', /^Lanchuan Spirits rose 1\.56% to 2041\.71 on 2026-03-06/],
  ['回测结果怎么看', /看懂回测结果/],
  ['Is bitcoin open on Sunday?', /^Bitcoin trades on 2026-03-08: 00:00–24:00/],
  ['美股几点开盘', /America\/New_York/],
  ['is it open?', /is trading now/],
  ['下一个交易日是哪天', /2026-03-09 的交易时间/],
  ['成交量和昨天比怎么样？', /2026-03-06 成交 .*前一交易日 .*是前一日的 0\.57 倍。当天还没有收盘/],
  ['volume compared to last week', /a day since 2026-03-02 .* in the time before .* times as much/],
  ['成交额比昨天多吗', /2026-03-06 成交 52\.76亿元.*前一交易日 92\.53亿元.*当天还没有收盘/],
  ['股价比去年高吗', /^2026-01-05 至 [^]*2025-01-02 至 2025-12-31 /],
  ['Is the price higher than last month?', /from 2026-03-02 .*from 2026-02-02 to 2026-02-27/],
  ['昨日より出来高は増えましたか', /2026-03-06 成交 .*前一交易日 /],
  ['今天的成交量是昨天的几倍', /2026-03-06 成交 .*是前一日的 0\.57 倍/],
  ['前天的成交金额', /^2026-03-04，岚川酒业成交额为/],
  ['삼성 주가', /\? 삼성$/],
  ['今天成交额多少', /2026-03-06 的成交额为 52\.76亿元/],
  ['bitcoin volume today', /on 2026-03-06 .*The day is not over yet/],
  ['昨日成交额和成交量', /成交额为 92\.53亿元[^]*成交 4\.58万手/],
  ['How many days did it rise last month?', /from 2026-02-02 to 2026-02-27: 8\. Days down: 6/],
  ['今年有几天涨超过1.5%', /有 7 天上涨 1\.5% 以上，8 天下跌 1\.5% 以上/],
  ['今年有几天涨了不到1%', /没有考虑：1%。$/],
  ['连涨几天了', /有 18 天上涨，20 天下跌.*最后连涨 1 天/],
  ['这几天涨了多少', /^2026-03-02 至/],
  ['今年最高价是哪天', /价格最高的是 2026-01-08：2211\.69/],
  ['When was the highest price this year?', /2211\.69 \(2026-01-08\)/],
  ['什么时候创的新高', /价格最高的是 2026-01-08：2211\.69/],
  ['米国株の騰落率', /标普500|S&P 500/],
  ['CPI增长率', /中国 CPI/],
  ['净利润有没有跌破100亿', /净利润/],
  ['银行板块换手率第几', /^银行 .*没有考虑：换手率/s],
  ['昨天有几次涨停', /只 A股涨停/],
  ['配当とは', /^帮助里有/],
  ["Show AAPL's dividends", /Qiaomo Software · Dividends/],
  ['显示财报', /净利润/],
  ['600519涨停了吗', /当日涨停价 2211\.34/],
  ['今天放量了吗', /此前 5 个交易日日均 .*是其 0\.63 倍/],
  ['对比一下今天和昨天', /^2026-03-06，.*2026-03-05，/],
  ['这周涨了多少，为什么', /^2026-03-02 至 (?!.*帮助里)(?!.*资讯.*资讯).*资讯.*食品饮料/s],
  ['为什么今天大跌', /^2026-03-06，.*上涨 1\.56%.*2026-03-06 .*资讯.*没有设置语言模型/s],
  ['能解释一下这根K线吗', /^图中[^模]*$/],
  // What is meant has other words for it, or only a part of them
  ['油价多少', /^现货美国原油现价/],
  ['이유가 뭐야', /^最近|^There|^The latest/],
  ['布伦特原油多少钱', /^现货布伦特原油现价/],
  ['这两周怎么样', /^2026-02-24 至/],
  ['last wednesdays close', / on 2026-03-04 /],
  ['how many mondays did it close up this year', /from 2026-01-05 to 2026-03-06/],
  ['Do they trade on Saturdays?', /doesn't trade on 2026-03-07/],
  ['去年同期股价', /^2025-03-06，/],
  ['top 10 losers hk', /^12 shares are up and 28 are down/],
  ['跑赢指数了吗', /、沪深300 −/],
  ['btc多少人民币', /没有考虑：人民币。$/],
  ['AAPL in dollars', /^Qiaomo Software is at (?![^]*Not taken)/],
  ["What's its turnover rate?", /^Lanchuan Spirits · Valuation/],
  ['半导体板块今天涨了吗', /^半导体 −0\.02%/],
  ['下次财报什么时候', /^下一次财报的日期(?![^]*语言模型)/],
  ['金叉是什么意思', /\*\*均线交叉\*\*/],
  ['它的压力位是什么', /最近的支撑/],
  ['What are the keyboard shortcuts?', /\*\*Shortcut list\*\*/],
  ['加个布林带，它是干嘛的', /\*\*布林带收窄\*\*/],
  ['how far off the all time high', /^Lanchuan Spirits reached 2540\.93/],
  ['上个交易日', /^2026-03-05，/],
  ['国庆节后涨了多少', /^2025-10-09 至 2026-03-06(?![^]*没有考虑)/],
  ['中报怎么样', /^岚川酒业2025年上半年/],
  ['沈飞半年报净利润', /\? 沈飞$/],
  ['岚川酒业和瀚辰银行和砚禾汽车对比', /岚川酒业 [^]*瀚辰银行 [^]*砚禾汽车 /],
  ['现价比年初高多少', /^2026-01-05 至 2026-03-06/],
  ['how much has it gained since ipo', /from 2010-01-04 to 2026-03-06/],
  ['上周五美股收盘', /^2026-02-27，标普500/],
  ['上个月涨幅前10', /^A股目前[^]*没有考虑：上个月。$/],
  ['今天成交额最大的是哪只', /^查找条件：成交额/],
  ['哪只涨得最多', /^A股目前|^沪深300/],
  ['哪家公司利润最高', /^股票不能按这一项排名/],
  ['Which company has the most employees?', /^Stocks can't be ranked by this here/],
  ['which coin rose the most', /^Among the A-shares[^]*Not taken into account: coin\.$/],
  ['市值排行榜', /^查找条件：总市值排名前 5%/],
  ['Who owns the most shares?', /^Lanchuan Spirits · Largest shareholders/],
  ['哪家公司股价最高', /^查找条件：最新价排名前 5%/],
  ['100美元是多少人民币', /^美元\/离岸人民币现价/],
  ['周KD', /周线.* KDJ：/],
  // Slips of the hand
  ['how does teh chart stnad', /^Lanchuan Spirits fell[^?]*volume\.$/s],
  ['AU8888.SHF现价', /较前一交易日 [^]*昨结算价 /],
  ['CL1 price', /previous close /],
  ['比特币现在多少', /^比特币现价/],
  ['茅台现价多少', /^还不清楚[^]*\? 茅台$/],
  ['whats the prise', /is at 2041\.71/],
  ['How is Trendy doing?', /\? Trendy$/],
  ['成交两怎么样', /共成交/],
  // Usual names, and names that aren't listed
  ['恒指', /^恒生指数现价/],
  ['How did the nasdaq do today?', /^Nasdaq Composite fell/],
  ['오늘 코스피 어땠어요', /\? 코스피$/],
  ['eur usd', /^Euro \/ US Dollar is at/],
  ['pepe怎么样', /\? pepe$/],
  ['bidu股价多少', /\? bidu$/],
  ['beta怎么样', /没有考虑：beta。$/],
  ['nvidia price', /^It is not clear[^]*\? nvidia$/],
  ['星河材料最新价', /^还不清楚[^]*\? 星河材料$/],
  ['CU2512现价多少', /^沪铜2512已在 2025-12-15 到期。最后价格/],
  // Days and numbers
  ['上上个月涨了多少', /^2026-01-05 至 2026-01-30 /],
  ['今天几家涨停', /^目前有 2 只 A股涨停 [^]*2026-03-05 有/],
  ['前十大股东', /(?:\n- [^\n]+){10}$/],
  ['top 5 gainers in the us', /^\d+ shares are up[^]*Largest gains: (?:[^,]+, ){4}and/],
  ['Volatility', /had a volatility of 20\.88% a year/],
  // Indicators
  ['RSI现在多少', /RSI 45\.663/],
  ['神奇九转到几了', /神奇九转：Down 1/],
  ['btc nine count now', /^Nine-count sequence of Bitcoin, Daily, .*: UP 2/],
  ['什么是神奇九转', /^\*\*神奇九转\*\*\n+连续高于或低于/],
  ['现在的趋势线是什么', /^岚川酒业日线的下降趋势线/],
  ['金叉了没', /DIF 在 DEA 上方/],
  ['목표주가 얼마야', /Not taken into account: 목표주가\.$/],
  ['Is RSI 70?', /^RSI of .* 45\.663/],
  ['is RSI overbought', /RSI 45\.663.*oversold below 20 and as overbought above 80/s],
  ['加个布林带 再告诉我现在在上轨还是下轨', / BOLL：[^]*收于 2010\.31/],
  ['加个MACD 现在金叉了吗', /DIF 在 DEA 上方/],
  ['how far is it from the lower band', /^BOLL of [^]*closed at 2010\.31/],
  ['加个CCI，均线金叉了吗', /MA5 在 MA20 上方/],
  ['MACD金叉了吗', /DIF 在 DEA 上方，最近一次金叉在 11 根K线前/],
  ['最近一次金叉是什么时候', /MA5 在 MA20 上方，最近一次金叉在 7 根K线前/],
  ['加一个30日均线', /> kind:indicator,indicator:indicatorId:MA,params:periods:5,10,20,30,op:open/],
  ['Add a 50 day moving average', /periods:5,10,20,50/],
  ['加个MA60', /periods:5,10,20,60/],
  ['Set the RSI period to 21', /indicatorId:RSI,params:period:21/],
  ['删掉20日均线', /indicatorId:MA,params:periods:5,10/],
  ['把20日均线改成30日', /indicatorId:MA,params:periods:5,10,30,/],
  ['打开形态识别', />.*PATTERNS/],
  ['Set the averages to 5, 10 and 30', /indicatorId:MA,params:periods:5,10,30,/],
  ['Set RSI overbought to 70', /^Nothing has changed, since this was not understood[^>]*$/],
  ['remove all indicators except the average', /^This has changed nothing, since it is so already[^>]*$/],
  ['The averages are in the way. Remove them.', /^\n> kind:indicator,indicator:indicatorId:MA,op:close$/],
  ['均线用不上，去掉', /^\n> kind:indicator,indicator:indicatorId:MA,op:close$/],
  ['把均线改成红色', /indicatorId:MA,style:colors:#f23645/],
  ['关掉所有指标', /> kind:indicator_clear/],
  ['隐藏成交量', /volumePane:false/],
  ['How do I add MACD and remove RSI?', /^(?!.*>)/s],
  // Drawings and the view
  ['How does the chart stand? Mark the key levels', /^Lanchuan Spirits fell.*> kind:draw,.*price:1999\.15/s],
  ['走势怎么样，顺便把关键位标出来', /下跌 4\.65%.*> kind:draw,/s],
  ['画一条1900的水平线', /> kind:draw,.*type:horizontalLine.*price:1900/],
  ["mark yesterday's high", /> kind:draw,.*price:2043\.3,/],
  ['标出昨天的高点和低点', /> kind:draw,.*price:2043\.3,.*price:1994\.8,/],
  ["Draw a line at yesterday's close", /> kind:draw,.*price:2010\.31,/],
  ['Put a line at 2000', /> kind:draw,.*price:2000,/],
  ['画个箭头', /没看懂[^]*能画的有/],
  ['make the moving averages thicker', /indicatorId:MA,style:lineWidth:3/],
  ['draw a fib retracement', /type:fibRetracement,.*price:2211\.69.*price:1972\.57/],
  ['显示四个图', /layout:2x2/],
  ['Draw lines at 1900 and 2100', /> kind:draw,.*price:1900,.*price:2100,/],
  ['draw a line on March 3', /not understood[^]*A trend line, the key levels/],
  ['在3月3日画一条竖线', /没看懂[^]*能画的有/],
  ['The trend line is wrong. Remove it.', /^[^>]*$/],
  ['delete the line at 2000', /^It is not clear which one is meant/],
  ['加一条20日线', /^这一项没有改动，因为现在已经是这样/],
  // It is there already, and need only be seen.
  ['画一条20日均线', /^这一项没有改动，因为现在已经是这样/],
  ['画一条60均线', /^\n?> kind:indicator,indicator:indicatorId:MA,params:periods:5,10,20,60,op:open$/],
  ['Plot the MACD', /^\n?> kind:indicator,indicator:indicatorId:MACD,op:open$/],
  ['标出MACD金叉', /^没有改动，因为没看懂[^>]*$/],
  ['标出上周的支撑', /^没有改动，因为没看懂[^>]*$/],
  ["Mark last week's support and resistance", /^Nothing has changed, since this was not understood[^>]*$/],
  ['在昨天开盘价画线', /> kind:draw,[^>]*price:2038\.06,/],
  ['标出最近二十天最高价', /> kind:draw,[^>]*price:2099\.44,[^>]*$/],
  ['标出今天的支撑', /^没有改动，因为没看懂[^>]*$/],
  ['在2000加一条线', /> kind:draw,[^>]*price:2000,/],
  ['打开AAPL的周线', /toInstrumentId:\S*aapl[^>]*> kind:view,op:set_timeframe,interval:1w$/],
  ['Switch to the hourly chart of BTC', /> kind:view,op:set_timeframe,interval:1h[^>]*> .*toInstrumentId:\S*btcusdt/],
  ['打开茅台的周线', /^还不清楚问的是哪个标的。\n\? 茅台$/],
  ['Open the TSLA weekly chart', /^It is not clear which instrument[^>]*\? TSLA$/],
  ['open tesla 1h', /^It is not clear which instrument[^>]*\? tesla$/],
  ['豆一日线怎么样', /豆一/],
  ['open wyckoff 1h', /tool:WYCKOFF[^?]*op:set_timeframe,interval:1h$/],
  ["Show Tesla's chart", /^It is not clear which instrument[^>]*\? Tesla$/],
  ['Please switch this chart to weekly', /^\n> kind:view,op:set_timeframe,interval:1w$/],
  ['改成日线', /^这一项没有改动，因为现在已经是这样/],
  ['Remove AAPL from my watchlist', /^Nothing has changed, since it isn't in your watchlist/],
  ['看更大级别的周线', /^没有改动，因为没看懂[^>]*$/],
  ['AAPL的周线怎么样？', /^峤墨软件各周期的方向[^>]*$/],
  ['换成对数坐标', /scale:log/],
  ['change to a line chart', /chartType:line/],
  ['zoom to last month', /op:zoom_range/],
  ['start a replay from last month', /op:start,barMs:1769875200000/],
  ['open the review', /kind:panel,panel:review/],
  // Alerts, lists and settings
  ['到2100叫我一声', /condition:price_above,.*price:2100/],
  ['涨幅超过5%提醒我', /price_above.*price:2143\.8,/],
  ['tell me if it drops 3%', /−3\.00% from the present price is 1980\.46.*price_below/s],
  ['alert me when it touches the 20 day average', /^\n> instrumentId:cn/],
  ['which alerts fired today', /^No alert has been triggered yet/],
  ['remind me when earnings come out', /not understood[^]*An alert can wait for/],
  ['set alerts at 1900 and 2100', /price:1900,[^]*price:2100,/],
  ['在1900、2100设提醒', /price:1900,[^]*price:2100,/],
  ['alert me when AAPL reaches 300 and 600519 reaches 2100', /price:300,[^]*price:2100,/],
  ['跌破1900提醒我，涨过2100也提醒我', /price_below.*price:1900,[^]*price_above.*price:2100,/],
  ['Hi, could you please add KDJ? Thanks!', /^\n> kind:indicator,indicator:indicatorId:KDJ[^\n]*$/],
  ['if it drops below 1900, alert me', /condition:price_below,.*price:1900,/],
  ['跌破１９００提醒我', /condition:price_below,.*price:1900,/],
  ['ping me somewhere around 1900', /^Nothing has changed, since this was not understood[^>]*$/],
  ['notify me when it falls to 1900', /condition:price_below,.*price:1900/],
  ['alert me when the monthly RSI rises above 70', /^Nothing has changed, since this was not understood[^>]*$/],
  ['alert me on 2026-03-10', /not understood[^]*An alert can wait for[^>]*$/],
  ['下午3点提醒我', /没看懂[^>]*预警可以等[^>]*$/],
  ['alert me when volume exceeds 100000', /not understood[^>]*An alert can wait for[^>]*$/],
  ['新建一个预警：价格到2100', /condition:price_above,.*price:2100/],
  ['帮我设个2000的预警', /condition:price_below,.*price:2000/],
  ['pause my alerts', /^There is no such alert/],
  ['ウォッチリストに追加して', /> op:add,items:instrumentId:cn\.stock\.sse\.600519/],
  ['加自选', /> op:add,items:instrumentId:cn\.stock\.sse\.600519/],
  ['红涨绿跌改成绿涨红跌', /preset:green_up/],
  ['day mode', /theme:classic-light/],
  ['the light theme hurts my eyes', /^[^>]*$/],
  ['In China red means up', /^[^>]*$/],
  ['切换成本', /^[^>]*$/],
  ['换成浅色', /theme:classic-light/],
  // Comparisons
  ['Compare the industries today', /^Strongest: /],
  ['茅台和五粮液哪个好', /^还不清楚[^]*\? 茅台\n\? 五粮液/],
  ['净利润比去年同期增长多少', /^岚川酒业.*净利润/],
  ['跟大盘比呢', /岚川酒业 .*沪深300 /],
  ['Is it outperforming the index?', /Lanchuan Spirits .*CSI 300/],
  ['它跑赢大盘了吗', /岚川酒业 .*沪深300 /],
  ['比特币和黄金哪个涨得多', /^还不清楚[^]*\? 黄金$/],
  ['compare with the market this month', /^From 2026-03-02 to 2026-03-06: .*Lanchuan Spirits \+1\.07%/],
  ['Is AAPL cheaper than MSFT?', /^Qiaomo Software · Valuation (?!.*Lanchuan)[^]*\? MSFT$/],
  ['compare with AAPL', /Lanchuan Spirits .* and Qiaomo Software/],
  ['Does AAPL beat the market?', /: Qiaomo Software .* and S&P 500/],
  ['Does 510300 beat the market?', /: CSI 300 ETF .* and CSI 300 /],
  ['AAPL和指数比', /峤墨软件 .*、标普500 /],
  ['compare with Hong Kong', /: Lanchuan Spirits .* and Hang Seng Index/],
  ['以太坊最近三个月涨了多少？跟上证50指数比呢', /^2025-12-\d\d 至 2026-03-06，以太坊 .*、上证50 /],
  // All stocks of the market
  ['Which shares rose more than 5% today?', /^Conditions: Change > 5%\.\nOn 2026-03-06, 3 of/],
  ['今天跌幅超过5%的股票有哪些', /^查找条件：涨跌幅 < −5%/],
  ['成交额最大的十只股票', /^查找条件：成交额排名前 10 名。\n.* 只股票中有 10 只/],
  ['创业板成交额最大的3只', /^查找条件：成交额排名前 3 名、板块 = 创业板。\n.* 只股票中有 3 只/],
  ['cheap bank stocks with low pe', /^Conditions: .*Industry = Banks, P\/E \(TTM\) in the lowest/],
  ['Which stocks have 30 < RSI < 50?', /^Conditions: RSI > 30, RSI < 50\./],
  ['RSI(14) < 30 的股票', /^查找条件：RSI < 30。(?!.*没有考虑)/s],
  ['時価総額が大きい順に10社', /^查找条件：总市值排名前 10 名/],
  ['PER 제일 낮은 종목 찾아줘', /^Conditions: P\/E \(TTM\) in the lowest 5%/],
  ['市盈率低于6的银行股', /^查找条件：.*行业 = 银行/],
  ['5 stocks with the highest dividend yield', /^Conditions: Dividend yield in the top 5\.\nOn .*, 5 of/],
  ['the 10 largest companies by market cap', /^Conditions: Market value in the top 10\.\nOn .*, 10 of/],
  ['give me five cheap stocks', /^Conditions: P\/E \(TTM\) in the lowest 15%, P\/B/],
  ['最近一周涨幅最大的股票', /^查找条件：5 日涨跌幅排名前 5%/],
  ['上上周涨幅最大的股票', /^选股只看最新一个交易日/],
  ['高开低走的股票', /^没有考虑：高开低走。\n可以按/],
  ['比较一下银行和半导体板块', /^(?=.*半导体 )(?=.*银行 )/s],
  ['银行和半导体哪个强', /^(?=.*半导体 )(?=.*银行 )/s],
  ['Compare Jingzhou Bank and Tinggu Software', /^(?=.*Jingzhou Bank )(?=.*Tinggu Software )/s],
  ['How did Automobiles do today?', /^Automobiles: [+−]\d/],
  ['Power equipment今天怎么样', /^电力设备 /],
  ['汽车昨天怎么样', /^汽车 [^]*没有考虑：昨天。$/],
  ['招商银行怎么样', /\? 招商银行$/],
  ['银行板块本周涨了多少', /^银行 [^]*没有考虑：本周。$/],
  ['bank stocks with p/e under 6', /^Conditions: Industry = Banks, P\/E \(TTM\) < 6\.\nOn/],
  ['告诉我今天涨了5%以上的股票', /^查找条件：涨跌幅 ≥ 5%/],
  ['涨跌幅大于5%的股票', /^查找条件：涨跌幅 > 5%/],
  ['龙虎榜净买入超过1000万的股票', /^查找条件：龙虎榜净买入 > 0\.1亿。(?!.*语言模型)/s],
  ['创历史新高的股票', /^查找条件：距一年高点 ≥ −1%。\n2026-03-06/],
  ['Which stocks are at a 52-week low?', /^Conditions: From the year's low ≤ 1%\.\nOn/],
  ['이 종목 PER 20 이하인가요', /^(?!Conditions)/],
  ['市值最小的10只股票', /^查找条件：总市值排名后 10 名。\n.* 只股票中有 10 只/],
  ['市值最小的20%的股票', /^查找条件：总市值排名后 20%/],
  ['市盈率低于20、没有涨停的股票', /^查找条件：市盈率 TTM < 20、连板天数 < 1。/],
  ['放量上涨的股票', /^查找条件：涨跌幅 ≥ 2%、量比 ≥ 1\.5/],
  ['连续三天上涨的股票', /^查找条件：连涨天数 ≥ 3/],
  ['连续三天下跌的股票', /^没有考虑：连续三天下跌。\n可以按这些条件查找/],
  ['北交所有哪些股票', /^查找条件：板块 = 北交所。\n2026-03-06/],
  ['高股息股票有哪些', /^查找条件：股息率排名前 10%/],
  ['银行股里市盈率最低的', /^查找条件：行业 = 银行、市盈率 TTM排名后 20%/],
  ['市盈率最低的是谁', /^查找条件：市盈率 TTM排名后 5%/],
  ['跌幅前五的股票', /^查找条件：涨跌幅排名后 5 名/],
  ['创业板涨幅最大的', /^查找条件：板块 = 创业板、涨跌幅排名前 5%/],
  ['MACD金叉的股票', /^没有考虑：MACD金叉。\n可以按这些条件查找/],
  ['跌停的有哪些', /A股跌停/],
  ['涨停和跌停各多少家', /A股涨停[^]*A股跌停/],
  ['哪些股票没有涨停', /^查找条件：连板天数 < 1。/],
  ['涨停的银行股有哪些', /^查找条件：连板天数 ≥ 1、行业 = 银行。/],
  ['哪些银行股跌了', /^查找条件：行业 = 银行、涨跌幅 < 0%。/],
  ['3连板的股票', /^查找条件：连板天数 ≥ 3。/],
  ['哪些小市值股票下跌了', /^查找条件：总市值排名后 30%、涨跌幅 < 0%。/],
  ['哪些小市值股票', /^查找条件：总市值排名后 30%、涨跌幅 ≥ 1\.5%、量比 ≥ 1。/],
  ['半导体里便宜的股票', /^查找条件：行业 = 半导体、市盈率 TTM排名后 15%、市净率排名后 40%。/],
  ['剔除ST，涨幅大于3%的股票', /^查找条件：排除 ST、涨跌幅 > 3%。\n2026/],
  ['哪些股票创60日新高', /^没有考虑：创60日新高。\n可以按这些条件查找/],
  ['Which stocks have a market cap between $2B and $10B?', /^Conditions: Market value /],
  ['每股净资产低于5元的股票', /^没有考虑：每股净资产低于5元。/],
  ['Which stocks are within 5% of their 52-week high?', /^Conditions: From the year's high ≥ −5%\.\nOn/],
  ['昨天换手率大于5%的股票', /^选股只看最新一个交易日/],
  ['市盈率低于20，股息率高于3%的股票', /^查找条件：市盈率 TTM < 20、股息率 > 3%。\n2026[^\n]*\n\n\[\[block:b1\]\]$/],
  [
    'Which stocks have a P/E below 20, and a turnover rate above 1%?',
    /< 20, Turnover rate > 1%\.\nOn [^\n]*\n\n\[\[block:b1\]\]$/,
  ],
  ['Which US stocks are oversold by RSI?', /^Conditions: RSI ≤ 32\.\nOn 2026-03-05, /],
  ['站上布林上轨的股票', /^查找条件：最新价 > 布林上轨。/],
  ['港股里市盈率低于20的股票', /^查找条件：市盈率 TTM < 20。\n2026/],
  ['Which stocks rose more than 5% yesterday?', /^Stocks are searched by the figures of the latest trading day/],
  ['stocks under 10 yuan', /^Conditions: Last price < 10/],
  ['市盈率低于20而且管理层靠谱的股票', /市盈率 TTM < 20。\n没有考虑：管理层靠谱/],
  ['上周涨幅超过10%的股票', /^选股只看最新一个交易日/],
  ['Which stocks fell the most?', /^Among the A-shares/],
  ['what are the best stocks today', /^Among the A-shares/],
  ['what stocks are up the most', /^Among the A-shares/],
  ['どの株が一番上がった', /涨幅居前/],
  ['白酒板块怎么样', /^这里没有「白酒」这个板块/],
  ['银行和白酒哪个强', /^这里没有「白酒」这个板块。\n银行 /],
  ['How are AI stocks doing?', /^Artificial intelligence: /],
  ['银行、白酒、半导体、旅游四个板块今天怎么样', /^这里没有「白酒」[^]*没有「旅游」[^]*半导体 [^]*银行 /],
  ['医药股怎么样', /^医药生物 /],
  ['How are lithium stocks doing?', /^There is no sector "lithium" here/],
  ['Are oil stocks up?', /^Coal and oil: /],
  ['은행주 어때?', /^Banks: /],
  ['조선주 어때?', /조선/],
  ['保険株は強い？', /「保険」/],
  ['어떤 업종이 오르나요?', /^(?![^]*어떤)/],
  ['瀚辰银行和白酒哪个强', /^还不清楚问的是哪个标的/],
  ['What happened to the dollar this week?', /^It is not clear which instrument/],
  ['How are banks, liquor and semiconductors today?', /^There is no sector "liquor" here\.\n(?!There)/],
  ['How are the banks, the liquor and the cars today?', /"liquor"[^]*Banks: [^]*Automobiles: /],
  ['How are banks, liquor and pharma sectors today?', /"liquor"[^]*"pharma"[^]*Banks: /],
  ['白酒板块有哪些股票', /^这里没有「白酒」这个板块/],
  ['银行股有哪些', /^银行共有 \d+ 只股票，涨幅居前的是：昀澜银行 \+2\.13%/],
  ['哪些银行股涨了', /^查找条件：行业 = 银行、涨跌幅 > 0%。/],
  ['白酒股有哪些', /^这里没有「白酒」这个板块/],
  ['How many stocks rose today?', /^Among the A-shares/],
  ['涨停价最高的股票', /只 A股涨停，.*其中价格最高的是/],
  ['How are banks doing', /^Banks: /],
  // Companies, flows and news
  ['when are the next earnings', /^The date of the next report isn't known here/],
  ['它属于哪些概念', /^岚川酒业（600519\.SH）属于食品饮料行业[^]*2010-01-04 上市，总股本 9\.24亿股/],
  ['哪些机构持有这只股票', /^岚川酒业 · 十大股东/],
  ['机构持仓怎么样', /^岚川酒业 · 十大股东/],
  ['净利润多少', /净利润 116\.92亿元，每股收益 12\.66元/],
  ['今天净流入多少', /资金流向/],
  ['主力在买还是卖', /资金流向/],
  ['who is buying', /buyers have taken/],
  ['游资买了什么', /龙虎榜有 \d+ 只股票/],
  ['今天市场有什么大事', /^2026-03-06 的最新资讯/],
  // Scripts
  ['backtest a moving average crossover', /^"Moving Average Crossover Strategy" would have returned/],
  ['回测MACD策略，手续费万三', /没有考虑：手续费万三。$/],
  ['backtest the MACD strategy with 10000 dollars', /Not taken into account: 10000 dollars\.$/],
  ['我的脚本有哪些', /^你还没有保存的脚本/],
  ['可以拿着吗', /^图中 [^]*只能回答图表上的数字。$/],
  // Its signals name that support, too.
  ['恒指怎么样', /最近的支撑 21460\.47，[^]*价格接近支撑 21460\.47/],
  // What the user has written down
  ['我赚了多少', /^账本里没有持仓/],
  ['现在比成本价高吗', /^账本里没有持仓/],
  ["What's my plan for tomorrow", /^The review of 2026-03-06 has no plan yet[^.]*\.[^.]*\.$/],
  ['今天的复盘写了吗', /^2026-03-06 的复盘还没有完成/],
  // A doji, and no Dogecoin
  ['어제 캔들 도지였나', /^Recent patterns of Lanchuan/],
  // What else would be told in silence
  ['5分钟级别趋势怎么样', /方向：5分 \S+ \[ref-1\]。/],
  ['How volatile is this thing lately', / had a volatility of /],
  ['最近波动大吗', /年化波动率/],
  ['最も上昇した週は？', /周K线/],
  ['Which did better this yr, AAPL or BTC?', /^From 2026-01-01 to /],
  ['净利润增长多少', /没有考虑：净利润增长。$/],
  ['MACD快线和慢线相差多少', /没有考虑：相差多少。$/],
  ['What was the highest close this year?', /Not taken into account: highest close\.$/],
  ['highest closing price in February', / to 2026-02-27 .*\s+Not taken into account: highest closing price\.$/],
  ["what's the difference between a limit order and a market order", /^The help has nothing on this/],
  ['Where are the fib levels?', /Not taken into account: fib levels\.$/],
  ['Is AAPL in an uptrend, and where would you put the stop?', /so only the figures can be told\.$/],
  // Nothing is named that only two neighbouring characters say
  ['MACD出现金叉了吗', /最近一次金叉(?![^]*没有考虑)/],
  ['最新股价是多少', /^岚川酒业现价(?![^]*没有考虑)/],
  ['利润稳定增长吗', /净利润(?![^]*没有考虑)/],
  ['看一下市场怎么样', /^沪深300(?![^]*没有考虑)/],
  ['开盘后涨了多少', /^岚川酒业现价/],
  ['上周五天里涨了几天', /^2026-02-24 至 2026-02-27 /],
  ['这礼拜一天都没涨过？', /^2026-03-02 至 2026-03-06 /],
  ['从15分到月线方向都说一下', /15分 \S+、1小时 .*月线 /],
  ['trend on all timeframes', /by timeframe(?![^]*Not taken)/],
  // The user's own chart
  ['At what price is my trend line today?', /^The chart's own timeframe/],
  ['What drawings do I have on this chart?', /^The chart's own timeframe/],
  ['Which timeframe am I on?', /^The chart's own timeframe/],
  ['What indicators are on my chart?', /^The chart's own timeframe/],
  ['我画的线现在是什么价', /^图表自己的周期/],
  ['how do I delete my drawings', /^The help says/],
  ['引いた線を消すには？', /^帮助里/],
  // The program itself
  ['Can I export the data to a CSV file?', /^The help has nothing on this/],
  ['how do I see a different company', /^The help has nothing on this/],
  ['Where does your price data come from, and is it delayed?', /^The markets are simulated/],
  ['什么是底背离', /^帮助里[^\n]*\s+- \*\*顶背离、底背离\*\*[^\n]*$/],
  ['What does volume mean', /^The help says:\s+- \*\*Volume\*\*[^\n]*$/],
  ['how do I change the colours?', /^The help says.*\*\*Candle colors\*\*: Settings › Chart/s],
  ['how do I start training', /"Training" in the toolbar/],
  ['怎么连接语言模型', /KESTRUNE_MODEL_URL/],
  ['Can I use this on my phone?', /^Other devices cannot open it/],
  ['手机上能用吗', /其他设备打不开/],
  ['where is my data stored', /`\.data`/],
  ['can you speak chinese', /Settings › Language/],
  ['short interest', /^Lanchuan Spirits · Margin/],
  ['buy 100 shares', /^No orders can be placed here[^\n]*$/],
  ['I sold half of my AAPL yesterday', /^No orders can be placed here[^\n]*$/],
  ['昨天1700买了100股', /^这里不能下单[^\n]*$/],
  ['买入是什么意思', /^帮助里/],
  ['is this real data', /^The markets are simulated/],
  ['Would you tell me the latest price?', /^Lanchuan Spirits is at (?![^]*No language model)/],
  ['谢谢', /^不客气/],
  ["thanks, that's all", /^You're welcome\./],
  ['make me a watchlist group with btc eth and aapl', /^Nothing has changed, since this was not understood[^>]*$/],
  ['Does the bank matter?', /^No language model is set here, so this can't be answered/],
  ['tell me a joke', /^No language model is set here, so this can't be answered/],
])('"%s"', async (text, leads) => {
  expect(look(await converse([text]))).toMatch(leads)
})

/** Days, timeframes and parameters are in the answer, or it ends with what it leaves out. */
test.each<[string, RegExp]>([
  ['What was the price on September 30?', /2261\.11 on 2025-09-30 .*Open 2265\.73/],
  ['9月30日的价格是多少', /^2025-09-30，.*开盘 2265\.73/],
  ['价格9月30日和10月10日', /^2025-09-30，[^]*没有考虑：10月10日。$/],
  ['去年2月10日的价格', /^2025-02-10，(?!.*没有考虑)/s],
  ['去年年底收盘多少', /^2025-12-31，(?!.*没有考虑)/s],
  ['What was the price at the start of the year?', /on 2026-01-05 /],
  ['the close on the last trading day of January', /on 2026-01-30 /],
  ['从2月3日开始涨了多少', /^2026-02-03 至 2026-03-06 /],
  ['上周三到周五涨了多少', /^2026-02-25 至 2026-02-27 /],
  ['31号收盘价', /^2026-01-30，/],
  ['去年十二月三日收盘价', /^2025-12-03，/],
  ['今年一月涨了多少', /^2026-01-05 至 2026-01-30 /],
  ['How did it do in January this year?', /from 2026-01-05 to 2026-01-30 /],
  ['近一月涨了多少', /^2026-02-09 至 2026-03-06 /],
  ['3月2日以来涨了多少', /^2026-03-02 至 2026-03-06 /],
  ['最近二十天的最高价', /^2026-01-30 至 2026-03-06 的 20 根/],
  ['三个月最高价', /^2025-12-08 至 2026-03-06 /],
  ['近两年涨幅', /^2024-03-07 至 2026-03-06 /],
  ['三月三日到五日涨了多少', /^2026-03-03 至 2026-03-05 /],
  ['去年年底到现在涨了多少', /^2026-01-05 至 2026-03-06 .*下跌 5\.62%/],
  ['去年年初以来涨了多少', /^2025-01-02 至 2026-03-06 /],
  ['How did it do since the end of January?', /from 2026-02-02 to 2026-03-06 /],
  ['去年上半年涨了多少', /^2025-01-02 至 2025-06-30 /],
  ['二十日线在哪', /均线位于：/],
  ['2月30日价格', /没有考虑：2月30日。$/],
  ['早盘走势', /没有考虑：早盘。$/],
  ['What was the price at 11am?', /Not taken into account: at 11am\.$/],
  ["What was gold's price on Christmas?", /^It is not clear which instrument[^]*\? gold$/],
  ['20日均量', / 的 20 根日K线里，/],
  ['画一条2000的线，然后告诉我RSI(7)', /^没有改动，因为没看懂[^>]*$/],
  ['What was the price 3 days ago?', /on 2026-03-03 /],
  ['9月30日成交额', /^2025-09-30，岚川酒业成交额/],
  ['turnover last week', /from 2026-02-24 to 2026-02-27/],
  ['二月份涨了多少', /^2026-02-02 至 2026-02-27 /],
  ['一个月涨了多少', /^2026-02-09 至 2026-03-06 /],
  ['前三天涨了多少', /^2026-03-04 至 2026-03-06 /],
  ['上个月涨了多少', /^2026-02-02 至 2026-02-27 (?!.*技术评分)/s],
  ['Where were the highs last month?', /from 2026-02-02 to 2026-02-27 (?!.*out of 100)/s],
  ['15分钟走势怎么样', /^最近 60 根15分K线里[^]*15分横盘/],
  ['support on the hourly chart', /1-hour bars .*1 h trend/s],
  ['How has the volume been on the weekly chart?', /60 weekly bars/],
  ['过去一小时涨了多少', /没有考虑：过去一小时。$/],
  ['RSI(7)是多少', /RSI\(7\)：RSI 42\.025/],
  ['What is the 14-day RSI?', /RSI\(14\) .*Daily/],
  ['RSI on the hourly chart', /, 1 h, .*RSI 54\.283/],
  ['MACD(5,35,5) yesterday', /MACD\(5,35,5\) .*at the close of 2026-03-05/],
  ['RSI和MACD怎么样', /RSI 45[^]*DIF/],
  ['200日均线在9月30日是多少', /在 2025-09-30 的 200 根日K线均线/],
  ['AAPL和600519上个月谁涨得多', /峤墨软件 \+4\.06%、岚川酒业 \+0\.85%/],
  ['4小时趋势线在哪', /岚川酒业4小时/],
  ['Which patterns does the weekly chart show?', /, Weekly /],
  ['What was the order book yesterday?', /Not taken into account: yesterday\.$/],
  ['上周有什么新闻', /^2026-02-23 – 2026-03-01 的最新资讯/],
  ['Q3 revenue', /^In 2025Q3, [^]*(?<!Q3\.)$/],
  ['昨天大盘怎么样', /^2026-03-05，沪深300/],
  ['昨天涨幅榜', /没有考虑：昨天。$/],
  ['3月4日涨停的有哪些', /^2026-03-04 有/],
  ['3月4日的龙虎榜', /^2026-03-04 龙虎榜/],
  ['支撑位4小时图', /4小时K线/],
  ['KDJ 60分钟', /岚川酒业1小时.* KDJ：/],
  ['年线在哪', /250 根日K线均线/],
  ['PE on March 3', /^Lanchuan Spirits · Valuation [^\n]*\n- 2026-03-03 [^\n]*$/],
  ["What was yesterday's volume and price?", /traded .* on 2026-03-05 .*fell 1\.80% .* on 2026-03-05/s],
  ['price and volume of AAPL', /^Qiaomo Software is at .*Qiaomo Software traded/s],
  ['日线和周线的RSI', /日线.*RSI [^]*没有考虑：周线。$/],
  ['前天和昨天的收盘价', /^2026-03-04，[^]*没有考虑：昨天。$/],
  ['EMA 12 and EMA 26', /EMA12 .*EMA26 /s],
  ['Is it above its 200-day?', /over 200 daily bars/],
  ['RSI 6 12 24', /RSI\(6\).*RSI\(12\).*RSI\(24\)/s],
  ['KDJ 9 3 3', /^KDJ\(9,3,3\) /],
  ['MA 5 30 60 90 120', /over 30 [^]*over 90 [^]*Not taken into account: MA\(120\)\.$/],
  ['30日、90日均线', /的 30 根[^]*的 90 根/],
  // A word of a longer term leads to no topic of its own.
  ['average true range yesterday', /^ATR of .*at the close of 2026-03-05/],
  ['20-day exponential moving average', /^EMA\(20\) /],
  ['money flow index', /^MFI of/],
  ['相对强弱指标是多少', / RSI：/],
  ['哪一天跌得最多', /^图中 38 根日K线里，岚川酒业跌幅最大的是 2026-01-12：−2\.77%/],
  ['涨幅最大的一天', /^图中 38 根日K线里，岚川酒业涨幅最大的是 2026-01-16：\+1\.80%/],
  ['Which day fell the most last month?', /from 2026-02-02 to 2026-02-27: −1\.83% \(2026-02-25\)/],
  ['哪天成交量最大，现价多少', /成交量最大的是 2026-02-25[^]*现价 2041\.71/],
  ['Biggest one-day gain this year', /from 2026-01-05 to 2026-03-06: \+1\.80% \(2026-01-16\) [^N]*$/],
  ['Which week this year fell the most?', /−8\.35% \(2025-01-13 – 2025-01-17\)[^]*: this year\.$/],
  ["What was the day's high?", / reached 2053\.37 at the highest .* on 2026-03-06 /],
  ['Which day had the lowest volume?', /traded [^]*: Which day had the lowest\.$/],
  ['Which day had the highest RSI?', /^RSI of [^]*: Which day had the highest\.$/],
  ['Did SURQ close higher than it opened yesterday?', /on 2026-03-05 .*Open 1/],
  ['AAPL open and close yesterday', /^Qiaomo Software .* on 2026-03-05 .*Open 2/],
  ['AAPL open on March 3', /^Qiaomo Software .* on 2026-03-03 .*Open 2[^>]*$/],
  ['Did it close higher than it opened?', /^Lanchuan Spirits is at [^]*Open 2004/],
  ['昨天高开低走吗', /^2026-03-05，[^]*开盘 2038\.06/],
  ['How much did AAPL rise on February 13?', /^Qiaomo Software rose .* on 2026-02-13 /],
  ['NILQ dividends', /^Tangyuan Semiconductor · Dividends \[ref-1\]: None has been paid so far\.$/],
  ['MACD怎么看', /\*\*MACD 交叉\*\*/],
  ['布林带怎么用', /\*\*布林带收窄\*\*/],
  ['MACD怎么用？市盈率多少？', /\*\*MACD 交叉\*\*(?![^]*市盈率（PE）)[^]*估值\[ref/],
  ['What are MACD, RSI, KDJ, BOLL, CCI and OBV now?', /BOLL of [^]*Not taken into account: CCI, OBV\.$/],
  ['今天哪个板块领涨,北向资金流入多少', /涨幅居前：[^]*北向资金\[ref/],
  // The beginning of a list opens nothing.
  ['RSI，KDJ，MACD现在是多少', /^[^>]*RSI[^>]*KDJ[^>]*MACD[^>]*$/],
  ['AAPL，BTC，ETH现在多少钱', /^峤墨软件现价[^>]*比特币现价[^>]*以太坊现价[^>]*$/],
  ['还能拿吗', /没有设置语言模型，所以只能回答图表上的数字。$/],
  ['What did I review yesterday?', /^There is no review of 2026-03-05\.$/],
  ['What do the analyses on the chart show?', /^No analysis is open on the chart\./],
  // No rule carries these out, and what they name is not what they ask for.
  ['把AAPL放到科技分组', /^自选股里没有这个分组/],
  ['Take the moving averages away again', /^\n> kind:indicator,indicator:indicatorId:MA,op:close$/],
  ['Remove the RSI', /^This has changed nothing/],
])('"%s" is answered as it was asked', async (text, leads) => {
  expect(look(await converse([text]))).toMatch(leads)
})

test.each<[symbol: string, language: 'en' | 'ja' | 'ko' | 'zh-TW', text: string, leads: RegExp]>([
  // There, a share goes by four digits.
  ['7203.JP', 'ja', '7334の最近のニュースはありますか', /Muyue Electric/],
  ['7203.JP', 'en', 'Did it go above 7334 this year?', /Qichuan Software/],
  ['2330.TW', 'zh-TW', '2377最近有新聞嗎', /黛衡電氣/],
  // The mainland's figures would pass for those of another market.
  ['005930.KR', 'ko', '오늘 제일 많이 떨어진 종목 뭐야', /^시장 전체의 수치는 중국 본토, 홍콩, 미국만/],
  ['7203.JP', 'en', 'Does it beat the market?', /^Market-wide figures are known here for/],
  ['7203.JP', 'en', 'Does AAPL beat the market?', /S&P 500/],
  ['7203.JP', 'ja', 'A株の値上がり率', /^中国A株は/],
  ['2330.TW', 'zh-TW', '陸股今天如何', /^滬深300/],
  ['2330.TW', 'zh-TW', '外資買超嗎', /^整個市場的/],
  ['2330.TW', 'zh-TW', '投信買超嗎', /^這裡沒有這項資料/],
  ['2330.TW', 'zh-TW', '北向資金最近怎麼樣', /^北向/],
  ['7203.JP', 'en', 'Which Hong Kong stocks rose the most?', /HKD/],
  ['600519.SH', 'en', 'Which Japanese stocks rose the most?', /^Market-wide figures are known here for/],
])('beside %s, in %s: "%s"', async (symbol, responseLanguage, text, leads) => {
  const context = chartOf(services, symbol)
  expect(look(await agent.answer(question({ question: text, origin: 'typed', context, responseLanguage })))).toMatch(
    leads,
  )
})

test('without a chart, a question is about what was spoken of before', async () => {
  const { conversationId } = await agent.answer(question({ question: 'Add BTC to my watchlist', origin: 'typed' }))
  const next = await agent.answer(question({ question: 'How is it doing?', origin: 'typed', conversationId }))
  expect(look(next)).toMatch(/^Bitcoin /)
})

test('on a weekly chart, the 20-day average is one of daily bars', async () => {
  const context = chartOf(services, '600519.SH', { interval: '1w' })
  const ask = async (text: string) => (await agent.answer(question({ question: text, context }))).answer.interpretation
  expect({ days: await ask('What is the 20-day average?'), weeks: await ask('What is the 20-week average?') }).toEqual({
    days: expect.stringMatching(/daily bars.*MA20 2023\.36/),
    weeks: expect.stringMatching(/weekly bars/),
  })
})

test.each<[string[], RegExp]>([
  [['成交量怎么样？', '昨天呢'], /2026-03-05 成交/],
  [['成交量和昨天比怎么样', '跟上周比呢'], /2026-03-02/],
  [['砚禾汽车怎么样', '支撑在哪'], /砚禾汽车最高/],
  [['Compare btc and eth', 'free cash flow'], /^There is no such data here\.\s*$/],
  [['以太坊怎么样', '先月は？', '出来高は？'], /以太坊.* 2026-02-01 至 2026-02-28|2026-02-01 至 2026-02-28 .*以太坊/],
  [['今天哪些板块在涨', '那跌最多的呢'], /^涨幅居前：/],
  [
    ['市盈率低于20的股票', '其中银行股', '再加上股息率大于3%'],
    /^查找条件：市盈率 TTM < 20、行业 = 银行、股息率 > 3%。\n2026/,
  ],
  [['银行板块怎么样', '里面领涨的是谁'], /^银行共有/],
  [
    ['Which stocks have a P/E below 20?', 'Which of them rose today?'],
    /^Conditions: P\/E \(TTM\) < 20, Change > 0%\.\nOn/,
  ],
  [['市盈率低于20的股票', '换手率也要大于1%'], /^查找条件：市盈率 TTM < 20、换手率 > 1%。\n2026/],
  [['市盈率低于20的股票', '只要换手率大于1%的'], /^查找条件：市盈率 TTM < 20、换手率 > 1%。\n2026/],
  [
    ['Stocks with a P/E below 20', 'and with a turnover rate above 1%'],
    /^Conditions: P\/E \(TTM\) < 20, Turnover rate > 1%/,
  ],
  [
    ['Stocks with a P/E below 20', 'only those above their 20-day average'],
    /^Conditions: P\/E \(TTM\) < 20, .*20.*\nOn/,
  ],
  [['成交量怎么样？', '昨天呢', '那比特币呢'], /^比特币 .*成交/],
  [['How is the volume compared to yesterday?', 'and AAPL?'], /^Qiaomo Software traded .* on the trading day before/],
  [['成交量怎么样？', '那茅台呢'], /^还不清楚问的是哪个标的。\n\? 茅台$/],
  [['How is Tesla doing?', 'And the price?'], /^It is not clear[^]*\? Tesla$/],
  [['Did Zorblax fall yesterday?', 'And the price?'], /^It is not clear[^]*\? Zorblax$/],
  [['How is AAPL doing?', 'and rblx?'], /^It is not clear[^]*\? rblx$/],
  [['苹果今天怎么样', '支撑在哪'], /岚川酒业/],
  [['How did Banks do today?', 'And Software?'], /^Software: (?![^]*Banks)/],
  [['Any news about Automobiles?', 'And yesterday?'], /2026-03-05 · Automobiles/],
  [['加个MACD', '什么意思'], /MACD 交叉/],
  [
    ['Which rose more today, 600519 or 000001.SZ?', 'And over the last three years?'],
    /^From 2023-03-\d\d to 2026-03-06: Lanchuan Spirits .* and Jingzhou Bank/,
  ],
  [
    [
      'How is AAPL doing?',
      'What about the volume?',
      'And the RSI?',
      'and the trend?',
      'and the support?',
      'and last week?',
      'what about the P/E?',
      'and the dividends?',
      'and the volume?',
      'and yesterday?',
    ],
    /^Qiaomo Software traded/,
  ],
  [['How much did it rise on February 13?', 'and the day before?'], / on 2026-02-12 /],
  [['How did BTC do on Monday?', 'and the day before?'], /^Bitcoin .* on 2026-03-01 /],
  [['How is BTC doing?', 'compare it with ETH', 'and this year?'], /^From 2026-01-01 to .*Ether/],
  [['2月13日涨了多少', '前一天呢', '再前一天呢'], /^2026-02-11，/],
  [['How did it do in January?', 'and the month before?'], / from 2025-12-01 to 2025-12-31 /],
  [['How is AAPL doing?', 'and the dividends?', 'and the volume?', 'and yesterday?'], / traded .* on 2026-03-05 /],
  [['What is the RSI?', 'Is that high?'], /^RSI of [^]*It counts as oversold below/],
  [['How is Tesla doing?', 'And the price?', 'What is the RSI?'], /^RSI of Lanchuan Spirits/],
  [['How did AAPL do this week?', 'what about the volume?'], /^Qiaomo Software traded .*from 2026-03-02/],
  [['How did it do this week?', 'and yesterday?'], /on 2026-03-05 /],
  [['How did it do this week?', 'compared with AAPL?'], /^From 2026-03-02 .*: Lanchuan Spirits .* and Qiaomo Software/],
  [['RSI是多少', '周线呢'], /岚川酒业周线.*RSI/],
  [['Open AAPL', 'What is the RSI?'], /^RSI of Lanchuan Spirits/],
  [['Open AAPL', 'Alert me when the RSI falls below 30'], />[^>]*600519/],
  [['打开AAPL', '关键价位在哪'], /^(?!.*峤墨)/s],
  [['AAPL怎么样', '它的RSI呢', '周线呢'], /^峤墨软件周线.*RSI/],
  [['成交量怎么样', '不对，我问的是昨天'], /^岚川酒业 2026-03-05 成交/],
  [['今天收盘价', '不是，是AAPL的'], /^2026-03-05，峤墨软件/],
  [['Add RSI', 'no, MACD'], /indicatorId:RSI,op:close.*indicatorId:MACD,op:open/],
  [['加个RSI', '不对，是KDJ'], /indicatorId:RSI,op:close.*indicatorId:KDJ,op:open/],
  [
    ['Alert me at 2100', 'No, I meant 2200'],
    /^The alert at 2100\.00 still waits[^>]*> [^>]*price_above[^>]*price:2200,[^>]*$/,
  ],
  [['Alert me at 2100', 'Make it 2200'], /^The alert at 2100\.00 still waits[^>]*> [^>]*price:2200,[^>]*$/],
  [['Alert me when bitcoin hits 120k', 'No, 130k'], />[^>]*btcusdt[^>]*price:130000,[^>]*$/],
  [['涨到2100提醒我', '改成2200吧'], /^先前 2100\.00 的预警[^>]*> [^>]*price:2200,[^>]*$/],
  [['AAPL到300提醒我', '不对，是200'], /^先前 300\.00 的预警[^>]*> [^>]*aapl[^>]*price_below[^>]*price:200,[^>]*$/],
  [['Add RSI', '不对，打开MACD'], />.*indicatorId:MACD/],
  [['What is the RSI?', 'No, I meant the weekly one'], /^RSI of Lanchuan Spirits, Weekly/],
  [['今天成交量多少', '比昨天多吗'], /^岚川酒业 .*前一交易日/],
  [['How much volume today?', 'more than yesterday?'], /^Lanchuan Spirits traded .*the trading day before/],
  [["How's BTC?", 'Alert me at 90k'], />[^>]*btcusdt[^>]*price:90000,/],
  [['比特币怎么样', '跌破9万提醒我'], />[^>]*btcusdt[^>]*price_below[^>]*price:90000,/],
  [['ビットコインはどう？', '9万を割ったら知らせて'], />[^>]*btcusdt[^>]*price:90000,/],
  [["How's BTC?", 'Alert me at 2100'], />[^>]*600519[^>]*price:2100,/],
  [["How's BTC?", 'add RSI', 'Alert me at 90k'], />[^>]*btcusdt[^>]*price:90000,/],
  [["How's AAPL?", 'add RSI', 'Alert me at 2100'], />[^>]*600519[^>]*price:2100,/],
  [["How's Tesla?", 'Alert me at 200'], /^It is not clear which instrument[^>]*$/],
  [["How's BTC?", 'Add it to my watchlist'], /> .*btcusdt/],
  [['add MACD', 'and BOLL'], /indicatorId:BOLL,op:open/],
  [['加个MACD', '还有布林带'], /indicatorId:BOLL,op:open/],
  [["What's the MACD?", 'and BOLL'], /^BOLL of[^>]*$/],
  [['Alert me at 2100', 'and at 2200'], />[^>]*price:2200,/],
  [['Draw a line at 2000', 'make it 1950'], /> kind:erase,.*price:2000.*kind:draw,.*price:1950/],
  [['add MACD', 'make it red', 'remove it'], /indicatorId:MACD[^,]*,op:close|op:close,indicatorId:MACD/],
  [['add MACD', 'make it red', 'undo'], /^Press "Undo"[^>]*$/],
  [["What's the RSI?", 'add it'], /indicatorId:RSI,op:open/],
  [["What's the RSI?", 'Alert me above 70'], />[^>]*RSI[^>]*70/],
  [['Where is the support?', 'draw it'], /> kind:draw/],
  [['Where is the support of BTC?', 'draw it'], /^[^>]*$/],
  [['Switch to weekly', 'no, monthly'], />[^>]*1mo/],
  [['Switch to weekly', 'MACD too'], /indicatorId:MACD,op:open/],
  [['週足にして', 'MACDも'], /indicatorId:MACD,op:open/],
  [['What is the RSI?', 'weekly'], /^RSI of Lanchuan Spirits, Weekly/],
  [['add RSI', 'make it red', 'no, blue'], /style:colors:#2962ff/],
  [['加个60日均线', '改成90吧'], /periods:5,10,20,90/],
  // What was refused in between changes nothing of what "it" means.
  [['Draw a line at 2000', 'make it red', 'move it to 1950', 'delete it'], /> kind:erase,[^>]*price:1950[^>]*$/],
  [['add RSI', 'make it 9'], /indicatorId:RSI,op:open,params:period:9|indicatorId:RSI.*9/],
  [['add RSI', '换成红色'], /indicatorId:RSI,style:colors:#f23645/],
  [['add RSI', 'make it red'], /indicatorId:RSI,style:colors:#f23645/],
  [['add RSI', 'take that back'], /indicatorId:RSI,op:close/],
  [['把关键位标出来', '撤销'], /> kind:erase,/],
  [['add RSI', 'Draw a trend line', 'undo the RSI you added'], /indicatorId:RSI,op:close/],
  [['Draw a trend line', 'undo the MACD you added'], /^This has changed nothing[^>]*$/],
  [['Draw a trend line', 'redo'], /^What was undone can't be redone[^>]*$/],
  [['画一条趋势线', '误删了，找回来'], /^(?!.*>)/s],
  [
    ['add RSI', 'Draw a trend line', 'undo the last two changes'],
    /^Nothing has changed, since this was not understood[^>]*$/,
  ],
  [['Draw a trend line', 'remove it'], /> kind:erase,.*type:ray/],
  // All that was added goes, and the averages were there before.
  [
    ['add MA and MACD', 'draw a line at 2000', 'add RSI', 'remove them all'],
    /^\n(?!.*:MA,).*MACD,op:close.*kind:erase.*RSI/,
  ],
  [['加个MACD', '在2000画条线', '太乱了，把它们都去掉'], /MACD,op:close.*kind:erase/],
  [['MACDを追加して', '2000に線を引いて', '全部消して'], /MACD,op:close.*kind:erase/],
  [['MACD 추가해 줘', '2000에 선 그어 줘', '모두 삭제해 줘'], /MACD,op:close.*kind:erase/],
  [['add MACD', 'draw a line at 1900', 'draw a line at 2000', 'remove them'], /^(?!.*MACD).*price:1900.*price:2000/s],
  [['add RSI', 'add MACD and BOLL', 'remove them'], /^(?!.*RSI)(?=.*BOLL,op:close)(?=.*MACD,op:close)/s],
  [['add RSI', 'add MACD', 'add BOLL', 'remove them'], /RSI,op:close.*MACD,op:close.*BOLL,op:close/],
  // An average that was added to earlier ones goes alone
  [['add EMA 20', 'add EMA 50', 'remove the last one'], /periods:20,op:configure$/],
  [['add EMA 20', 'add EMA 50', 'take that back'], /periods:20,op:configure$/],
  [['add EMA 20 and 50', 'remove the 50'], /periods:20,op:configure$/],
  [['add BOLL', 'remove the 50'], /^Nothing has changed, since this was not understood[^>]*$/],
  [['add EMA 20', 'add EMA 50', 'remove them all'], /^[^>]*> [^>]*EMA,op:close[^>]*$/],
  [['add MACD', 'that can go'], /MACD,op:close/],
  [['加个MACD', '这个不要了'], /MACD,op:close/],
  [['add MACD', 'add RSI', 'remove the first one'], /^Nothing has changed, since this was not understood[^>]*$/],
  [
    ['add MACD', 'add RSI', 'add BOLL', 'remove the last two'],
    /^Nothing has changed, since this was not understood[^>]*$/,
  ],
  // The user's own averages stay, and keep their looks
  [['Add a 50 day average', 'Remove the last one'], /periods:5,10,20,op:configure$/],
  [['Add a 100 day average', 'Add a 50 day average', 'Remove them all'], /periods:5,10,20,op:configure$/],
  [['Add a 20 day average', 'Remove it'], /^Nothing has changed/],
  [['Add a 50 day average', 'make it red'], /colors:null,null,null,#f23645/],
  [['加50日均线', '删掉50'], /periods:5,10,20,op:configure$/],
  [['50日線を追加して', '50を消して'], /periods:5,10,20,op:configure$/],
  [['50일선 추가해줘', '50 삭제해줘'], /periods:5,10,20,op:configure$/],
  [['Add a 50 day average', 'remove the 5 and the 10'], /periods:20,50,op:configure$/],
  [['Add a 50 day average', 'add RSI', 'undo all'], /^(?=.*RSI,op:close)(?=.*periods:5,10,20)/s],
  [['add MACD', 'the chart is too cluttered, tidy it up'], /^[^>]*$/],
  [['加个MACD', '太乱了，去掉'], /MACD,op:close/],
  [['在2000画条线', '再画一条1900的', '把第一条删了'], /^没有改动，因为没看懂[^>]*$/],
  [['在2000画条线', '再画一条1900的', '把最后一条删了'], /> kind:erase,[^>]*price:1900/],
  [['Draw a line at 2000', 'Move the line up 20'], /> kind:erase,.*price:2000.*kind:draw,.*price:2020/],
  [['写一个RSI策略', '保存这个策略'], />/],
  [['写一个RSI策略', '我保存了策略'], /^(?!.*>)/s],
  [['add RSI', 'should I remove it?'], /^(?!.*>)/s],
  [['到2100提醒我', '取消'], /^那项改动还在等你确认/],
  [['Open AAPL', 'undo'], /^Nothing|still waits|toInstrumentId:cn\.stock\.sse\.600519/],
  [['How does it stand?', 'take that back'], /^Nothing has been changed/],
  [['Make the 20-day average red', 'add MACD', 'put the colour back how it was'], /^(?!.*(?:>|Nothing))/s],
  [
    ['add RSI', 'set RSI to 9', 'add MACD', 'undo the parameters'],
    /^Nothing has changed, since this was not understood[^>]*$/,
  ],
])('%j', async (texts, leads) => {
  expect(look(await converse(texts))).toMatch(leads)
})

test('a question about the stocks of a search keeps the conditions that were chosen for it', async () => {
  const screenSpec = { market: 'HK' as const, where: { field: 'pe', op: '<' as const, value: 20 } }
  const chosen = await agent.answer(question({ question: 'Which Hong Kong stocks rose today?', screenSpec }))
  expect(look(chosen)).toMatch(/^Conditions: P\/E \(TTM\) < 20, Change > 0%\.\nOn/)
  const { conversationId } = chosen
  const next = await agent.answer(
    question({ question: 'Which of them have a turnover rate above 1%?', conversationId }),
  )
  expect(look(next)).toMatch(/^Conditions: P\/E \(TTM\) < 20, Change > 0%, Turnover rate > 1%\.\nOn/)
})

test('a change meant for the alert at one price leaves the others alone', async () => {
  const member = new AgentClient(services, await services.register())
  const context = chartOf(services, '600519.SH')
  const ask = (text: string) => member.answer(question({ question: text, origin: 'typed', context }))
  for (const price of [2100, 2200]) {
    const { id, contextHash, action } = await ask(`Alert me above ${price}`)
    await member.call(`/turns/${id}/actions/execute`, { actionId: action!.id, contextHash })
  }
  const changedBy = async (text: string) => {
    const items = turnActions(await ask(text)).flatMap(({ alertChange }) => alertChange?.items ?? [])
    const levels = items.map(({ condition }) => Number(condition.params['threshold']))
    return items.length > 0 ? levels.toSorted((one, other) => one - other) : undefined
  }
  const leavesAll = [
    'Delete the last alert',
    'Delete this alert',
    // It may mean the one at 2100 as well.
    'Delete all alerts above 2100',
    'Delete the alerts on TSLA',
    '删掉特斯拉的预警',
    'Change the alert at 2100 to AAPL',
    'Where can I delete my alerts?',
    '我昨天删了预警',
  ]
  for (const text of leavesAll) expect({ text, changed: await changedBy(text) }).toEqual({ text, changed: undefined })
  expect({
    one: await changedBy('Delete the alert at 2100'),
    moved: await changedBy('把2100的预警改到2150'),
    both: await changedBy('Delete the alert at 2100 and the one at 2200'),
    above: await changedBy('Delete all alerts above 2000'),
    none: await changedBy('Delete the alert at 1900'),
    other: await changedBy('Pause all alerts except the one at 2100'),
    ofInstrument: await changedBy('Delete the alerts on 600519'),
    ofChart: await changedBy('删掉这只股票的预警'),
  }).toEqual({
    one: [2100],
    moved: [2100],
    both: [2100, 2200],
    above: undefined,
    none: undefined,
    other: [2200],
    ofInstrument: [2100, 2200],
    ofChart: undefined,
  })
})

test('questions about the lists of the user go through all that they hold, and name what is asked for alone', async () => {
  const member = new AgentClient(services, await services.register())
  const { token } = member
  const shares = services.operations.catalogue().instruments.filter(({ assetClass }) => assetClass === 'cn-stock')
  // The first one is the last in the list.
  for (const [index, { displaySymbol: symbol }] of shares.slice(0, 25).entries()) {
    const holding = holdingOf([entry(`buy 100 @${index === 0 ? 100_000 : 1}`)], { id: `held${index}`, symbol })
    const body = { writeId: `w${index}`, series: 's', ts: index + 1, holding, changed: [] }
    await services.call(`${OPERATIONS_ROUTES.review}/holdings/${holding.id}`, { method: 'PUT', token, body })
  }
  for (const symbol of ['600519.SH', '000001.SZ', '300022.SZ']) {
    await services.call(OPERATIONS_ROUTES.watchlist, {
      token,
      body: { symbol, stockName: symbol, stockMarket: 'SH', stockType: 'stock' },
    })
  }
  const tell = async (text: string) => (await member.answer(question({ question: text }))).answer.interpretation
  expect({
    worst: (await tell('Which of my holdings is the worst?')).split('\n')[2],
    risen: await tell('Which stocks in my watchlist are up more than 1% today?'),
    none: await tell('自选里今天跌超过9%的有哪些'),
    between: await tell('自选里涨幅在1%到2%之间的'),
    unread: await tell('My watchlist: anything below -1%?'),
    atLimit: await tell('Which of my stocks are limit up?'),
    unlisted: await tell('Is Tesla in my watchlist?'),
    patterns: await tell('Which patterns do my stocks show?'),
    compared: await tell('Compare my stocks with the S&P'),
    notHeld: await tell('我买特斯拉赚了多少'),
  }).toEqual({
    worst: expect.stringMatching(/^- Lanchuan Spirits: 100 at 100000, now 2041\.71, /),
    risen: expect.stringMatching(/^In your watchlist, "Change > 1%" holds for 1: Lanchuan Spirits \+1\.56% \[ref-1\]/),
    none: expect.stringMatching(/ holds for none \[ref-1\]/),
    between: expect.stringMatching(/ holds for 1: Lanchuan Spirits \+1\.56%/),
    unread: expect.stringMatching(/\n\nNot taken into account: -1%\.\n\n\[\[block:b1\]\]$/),
    atLimit: expect.stringMatching(/^In your watchlist, "Limit up" holds for [^]*$/),
    patterns: 'It is not clear which instrument this is about.',
    compared: expect.stringMatching(/^Of your watchlist, [^]*Not taken into account: S&P\.\n/),
    unlisted: expect.stringMatching(/Not taken into account: Tesla\.\n/),
    notHeld: expect.stringMatching(/(?:没有考虑：|Not taken into account: )特斯拉[。.]$/),
  })
})

test("the user's holdings are told with their profit at the present price, and the plan as it was written", async () => {
  const member = new AgentClient(services, await services.register())
  let writes = 0
  const put = (path: string, body: object) =>
    services.call(OPERATIONS_ROUTES.review + path, {
      method: 'PUT',
      token: member.token,
      body: { writeId: `w${++writes}`, series: `s${writes}`, ts: writes, ...body },
    })
  const holding = holdingOf([entry('buy 100 @2000')], { id: 'held' })
  await put('/holdings/held', { holding, changed: [] })
  for (const id of ['a', 'b', 'c', 'd', 'e']) {
    const sold = holdingOf([entry('buy 100 @10'), entry('sell 100 @11')], { id, symbol: '600526.SH' })
    await put(`/holdings/${id}`, { holding: sold, changed: [] })
  }
  const planned = {
    id: 'p',
    symbol: '600519.SH',
    name: '岚川酒业',
    market: 'SH',
    stance: 'core',
    order: 0,
    updatedAt: 1,
  }
  const [watched] = normalizeWatchItems([planned])
  const battlePlanItems = [{ ...planned, priceLevel: '2000' }]
  const workflow = { ...EMPTY_REVIEW_WORKFLOW, watchItems: [watched], battlePlanItems }
  await put('/days/2026-03-06/workflow', { workflow, changed: [`watchItems/${watched!.id}`, 'battlePlanItems/p'] })
  const tell = async (text: string) => (await member.answer(question({ question: text }))).answer.interpretation
  expect({
    holdings: await tell('How are my stocks doing?'),
    inChinese: await tell('我的股票怎么样？'),
    day: await tell('How much did I make or lose today?'),
    named: await tell("What's my average cost for 600519?"),
    other: await tell('How many bitcoin do I own?'),
    worth: await tell('How much are my holdings worth in total?'),
    plan: await tell("What's my plan for tomorrow?"),
    news: await tell('Any news on my stocks?'),
  }).toEqual({
    holdings: expect.stringMatching(
      /Lanchuan Spirits: 100 at 2000, now 2041\.71, \+4171\.00 CNY \(\+2\.09%\) \[ref-1\]$/,
    ),
    inChinese: expect.stringMatching(/^Your ledger holds 1:/),
    worth: expect.stringMatching(/^What you hold is worth 204171 CNY in total\. Profit: \+4171\.00 CNY\.\n/),
    named: expect.stringMatching(/^- Lanchuan Spirits: 100 at 2000/),
    other: expect.stringMatching(/^Your ledger does not hold Bitcoin\.\n\nYour ledger holds 1:/),
    // From the close before, at 2010.31.
    day: 'Your holdings on 2026-03-06: +3140.00 CNY.\n\n- Lanchuan Spirits +3140.00 CNY',
    plan: expect.stringMatching(/^The plan from the review of 2026-03-06:\n\n- 岚川酒业 600519\.SH · Core · 2000$/),
    news: expect.stringMatching(/^Lanchuan Spirits · [^·]+$/),
  })
})
