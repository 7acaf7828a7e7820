// The identity of a bar series and of a settings record, as a result reports them.
import {
  CHANLUN_STRUCTURE_PARAM_KEYS,
  normalizeChanLunParams,
  type ChanLunParams,
} from '#packages/core/analysis/chanlun/chanLunParams.ts'
import type { ChanLunRuntimeInfo } from '#packages/core/analysis/chanlun/ChanLunSignal.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import { isJsonObject } from '#packages/core/records/readFields.ts'

/**
 * Reported beside the hashes but not part of them, so a new version leaves both unchanged.
 */
const ALGORITHM_VERSION = 'chanlun-structure-v2'
/**
 * The standard 32-bit FNV-1a constants. The basis is 811c9dc5 in hex, which is also the hash of an
 * empty text.
 */
const FNV_OFFSET_BASIS = 2166136261
const FNV_PRIME = 16777619

/** The hash of the first `count` bars of a series. Writing bars as text is slow, so a later hash goes on from here. */
export interface BarsHash {
  count: number
  /**
   * The raw running hash, which may be negative; `toHex32` makes it readable.
   */
  value: number
}

export const NO_BARS_HASH: BarsHash = { count: 0, value: FNV_OFFSET_BASIS }

/**
 * `knownHash` must stem from the leading bars of this same series. That is not checked, and a
 * wrong one gives a wrong signature.
 */
export function createChanLunRuntimeInfo(
  source: string,
  bars: BarColumns,
  params: Partial<ChanLunParams>,
  knownHash = NO_BARS_HASH,
): ChanLunRuntimeInfo {
  return {
    source,
    generatedAt: Date.now(),
    barsSignature: chanLunCandleSignature(bars, knownHash),
    paramsHash: hashChanLunParams(params),
    bars: bars.length,
    firstTime: bars.time[0] ?? null,
    lastTime: bars.time.at(-1) ?? null,
    ...(params.timeframe ? { timeframe: params.timeframe } : {}),
    algorithmVersion: ALGORITHM_VERSION,
  }
}

export function chanLunCandleSignature(bars: BarColumns, knownHash = NO_BARS_HASH): string {
  const { value } = extendBarsHash(knownHash, bars, bars.length)
  return [bars.length, bars.time[0], bars.time.at(-1), toHex32(value)].join(':')
}

/**
 * Feeding the bars in one by one gives the same hash as their joined text, so it does not matter
 * where an earlier call stopped. `known` is not changed, and its count must not exceed `count`.
 */
export function extendBarsHash(known: BarsHash, bars: BarColumns, count: number): BarsHash {
  const { time, open, high, low, close, volume } = bars
  let { value } = known
  for (let i = known.count; i < count; i++) {
    value = fnv1a(value, `${time[i]}|${open[i]}|${high[i]}|${low[i]}|${close[i]}|${volume[i]};`)
  }
  return { count, value }
}

export function hashChanLunParams(params: Partial<ChanLunParams>): string {
  return fnv1aHex32(chanLunStructuralParamsKey(params))
}

/** Two records have the same key when they differ only in what is shown. */
export function chanLunStructuralParamsKey(params: Partial<ChanLunParams>): string {
  // Normalizing first lets a default that is spelled out match one that is left out.
  return canonicalParamText(pickStructureParams(normalizeChanLunParams(params)))
}

export function fnv1aHex32(text: string): string {
  return toHex32(fnv1a(FNV_OFFSET_BASIS, text))
}

function pickStructureParams(params: ChanLunParams): object {
  // JSON has no text for undefined, so such keys are dropped, and one set to undefined equals one
  // that is absent.
  const presentKeys = CHANLUN_STRUCTURE_PARAM_KEYS.filter((key) => params[key] !== undefined)
  return Object.fromEntries(presentKeys.map((key) => [key, params[key]]))
}

/** JSON with sorted keys. */
function canonicalParamText(value: unknown): string {
  if (Array.isArray(value)) return `[${value.map(canonicalParamText).join(',')}]`
  if (!isJsonObject(value)) return JSON.stringify(value)
  // The order in which a caller wrote the keys must not affect the hash.
  const keys = Object.keys(value).sort()
  return `{${keys.map((key) => `${JSON.stringify(key)}:${canonicalParamText(value[key])}`).join(',')}}`
}

function fnv1a(start: number, text: string): number {
  let hash = start
  // `Math.imul` keeps the low 32 bits exactly, where an ordinary product could pass 2^53 and be
  // rounded.
  for (let i = 0; i < text.length; i++) hash = Math.imul(hash ^ text.charCodeAt(i), FNV_PRIME)
  return hash
}

function toHex32(hash: number): string {
  // The shift reads the signed value as unsigned, so −1 becomes ffffffff, and the padding keeps
  // leading zeros.
  return (hash >>> 0).toString(16).padStart(8, '0')
}
