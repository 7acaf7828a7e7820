import { fetchInstrumentNews, fetchNewsByCategory } from './newsReaders.ts'

/** What the news tab and the daily review ask for. */
export const newsApi = {
  fetchNewsFeed: (category = 'all', limit = 50) => fetchNewsByCategory(category, limit),
  reloadNewsFeed: (category = 'all', limit = 50) => fetchNewsByCategory(category, limit),
  fetchStockNews: (
    codeOrText: string,
    market: string,
    limit = 80,
    { signal }: { signal?: AbortSignal | undefined } = {},
  ) => fetchInstrumentNews(codeOrText, market, limit, signal),
}
