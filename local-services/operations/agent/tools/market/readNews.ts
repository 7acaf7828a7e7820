/*
 * Gives an agent three ways to read news: for the markets as a whole, for one stock, and for the
 * announcements of one company. Arguments become a period of whole days, readItems reads the
 * datasets for it and merges them with the newest first, and the list is then cut to a dozen or
 * searched for one id. What is left goes out as data, as evidence and as a timeline, which is
 * dropped when there are no items. The two tools for a stock share readAbout and differ in their
 * datasets, their evidence field and the time zone of their dates.
 */
import { z } from 'zod'
import { formatDateTimeInZone } from '#app/i18n/time/zoneTexts.ts'
import type { Instrument } from '#local-services/market/catalogue/Instrument.ts'
import {
  cutText,
  draftBlock,
  sourceOf,
  tableText,
  type BlockDraft,
} from '#local-services/operations/agent/blocks/draftBlock.ts'
import { tableSection } from '#local-services/operations/agent/blocks/MarketTable.ts'
import { defineTool, ToolRefusal, type Reading } from '#local-services/operations/agent/tools/AgentTool.ts'
import { chooseSeries, instrumentIdArg } from '#local-services/operations/agent/tools/chosenSeries.ts'
import { readDataset } from '#local-services/operations/agent/tools/readDataset.ts'
import { nameIn } from '#local-services/operations/agent/wording/figures.ts'
import { sourceName, term } from '#local-services/operations/agent/wording/terms.ts'
import type { Language } from '#local-services/operations/api/languages.ts'
import { AGENT_SCHEMA_LIMITS } from '#packages/core/agent/schemaLimits.ts'
import type { InstrumentEvidence, ResearchResult } from '#packages/core/agent/Turn.ts'
import { dateKeyOfDay, dayOfDateKey, type Day } from '#packages/core/markets/zones/days.ts'
import { BEIJING_TIME_ZONE } from '#packages/core/markets/zones/marketTimeZone.ts'
import { instantOnDay, zonedDay } from '#packages/core/markets/zones/zoneOffset.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import { MAX_NEWS_ITEMS, NEWS_DATASETS, type NewsItem } from '#packages/core/wire/news.ts'
import { describeReference } from './describeReference.ts'
import { researchResult } from './researchResult.ts'

/**
 * Gives drawTimeline the lengths to which titles and source names are cut.
 */
const EVENTS = AGENT_SCHEMA_LIMITS.AnswerTimelineData.events
/** The first reading of a day works its news out, which takes a quarter of a second. */
const SEARCHED_DAYS = 14
/** Reaches over a weekend. */
const MARKET_DAYS = 4
/**
 * Caps what is handed out. The tools for a stock ask for up to MAX_NEWS_ITEMS from a source, so
 * more can be found than is shown.
 */
const MAX_ITEMS = 12
/**
 * The order matters: readAbout puts the first entry into the source path of its timeline.
 */
const MARKET_SOURCES = ['news', 'major_news', 'cctv_news'] as const

type Kind = 'news' | 'announcement'

export interface NewsReading {
  /** The newest first. */
  items: NewsItem[]
  /**
   * For a stock, this is the id of the news or announcement evidence, not that of the evidence
   * inside the research result around it.
   */
  evidenceId: string
}

/**
 * Shared by both news tools. The schema lets toDate stand alone, but periodOf refuses that.
 */
const datesArgs = {
  fromDate: z.iso.date().optional().describe('The news from this day on, by the date in Beijing.'),
  toDate: z.iso.date().optional(),
}

/**
 * An empty object is valid and gives the newest items of the last four days. An id is looked up
 * within the period and under the other filters, so an older item is found only when its date
 * comes with it.
 */
const marketArgs = z.object({
  region: z.enum(['cn', 'global']).optional(),
  keyword: z.string().min(1).max(64).optional().describe('Stands in the title, the text or a topic.'),
  board: z.string().max(32).optional().describe('The code of an industry or a concept that the news is about.'),
  newsId: z.string().max(128).optional().describe('The id of one item, with the date on which it came out.'),
  ...datesArgs,
})

export const readMarketNews = defineTool({
  purpose: 'The latest news of the markets.',
  args: marketArgs,
  gives: 'analysisEvidence',
  hasOthersWords: true,
  async run({ region, keyword, board, newsId, ...dates }: z.output<typeof marketArgs>, reading) {
    const { language, markets } = reading
    // A filter that is absent or empty is left out of the query. A board widens the usual period
    // from 4 days to 14. With an id the limit rises, because the id itself is not part of the
    // query and the item may lie below the dozen newest.
    const query = {
      ...datesOf(periodOf(dates, board ? SEARCHED_DAYS : MARKET_DAYS, reading)),
      limit: String(newsId ? MAX_NEWS_ITEMS : MAX_ITEMS),
      ...(board && { ts_code: board }),
      ...(region && { region }),
      ...(keyword && { keyword }),
    }
    // The id is matched here, after the read, and over NEWS_DATASETS instead of the three market
    // sources. Without an id the cut comes after the merge: if three sources return 12 items each,
    // the 12 newest of the 36 stay.
    const items = newsId
      ? (await readItems(NEWS_DATASETS, query, reading)).filter(({ id }) => id === newsId)
      : (await readItems(MARKET_SOURCES, query, reading)).slice(0, MAX_ITEMS)
    const title = sourceName('news', language)
    const table = {
      columns: [
        { key: 'time', label: 'time' as const, form: 'time' as const },
        { key: 'title', label: 'title' as const, form: 'text' as const },
        { key: 'source', label: 'source' as const, form: 'text' as const },
      ],
      rows: items.map((item) => [new Date(item.timestamp).toISOString(), item.title, item.sourceLabel]),
    }
    // Made even when nothing was found, then with a table of no rows. items[0] is the newest item
    // because readItems sorts that way, and markets.endMs stands in for its time when the list is
    // empty.
    const evidence = describeReference(
      {
        topic: 'market_news',
        title,
        source: `${DATA_ROUTES.reference}/news`,
        day: markets.catalogue.day,
        asOfMs: items[0]?.timestamp ?? markets.endMs,
        sections: [tableSection(table, { id: 'news', title, language })],
        hasOthersWords: true,
      },
      reading,
    )
    const data: NewsReading = { items, evidenceId: evidence.id }
    const blocks = items.length > 0 ? [drawTimeline(items, evidence, { kind: 'news' }, reading)] : []
    return { data, evidence: [evidence], blocks }
  },
})

const stockArgs = z.object({ instrumentId: instrumentIdArg })
/**
 * Adds only optional fields, so readAbout can take the arguments of either tool.
 */
const stockNewsArgs = stockArgs.extend(datesArgs)

export const readStockNews = defineTool({
  purpose: 'The news about a stock, of the last 14 days or of others.',
  args: stockNewsArgs,
  gives: 'researchResults',
  hasOthersWords: true,
  run: (wanted: z.output<typeof stockNewsArgs>, reading) => readAbout('news', wanted, reading),
})

export const readAnnouncements = defineTool({
  purpose: 'The announcements of a listed company in the last 14 days.',
  args: stockArgs,
  gives: 'researchResults',
  hasOthersWords: true,
  // No dates arrive from here, so periodOf falls back to its usual 14 days.
  run: (wanted: z.output<typeof stockArgs>, reading) => readAbout('announcement', wanted, reading),
})

async function readAbout(kind: Kind, wanted: z.output<typeof stockNewsArgs>, reading: Reading) {
  const { instrument } = chooseSeries(wanted, reading)
  const sources = kind === 'news' ? MARKET_SOURCES : (['anns_d'] as const)
  const period = periodOf(wanted, SEARCHED_DAYS, reading)
  // The limit holds for each source, not for their sum. It is the larger one so that found.length
  // can tell how much there was: with 40 found, 12 are kept and the evidence still knows of the
  // 40.
  const query = { ts_code: instrument.displaySymbol, ...datesOf(period), limit: String(MAX_NEWS_ITEMS) }
  const found = await readItems(sources, query, reading)
  const items = found.slice(0, MAX_ITEMS)
  const result = describeResult(kind, instrument, { items, foundCount: found.length, period }, reading)
  // describeResult fills only the field of the given kind, so the assertions hold as long as both
  // places choose by kind in the same way.
  const evidence = kind === 'news' ? result.newsEvidence! : result.announcementEvidence!
  const source = { id: evidence.id, source: `${DATA_ROUTES.reference}/${sources[0]}` }
  const data: NewsReading = { items, evidenceId: evidence.id }
  // A company announces on a date of its own, which may be the one before that in Beijing.
  const zone = kind === 'announcement' ? instrument.schedule.profile.timezone : undefined
  const blocks = items.length > 0 ? [drawTimeline(items, source, { kind, about: instrument, zone }, reading)] : []
  return { data, evidence: [result], blocks }
}

/**
 * Both days are part of the period.
 */
interface Period {
  first: Day
  last: Day
}

/**
 * Today counts as one of the usual days: with today as day 100 and 14 usual days, the period runs
 * from 87 to 100.
 */
function periodOf(
  { fromDate, toDate }: { fromDate?: string | undefined; toDate?: string | undefined },
  usualDays: number,
  { markets }: Reading,
): Period {
  const today = markets.catalogue.day
  // The usual start counts back from today and could fall after an early end, so an end needs a
  // start of its own.
  if (toDate && !fromDate) throw new ToolRefusal('invalid_arguments', '"fromDate" is missing.')
  // An end in the future is brought back to today.
  return {
    first: fromDate ? dayOfDateKey(fromDate) : today - usualDays + 1,
    last: toDate ? Math.min(dayOfDateKey(toDate), today) : today,
  }
}

function datesOf({ first, last }: Period) {
  return { start_date: dateKeyOfDay(first), end_date: dateKeyOfDay(last) }
}

/**
 * Callers rely on the order of the result, since they cut from the front and date the evidence by
 * the first item.
 */
async function readItems(
  sources: readonly NewsItem['source'][],
  query: Record<string, string>,
  reading: Reading,
): Promise<NewsItem[]> {
  const items: NewsItem[] = []
  // The sources are read one after the other, and a failure of one fails the whole read. The rows
  // are not checked here, so each source must be a dataset whose rows have the shape of a news
  // item.
  for (const source of sources) items.push(...((await readDataset(source, query, reading)) as unknown as NewsItem[]))
  // The sort is stable, so items of the same instant keep the order of their sources.
  return items.toSorted((a, b) => b.timestamp - a.timestamp)
}

function describeResult(
  kind: Kind,
  instrument: Instrument,
  { items, foundCount, period }: { items: NewsItem[]; foundCount: number; period: Period },
  reading: Reading,
): ResearchResult {
  const { language, markets } = reading
  const { instrumentId, displaySymbol } = instrument
  const name = nameIn(instrument, language)
  // The window opens at midnight in Beijing on the first day and closes at the midnight after the
  // last, so that the last day counts in full. An end beyond markets.endMs is held to that
  // instant.
  const windowFromMs = instantOnDay(period.first, 0, BEIJING_TIME_ZONE)
  const windowToMs = Math.min(instantOnDay(period.last + 1, 0, BEIJING_TIME_ZONE), markets.endMs)
  const result = researchResult(
    kind === 'news' ? 'read_news_evidence' : 'read_announcements',
    instrument,
    {
      source: `${DATA_ROUTES.reference}/${kind === 'news' ? 'news' : 'anns_d'}`,
      range: { fromMs: windowFromMs, toMs: windowToMs },
      rangeKind: 'recent',
    },
    reading,
  )
  // Takes an id apart from the one that researchResult has drawn for its own evidence. Both shapes
  // below are built with it, but only one of them is returned.
  const subject = { id: reading.newEvidenceId(), instrumentId, stockName: name, symbol: displaySymbol }
  // matchedCount is the number before the cut, returnedCount the number after it. Only the title
  // is searched for the name, in the language of the reading; an item without it there counts as
  // matched in the body.
  const newsEvidence: InstrumentEvidence = {
    ...subject,
    query: displaySymbol,
    retentionDays: SEARCHED_DAYS,
    returnedCount: items.length,
    matchedCount: foundCount,
    windowFromMs,
    windowToMs,
    items: items.map(({ title, sourceLabel, timestamp }) => ({
      title,
      source: sourceLabel,
      publishedAtMs: timestamp,
      matchedIn: title.includes(name) ? 'title' : 'body',
    })),
  }
  // These carry a date instead of an instant, taken in the time zone of the company's market.
  // limitReached tells of a cut, as when 15 were found and 12 kept.
  const announcementEvidence: InstrumentEvidence = {
    ...subject,
    limitReached: foundCount > items.length,
    items: items.map(({ title, timestamp }) => ({
      title,
      announcementDate: dateKeyOfDay(zonedDay(timestamp, instrument.schedule.profile.timezone)),
    })),
  }
  return { ...result, ...(kind === 'news' ? { newsEvidence } : { announcementEvidence }) }
}

/**
 * The default zone also applies when undefined is passed, as readAbout does for news. One zone
 * serves the dates of the events and the times in the text, so the two agree.
 */
function drawTimeline(
  items: NewsItem[],
  source: { id: string; source: string },
  { kind, about, zone = BEIJING_TIME_ZONE }: { kind: Kind; about?: Instrument; zone?: string | undefined },
  { language, retrievedAt }: Reading,
): BlockDraft {
  const label = sourceName(kind === 'news' ? 'news' : 'announcements', language)
  const { properties } = EVENTS.items
  // Titles and source names are cut for the events, which have limits in the schema, while
  // newsText gets them whole.
  return draftBlock({
    type: 'timeline',
    title: about ? `${nameIn(about, language)} · ${label}` : label,
    sources: [sourceOf(source, label, retrievedAt)],
    components: [
      { component: 'Timeline', data: { path: '/timeline' }, layout: 'list' },
      { component: 'Notice', code: 'third_party_text' },
    ],
    data: {
      timeline: {
        events: items.map((item) => ({
          date: dateKeyOfDay(zonedDay(item.timestamp, zone)),
          kind,
          title: cutText(item.title, properties.title.maxLength),
          source: cutText(item.sourceLabel, properties.source.maxLength),
          time: item.timestamp,
        })),
      },
    },
    text: newsText(items, zone, language),
  })
}

function newsText(items: NewsItem[], zone: string, language: Language): string {
  return tableText(
    [term('time', language), term('title', language), term('source', language)],
    items.map(({ timestamp, title, sourceLabel }) => [formatDateTimeInZone(timestamp, zone), title, sourceLabel]),
  )
}
