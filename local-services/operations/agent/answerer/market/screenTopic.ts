// Which stocks of a market meet some conditions: those that came with the question, or a ready-made list.
import { SCREEN_TEMPLATES, templatesOf } from '#local-services/operations/agent/screener/templates.ts'
import { marketOfChart } from '#local-services/operations/agent/tools/market/readMarketOverview.ts'
import { fillText, type Texts } from '#local-services/operations/api/languages.ts'
import { sayingOf } from '#local-services/operations/canvases/sentences/vocabulary.ts'
import type { ScreenMarket } from '#packages/core/screen/ScreenSpec.ts'
import { datesInQuestion } from '#local-services/operations/agent/answerer/question/dates/datesInQuestion.ts'
import {
  marketNamedIn,
  withoutMarketName,
} from '#local-services/operations/agent/answerer/question/names/namedMarkets.ts'
import { searchStocks, tellFound, writeLeftOut } from './searchStocks.ts'
import { ASKING } from './spokenConditions.ts'
import { readStockConditions, withoutAsking } from './stockConditions.ts'
import type { Topic } from '#local-services/operations/agent/answerer/Topic.ts'
import { anyWordOf } from '#local-services/operations/agent/answerer/question/words.ts'

/**
 * Answers a question about which stocks of a market meet some conditions. The question is tried
 * first as a ready-made template, which must account for all of its wording, then as free
 * conditions handed to searchStocks. If neither gives a search, the reader is told what stood in
 * the way, such as an earlier date, a ranking or unread words. Except for an earlier date, the
 * market's templates are then offered as follow-ups. The patterns for stocks and rankings work on
 * the question's text alone and need no market data.
 */
const CHOOSE: Texts = {
  'zh-CN': '可以按这些条件查找，也可以在「条件选股」中自己设置。',
  'zh-TW': '可以按這些條件尋找，也可以在「條件選股」中自己設定。',
  en: 'Choose one of these searches, or set your own conditions under "Screen stocks".',
  ja: '次の条件から選ぶか、「条件で銘柄を探す」で自分の条件を設定できます。',
  ko: "다음 조건 중에서 고르거나 '조건으로 종목 검색'에서 직접 설정하세요.",
}

/** Today's figures are searched, and those of another day would need another search. */
const TODAY_ONLY: Texts = {
  'zh-CN': '选股只看最新一个交易日的数据，涨跌幅还可以看近 5、20 或 60 日，例如「5日涨幅超过10%的股票」。',
  'zh-TW': '選股只看最新一個交易日的資料，漲跌幅還可以看近 5、20 或 60 日，例如「5日漲幅超過10%的股票」。',
  en: 'Stocks are searched by the figures of the latest trading day, and by their change over 5, 20 or 60 days: "stocks with a 5-day change above 10%".',
  ja: '銘柄は直近取引日の数値で検索します。騰落率は5日・20日・60日も使えます。例：「5日騰落率10%以上の銘柄」',
  ko: "종목은 최근 거래일의 수치로 검색합니다. 등락률은 5일, 20일, 60일도 됩니다. 예: '5일 등락률 10% 이상 종목'",
}

/**
 * The label of a template in the reader's language fills {label}, which gives one follow-up for
 * each template of the market.
 */
const ASK: Texts = {
  'zh-CN': '选股：{label}',
  'zh-TW': '選股：{label}',
  en: 'Find stocks: {label}',
  ja: '銘柄検索：{label}',
  ko: '종목 검색: {label}',
}

/**
 * Built once on loading and looked up by id, so templatesOf may only return templates that are in
 * SCREEN_TEMPLATES. A regular expression here needs the g flag, since replaceAll throws without
 * it.
 */
const templateWords = new Map(SCREEN_TEMPLATES.map(({ id, label, words }) => [id, anyWordOf(label, words)]))

/** A ready search answers a question that says nothing else: "哪些小市值股票下跌了" asks for no risers. */
function readySearchIn(question: string, market: ScreenMarket): ReturnType<typeof templatesOf>[number] | undefined {
  const asked = withoutMarketName(question)
  // The first template that fits wins, so the order of templatesOf decides between two that would
  // both fit.
  return templatesOf(market).find(({ id }) => {
    // A space takes the place of the words, so that the text on either side doesn't join into a
    // new word.
    const rest = asked.replaceAll(templateWords.get(id)!, ' ')
    // Without the first check, a question made only of asking words would fit the first template.
    return rest !== asked && sayingOf(rest.replaceAll(ASKING, ' ')) === ''
  })
}

/** Not "my stocks", which has a topic of its own. */
export const STOCKS =
  /(?:哪些|哪几|什么|找|选|有)[^，。？]*(?<!这[只档家]股?)(?:股|票|公司)|最[高低大小多少]的?是?哪[只档支家]|股票?(?:有哪些|有什么|推荐)|股[里中]|的有哪些|(?:创业板|科创板|北交所|主板).*[涨跌]|的(?:前?[\d一二两三四五六七八九十百]+[只档支家])?(?:股票|个股|票|公司)|的[^，。]{1,5}股[？?\s]*$|[^这个只档]股[^，。？]{2,6}最[高低大小多]的?[？?\s]*$|\b(?:stocks|shares|companies|(?:which|what) (?:stock|share|company))\b|(?<!この|その)銘柄|(?<![이그] ?)종목/i

/**
 * These parts are spliced into RANKING, and each is a group so that its alternatives stay inside
 * it. The Japanese and Korean ones skip "this stock" and held stocks, and 株 doesn't count in 株価.
 */
const EXTREME_EN = '(?:highest|lowest|biggest|largest|smallest|most|least|fewest|best|worst|cheapest|fastest)'
const STOCKS_EN = '(?:stocks?|shares?|company|companies|firms?)'
const STOCKS_JA = '(?<!(?:この|保有|登録))(?:銘柄|会社|企業|株(?![価主数]))'
const STOCKS_KO = '(?<!(?:이|그|보유|관심) ?)(?:종목|회사|기업|주식)'
/** "哪家公司利润最高", "Which stock pays the highest dividend?", "市值排行榜" */
const RANKING = new RegExp(
  [
    '(?:哪[只档支]|哪家|(?:哪[个些]|什么)(?:上市)?(?:公司|企业|股|票)|股[里中]?哪个|谁[的家])[^，。]{1,10}(?:最[高低大小多少贵强]|第一)',
    '(?:最[高低大小多少贵]|最赚钱|第一|前[十二三五\\d]+[名位]?)的(?:上市)?(?:公司|企业|股票|个股|票)',
    '^(?!.*(?:板块|行业|概念|[涨跌]幅))[^，。]{2,8}(?:排行榜?|排名)\\W*$',
    String.raw`\b(?:(?:which|what|whose) ${STOCKS_EN}|${STOCKS_EN} (?:with|that)|who (?:has|pays|makes|earns))\b.*\b${EXTREME_EN}\b`,
    String.raw`\b${EXTREME_EN}(?: (?!the|this|of|did|has|for|price)[a-z/-]+){0,2} ${STOCKS_EN}\b|\branking\b`,
    `(?:どの|どこの)${STOCKS_JA}.*(?:一番|いちばん|最も|最[高低大小])|(?:一番|いちばん|最も).*どの${STOCKS_JA}`,
    String.raw`(?:一番|いちばん|最も|最[高低大小]).*${STOCKS_JA}(?:は|を|って|[\s？?]|$)|ランキング`,
    `(?:어느|어떤|무슨) ?${STOCKS_KO}.*(?:가장|제일)|(?:가장|제일|1위).*${STOCKS_KO}|순위`,
  ].join('|'),
  'i',
)
/** Who owns or trades most is no company of a ranking. */
const HOLDERS =
  /持[股有仓]|股东|机构|席位|营业部|基金|\b(?:owns?|holds?|held|(?:share)?holders?|funds?)\b|株主|ファンド|주주|펀드/i
/**
 * "哪家公司股东最多" fits RANKING through 哪家 and 最多, but 股东 is in HOLDERS, so the result is false.
 */
export const ranksStocks = (question: string) => RANKING.test(question) && !HOLDERS.test(question)

const NO_RANKING: Texts = {
  'zh-CN': '股票不能按这一项排名。',
  'zh-TW': '股票不能按這一項排名。',
  en: "Stocks can't be ranked by this here.",
  ja: 'この項目で銘柄をランキングすることはできません。',
  ko: '이 항목으로는 종목 순위를 매길 수 없습니다.',
}

export const screenTopic: Topic = {
  example: {
    'zh-CN': '哪些小市值股票放量上涨？',
    'zh-TW': '哪些小市值股票放量上漲？',
    en: 'Which small companies rose on heavy volume?',
    ja: '小型株で出来高を伴って上昇したのは？',
    ko: '거래량이 늘며 오른 소형주는?',
  },
  async answerMarket(answering) {
    const { question, reading, details } = answering
    const { language, markets } = reading
    // Conditions such as "up for three days" have days of their own, and are told as they were understood.
    details.take('days', 'otherDays', 'timeframe', 'otherTimeframe', ...details.indicators)
    // A market named in the question goes before the one of the chart.
    const market = marketNamedIn(question) ?? marketOfChart(reading)
    const ready = readySearchIn(question, market)
    if (ready) return tellFound(answering, { ...ready.spec, unmatched: [] })
    // False comes back before anything is written, so the fallback below starts with an empty
    // answer.
    if (await searchStocks(answering, market)) return
    const asked = withoutMarketName(question)
    const said = withoutAsking(asked)
    // searchStocks also turns down conditions that it could read, so they are read again for what
    // was left over. If nothing can be read, the whole question without its asking words counts as
    // left over, or nothing if no words remain.
    const { unmatched } = readStockConditions(asked, { market, language }) ?? {
      unmatched: sayingOf(said) ? [said] : [],
    }
    const { day } = markets.catalogue
    // Only the leftovers are looked through, so days that belong to an understood condition aren't
    // taken for a date.
    const dates = datesInQuestion(unmatched.join('\n'), day)
    // A range that begins on the latest day of the catalogue passes, and one that begins a day
    // earlier ends here without follow-ups.
    if (dates && dates.from < day) return answering.say(TODAY_ONLY)
    if (ranksStocks(question)) answering.write(`${NO_RANKING[language]}\n`)
    else if (unmatched.length > 0) writeLeftOut(answering, unmatched)
    answering.say(CHOOSE)
    answering.followUps = templatesOf(market).map(({ label }) => fillText(ASK[language], { label: label[language] }))
  },
}
