/*
 * Turns a news item into a question for the agent. The first stock topic, if there is one, is
 * looked up within a time limit. Then ask gathers the texts, the mention of the instrument and the
 * checked data, and opens the assistant. A failed lookup costs only the mention, not the question.
 * The topic lookup and the time text are exported for use elsewhere.
 */
import { openAskAi } from '#agent/asking/entry/askAi.ts'
import { instrumentMentionFor, plainMentionLabel } from '#agent/asking/entry/askedObjects.ts'
import { newsObjectKey } from '#agent/asking/entry/entryKeys.ts'
import { agentDisplayTimeZone } from '#agent/asking/data/agentTimes.ts'
import { formatDateTimeInZone, NO_TIME } from '#app/i18n/time/zoneTexts.ts'
import { catalogInstrumentToStockInfo } from '#market-data/instruments/catalogInstrumentToStockInfo.ts'
import { fetchInstrumentBindings } from '#market-data/instruments/resolveInstrument.ts'
import type { NewsItem, NewsTopic } from '#market-data/reference/news/newsReaders.ts'
import { newsTimeMs } from '#market-data/reference/news/newsTime.ts'
import { clipEntryText, normalizeEntryInstrumentId, normalizeEntryTimeMs } from '#packages/core/agent/entryChecks.ts'
import type { EntryData } from '#packages/core/agent/TurnRequest.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { withoutUndefined } from '#packages/core/records/withoutUndefined.ts'

/** A question need not wait longer for the name of its instrument. */
const LOOKUP_TIMEOUT_MS = 1500
/**
 * Counted after duplicates are gone: the ids a, a, b, c, d leave a, b, c.
 */
const MAX_INSTRUMENTS = 3
/**
 * The keys are also the only fields that newsEntryData clips.
 */
const LENGTHS = { newsId: 64, title: 120, source: 24 }

/**
 * Facts may be incomplete or malformed here. newsEntryData checks them before the agent gets them.
 */
interface NewsFacts {
  newsId?: string
  title: string
  publishedAtMs?: number
  source?: string
  instrumentIds?: (string | undefined)[]
}

/**
 * Lets the user ask about an item. Where it names an instrument, that is looked up first, and nothing happens when the
 * question does not count any more by then.
 */
export function askAboutNews(item: NewsItem, isCurrent: () => boolean): Promise<void> | undefined {
  // A title of nothing but spaces asks nothing.
  if (!item.title.trim()) return undefined
  const topic = item.topics.find(({ type }) => type === 'stock')
  if (topic) return askWithInstrument(item, topic, isCurrent)
  ask(item, {})
  return undefined
}

async function askWithInstrument(item: NewsItem, topic: NewsTopic, isCurrent: () => boolean): Promise<void> {
  // A timeout and a failed request both end as undefined, so the question goes on with the topic's
  // name alone.
  const stock = await resolveTopicStock(topic, AbortSignal.timeout(LOOKUP_TIMEOUT_MS)).catch(() => undefined)
  // Checked after the wait, because another question may have taken its place in the meantime.
  if (isCurrent()) ask(item, { stock, name: topic.name })
}

function ask(item: NewsItem, { stock, name = '' }: { stock?: StockInfo | undefined; name?: string }): void {
  const { id: newsId, title, source, sourceLabel } = item
  const publishedAtMs = newsTimeMs(item)
  const asked = stock && instrumentMentionFor(stock)
  // The label of the found instrument wins, and the plain name of the topic stands in for it.
  const symbol = asked?.label ?? plainMentionLabel(name)
  const facts = { newsId, title, publishedAtMs, source: sourceLabel || source, instrumentIds: [stock?.instrumentId] }
  openAskAi({
    scene: 'news.item',
    values: { time: fullNewsTime(item), ...(symbol && { symbol }) },
    mentions: asked?.mentions ?? [],
    data: newsEntryData(facts),
    object: newsObjectKey({ newsId, title, publishedAtMs }),
  })
}

/** What the agent is told of an item. Undefined for one without a title or a time. */
export function newsEntryData(facts: NewsFacts): EntryData | undefined {
  // A text that is empty after clipping becomes undefined, so it is left out and fails the title
  // check.
  const text = (field: keyof typeof LENGTHS) => clipEntryText(facts[field], LENGTHS[field]) || undefined
  const [title, publishedAtMs] = [text('title'), normalizeEntryTimeMs(facts.publishedAtMs)]
  if (!title || !publishedAtMs) return undefined
  // An id that normalizes to nothing adds no entry, and the set drops repeated ones.
  const ids = new Set((facts.instrumentIds ?? []).flatMap((id) => normalizeEntryInstrumentId(id) ?? []))
  return withoutUndefined({
    kind: 'news' as const,
    newsId: text('newsId'),
    title,
    publishedAtMs,
    source: text('source'),
    instrumentIds: ids.size > 0 ? [...ids].slice(0, MAX_INSTRUMENTS) : undefined,
  })
}

/**
 * Without a readable time, the item's own text is shown, and NO_TIME if that is blank too.
 */
export function fullNewsTime(item: Pick<NewsItem, 'timestamp' | 'datetime'>): string {
  const timeMs = newsTimeMs(item)
  return timeMs ? formatDateTimeInZone(timeMs, agentDisplayTimeZone()) : item.datetime?.trim() || NO_TIME
}

/** The instrument that a topic of the type "stock" names. */
export async function resolveTopicStock({ code }: NewsTopic, signal?: AbortSignal): Promise<StockInfo | undefined> {
  // A code that begins with "global." or "cn." is an instrument id as well. Any other code is
  // looked up as a display symbol only.
  const instrumentId = /^(?:global|cn)\./.test(code) ? code : undefined
  const row = await fetchInstrumentBindings({ displaySymbol: code, instrumentId }, signal)
  // A row that arrives after the signal was aborted is ignored.
  return (!signal?.aborted && row && catalogInstrumentToStockInfo(row)) || undefined
}
