import { readDrawingRecords, type DrawingRecord } from '#packages/core/drawings/DrawingRecord.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { splitSuffix } from '#packages/core/markets/codes/splitSuffix.ts'
import { fieldsOf } from '#packages/core/records/readFields.ts'
import { isExternalFeedSymbol } from '#state/workspace/externalFeeds.ts'

export type Market = string | null | undefined
export type DrawingsMap = Readonly<Record<string, DrawingRecord[]>>

/** Shared by every instrument without drawings, so that a selector returns the same list each time. */
export const NO_DRAWINGS: DrawingRecord[] = []

/** The key under which an instrument's drawings are filed. It is empty for no instrument. */
export function drawingSymbolKey(code: string | undefined, market?: Market): string {
  return toQualifiedCode({ code, market })
}

/** Like `drawingSymbolKey`, but also empty for an instrument that is fed from outside, whose drawings are never kept. */
export function storedDrawingsKey(code: string | undefined, market?: Market): string {
  return isExternalFeedSymbol({ code, market }) ? '' : drawingSymbolKey(code, market)
}

/**
 * Older versions filed drawings under the bare code. That is an alias only of the instrument which the bare code
 * resolves to: "000001" is the Shenzhen stock, and the Shanghai index must not show its lines.
 */
export function drawingAliasKeys(code: string, market?: Market): string[] {
  const key = drawingSymbolKey(code, market)
  const { stem } = splitSuffix(key)
  return stem !== key && drawingSymbolKey(stem) === key ? [stem] : []
}

/** The key under which the map already holds the instrument, or null. */
export function resolveDrawingsKey(map: DrawingsMap, code: string, market?: Market): string | null {
  const keys = [drawingSymbolKey(code, market), ...drawingAliasKeys(code, market)]
  return keys.find((key) => Object.hasOwn(map, key)) ?? null
}

export function findDrawings(map: DrawingsMap, code: string): DrawingRecord[] {
  const key = resolveDrawingsKey(map, code)
  return key === null ? NO_DRAWINGS : map[key]!
}

export function readDrawingsMap(stored: unknown): DrawingsMap {
  return Object.fromEntries(Object.entries(fieldsOf(stored)).map(([key, list]) => [key, readDrawingRecords(list)]))
}
