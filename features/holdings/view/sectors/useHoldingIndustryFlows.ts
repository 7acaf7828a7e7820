/*
 * Gathers the industries of the held shares, the flows of industry boards and the main-force flows
 * of the first holdings, and offers them as lookups. The hook turns the symbols into two text
 * keys, and its effect starts the reads anew only when a key changes. The reads run side by side,
 * and each merges its part into one shared state as it arrives, so callers see partial results
 * first. A failed read is logged at debug level and leaves the other parts alone.
 */
import { useEffect, useState } from 'react'
import { fetchEodScreener, fetchReviewBoardFlows } from '#market-data/end-of-day/endOfDayReaders.ts'
import { fetchCompanyBasics } from '#market-data/reference/companies/companyBasics.ts'
import { summarizeMainForceFlow, type MainForceFlow } from '#market-data/reference/trading/mainForceFlows.ts'
import { fetchMoneyFlowSeriesWithFallback } from '#market-data/reference/trading/tradingStatistics.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { splitSuffix } from '#packages/core/markets/codes/splitSuffix.ts'
import type { MarketCode } from '#packages/core/markets/marketCode.ts'
import { trimmedText, upperText } from '#packages/core/records/trimmedText.ts'
import { isHoldingDaySymbol } from '#packages/core/review/records/HoldingDay.ts'
import { readThroughOutage } from '#services/http/readThroughOutage.ts'
import { findBoardFlow } from './sectorShares.ts'

/** Boards' flows come in hundred millions. */
const YI = 100_000_000
const FLOW_DAYS = 10
/** Each is a request of its own, and only the day's largest outflow is shown. */
const MAX_FLOWS = 30
/** Each is a request of its own too. */
const MAX_LOOKUPS = 30

const log = createLogger('Holdings')

type Boards = Awaited<ReturnType<typeof fetchReviewBoardFlows>>

export interface IndustryFlows {
  industryOf: (symbol: string) => string | null
  /** In yuan. */
  flowOf: (industry: string) => number | null
  /** By symbol. */
  mainFlows: ReadonlyMap<string, MainForceFlow>
}

interface Found {
  industries: ReadonlyMap<string, string>
  boards: Boards
  mainFlows: ReadonlyMap<string, MainForceFlow>
}

/**
 * Shared starting state: with it, both lookups answer null and `mainFlows` is empty.
 */
const NOTHING: Found = { industries: new Map(), boards: [], mainFlows: new Map() }

/**
 * The industries of the mainland's shares among the holdings, and where money flowed. It reads once for each set of them.
 * Pass the largest holdings first.
 */
export function useHoldingIndustryFlows(symbols: readonly string[], enabled: boolean): IndustryFlows {
  const listed = symbols.map(upperText).filter(isHoldingDaySymbol)
  // Sorted and without duplicates, so a mere change of order, as when prices move, starts no new
  // reads. Text is used because effects compare dependencies by identity, and a new array would
  // differ on each render. When disabled the key is empty, and nothing is read.
  const keyOf = (own: readonly string[]) => (enabled ? [...new Set(own)].sort().join('|') : '')
  const key = keyOf(listed)
  const flowKey = keyOf(listed.slice(0, MAX_FLOWS))
  const [found, setFound] = useState(NOTHING)

  useEffect(() => {
    // Merges into the newest state, not the one of the render, so reads that finish close together
    // don't overwrite each other's parts.
    const add = (part: (known: Found) => Partial<Found>) => setFound((known) => ({ ...known, ...part(known) }))
    const miss = (failure: unknown) => log.debug('Industries and flows of the holdings are incomplete.', failure)
    const reads = new Owner()
    const read = <Value>(load: () => Promise<Value>, take: (value: Value) => void) =>
      reads.own(readThroughOutage(load, take, miss))
    if (key) {
      read(
        () => readIndustries(key.split('|')),
        (industries) => add(() => ({ industries })),
      )
      read(
        () => fetchReviewBoardFlows('industry', 1),
        (boards) => add(() => ({ boards })),
      )
    }
    // Splitting an empty key gives one empty string, which the filter drops.
    for (const symbol of flowKey.split('|').filter(Boolean)) {
      const stock = { code: symbol, market: splitSuffix(symbol).suffix as MarketCode }
      read(
        () => fetchMoneyFlowSeriesWithFallback(stock, FLOW_DAYS),
        (days) => {
          const flow = summarizeMainForceFlow(days)
          // A new map each time, since React compares state by identity and consumers may hold the
          // old one. A symbol without a summary keeps its earlier entry, if it has one.
          if (flow) add(({ mainFlows }) => ({ mainFlows: new Map(mainFlows).set(symbol, flow) }))
        },
      )
    }
    // Runs before the next reads start and on unmount, for the keys it belongs to.
    return () => reads.dispose()
  }, [key, flowKey])

  return {
    // An empty industry counts as unknown, just like a missing one.
    industryOf: (symbol) => found.industries.get(upperText(symbol)) || null,
    flowOf(industry) {
      const inflow = findBoardFlow(found.boards, industry)?.netInflow
      // A flow of zero stays zero, and only a missing one becomes null. An inflow of 1.5 gives
      // 150,000,000 yuan.
      return typeof inflow === 'number' ? inflow * YI : null
    },
    mainFlows: found.mainFlows,
  }
}

/** The day's list lacks the shares that were suspended, so these are looked up one by one. */
export async function readIndustries(symbols: readonly string[]): Promise<ReadonlyMap<string, string>> {
  const items = await fetchEodScreener()
  const industries = new Map(items.map((item) => [toQualifiedCode(item), item.industry]))
  const absent = symbols.filter((symbol) => !industries.has(symbol)).slice(0, MAX_LOOKUPS)
  // Settles all lookups, so one failure costs only its own share. Results keep the order of
  // `absent`, which lets the index below find the symbol.
  const found = await Promise.allSettled(absent.map(fetchCompanyBasics))
  found.forEach((company, index) => {
    if (company.status === 'fulfilled') industries.set(absent[index]!, trimmedText(company.value?.['industry']))
  })
  return industries
}
