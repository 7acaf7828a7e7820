/*
 * Turns an SMC result into structure breaks, open zones, liquidity levels and a trend. The lists
 * go through the same two steps: they are put in order of time, then cut to their newest items.
 * Liquidity needs more care, because single extremes and a list of equal highs and lows share one
 * limit. Signs become words on the way.
 */
import {
  CLIENT_RESEARCH_LIMITS,
  type ClientResearchResult,
  type ResearchData,
} from '#packages/core/agent/clientResearch.ts'
import type { SmcPivot, SmcResult } from '#packages/core/analysis/SmcResult.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import { inOrderOf, tellNewest, windowOf } from './resultParts.ts'

type SmcData = ResearchData<'smc'>
type Liquidity = SmcData['liquidity'][number]

interface Dated {
  time: number
}

const LIMITS = CLIENT_RESEARCH_LIMITS

export function smcResearchSnapshot(result: SmcResult, bars: BarColumns): ClientResearchResult | undefined {
  const window = windowOf(bars)
  if (!window) return undefined
  const { structures, orderBlocks, fairValueGaps, trend } = result
  // Shared by order blocks and gaps, which name their edges differently; edgesOf brings both to
  // top and bottom. Mitigated zones are removed before the limit applies, so they can't take the
  // places of open ones.
  const zones = <Zone extends Dated & { bias: 1 | -1; mitigated: boolean }>(
    list: readonly Zone[],
    edgesOf: (zone: Zone) => { top: number; bottom: number },
  ) =>
    tellNewest(
      inOrderOf(
        list.filter(({ mitigated }) => !mitigated),
        timeOf,
      ),
      LIMITS.zones,
      (zone) => ({ bias: biasOf(zone.bias), fromMs: zone.time, ...edgesOf(zone) }),
    )
  return {
    kind: 'smc',
    engine: 'smc-cleanroom',
    ...window,
    data: {
      trend: biasOf(trend),
      structureBreaks: tellNewest(
        inOrderOf(structures, timeOf),
        LIMITS.structureBreaks,
        ({ type, bias, time, level, isInternal }) => ({
          type,
          bias: biasOf(bias),
          barMs: time,
          price: level,
          ...(isInternal && { internal: true as const }),
        }),
      ),
      orderBlocks: zones(orderBlocks, ({ high, low }) => ({ top: high, bottom: low })),
      fairValueGaps: zones(fairValueGaps, ({ top, bottom }) => ({ top, bottom })),
      liquidity: findLiquidity(result),
    },
  }
}

/** The strong and weak extremes always go along. Equal highs and lows fill the places that these leave. */
function findLiquidity({ strongHigh, weakHigh, strongLow, weakLow, equalHLs }: SmcResult): Liquidity[] {
  const extremes: [type: Liquidity['type'], pivot: SmcPivot | null][] = [
    ['strong_high', strongHigh],
    ['weak_high', weakHigh],
    ['strong_low', strongLow],
    ['weak_low', weakLow],
  ]
  const known = extremes.flatMap(([type, pivot]) => (pivot ? { type, price: pivot.price, time: pivot.time } : []))
  // Reserves places for the extremes: with a limit of 20 and 3 extremes known, the newest 17 equal
  // points stay. The limit has to be greater than the four possible extremes, because slice(-0)
  // would return the whole list.
  const equal = inOrderOf(equalHLs, timeOf).slice(-(LIMITS.zones.maxItems - known.length))
  // Sorted once more because the extremes were put in front regardless of their time. The list
  // already fits the limit, so an old extreme isn't pushed out by newer points.
  return tellNewest(
    inOrderOf<Dated & Omit<Liquidity, 'barMs'>>([...known, ...equal], timeOf),
    LIMITS.zones,
    (point) => ({
      type: point.type,
      price: point.price,
      barMs: point.time,
    }),
  )
}

function timeOf({ time }: Dated): number {
  return time
}

/**
 * Zones and breaks carry 1 or -1. The trend can also be 0, which becomes "neutral".
 */
function biasOf(sign: 1 | -1 | 0): SmcData['trend'] {
  if (sign === 0) return 'neutral'
  return sign === 1 ? 'bullish' : 'bearish'
}
