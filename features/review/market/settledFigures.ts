import { create } from 'zustand'
import { storeStartsFresh } from '#packages/core/lifetime/startFresh.ts'
import type { ReviewMarket } from '#packages/core/review/reviewMarkets.ts'

/** The latest day whose figures a market step has received, by market. The window's banner says whether it is today. */
const useArrivedDates = create<Partial<Record<ReviewMarket, string>>>(() => ({}))
storeStartsFresh(useArrivedDates)

/** Undefined until a market step has loaded. */
export function useArrivedDate(market: ReviewMarket): string | undefined {
  return useArrivedDates((dates) => dates[market])
}

export function noteArrivedDate(market: ReviewMarket, date: string): void {
  const known = useArrivedDates.getState()[market] ?? ''
  if (date > known) useArrivedDates.setState({ [market]: date })
}
