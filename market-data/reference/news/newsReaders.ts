// The news, as its datasets tell it. The newest items come first.
import { queryReferenceDataset } from '#market-data/reference/referenceClient.ts'
import { isAbortError } from '#packages/core/lifetime/abort.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { fieldsOf, listOf } from '#packages/core/records/readFields.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'
import { NEWS_DATASETS, type NewsItem as ServedItem } from '#packages/core/wire/news.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { newsTimeMs } from './newsTime.ts'

type NewsSource = ServedItem['source']

const DEFAULT_LIMIT = 100
/** In place of a market, this means that the first argument is no code but a text to search for. */
const SEARCH = 'cn'

const log = createLogger('ReferenceData')

export interface NewsTopic {
  /** "stock" marks an instrument. Any other topic is a board. */
  type: string
  code: string
  name: string
  englishName?: string
}

export interface NewsItem {
  id: string
  title: string
  /** The text below the title. It may be empty. */
  content: string
  url?: string
  /** Seconds or milliseconds. */
  timestamp?: number
  datetime?: string
  source: string
  sourceLabel: string
  /** "cn" or "global". */
  region?: string
  topics: NewsTopic[]
}

interface NewsRange {
  /** Dates, YYYYMMDD. */
  startDate?: string
  endDate?: string
}

interface NewsFilters extends NewsRange {
  region?: string | undefined
  code?: string | undefined
  keyword?: string | undefined
}

/** An item without a title or an id is none. */
export function readNewsItem(value: unknown): NewsItem | undefined {
  const row = fieldsOf(value)
  const read = (field: string) => trimmedText(row[field])
  const [title, datetime, url, region] = ['title', 'datetime', 'url', 'region'].map(read)
  const id = read('id') || `${datetime}|${title}`
  if (!title) return undefined
  return {
    id,
    title,
    content: read('content'),
    ...(url && { url }),
    ...(isFiniteNumber(row['timestamp']) && { timestamp: row['timestamp'] }),
    ...(datetime && { datetime }),
    ...(region && { region }),
    source: read('source'),
    sourceLabel: read('sourceLabel'),
    topics: listOf(row['topics']).flatMap((topic) => {
      const fields = ['type', 'code', 'name', 'englishName'].map((field) => trimmedText(fieldsOf(topic)[field]))
      const [type, code, name, englishName] = fields
      return type && code && name ? { type, code, name, ...(englishName && { englishName }) } : []
    }),
  }
}

/** Without a source, each one gives its part of the limit. */
export const fetchNewsWithFallback = (source?: NewsSource, range: NewsRange = {}, limit = DEFAULT_LIMIT) =>
  readNewsFromSources(source, range, limit)
export const fetchMajorNewsWithFallback = (range: NewsRange = {}, limit = DEFAULT_LIMIT) =>
  readNewsFromSources('major_news', range, limit)
export const fetchCctvNewsWithFallback = (range: NewsRange = {}, limit = DEFAULT_LIMIT) =>
  readNewsFromSources('cctv_news', range, limit)
export const fetchAnnouncementsWithFallback = (code?: string, range: NewsRange = {}, limit = DEFAULT_LIMIT) =>
  readSources(['anns_d'], { ...range, code }, limit, limit)

/**
 * The category is "all", "cn" or "global". The other sources write less than the wire, so they are only asked for the
 * days that its items cover: looking further back would take them long, and the list would leave those items out.
 */
export async function fetchNewsByCategory(category = 'all', limit = 50): Promise<NewsItem[]> {
  const region = category === 'all' ? undefined : category
  const answers: NewsItem[][] = []
  const failures: unknown[] = []
  const read = async (sources: readonly NewsSource[], startDate?: string) => {
    try {
      answers.push(await readSources(sources, { region, startDate }, limit, limit))
    } catch (error) {
      failures.push(error)
    }
  }
  await read(['news'])
  const wire = answers[0] ?? []
  const oldest = wire.length < limit ? undefined : wire.at(-1)?.datetime
  await read(
    NEWS_DATASETS.filter((source) => source !== 'news'),
    oldest?.slice(0, 'YYYY-MM-DD'.length).replaceAll('-', ''),
  )
  if (answers.length === 0) throw failures[0]
  return newestNews(answers.flat(), limit)
}

/** What concerns an instrument or a board, by its code; or, with "cn" as the market, what has a text in it. */
export function fetchInstrumentNews(
  codeOrText: string,
  market: string,
  limit: number,
  signal?: AbortSignal,
): Promise<NewsItem[]> {
  const filters = market === SEARCH ? { keyword: codeOrText } : { code: codeOrText }
  return readSources(NEWS_DATASETS, filters, limit, limit, signal)
}

function readNewsFromSources(source: NewsSource | undefined, range: NewsRange, limit: number) {
  if (source) return readSources([source], range, limit, limit)
  return readSources(NEWS_DATASETS, range, Math.max(1, Math.ceil(limit / NEWS_DATASETS.length)), limit)
}

/** A source that fails is passed over, unless all of them do. */
async function readSources(
  sources: readonly NewsSource[],
  { region, code, keyword, startDate, endDate }: NewsFilters,
  limitOfEach: number,
  limit: number,
  signal?: AbortSignal,
): Promise<NewsItem[]> {
  const filters = { region, ts_code: code, keyword, start_date: startDate, end_date: endDate, limit: limitOfEach }
  const answers = await Promise.allSettled(sources.map((source) => queryReferenceDataset(source, filters, { signal })))
  const failures = answers.flatMap((answer) => (answer.status === 'rejected' ? [answer.reason as unknown] : []))
  if (failures.length === answers.length || failures.some(isAbortError)) throw failures[0]
  for (const failure of failures) log.warn('news 不可用', failure)

  return newestNews(
    answers
      .flatMap((answer) => (answer.status === 'fulfilled' ? answer.value : []))
      .flatMap((row) => readNewsItem(row) ?? []),
    limit,
  )
}

/** The newest items first, each of them once. */
function newestNews(items: readonly NewsItem[], limit: number): NewsItem[] {
  const known = new Set<string>()
  const isNew = ({ datetime, title }: NewsItem) => {
    const key = `${datetime}|${title}`
    return !known.has(key) && known.add(key)
  }
  return items
    .toSorted((a, b) => newsTimeMs(b) - newsTimeMs(a))
    .filter(isNew)
    .slice(0, limit)
}
