// Questions about figures that have no topic of their own: the tables of a share, and those of the economy.
import type { DatasetReading } from '#local-services/operations/agent/tools/datasets/readResearchDataset.ts'
import {
  RESEARCH_DATASETS,
  type DatasetField,
  type ResearchDatasetName,
} from '#local-services/operations/agent/tools/datasets/researchDatasets.ts'
import { changeText, moneyText, nameIn, percentText } from '#local-services/operations/agent/wording/figures.ts'
import { plainText } from '#local-services/operations/agent/wording/plainText.ts'
import { fillText, type Language, type Texts } from '#local-services/operations/api/languages.ts'
import { formatFixed, formatPlainNumber, withRealMinus } from '#packages/core/numbers/decimals.ts'
import { dayOfDateKey } from '#packages/core/markets/zones/days.ts'
import { MAINLAND } from '#local-services/market/days/MarketDays.ts'
import type { Answering } from './Answering.ts'
import { tellUnreadable } from './instrumentTopics.ts'
import { toCompanies, toMainlandWith } from './suits.ts'
import type { Topic } from './Topic.ts'
import type { QuestionDetails } from './QuestionDetails.ts'
import { anyWordOf, countAskedIn, holdsAny, joinWords } from './words.ts'

/**
 * Holds only where the question gives no number of rows. A number that it does give replaces this
 * limit, even a larger one.
 */
const MAX_LINES = 5
/**
 * The day is optional: 20260305 fills three groups, while 202603 leaves the third undefined, which
 * is how a table of months is told from one of days.
 */
const DATE_OR_MONTH = /^(\d{4})(\d\d)(\d\d)?$/

type Words = Partial<Record<ResearchDatasetName, Texts>>

/**
 * Each key is the name under which the table is read, and the order of the keys is the order in
 * which the tables are told. A question can match several entries: one with both 市盈率 and 分红 gets
 * the valuation and then the dividends.
 */
const SHARE_WORDS: Words = {
  daily_basic: {
    'zh-CN': '估值|市盈率|市净率|市值|股息率|换手率|贵不贵|便宜',
    'zh-TW': '估值|本益比|股價淨值比|市值|殖利率|週轉率|貴不貴|便宜',
    en: 'valuation|p/e|p/b|pe|pb|pe ratio|price to book|market cap|market value|dividend yield|turnover rate|expensive|how big is|cheap|cheaper|overvalued|undervalued',
    ja: 'バリュエーション|時価総額|配当利回り|割高|割安|回転率',
    ko: '밸류에이션|시가총액|배당수익률|회전율|고평가|저평가',
  },
  moneyflow: {
    'zh-CN': '净流入|净流出|资金流|主力资金|主力在|主力买|主力卖|主力流|大单',
    'zh-TW': '淨流入|淨流出|資金流|主力資金|主力在|主力買|主力賣|主力流|大單',
    en: 'money flow|money flows|fund flow|net inflow|large orders|big orders|big money',
    ja: '資金フロー|資金の流れ',
    ko: '자금 흐름|자금흐름',
  },
  margin_detail: {
    'zh-CN': '融资|融券|两融',
    'zh-TW': '融資|融券',
    en: 'margin trading|margin balance|bought on margin|short selling|short interest',
    ja: '信用取引|信用残|空売り',
    ko: '신용거래|공매도',
  },
  block_trade: {
    'zh-CN': '大宗交易',
    'zh-TW': '鉅額交易',
    en: 'block trade|block trades|block deals',
    ja: 'ブロック取引',
    ko: '대량매매|블록딜',
  },
  dividend: {
    'zh-CN': '分红|派息|除息',
    'zh-TW': '股利|配息|除息',
    en: 'dividend|dividends',
    ja: '配当金|1株配当',
    ko: '배당금',
  },
  top10_holders: {
    'zh-CN': '股东|大股东|机构持|基金持',
    'zh-TW': '股東|大股東|機構持|基金持|法人持',
    en: 'shareholder|shareholders|holders|who owns|institutional|institutions hold|institutions own|funds hold|funds own|funds that hold|funds that own',
    ja: '株主|機関投資家',
    ko: '주주|기관 보유|기관투자자',
  },
  stk_holdertrade: {
    'zh-CN': '增持|减持',
    'zh-TW': '增持|減持',
    en: 'insider|insiders',
    ja: '大株主の売買',
    ko: '내부자|지분 변동',
  },
  share_float: {
    'zh-CN': '解禁|限售',
    'zh-TW': '解禁|限售',
    en: 'lock-up|lock-ups|lockup|restricted shares',
    ja: 'ロックアップ',
    ko: '보호예수',
  },
}

/**
 * These tables are read without an instrument, so their figures are told with no name in front and
 * amounts are in CNY.
 */
const MARKET_WORDS: Words = {
  moneyflow_hsgt: {
    'zh-CN': '北向|沪股通|深股通',
    'zh-TW': '北向|滬股通|深股通',
    en: 'northbound',
    ja: '北向き',
    ko: '북향|후강퉁|선강퉁',
  },
  cn_gdp: {
    'zh-CN': 'GDP|国内生产总值',
    'zh-TW': 'GDP|國內生產毛額',
    en: 'gdp|economic growth',
    ja: 'GDP|国内総生産',
    ko: 'GDP|국내총생산',
  },
  cn_cpi: { 'zh-CN': 'CPI|通胀', 'zh-TW': 'CPI|通膨', en: 'cpi|inflation', ja: 'CPI|インフレ', ko: 'CPI|인플레이션' },
  cn_schedule: {
    'zh-CN': '经济日历|经济数据',
    'zh-TW': '經濟行事曆|經濟數據',
    en: 'economic calendar|economic data',
    ja: '経済カレンダー|経済指標',
    ko: '경제 일정|경제 지표',
  },
}

/**
 * Nothing stands between name and label, because the name brings its own " · " and is empty for
 * tables of the market.
 */
const LEAD: Texts = {
  'zh-CN': '{name}{label}{ref}：',
  'zh-TW': '{name}{label}{ref}：',
  en: '{name}{label} {ref}:',
  ja: '{name}{label}{ref}：',
  ko: '{name}{label} {ref}:',
}

/**
 * The same words serve twice: joined, they are the topic's words, and table by table they choose
 * what tellTables reads. A new entry in SHARE_WORDS therefore reaches both.
 */
export const shareTablesTopic: Topic = {
  suits: toCompanies,
  words: joinWords(Object.values(SHARE_WORDS)),
  example: {
    'zh-CN': '现在的估值是多少？',
    'zh-TW': '現在的估值是多少？',
    en: 'What is its valuation?',
    ja: '現在のバリュエーションは？',
    ko: '지금 밸류에이션은 어때요?',
  },
  answer: (answering, instrumentId) => tellTables(answering, SHARE_WORDS, instrumentId),
}

export const economyTopic: Topic = {
  suits: toMainlandWith('northbound'),
  words: joinWords(Object.values(MARKET_WORDS)),
  example: {
    'zh-CN': '北向资金最近怎么样？',
    'zh-TW': '北向資金最近怎麼樣？',
    en: 'How large are the northbound trades?',
    ja: '北向き資金はどうですか？',
    ko: '북향 자금은 어때요?',
  },
  answerMarket: (answering) => tellTables(answering, MARKET_WORDS),
}

/**
 * Chinese, Japanese and Korean may put the dividend before or after the word that asks for its
 * time, so both orders are listed. In English, "when" or "next" has to come first.
 */
const NEXT_DIVIDEND =
  /(?:什么时候|什麼時候|何时|何時|哪天|几号|幾號|下次|下一次).*(?:分红|派息|除息|股利|配息)|(?:分红|派息|除息|股利|配息).*(?:什么时候|什麼時候|何时|何時|哪天|几号|幾號)|\b(?:when|next)\b.*\bdividends?\b|配当.*いつ|いつ.*配当|배당.*언제|언제.*배당/i
const NEXT_UNKNOWN: Texts = {
  'zh-CN': '下次分红的日期这里还不知道。以往的分红：',
  'zh-TW': '下次配息的日期這裡還不知道。以往的股利：',
  en: "The date of the next dividend isn't known here. Those so far:",
  ja: '次の配当の日付はここではわかりません。これまでの配当：',
  ko: '다음 배당 날짜는 아직 알 수 없습니다. 지금까지의 배당:',
}

/**
 * Reads every table whose words the question holds and writes all of them as one answer. A table
 * that can't be read is left out, and the user is told of the failure only if no table is left to
 * tell, which includes the case that no words matched.
 */
async function tellTables(answering: Answering, words: Words, instrumentId?: string): Promise<void> {
  const { language } = answering.reading
  // Each table has rows of its own days, months or quarters.
  answering.details.take('timeframe')
  // The texts of a table are handed over in all languages and not just in that of the answer, as a
  // question may be written in another one.
  const asked = Object.entries(words).filter(([, texts]) => holdsAny(answering.question, anyWordOf(texts)))
  const told: string[] = []
  for (const [dataset] of asked) {
    const found = await answering.use('read_research_dataset', { dataset, instrumentId })
    if (found) told.push(tellTable(found, rowsAsked(found, answering), language))
  }
  // The note ends in a colon and announces earlier dividends, so it is left out when no table
  // follows it.
  const next = told.length > 0 && NEXT_DIVIDEND.test(answering.question) ? `${NEXT_UNKNOWN[language]}\n\n` : ''
  if (told.length > 0) answering.write(next + told.join('\n\n'))
  else tellUnreadable(answering)
}

const FEWER: Texts = {
  'zh-CN': '这里只有 {count} 条。',
  'zh-TW': '這裡只有 {count} 筆。',
  en: 'There are only {count} here.',
  ja: 'ここには{count}件しかありません。',
  ko: '여기에는 {count}개만 있습니다.',
}

/**
 * `wanted` stays undefined when the rows were cut by MAX_LINES or chosen by days, and then nothing
 * is said about missing rows.
 */
interface AskedRows {
  rows: DatasetReading['rows']
  /** As many as were asked for. */
  wanted?: number | undefined
}

/** As many as the question wants, or those of the days that it names, if the table has any. */
function rowsAsked({ rows }: DatasetReading, { details, question }: Answering): AskedRows {
  // A number of rows goes before named days. With 8 wanted and 6 in the table, all 6 are returned
  // along with the 8, from which tellTable sees that some are missing. Slicing from the front
  // gives the latest rows only as long as the tables come newest first, which rowsOfDays relies on
  // as well.
  const wanted = details.takeLastDays() ?? countAskedIn(question)
  if (wanted) return { rows: rows.slice(0, wanted), wanted }
  const ofDays = rowsOfDays(rows, details)
  return { rows: (ofDays ?? rows).slice(0, MAX_LINES) }
}

function rowsOfDays(rows: DatasetReading['rows'], details: QuestionDetails): DatasetReading['rows'] | undefined {
  // An empty table gives the text "undefined" here. It doesn't match the pattern below, so no day
  // is made of it, and the function ends without rows.
  const newest = String(rows[0]?.[0])
  // Only a full date can show whether today's row is there yet. A month such as 202603 has no
  // third group and is passed over.
  if (DATE_OR_MONTH.exec(newest)?.[3]) details.missToday(dayOfDateKey(newest))
  const { fromDate, toDate } = details.daysOf({ schedule: MAINLAND }) ?? {}
  if (!fromDate || !toDate) return undefined
  // Both ends count: from 20260302 to 20260304, the rows of the 2nd, 3rd and 4th stay.
  const ofDays = rows.filter(([cell]) => {
    const day = dayOfDateKey(String(cell))
    return day >= dayOfDateKey(fromDate) && day <= dayOfDateKey(toDate)
  })
  // The days are taken only once rows for them are found. Otherwise they stay in the details as
  // not dealt with, and the caller falls back to the first five rows.
  if (ofDays.length === 0) return undefined
  details.take('days')
  return ofDays
}

/**
 * Writes one table as a lead with its evidence reference and a line for each row. `wanted`
 * defaults to 0, which no number of rows falls below, so the closing note appears only if a number
 * was asked for.
 */
function tellTable(
  { dataset, instrument, evidenceId }: DatasetReading,
  { rows, wanted = 0 }: AskedRows,
  language: Language,
): string {
  const { label, fields } = RESEARCH_DATASETS[dataset]
  const currency = instrument?.currency ?? 'CNY'
  const name = instrument ? `${nameIn(instrument, language)} · ` : ''
  const lead = fillText(LEAD[language], { name, label: label[language], ref: `[${evidenceId}]` })
  const lines = rows.map((row) => {
    // Cells and fields are matched by position, so a row must have the order of the dataset's
    // fields. A null becomes empty and is dropped below together with its label, while a zero is
    // still told, since its text isn't empty.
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
  // The first cell says which row it is and needs no label, and neither does plain text. A date
  // further along keeps its label, to tell it from the one in front.
  if (typeof cell === 'string') {
    const text = DATE_OR_MONTH.test(cell) ? cell.replace(DATE_OR_MONTH, writeDate) : plainText(cell)
    return isFirst || form === 'text' ? text : `${label[language]} ${text}`
  }
  // The entries are functions so that only the one for this form runs. The cast excludes text and
  // dates: a number in such a field would find no function here, and the call would throw.
  const value = {
    amount: () => moneyText(cell, currency, language),
    price: () => formatFixed(cell, 2),
    percent: () => percentText(cell),
    change: () => changeText(cell),
    number: () => withRealMinus(formatPlainNumber(cell, 2)),
  }[form as Exclude<DatasetField['form'], 'text' | 'date'>]()
  return `${label[language]} ${value}`
}

/** 2026-03-05, or 2026-03. */
function writeDate(_: string, ...parts: (string | undefined)[]): string {
  // After the three groups, `replace` also passes the offset and the whole string. Without the
  // slice, 202603 would become 2026-03-202603. The filter drops the day that a month doesn't have.
  return parts.slice(0, 3).filter(Boolean).join('-')
}
