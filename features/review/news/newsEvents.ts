// What makes a news item matter to a review.
import type { Translate } from '#app/i18n/i18n.ts'
import type { NewsItem, NewsTopic } from '#market-data/reference/news/newsReaders.ts'
import { newsTimeMs } from '#market-data/reference/news/newsTime.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { reviewSymbolKey } from '#packages/core/review/records/watchItems.ts'

const NEWS_EVENT_TYPES = ['policy', 'company', 'market'] as const
export type NewsEventType = (typeof NEWS_EVENT_TYPES)[number]

export interface ReviewNewsEvent extends NewsItem {
  timeMs: number
  eventType: NewsEventType
  /** From 1 to 99. */
  importance: number
  /** Why it is put forward. */
  hotReason: string
  relatedStocks: NewsTopic[]
  relatedConcepts: NewsTopic[]
  /** The keys of the related stocks. */
  stockKeys: string[]
  /** It names a stock of the watchlist or of the chart. */
  matchedWatchlist: boolean
}

const STATE_TELEVISION = 'cctv_news'
const ANNOUNCEMENTS = 'anns_d'

// The feed is written in Chinese, whatever the interface speaks.
const POLICY_WORDS = /国务院|中央|总书记|政治局|国常会|发改委|工信部|部署|规划|纲要|政策|改革|扩大内需|高质量发展|会议/
const THEME_WORDS = /人工智能|半导体|算力|数据要素|新能源|低空|消费|地产|医药|军工|出口|粮食|能源/
const CATALYST_WORDS = /涨价|获批|订单|并购|重组|增持|回购|停牌|合作协议|采购量|万片|亿元/
const RISK_WORDS = /风险|处罚|调查|违规|不及预期|终止|减持/

/** The watched codes are qualified, since an index and a stock may share their digits. */
export function buildNewsEvent(item: NewsItem, watchedCodes: ReadonlySet<string>, t: Translate): ReviewNewsEvent {
  const relatedStocks = item.topics.filter(({ type }) => type === 'stock')
  const relatedConcepts = item.topics.filter(({ type }) => type === 'concept')
  const facts = {
    eventType: eventTypeOf(item, relatedStocks),
    relatedStocks,
    relatedConcepts,
    matchedWatchlist: relatedStocks.some(({ code }) => watchedCodes.has(toQualifiedCode({ code }))),
  }
  const isTelevision = item.source === STATE_TELEVISION
  return {
    ...item,
    ...facts,
    stockKeys: relatedStocks.map(({ code }) => reviewSymbolKey(code)),
    timeMs: newsTimeMs(item),
    importance: isTelevision ? scoreCctvNews(item.title, item.content) : scoreNewsEvent({ item, ...facts }),
    hotReason: isTelevision ? t('reviewDomain.news.reason.cctv') : newsHotReason(facts, item.sourceLabel, t),
  }
}

/** The most important first, and of equal ones the latest. */
export function rankNewsEvents(events: readonly ReviewNewsEvent[]): ReviewNewsEvent[] {
  return events.toSorted((a, b) => b.importance - a.importance || b.timeMs - a.timeMs)
}

type EventFacts = Pick<ReviewNewsEvent, 'eventType' | 'relatedStocks' | 'relatedConcepts' | 'matchedWatchlist'>

export function scoreCctvNews(title: string, content: string): number {
  const text = `${title} ${content}`
  return clamp(58 + (POLICY_WORDS.test(text) ? 12 : 0) + (THEME_WORDS.test(text) ? 6 : 0), 1, 96)
}

export function scoreNewsEvent({ item, ...facts }: EventFacts & { item: NewsItem }): number {
  const text = `${item.title} ${item.content}`
  const relations = Math.min(18, facts.relatedStocks.length * 5 + facts.relatedConcepts.length * 4)
  const ofType = { policy: 12, company: 8, market: 0 }[facts.eventType]
  const score =
    45 +
    (facts.matchedWatchlist ? 18 : 0) +
    relations +
    ofType +
    (CATALYST_WORDS.test(text) ? 10 : 0) +
    (RISK_WORDS.test(text) ? 6 : 0) +
    (item.source === 'tushare' ? 3 : 0)
  return clamp(score, 1, 99)
}

function newsHotReason(facts: EventFacts, source: string, t: Translate): string {
  const reason = (name: string, values = {}) => t(`reviewDomain.news.reason.${name}`, values)
  const { relatedStocks, relatedConcepts, eventType } = facts
  if (facts.matchedWatchlist) return reason('watchlistHit')
  if (relatedStocks.length > 0 && relatedConcepts.length > 0) return reason('stocksAndConcepts')
  if (eventType !== 'market') return reason(eventType)
  if (relatedConcepts.length > 0) return reason('concepts')
  return reason('sourceEvent', { source: source || reason('sourceFallback') })
}

/** A report on the market may name the share that leads a board. It is about that company only if its title says so. */
function eventTypeOf({ source, title, topics }: NewsItem, relatedStocks: readonly NewsTopic[]): NewsEventType {
  if (source === STATE_TELEVISION) return 'policy'
  const [stock] = relatedStocks
  const isAboutStock = topics.length === 1 || (stock && title.includes(stock.name))
  if (source === ANNOUNCEMENTS || (relatedStocks.length === 1 && isAboutStock)) return 'company'
  return POLICY_WORDS.test(title) ? 'policy' : 'market'
}
