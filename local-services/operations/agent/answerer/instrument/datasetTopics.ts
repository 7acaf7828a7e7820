// Questions about figures that have no topic of their own: the tables of a share, and those of the economy.
import {
  MAX_ROWS_READ,
  type DatasetReading,
} from '#local-services/operations/agent/tools/datasets/readResearchDataset.ts'
import {
  RESEARCH_DATASETS,
  type ResearchDataset,
  type DatasetField,
  type ResearchDatasetName,
} from '#local-services/operations/agent/tools/datasets/researchDatasets.ts'
import {
  changeText,
  moneyText,
  nameIn,
  payoutText,
  percentText,
} from '#local-services/operations/agent/wording/figures.ts'
import { plainText } from '#local-services/operations/agent/wording/plainText.ts'
import { fillText, type Language, type Texts } from '#local-services/operations/api/languages.ts'
import { formatFixed, formatPlainNumber, withRealMinus } from '#packages/core/numbers/decimals.ts'
import { dayOfDate, dayOfDateKey, weekdayOfDay, type Day } from '#packages/core/markets/zones/days.ts'
import { MAINLAND } from '#local-services/market/days/MarketDays.ts'
import type { Answering } from '#local-services/operations/agent/answerer/Answering.ts'
import { tellUnreadable } from './instrumentTopics.ts'
import { toCompanies, toMainlandWith, withHistory } from '#local-services/operations/agent/answerer/suits.ts'
import { joinSentences } from './tellSummary.ts'
import type { Topic } from '#local-services/operations/agent/answerer/Topic.ts'
import type { QuestionDetails } from '#local-services/operations/agent/answerer/QuestionDetails.ts'
import { anyWordOf, countAskedIn, holdsAny } from '#local-services/operations/agent/answerer/question/words.ts'

const MAX_LINES = 5
/** The days of a month, or two years of months. */
const MAX_LINES_OF_DAYS = 24
/**
 * Matches 20260305 and 202603. The third group stays undefined for a month, and that is how the
 * code below tells a month from a day.
 */
const DATE_OR_MONTH = /^(\d{4})(\d\d)(\d\d)?$/
const QUARTER = /^(\d{4})Q([1-4])$/

/**
 * Keys are the tables, values the words that ask for them. tellTables goes through the keys as
 * they are written, so their order is also the order of the tables in an answer.
 */
type Words = Partial<Record<ResearchDatasetName, Texts>>

/**
 * Alternatives are parted by "|", and some carry pattern marks, as in payouts?, so a literal
 * question mark or dot can't be added as it is. A question may ask for several tables at once:
 * "dividend yield" stands under daily_basic and "dividend" under dividend.
 */
const SHARE_WORDS: Words = {
  daily_basic: {
    'zh-CN':
      '市赢率|市销率|换手|破净|值多少钱|值几个亿|总值|低估|高估|买贵|贵吗|贵了|更贵|谁贵|哪个贵|市盈|估值|市盈率|市净率|市值|股息率|换手率|贵不贵|便宜',
    'zh-TW': '太贵|本益比|股价净值比|殖利率|周转率',
    en: 'multiple|multiples|book value|price to sales|price to earnings|whole company worth|company worth|overpriced|overpaying|good value|pricey|capitalisation|capitalization|trillion|billions of cap|changed hands|float turnover|times earnings|valuation|p/e|p/b|pe|pb|pe ratio|price to book|market cap|market value|dividend yield|turnover rate|expensive|how big is|cheap|cheaper|overvalued|undervalued',
    ja: 'PER|PBR|会社の価値|何倍|割高|バリュエーション|時価総額|配当利回り|割安|回転率',
    ko: 'PER|PBR|시총|비싼|밸류|밸류에이션|시가총액|배당수익률|회전율|고평가|저평가',
  },
  moneyflow: {
    'zh-CN': '主力|大资金|散户|净流|资金单子|流入|流出|净流入|净流出|资金流|主力资金|主力在|主力买|主力卖|主力流|大单',
    'zh-TW': '资金是流|外资今天|买超|卖超',
    en: 'smart money|inflow|outflow|flows|small orders|money flowing|main money|money flow|money flows|fund flow|net inflow|large orders|big orders|big money',
    ja: '大口|純流入|資金は|資金フロー|資金の流れ',
    ko: '큰손|순유입|대량 주문|외국인들? 오늘|자금 흐름|자금흐름',
  },
  margin_detail: {
    'zh-CN': '做空|沽空|融资|融券|两融',
    'zh-TW': '放空|借券',
    en: 'leverage|shorted|sold short|short sellers|shorting|shares short|lending balance|margin buying|margin financing|margin trading|margin balance|bought on margin|short selling|short interest',
    ja: '信用倍率|信用買い残|信用取引|信用残|空売り',
    ko: '신용잔고|빌려서|신용거래|공매도',
  },
  block_trade: {
    'zh-CN': '大宗|大宗交易',
    'zh-TW': '钜额|钜额交易',
    en: 'off-exchange deals|last block|block trade|block trades|block deals',
    ja: 'ブロック取引',
    ko: '대량매매|블록딜',
  },
  dividend: {
    'zh-CN':
      '派多少|派几|每股派|股息|吃息|除权|登记日|送股|转增|分过?几?次?红|分多少红|分几次红|分几回红|分多少钱|每股分|分红|派息|除息',
    'zh-TW': '配息|配了|这次配|股利',
    en: 'yield|divi|divvy|ex div|ex-div|record date|payouts?|altria pay|dividend|dividends',
    ja: '配当|権利落ち|利回り|権利日|配当金|1株配当',
    ko: '배당|배당금',
  },
  top10_holders: {
    'zh-CN':
      '谁持有|谁在持有|持股|持有多少股|拿着|重仓|国家队|养老金|汇金|香港中央结算|还持有|背后老板|大基金|股东|大股东|机构持|基金持',
    'zh-TW': '持股几成|外资持股|法人持',
    en: 'held by institutions|holding this|hedge funds|founder own|biggest owner|holds most|shareholder|shareholders|holders|who owns|who holds|institutional|institutions hold|institutions own|funds hold|funds own|funds that hold|funds that own',
    ja: 'ファンドは|持ってる|株主|機関投資家',
    ko: '들고 ?있|갖고 ?있|국민연금|주주|기관 보유|기관투자자',
  },
  stk_holdertrade: {
    'zh-CN': '高管|内部人|董事长|实控人|套现|增持|减持',
    'zh-TW': '董监事|申报转让',
    en: 'ceo|founder sell|executives|directors|bosses|chairman|insider|insiders',
    ja: '役員|インサイダー|大株主の売買',
    ko: '임원|내부자|지분 변동',
  },
  share_float: {
    'zh-CN': '定增|能卖|解禁|限售',
    'zh-TW': '解禁|限售',
    en: 'unlock|unlocks|locked up|lock-up|lock-ups|lockup|restricted shares',
    ja: 'ロックアップ',
    ko: '락업|보호예수',
  },
}

/**
 * tellTables compares this very object by identity to decide whether to look for coming releases.
 * A copy, or a merge with other words, would end that step without any error.
 */
const MARKET_WORDS: Words = {
  moneyflow_hsgt: {
    'zh-CN': '北上|陆股通|外资|老外|聪明钱|聪明资金|北水|北向|沪股通|深股通',
    'zh-TW': '',
    en: 'stock connect|shanghai connect|foreign|foreigners|foreign investors|overseas investors|north money|northbound',
    ja: '海外投資家|外国人|海外勢|北向き|外資',
    ko: '외국인|북향|후강퉁|선강퉁',
  },
  cn_gdp: {
    'zh-CN': '经济增长|经济增速|增长几个点|经济基本面|第三产业|GDP|国内生产总值',
    'zh-TW': '经济成长|国内生产毛额',
    en: 'economy growing|economy grow|growth above|how much did it grow|gdp|economic growth',
    ja: '成長率|経済は減速|GDP|国内総生産',
    ko: '성장률|경제가 얼마나|GDP|국내총생산',
  },
  cn_cpi: {
    'zh-CN': '物价|通缩|通货膨胀|CPI|通胀',
    'zh-TW': '通膨',
    en: 'consumer prices|deflation|prices are up|cpi|inflation',
    ja: '物価|デフレ|CPI|インフレ',
    ko: '물가|디플레|CPI|인플레이션',
  },
  cn_schedule: {
    'zh-CN': '经济日历|经济数据',
    'zh-TW': '经济行事历',
    en: 'economic calendar|economic data',
    ja: '経済カレンダー|経済指標',
    ko: '경제 일정|경제 지표',
  },
}

const LEAD: Texts = {
  'zh-CN': '{name}{label}{ref}：',
  'zh-TW': '{name}{label}{ref}：',
  en: '{name}{label} {ref}:',
  ja: '{name}{label}{ref}：',
  ko: '{name}{label} {ref}:',
}

/** Whether a text names one of the tables of a share. */
export function namesTable(text: string): boolean {
  return Object.values(SHARE_WORDS).some((words) => holdsAny(text, anyWordOf(words)))
}

export const shareTablesTopic: Topic = {
  suits: (instrument, asker) => toCompanies(instrument) && withHistory(instrument, asker),
  example: {
    'zh-CN': '现在的估值是多少？',
    'zh-TW': '現在的估值是多少？',
    en: 'What is its valuation?',
    ja: '現在のバリュエーションは？',
    ko: '지금 밸류에이션은 어때요?',
  },
  answer: (answering, instrumentId) =>
    tellTables(answering, { words: SHARE_WORDS, usual: 'daily_basic' }, instrumentId),
}

export const economyTopic: Topic = {
  suits: toMainlandWith('northbound'),
  example: {
    'zh-CN': '北向资金最近怎么样？',
    'zh-TW': '北向資金最近怎麼樣？',
    en: 'How large are the northbound trades?',
    ja: '北向き資金はどうですか？',
    ko: '북향 자금은 어때요?',
  },
  answerMarket: (answering) => tellTables(answering, { words: MARKET_WORDS, usual: 'cn_schedule' }),
}

/**
 * The lookahead at the start turns down a question with a word for the last one anywhere in it:
 * "When is the next dividend?" matches, "When was the last dividend?" doesn't. In English, when or
 * next has to come before dividend; the other languages take either order.
 */
const NEXT_DIVIDEND =
  /^(?!.*(?:上一?次|最近一次|最后一次|前回|最後|마지막|지난|\b(?:last|latest|previous)\b))(?:.*(?:什么时候|何时|哪天|几号|下次|下一次).*(?:分红|派息|除息|股利|配息)|(?:分红|派息|除息|股利|配息).*(?:什么时候|何时|哪天|几号)|\b(?:when|next)\b.*\bdividends?\b|配当.*いつ|いつ.*配当|배당.*언제|언제.*배당)/i
const NEXT_UNKNOWN: Texts = {
  'zh-CN': '下次分红的日期这里还不知道。以往的分红：',
  'zh-TW': '下次配息的日期這裡還不知道。以往的股利：',
  en: "The date of the next dividend isn't known here. Those so far:",
  ja: '次の配当の日付はここではわかりません。これまでの配当：',
  ko: '다음 배당 날짜는 아직 알 수 없습니다. 지금까지의 배당:',
}

/**
 * "When is", "when are" and "when will" look ahead, but "when was" doesn't, so "When was the last
 * CPI?" goes on to the usual table.
 */
const LOOKS_AHEAD =
  /\b(?:next|upcoming|coming|when (?:is|are|will))\b|下[次一]|下个|下[周月]|即将|什么时候|何[时時]|次回|来週|来月|いつ|다음|언제/i
const NEXT_WEEK = /\bnext week\b|下个?(?:周|星期)|来週|다음 ?주/i
/** How the calendar calls the releases of a series. */
const RELEASES: Partial<Record<string, RegExp>> = {
  cn_cpi: /居民消费|consumer prices/i,
  cn_gdp: /生产总值|gross domestic/i,
}

/** The releases that are still to come. Undefined when the question looks back, or is about something else. */
async function comingReleases(answering: Answering, named: string[]): Promise<DatasetReading | undefined> {
  // The list holds the usual table, cn_schedule, if no word was found, so "What is coming up?"
  // passes too. A single table without releases, such as moneyflow_hsgt, sends the whole question
  // the usual way.
  const isOfEconomy = named.every((dataset) => dataset === 'cn_schedule' || RELEASES[dataset])
  if (!isOfEconomy || !LOOKS_AHEAD.test(answering.question)) return undefined
  const found = await answering.use('read_research_dataset', { dataset: 'cn_schedule' })
  const today = answering.reading.markets.catalogue.day
  // The rows are taken to start with the newest, so reversing what is left puts the soonest
  // release first, and the caller's slice keeps the nearest ones. A failed reading gives an empty
  // list.
  const coming = found?.rows.filter(([date]) => dayOfDateKey(String(date)) >= today).toReversed() ?? []
  // With Sunday as 0, this is the Monday after the present week. On a Wednesday (3 + 6) % 7 = 2
  // days have gone by, so it is today - 2 + 7, five days ahead. On a Sunday it is tomorrow.
  const monday = today - ((weekdayOfDay(today) + 6) % 7) + 7
  const nextWeek = coming.filter(([date]) => {
    const day = dayOfDateKey(String(date))
    return day >= monday && day < monday + 7
  })
  const rows = NEXT_WEEK.test(answering.question) && nextWeek.length > 0 ? nextWeek : coming
  // cn_schedule has no pattern of its own and selects nothing here, so a question about the
  // calendar alone keeps its rows whole.
  const asked = rows.filter(([, title]) => named.some((dataset) => RELEASES[dataset]?.test(String(title))))
  // Undefined sends tellTables on to its usual reading. That happens when nothing is coming, and
  // not when merely the named series is missing: then the other releases are told.
  return found && rows.length > 0 ? { ...found, rows: asked.length > 0 ? asked : rows } : undefined
}

/**
 * Finds the tables that the question names, reads them one after another and writes their texts as
 * one answer. Coming releases end it early. A table that can't be read is passed over, and the
 * answer says so only when none could be read.
 */
async function tellTables(
  answering: Answering,
  { words, usual }: { words: Words; usual: ResearchDatasetName },
  instrumentId?: string,
): Promise<void> {
  const { language } = answering.reading
  // Each table has rows of its own days, months or quarters.
  answering.details.take('timeframe')
  const named = Object.entries(words).filter(([, texts]) => holdsAny(answering.question, anyWordOf(texts)))
  const asked = named.length > 0 ? named.map(([dataset]) => dataset) : [usual]
  const coming = words === MARKET_WORDS ? await comingReleases(answering, asked) : undefined
  if (coming) return answering.write(tellTable(coming, { rows: coming.rows.slice(0, MAX_LINES) }, language))
  const told: string[] = []
  for (const dataset of asked) {
    const found = await answering.use('read_research_dataset', { dataset, instrumentId })
    if (found) told.push(tellTable(found, rowsAsked(found, answering), language))
  }
  const next = told.length > 0 && NEXT_DIVIDEND.test(answering.question) ? `${NEXT_UNKNOWN[language]}\n\n` : ''
  if (told.length > 0) answering.write(next + told.join('\n\n'))
  else tellUnreadable(answering, words === SHARE_WORDS ? answering.instrument(instrumentId) : undefined)
}

const FEWER: Texts = {
  'zh-CN': '这里只有 {count} 条。',
  'zh-TW': '這裡只有 {count} 筆。',
  en: 'There are only {count} here.',
  ja: 'ここには{count}件しかありません。',
  ko: '여기에는 {count}개만 있습니다.',
}

interface AskedRows {
  rows: DatasetReading['rows']
  /** As many as were asked for. */
  wanted?: number | undefined
}

/** As many as the question wants, or those of the days that it names, if the table has any. */
function rowsAsked(found: DatasetReading, { details, question }: Answering): AskedRows {
  const { rows } = found
  // This comes first, since its result decides whether a number of last days may be taken below or
  // just a plain count.
  const ofDays = rowsOfDays(found, details)
  const wanted = (ofDays && details.takeLastDays()) ?? countAskedIn(question)
  // A count takes the newest rows of the whole table, not of the span. With 10 wanted and 7 rows
  // there, 7 are told and tellTable adds that there are no more.
  if (wanted) return { rows: rows.slice(0, wanted), wanted }
  return { rows: ofDays ?? rows.slice(0, MAX_LINES) }
}

function rowsOfDays({ dataset, rows }: DatasetReading, details: QuestionDetails): DatasetReading['rows'] | undefined {
  const newest = String(rows[0]?.[0])
  if (DATE_OR_MONTH.exec(newest)?.[3]) details.missToday(dayOfDateKey(newest))
  const { fromDate, toDate } = details.daysOf({ schedule: MAINLAND }) ?? {}
  if (!fromDate || !toDate) return undefined
  // A row counts if its period touches the span at all. For 5 to 9 March 2026 the row 2026Q1 is
  // kept, as it runs from 1 January to 31 March.
  const ofDays = rows.filter(([cell]) => {
    const { first, last } = daysOfCell(String(cell))
    return last >= dayOfDateKey(fromDate) && first <= dayOfDateKey(toDate)
  })
  // Undefined makes rowsAsked fall back to a count or the newest rows, and 'days' stays untaken.
  if (ofDays.length === 0) return undefined
  // The newest rows alone are read, so that a span may begin before them.
  const { days: daysRead }: ResearchDataset = RESEARCH_DATASETS[dataset]
  // The reading may stop short of the table's beginning for two reasons: the table is read for
  // limited days, or the row limit was reached.
  const isCut = daysRead !== undefined || rows.length === MAX_ROWS_READ
  const beginsEarlier = isCut && daysOfCell(String(rows.at(-1)![0])).first > dayOfDateKey(fromDate)
  // The days are taken only when the lines cover them. Of 30 rows in the span 24 are told, and a
  // span that begins before a cut reading lacks its start, so in both cases they stay untaken.
  if (ofDays.length <= MAX_LINES_OF_DAYS && !beginsEarlier) details.take('days')
  return ofDays.slice(0, MAX_LINES_OF_DAYS)
}

/** A table has a row for each day, month or quarter. */
function daysOfCell(cell: string): { first: Day; last: Day } {
  const [, yearOfQuarter, quarter] = QUARTER.exec(cell) ?? []
  // Quarter 4 gives 3 * 4 - 2 = 10, so October and the two months after it.
  if (quarter) return daysOfMonths(Number(yearOfQuarter), 3 * Number(quarter) - 2, 3)
  const [, year, month, dayOfMonth] = DATE_OR_MONTH.exec(cell) ?? []
  if (month && !dayOfMonth) return daysOfMonths(Number(year), Number(month), 1)
  const day = dayOfDateKey(cell)
  return { first: day, last: day }
}

function daysOfMonths(year: number, month: number, count: number): { first: Day; last: Day } {
  // The last day is the one before the first of the month that follows. For December or a fourth
  // quarter that month is 13, so this leans on dayOfDate carrying it into the next January.
  return { first: dayOfDate(year, month, 1), last: dayOfDate(year, month + count, 1) - 1 }
}

function tellTable(
  { dataset, instrument, evidenceId }: DatasetReading,
  { rows, wanted = 0 }: AskedRows,
  language: Language,
): string {
  const { label, fields, none }: ResearchDataset = RESEARCH_DATASETS[dataset]
  const currency = instrument?.currency ?? 'CNY'
  const name = instrument ? `${nameIn(instrument, language)} · ` : ''
  const lead = fillText(LEAD[language], { name, label: label[language], ref: `[${evidenceId}]` })
  if (rows.length === 0 && none) return joinSentences([lead, none[language]], language)
  const lines = rows.map((row) => {
    // Cells and fields are paired by position, so a dataset's fields must stand in the order of
    // its cells. A null becomes an empty text and is dropped below, so that no label stands
    // without its value; a zero is kept.
    const cells = row.map((cell, i) =>
      cell === null ? '' : tellCell(cell, fields[i]!, { isFirst: i === 0, currency, language }),
    )
    return `\n- ${cells.filter(Boolean).join(' · ')}`
  })
  const fewer = rows.length < wanted ? `\n\n${fillText(FEWER[language], { count: rows.length })}` : ''
  return lead + lines.join('') + fewer
}

function tellCell(
  cell: string | number,
  { label, form }: DatasetField,
  { isFirst, currency, language }: { isFirst: boolean; currency: string; language: Language },
): string {
  if (typeof cell === 'string') {
    const text = DATE_OR_MONTH.test(cell) ? cell.replace(DATE_OR_MONTH, writeDate) : plainText(cell)
    return isFirst || form === 'text' ? text : `${label[language]} ${text}`
  }
  // These are functions so that only the chosen one runs. A number in a field of the form text or
  // date finds none here, and the call would throw.
  const value = {
    amount: () => moneyText(cell, currency, language),
    price: () => formatFixed(cell, 2),
    payout: () => payoutText(cell, currency, language),
    percent: () => percentText(cell),
    change: () => changeText(cell),
    number: () => withRealMinus(formatPlainNumber(cell, 2)),
  }[form as Exclude<DatasetField['form'], 'text' | 'date'>]()
  return `${label[language]} ${value}`
}

/** 2026-03-05, or 2026-03. */
function writeDate(_: string, ...parts: (string | undefined)[]): string {
  // replace passes the groups, then the offset and the whole text, so just the first three parts
  // are wanted. A month has no third group, and the filter drops it.
  return parts.slice(0, 3).filter(Boolean).join('-')
}
