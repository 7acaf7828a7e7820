/*
 * Serves news items as a dataset, filtered by the request's query. The query is checked at once,
 * so a bad filter throws before a table exists, while the items are looked up only as the caller
 * walks the rows. The walk goes from the newest day to the oldest and stops at the limit, so a
 * small limit spares the older days.
 */
import { readDay, type Dataset } from '#local-services/data/reference/Dataset.ts'
import { readChoice, readText, readWhole } from '#local-services/http/readRequest.ts'
import { invalid } from '#local-services/http/Refusal.ts'
import { MAX_NEWS_DAYS } from '#local-services/market/news/NewsDesk.ts'
import { marketSearchTexts } from '#packages/core/instruments/simplifiedText.ts'
import { holdsSearchText } from '#packages/core/records/toSearchText.ts'
import { upperText } from '#packages/core/records/trimmedText.ts'
import { MAX_NEWS_ITEMS, MAX_NEWS_KEYWORD_LENGTH, type NewsItem } from '#packages/core/wire/news.ts'

const DEFAULT_ITEMS = 100
/** How far back a search goes without a start date. */
const USUAL_DAYS = 30

/** The filters are those that `NewsItem` describes. */
export function newsOf(source: NewsItem['source']): Dataset {
  return ({ market, query, nowMs }) => {
    const limit = readWhole('limit', query['limit'], 1, MAX_NEWS_ITEMS) ?? DEFAULT_ITEMS
    const region = query['region'] && readChoice('region', query['region'], ['cn', 'global'])
    const code = upperText(query['ts_code'])
    const keywords = marketSearchTexts(readText('keyword', query['keyword'] ?? '', MAX_NEWS_KEYWORD_LENGTH))
    // An end date in the future is cut to the market's current day; without one, Infinity leaves
    // that day as the end.
    const last = Math.min(readDay(query, 'end_date') ?? Infinity, market.catalogueAt(nowMs).day)
    // Both ends count, hence the + 1: with last at day 100, first is day 71, which makes 30 days.
    const first = readDay(query, 'start_date') ?? last - USUAL_DAYS + 1
    // A start after the end gives a negative difference, passes here and yields no rows.
    if (last - first >= MAX_NEWS_DAYS)
      throw invalid(`start_date may lie ${MAX_NEWS_DAYS} days before end_date at most.`)

    const textsOf = ({ title, content, topics }: NewsItem) => [
      title,
      content,
      ...topics.flatMap(({ name, englishName = '', code: own }) => [name, englishName, own]),
    ]
    // The filters must all hold, but one keyword found in one of the texts is enough. The code is
    // compared in upper case on both sides.
    const passes = (item: NewsItem) =>
      item.source === source &&
      (!region || item.region === region) &&
      (!code || item.topics.some((topic) => topic.code.toUpperCase() === code)) &&
      textsOf(item).some((text) => keywords.some((keyword) => holdsSearchText(text, keyword)))
    function* rows() {
      let count = 0
      for (let day = last; day >= first; day--) {
        // The delegation passes the steps of the news lookup on to the caller and takes the day's
        // items from its return value.
        for (const item of yield* market.news.on(day, nowMs)) {
          if (!passes(item)) continue
          // A copy, so that a caller who changes a row leaves the market's own item as it was.
          yield { ...item }
          if (++count === limit) return
        }
        // An empty step after each day lets the caller pause even when a long run of days has no
        // match.
        yield
      }
    }
    return { rows: rows(), range: { first, last } }
  }
}
