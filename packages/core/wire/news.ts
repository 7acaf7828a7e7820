/** The datasets of news. All have the columns of `NewsItem`. */
export const NEWS_DATASETS = ['news', 'major_news', 'cctv_news', 'anns_d'] as const
export const MAX_NEWS_ITEMS = 500
export const MAX_NEWS_KEYWORD_LENGTH = 64

/** The type under which the business events carry a new item, and the topic that asks for it. */
export const NEWS_EVENT_TYPE = 'news:item'
export const NEWS_TOPIC = 'news'

export interface NewsTopic {
  type: 'stock' | 'industry' | 'concept'
  /** The display symbol of a stock, or the code of a board. */
  code: string
  name: string
  /** Where `name` is Chinese. */
  englishName?: string
}

/**
 * One item of the news. The datasets take `region`, `ts_code`, `keyword`, `start_date`, `end_date` and `limit`, and
 * give the newest items first.
 */
export interface NewsItem {
  /** The same each time the item is read. */
  id: string
  /** Beijing time, YYYY-MM-DD HH:mm:ss. */
  datetime: string
  /** Milliseconds. */
  timestamp: number
  title: string
  content: string
  source: (typeof NEWS_DATASETS)[number]
  sourceLabel: string
  region: 'cn' | 'global'
  topics: NewsTopic[]
}
