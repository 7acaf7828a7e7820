/*
 * Fetches the overview of one stock market and turns the loosely typed reply into a
 * `MarketOverview`. A reply that isn't an object or names another market fails as a whole, while a
 * bad figure or list item inside it is dropped or left undefined. List items are filtered before
 * they are mapped, and the mappers rely on that. For Taiwanese readers, a second step converts a
 * finished overview without asking the service again.
 */
import { HttpError } from '#packages/core/http/HttpError.ts'
import { traditionalName } from '#packages/core/instruments/traditionalName.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { isPlainRecord } from '#packages/core/records/isRecord.ts'
import { fieldsOf, listOf } from '#packages/core/records/readFields.ts'
import { trimmedText, upperText } from '#packages/core/records/trimmedText.ts'
import { DATA_ROUTES, type DataKlineMeta } from '#packages/core/wire/dataRoutes.ts'
import { OVERVIEW_LANGUAGES, type OverviewLanguage } from '#packages/core/wire/marketBoards.ts'
import { dataKlineMetaOf, getDataKlineJson } from '#services/data/dataKlineClient.ts'

type Fields = Record<string, unknown>

const numberOf = (value: unknown) => (isFiniteNumber(value) ? value : undefined)
const positiveOf = (value: unknown) => (isFiniteNumber(value) && value > 0 ? value : undefined)
/**
 * Counts are rounded down and never negative: 12.7 gives 12, and -1 gives undefined.
 */
const countOf = (value: unknown) => (isFiniteNumber(value) && value >= 0 ? Math.floor(value) : undefined)
const textOf = (value: unknown) => trimmedText(value) || undefined

/** The state of a whole stock market. Figures that the service does not give are undefined. */
export interface MarketOverview {
  market: string
  /** What the texts are written in. */
  lang: OverviewLanguage | 'zh-TW'
  /**
   * Undefined also when the service sends zero or a negative time.
   */
  asOfMs: number | undefined
  /**
   * Undefined unless rise, fall and flat are all usable.
   */
  breadth: ReturnType<typeof readBreadth>
  summary: string | undefined
  leaders: ReturnType<typeof readLeader>[]
  industries: ReturnType<typeof readBoard>[]
  concepts: ReturnType<typeof readBoard>[]
  temperature: ReturnType<typeof readTemperature>
  meta: DataKlineMeta | null
}

/** The research sources write Chinese or English. */
export function marketOverviewLang(locale: string): OverviewLanguage {
  return locale.startsWith('zh') ? 'zh-CN' : 'en'
}

export async function fetchMarketOverview(
  market: string,
  lang: OverviewLanguage,
  signal?: AbortSignal,
): Promise<MarketOverview> {
  const query = new URLSearchParams({ market, lang })
  const reply: unknown = await getDataKlineJson(`${DATA_ROUTES.marketOverview}?${query}`, signal)
  if (!isPlainRecord(reply)) throw invalid('response must be an object')
  // Just the reply's side is put in upper case, so the caller has to pass `US`; `us` would fail
  // even with a matching reply.
  if (upperText(reply['market']) !== market) throw invalid('market mismatch')
  // This filter is what lets `readStanding` convert the change without checking it: an item with a
  // missing or non-finite `change_pct` never gets there. The other items of the list stay.
  const listed = (name: string) =>
    listOf(reply[name])
      .map((item) => fieldsOf(item))
      .filter(({ code, name: title, change_pct: change }) => textOf(code) && textOf(title) && isFiniteNumber(change))
  return {
    market,
    lang: OVERVIEW_LANGUAGES.find((known) => known === reply['lang']) ?? lang,
    asOfMs: positiveOf(reply['as_of_ms']),
    breadth: readBreadth(reply['breadth']),
    summary: textOf(reply['summary']),
    leaders: listed('leaders').map(readLeader),
    industries: listed('industries').map(readBoard),
    concepts: listed('concepts').map(readBoard),
    temperature: readTemperature(reply['temperature']),
    meta: dataKlineMetaOf(reply),
  }
}

/** The service knows no traditional characters, which only `traditionalName` adds. */
export function overviewForReader(overview: MarketOverview, locale: string): MarketOverview {
  // Any other locale gets the very same object back, not a copy.
  if (locale !== 'zh-TW') return overview
  // Going through JSON converts the texts at every depth in one pass. It relies on the conversion
  // leaving keys and punctuation alone. Fields that were undefined are absent afterwards, which
  // reads the same. `lang` is set last, so that it tells what the texts are now written in.
  return { ...(JSON.parse(traditionalName(JSON.stringify(overview))) as MarketOverview), lang: locale }
}

function invalid(reason: string): HttpError {
  return new HttpError(`Invalid market overview response: ${reason}`, {
    status: 502,
    code: 'INVALID_MARKET_OVERVIEW_RESPONSE',
  })
}

function readBreadth(value: unknown) {
  const fields = fieldsOf(value)
  const [rise, fall, flat] = [countOf(fields['rise']), countOf(fields['fall']), countOf(fields['flat'])]
  // A split of the market with one part missing would mislead, so the whole breadth is given up.
  if (rise === undefined || fall === undefined || flat === undefined) return undefined
  // A bucket with an empty key or an unusable count is skipped, and the others are kept.
  const buckets = Object.entries(fieldsOf(fields['buckets'])).flatMap(([key, count]): [string, number][] => {
    const read = countOf(count)
    return key && read !== undefined ? [[key, read]] : []
  })
  return { rise, fall, flat, buckets: Object.fromEntries(buckets), asOfMs: positiveOf(fields['as_of_ms']) }
}

/** What all boards have. They are kept only with a code, a name and a change. */
function readStanding({ code, name, change_pct: change, rise, fall }: Fields) {
  // Missing counts become 0 here, unlike the optional figures of leaders and boards, which stay
  // undefined.
  return {
    code: trimmedText(code),
    name: trimmedText(name),
    changePct: Number(change),
    rise: countOf(rise) ?? 0,
    fall: countOf(fall) ?? 0,
  }
}

function readLeader(fields: Fields) {
  return {
    ...readStanding(fields),
    leaderCode: textOf(fields['leader_code']),
    leaderName: textOf(fields['leader_name']),
    leaderChangePct: numberOf(fields['leader_change_pct']),
    leaderLast: numberOf(fields['leader_last']),
  }
}

function readBoard(fields: Fields) {
  return {
    ...readStanding(fields),
    turnover: numberOf(fields['turnover']),
    last: numberOf(fields['last']),
    change: numberOf(fields['change']),
    marketCap: numberOf(fields['market_cap']),
    volume: numberOf(fields['volume']),
  }
}

/**
 * Anything but an explicit `false` counts as stale, so a reply without the flag is shown as old
 * rather than passed off as current.
 */
function readTemperature(value: unknown) {
  if (!isPlainRecord(value)) return undefined
  return {
    temp: numberOf(value['temp']),
    intro: textOf(value['temp_intro']),
    valuation: numberOf(value['valuation']),
    sentiment: numberOf(value['sentiment']),
    aiSummary: textOf(value['ai_summary']),
    updatedUnix: positiveOf(value['updated_unix']),
    stale: value['stale'] !== false,
  }
}
