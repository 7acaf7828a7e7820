/*
 * Tests `compileSentence` in two ways. Most tables pair a sentence with its expected tree, which
 * `write` turns into a short line of text so that a row stays readable, and with the clauses that
 * must be told as not understood. The last table instead runs sentences through `judgeTree` by way
 * of `find`, on one day of the test market, and compares the stocks found. The rows of `READ`
 * serve twice: once as they stand, and once with a strange word put before them.
 */
import { expect, test } from 'vitest'
import { market } from '#local-services/data/dataService.testing.ts'
import { LANGUAGES } from '#local-services/operations/api/languages.ts'
import { CanvasDay } from '#local-services/operations/canvases/filter/CanvasDay.ts'
import { judgeTree } from '#local-services/operations/canvases/filter/filterStocks.ts'
import { HOLDS } from '#local-services/operations/canvases/filter/verdicts.ts'
import type { ConditionNode } from '#packages/core/canvas/conditions.ts'
import { isGroup } from '#packages/core/canvas/conditionTree.ts'
import { dayOfDateKey } from '#packages/core/markets/zones/days.ts'
import { compileSentence } from './compileSentence.ts'

/** Such as "all(turnoverRate gt 3, price gt ma(20))". */
function write(node: ConditionNode): string {
  // Groups are written from the inside out, and an empty root comes out as "all()", which the
  // tables use for a sentence without any condition.
  if (isGroup(node)) return `${node.op}(${node.children.map(write).join(', ')})`
  const { field, op, value, range, rhs, rank } = node
  // Arguments appear only where a field has some: "ma(20)" but "pe".
  const name = (ref: { id: string; args: number[] }) => ref.id + (ref.args.length > 0 ? `(${ref.args.join()})` : '')
  // A factor of 1 is left out, so "selfAvg(5)*2" shows a scale and "selfAvg(20)" has none.
  const scale = rhs && rhs.scale !== 1 ? `*${rhs.scale}` : ''
  // The other side is either a field or the field's own average, written by its mode and its days.
  // Neither `offset` nor `seq` is written, so the tables don't check them.
  const side = rhs ? (rhs.field ? name(rhs.field) : `${rhs.mode}(${rhs.n})`) + scale : ''
  // A count is written as "rank 20", or "rank last 10" from the other end, and a percentile as
  // "rank 90%".
  const place = rank ? `rank ${rank.isLast ? 'last ' : ''}${rank.top ?? `${rank.pct}%`}` : ''
  // The first of these that isn't empty is written: the other side, the place, the range, the
  // value. Several names are joined by "+". A condition without operands, such as "isHeld isTrue",
  // would end in a blank, which `trim` removes.
  return [name(field), op, side || place || range?.join('~') || [value ?? []].flat().join('+')].join(' ').trim()
}

/**
 * The expected figures are in the field's own unit, not the one typed. Market value counts in 亿,
 * so 5000万 is 0.5, 1.5万亿 is 15000 and 100 billion is 1000. Volume counts in lots of 100 shares, so
 * 100万股 is 10000. A fall turns into a negative change with the comparison turned round: 跌幅超过3% is
 * "lt -3". The first 10% by gain is "gte rank 90%", and by fall "lte rank 10%". A new row must
 * also hold up in the test that puts a strange word before it.
 */
const READ: [sentence: string, tree: string][] = [
  ['换手率大于3%且收盘价高于20日均线', 'all(turnoverRate gt 3, price gt ma(20))'],
  ['turnover rate above 3 % and close above its 20-day average', 'all(turnoverRate gt 3, price gt ma(20))'],
  ['換手率 3% 以上，收盤價高於 20 日均線', 'all(turnoverRate gte 3, price gt ma(20))'],
  ['站上60日均线', 'all(price gt ma(60))'],
  ['总市值在100亿到500亿之间', 'all(marketValue between 100~500)'],
  ['市值小于5000万', 'all(marketValue lt 0.5)'],
  ['市值超过1.5万亿', 'all(marketValue gt 15000)'],
  ['market cap over 100 billion', 'all(marketValue gt 1000)'],
  ['跌幅超过3%，近20日跌幅10%以上', 'all(pctChg lt -3, pctChgDays(20) lte -10)'],
  ['涨跌幅大于3%', 'all(pctChg gt 3)'],
  ['浮亏超过5%', 'all(holdingProfit lt -5)'],
  ['turnover above 500M', 'all(turnover gt 5)'],
  ['volume at least twice its 5-day average', 'all(volume gte selfAvg(5)*2)'],
  ['最近3天有涨停', 'all(limitUpEvent withinPast 3)'],
  ['漲停板塊的銀行股', 'all(limitState stateIn up, industry in 银行)'],
  ['连涨3天以上', 'all(risingDays gte 3)'],
  ['回転率3%以上、20日移動平均の上', 'all(turnoverRate gte 3, price gt ma(20))'],
  ['涨幅3-5%', 'all(pctChg between 3~5)'],
  ['turnover rate between 3% and 5 % and P/E below 20', 'all(turnoverRate between 3~5, pe lt 20)'],
  ['市盈率不超过20或者市净率低于1', 'any(pe lte 20, pb lt 1)'],
  ['半导体行业，且涨停或者连板天数至少2', 'all(industry in 半导体, any(limitState stateIn up, limitUpDays gte 2))'],
  ['排除ST，不要亏损的公司', 'all(isSpecialTreatment isFalse, isLosingMoney isFalse)'],
  ['不是跌停', 'all(not(limitState stateIn down))'],
  ['近10日内上过龙虎榜', 'all(dragonTiger withinPast 10)'],
  ['未来20个交易日解禁', 'all(unlock withinNext 20)'],
  ['MACD 金叉', 'all(macdDif crossUp macdDea(12,26,9))'.replace('macdDif', 'macdDif(12,26,9)')],
  ['RSI上穿50', 'all(rsi(14) crossUp 50)'],
  ['成交量大于5日均量的2倍', 'all(volume gt selfAvg(5)*2)'],
  ['volume above 2 times its 5-day average', 'all(volume gt selfAvg(5)*2)'],
  ['换手率高于20日均线', 'all(turnoverRate gt selfAvg(20))'],
  ['换手率大于3% 量比大于2', 'all(turnoverRate gt 3, volumeRatio gt 2)'],
  ['换手率大于3%的半导体股票', 'all(turnoverRate gt 3, industry in 半导体)'],
  ['创业板的半导体股票', 'all(board in chinext, industry in 半导体)'],
  ['换手率排名前20', 'all(turnoverRate lte rank 20)'],
  ['20日涨幅前10%', 'all(pctChgDays(20) gte rank 90%)'],
  ['持仓盈亏低于-5%', 'all(holdingProfit lt -5)'],
  ['人工智能概念的股票', 'all(concept containsAny 人工智能)'],
  ['名称包含“银行”', 'all(name keywordAny 银行)'],
  ['排除ST、银行，涨停', 'all(isSpecialTreatment isFalse, industry notIn 银行, limitState stateIn up)'],
  ['近5日没有涨停，不仅ST', 'all(not(limitUpEvent withinPast 5), isSpecialTreatment isTrue)'],
  ['半导体不是银行', 'all(industry in 半导体, industry notIn 银行)'],
  ['换手率大于3%没有涨停', 'all(turnoverRate gt 3, not(limitState stateIn up))'],
  ['银行或半导体，涨幅大于3%', 'all(industry in 银行+半导体, pctChg gt 3)'],
  ['非ST，换手率大于5%或量比大于2', 'all(isSpecialTreatment isFalse, any(turnoverRate gt 5, volumeRatio gt 2))'],
  ['（换手率大于5%或量比大于2）且非ST', 'all(any(turnoverRate gt 5, volumeRatio gt 2), isSpecialTreatment isFalse)'],
  ['市值大于或等于100亿，市盈率20或以下', 'all(marketValue gte 100, pe lte 20)'],
  ['创业板、科创板，换手率大于5%', 'all(board in chinext+star, turnoverRate gt 5)'],
  ['股价大于10元，小于20元', 'all(price gt 10, price lt 20)'],
  ['RSI小于30或大于70', 'any(rsi(14) lt 30, rsi(14) gt 70)'],
  ['市盈率大于0小于20', 'all(pe gt 0, pe lt 20)'],
  ['涨超7%，近三日跌超五个点', 'all(pctChg gt 7, pctChgDays(3) lt -5)'],
  ['rose more than 7%', 'all(pctChg gt 7)'],
  ['成交量超过100万股', 'all(volume gt 10000)'],
  ['Turnover above 10%', 'all(turnoverRate gt 10)'],
  ['market cap between 5 and 20 billion', 'all(marketValue between 50~200)'],
  ['市值1-2万亿，成交额500-1000万', 'all(marketValue between 10000~20000, turnover between 0.05~0.1)'],
  ['市值别超过两百亿', 'all(marketValue lte 200)'],
  ['低开超过2%，净流出超过1亿', 'all(auctionGap lt -2, netInflow lt -1)'],
  ['주가 10위안 미만', 'all(price lt 10)'],
  ['距一年高点不超过10%', 'all(fromHigh gte -10)'],
  ['within 5% of their 52-week high', 'all(fromHigh gte -5)'],
  ['close below the 20-day MA', 'all(price lt ma(20))'],
  ['涨幅达到5%', 'all(pctChg gte 5)'],
  ['KDJ金叉，上涨', 'all(kdjK(9) crossUp kdjD(9), pctChg gt 0)'],
  ['跌幅前10%的银行股', 'all(pctChg lte rank 10%, industry in 银行)'],
  ['bank and semiconductor stocks', 'all(industry in 银行+半导体)'],
  ['跌幅前10，市值最小的20只', 'all(pctChg lte rank last 10, marketValue lte rank last 20)'],
  ['top 20 gainers', 'all(pctChg lte rank 20)'],
  ['30 < RSI < 50', 'all(rsi(14) gt 30, rsi(14) lt 50)'],
  ['5%<=涨幅<9%的银行股', 'all(pctChg gte 5, pctChg lt 9, industry in 银行)'],
  ['5 < market cap ≤ 20 billion', 'all(marketValue gt 50, marketValue lte 200)'],
  ['10 > 市盈率', 'all(pe lt 10)'],
  ['今日5%以上上がった、下がった', 'all(pctChg gte 5, pctChg lt 0)'],
  ['오늘 5% 이상 오른 종목', 'all(pctChg gte 5)'],
  ['RSI below 30 or above 70, turnover rate over 5%', 'all(any(rsi(14) lt 30, rsi(14) gt 70), turnoverRate gt 5)'],
  ['RSIが30以下または70以上', 'any(rsi(14) lte 30, rsi(14) gte 70)'],
  ['成交额大于10个亿，近5日累计跌幅超过10%', 'all(turnover gt 10, pctChgDays(5) lt -10)'],
  ['gained 10% in the last 5 days', 'all(pctChgDays(5) gte 10)'],
  ['換手率介於3%到8%之間', 'all(turnoverRate between 3~8)'],
  ['25日移動平均線を上回っている', 'all(price gt ma(25))'],
  ['20일 이동평균선 위에 있는 종목', 'all(price gt ma(20))'],
  ['不含ST', 'all(isSpecialTreatment isFalse)'],
  ['不含银行', 'all(industry notIn 银行)'],
  ['不含科创板', 'all(board notIn star)'],
  ['连续上涨超过3天', 'all(risingDays gt 3)'],
  ['连续上涨3天以上', 'all(risingDays gte 3)'],
  ['競價漲幅大於3%', 'all(auctionGap gt 3)'],
  ['我的持仓', 'all(isHeld isTrue)'],
  ['我的自选', 'all(isWatched isTrue)'],
  ['my watchlist', 'all(isWatched isTrue)'],
  ['持仓中亏损的股票', 'all(holdingProfit lt 0)'],
  ['名称中包含银行', 'all(name keywordAny 银行)'],
  ['距止损不到3%', 'all(toStop lt 3)'],
  ['离目标价5%以内', 'all(toTarget lte 5)'],
  ['行业为银行', 'all(industry in 银行)'],
  ['处于20日均线上方', 'all(price gt ma(20))'],
  ['单日涨幅超过5%', 'all(pctChg gt 5)'],
  ['即将分红', 'all(exDividend withinNext 1)'],
  ['upcoming dividend', 'all(exDividend withinNext 1)'],
  ['5日线>10日线>20日线', 'all(ma(5) gt ma(10), ma(10) gt ma(20))'],
  ['MA5>MA10>MA20>MA60', 'all(ma(5) gt ma(10), ma(10) gt ma(20), ma(20) gt ma(60))'],
  ['5日均线大于10日均线大于20日均线', 'all(ma(5) gt ma(10), ma(10) gt ma(20))'],
  ['涨幅前十', 'all(pctChg lte rank 10)'],
  ['持倉，漲幅最大的20檔', 'all(isHeld isTrue, pctChg lte rank 20)'],
  ['不看ST，把银行剔除', 'all(isSpecialTreatment isFalse, industry notIn 银行)'],
  ['自选里已经涨停的', 'all(isWatched isTrue, limitState stateIn up)'],
  ['涨幅要大于3%，仍在20日线上方', 'all(pctChg gt 3, price gt ma(20))'],
  ['名称里没有银行', 'all(not(name keywordAny 银行))'],
  ['成交额前一百', 'all(turnover lte rank 100)'],
  ['非ST股票，剔除亏损股票', 'all(isSpecialTreatment isFalse, isLosingMoney isFalse)'],
  ['银行业，今日上榜', 'all(industry in 银行, dragonTiger withinPast 1)'],
  ['站上5日线站上10日线站上20日线', 'all(price gt ma(5), price gt ma(10), price gt ma(20))'],
  ['20日线上方60日线上方', 'all(price gt ma(20), price gt ma(60))'],
  ['名称包含银行的股票', 'all(name keywordAny 银行)'],
  ['主力资金净流入超过5000万，未来10天除权息', 'all(mainNetInflow gt 0.5, exDividend withinNext 10)'],
]

// The empty `unmatched` matters as much as the tree: a row fails when a clause is told as not
// understood, even if the other conditions are right.
test.each(READ)('%s', (sentence, expected) => {
  const { root, unmatched } = compileSentence(sentence)
  expect({ tree: write(root), unmatched }).toEqual({ tree: expected, unmatched: [] })
})

// A sentence is read in simplified characters, but a word to be looked for in names is shown to
// the user. So 銀行 has to come back in the script it was typed in, in the condition as well as in
// `unmatched`.
test('Chinese is read in both scripts, and what is told back has the characters that were typed', () => {
  const { root, unmatched } = compileSentence('名稱包含銀行，而且管理層可靠')
  expect({ tree: write(root), unmatched }).toEqual({ tree: 'all(name keywordAny 銀行)', unmatched: ['管理層可靠'] })
})

test.each([
  ['半導体銘柄', 'all(industry in 半导体)'],
  ['時価総額上位20銘柄', 'all(marketValue lte rank 20)'],
  ['3日連続上昇', 'all(risingDays gte 3)'],
])('%s is read by whoever writes Japanese', (sentence, expected) => {
  // Only here is the language passed along; the other tests leave it out and so have the sentence
  // read without that hint.
  const { root, unmatched } = compileSentence(sentence, 'ja')
  expect({ tree: write(root), unmatched }).toEqual({ tree: expected, unmatched: [] })
})

// A strange word could change the meaning of the clause it touches, so that clause must be given
// up as a whole, while the clauses behind it are read as if it had never been there.
test.each(['靠谱', 'lucky ', '上个月', 'last month ', '周', '月', '年'])(
  'a clause with "%s" beside it is told as it was typed, and asks for nothing',
  (stranger) => {
    for (const [sentence] of READ) {
      const changed = stranger + sentence
      const { root, unmatched } = compileSentence(changed)
      // Were nothing lost, the empty default would not start with the strange word, and `isTyped`
      // would be false.
      const [lost = ''] = unmatched
      // Cutting the lost clauses out of the text leaves what should have been understood, and its
      // tree is the expected one. This works only when `unmatched` holds the clauses exactly as
      // typed, since `replace` would find nothing otherwise.
      const rest = compileSentence(unmatched.reduce((text, clause) => text.replace(clause, ''), changed))
      // All rows run within one test, so `changed` stands on both sides only to name the sentence
      // in a failure.
      expect({
        changed,
        isTyped: changed.startsWith(lost) && lost.startsWith(stranger.trim()),
        tree: write(root),
      }).toEqual({
        changed,
        isTyped: true,
        tree: write(rest.root),
      })
    }
  },
)

/** What a number is worth in a field of each kind, by its unit. Where none is given, the clause is refused. */
const WORTH: Record<string, Record<string, number>> = {
  换手率: { '': 5, '%': 5, 个点: 5 },
  市值: { '': 5, 亿: 5, 元: 5e-8, 万元: 0.0005, ' billion': 50 },
  股价: { '': 5, 亿: 5e8, 元: 5, 万元: 5e4, ' billion': 5e9 },
  成交量: { '': 5, 亿: 5e8, 手: 5, 股: 0.05, 万股: 500, ' billion': 5e9 },
  市盈率: { '': 5, 倍: 5 },
  连涨天数: { '': 5, 天: 5 },
  RSI: { '': 5 },
}
/**
 * Every unit of any field is tried on every field, so each one also meets units that belong to
 * others.
 */
const UNITS = [...new Set(Object.values(WORTH).flatMap((units) => Object.keys(units)))]

test.each(Object.entries(WORTH))('%s has its own units', (field, worth) => {
  // 市值大于5万元, for instance, gives 5 × 10,000 / 100,000,000 = 0.0005, and 成交量大于5万股 gives 50,000 /
  // 100 = 500.
  const read = UNITS.map((unit) => [unit, compileSentence(`${field}大于5${unit}`).root.children] as const)
  // A refused clause leaves no children, so its unit is missing from the result. Comparing with
  // `worth` therefore checks both the figures and the refusals: 市盈率大于5亿 must yield no condition at
  // all.
  const values = read.flatMap(([unit, [leaf]]) => (leaf && !isGroup(leaf) ? [[unit, leaf.value]] : []))
  expect(Object.fromEntries(values)).toEqual(worth)
})

// The placeholders of all languages must lead to the same tree, so a new wording in one of the
// locale files has to remain readable.
test.each(LANGUAGES)('the example that the page gives is read (%s)', async (language) => {
  const texts = (await import(`../../../../locales/aiCanvasEdit/filter/${language}.ts`)) as {
    default: { ask: { placeholder: string } }
  }
  const { root, unmatched } = compileSentence(texts.default.ask.placeholder)
  expect({ tree: write(root), unmatched }).toEqual({ tree: 'all(turnoverRate gt 3, price gt ma(20))', unmatched: [] })
})

// The third column lists the clauses told as not understood, as they were typed. A clause is
// normally refused whole, as in 昨天涨停, where reading only the second word would ask about another
// day. Lists of names are the exception: 银行、量子芯片除外 keeps the exclusion of 银行 and tells only the
// unknown name, together with its "not". The empty sentence has neither conditions nor anything to
// tell.
test.each([
  ['换手率大于3%，而且管理层靠谱', 'all(turnoverRate gt 3)', ['管理层靠谱']],
  ['上市超过1年', 'all()', ['上市超过1年']],
  ['收盘价大于MA20和MA60', 'all()', ['收盘价大于MA20和MA60']],
  ['明天会涨的', 'all()', ['明天会涨的']],
  ['换手率很高', 'all()', ['换手率很高']],
  ['亏损超过5%的持仓', 'all()', ['亏损超过5%的持仓']],
  ['昨天涨停', 'all()', ['昨天涨停']],
  ['跌幅不到3%', 'all()', ['跌幅不到3%']],
  ['不要跌停的银行股', 'all()', ['不要跌停的银行股']],
  ['银行、量子芯片除外', 'all(industry notIn 银行)', ['量子芯片除外']],
  ['排除量子芯片、银行', 'all(industry notIn 银行)', ['排除量子芯片']],
  ['除去银行的半导体', 'all()', ['除去银行的半导体']],
  ['不是没有涨停', 'all()', ['不是没有涨停']],
  ['turnover rate above 3% with good old news', 'all()', ['turnover rate above 3% with good old news']],
  ['周涨幅超过5%', 'all()', ['周涨幅超过5%']],
  ['三天前涨停', 'all()', ['三天前涨停']],
  ['跌破20日线和60日线', 'all()', ['跌破20日线和60日线']],
  ['我的股票', 'all()', ['我的股票']],
  ['my shares', 'all()', ['my shares']],
  ['成交额前三天', 'all()', ['成交额前三天']],
  ['有分红的股票', 'all()', ['有分红的股票']],
  ['股价站上所有均线', 'all()', ['股价站上所有均线']],
  [
    'stocks under $20 with volume over 2 million shares',
    'all()',
    ['stocks under $20 with volume over 2 million shares'],
  ],
  ['', 'all()', []],
])('what no field matches in "%s" is told', (sentence, expected, missing) => {
  const { root, unmatched } = compileSentence(sentence)
  expect({ tree: write(root), unmatched }).toEqual({ tree: expected, unmatched: missing })
})

/**
 * The date is fixed and the day is shared by all sentences of the last table, so their results can
 * be compared stock by stock.
 */
const day = new CanvasDay(market, dayOfDateKey('2026-03-06'))
/**
 * Nothing is held or watched, which is enough because no sentence passed to `find` asks for
 * holdings or a watchlist.
 */
const member = {
  held: new Map(),
  watched: new Set<string>(),
  entries: [],
  unknownHoldings: 0,
  hiddenHoldings: 0,
  counted: [],
}

/** The stocks that a sentence finds. Without a condition it finds none, and says so. */
async function find(sentence: string): Promise<number[]> {
  const { root, unmatched } = compileSentence(sentence)
  // Finding no stock must not hide a sentence that was silently ignored: without conditions,
  // something has to be told.
  if (root.children.length === 0) expect(unmatched).not.toEqual([])
  // An empty root isn't judged at all, and the missing verdicts count below as no stocks.
  const verdicts =
    root.children.length > 0 ? await judgeTree(root, { owner: 'ann', day, member, entering: [] }) : undefined
  // The position of a verdict stands for the stock. Any verdict other than `HOLDS` counts as not
  // found.
  return [...(verdicts ?? [])].flatMap((verdict, index) => (verdict === HOLDS ? [index] : []))
}

// The first phrase of each row is the plain statement, and all others deny it in various wordings
// and languages. Only an overlap is checked, not that both together cover the market, because a
// stock without a value fulfils neither side. A denial may also be refused, in which case `find`
// returns nothing and makes sure that this is told.
test.each([
  ['近5日涨停', '近5日没有涨停', '近5日未涨停', '近5日涨停的除外'],
  ['涨停或跌停', '没有涨停或跌停', '不是涨停、跌停', 'not at the limit up or at the limit down'],
  ['名称包含银行', '名称不包含银行', 'name does not contain 银行', "name doesn't contain 银行"],
  ['银行或者半导体', '排除银行、半导体', '不要银行和半导体', '除了银行、半导体以外', '银行、半导体を除く'],
  [
    '半导体行业',
    '行业不是半导体',
    '非半导体',
    'industry is not 半导体',
    'all but 半导体',
    'anything but 半导体',
    '不包括半导体',
    'avoid 半导体',
    '半导体ではない',
    '半导体 아닌 종목',
  ],
  ['换手率大于3%', '换手率没有超过3%', '换手率不大于3%', 'turnover rate not above 3%', 'turnover rate isn’t above 3%'],
  ['收盘价高于20日均线', '没有站上20日均线', 'close is not above its 20-day average'],
  ['换手率在1%到3%之间', '换手率不在1%到3%之间', 'turnover rate not between 1% and 3%'],
  ['换手率大于1%的银行', '排除换手率大于1%的银行', '不是换手率大于1%的银行'],
  ['换手率排名前20', '换手率不是前20', '换手率最低的20只'],
  [
    '市盈率高于50',
    ...['淘汰', '回避', '规避', '屏蔽', '筛掉', '踢掉', '删掉', '扔掉', '别要'].map((not) => `${not}市盈率高于50的`),
    ...['leave out', 'filter out', 'throw out', 'get rid of', 'discard', 'omit', 'hide'].map(
      (not) => `${not} stocks with P/E above 50`,
    ),
    'PER 50 초과 빼고',
  ],
])('what "%s" finds, its negation leaves out', async (phrase, ...negations) => {
  const found = await find(phrase)
  // If the plain phrase found nothing, no denial could overlap with it and the row would prove
  // nothing.
  expect(found).not.toEqual([])
  // The overlap is kept under each wording, so a failure names the denial that let stocks through
  // and shows which ones.
  const both: Record<string, number[]> = {}
  for (const negation of negations) {
    const others = new Set(await find(negation))
    both[negation] = found.filter((index) => others.has(index))
  }
  expect(both).toEqual(Object.fromEntries(negations.map((negation) => [negation, []])))
})

test('of thousands of clauses the first hundred are read, and the others are told as not understood', () => {
  // The repeated condition isn't merged, since only lists of names are joined, so each clause that
  // is read adds one child.
  const { root, unmatched } = compileSentence('股价大于1元,'.repeat(400))
  // The unread clauses don't all have an entry of their own: the first 100 do, and the remaining
  // 200 are joined by wide commas into one. Joining everything and splitting it again counts the
  // clauses, 100 + 200 = 300, instead of the 101 entries.
  expect({ read: root.children.length, told: unmatched.join('，').split('，').length }).toEqual({
    read: 100,
    told: 300,
  })
})
