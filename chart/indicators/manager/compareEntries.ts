import type { OverlayIndicatorEntry, SubIndicatorEntry } from '#chart/engine/context/records.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

type Entry = OverlayIndicatorEntry & Partial<SubIndicatorEntry>

/** `next`, but with the stored object for every entry that draws the same; and `stored` itself when all do. */
export function keepUnchanged<Kept extends Entry>(stored: readonly Kept[], next: readonly Kept[]): readonly Kept[] {
  const kept = next.map((entry) => stored.find((old) => drawsTheSame(old, entry)) ?? entry)
  return kept.length === stored.length && kept.every((entry, i) => entry === stored[i]) ? stored : kept
}

/** More than new values or colours: the legend gets other rows, or the panels another layout. */
export function isStructureChanged(stored: readonly Entry[], next: readonly Entry[]): boolean {
  return stored.length !== next.length || next.some((entry, i) => structureOf(entry) !== structureOf(stored[i]!))
}

function structureOf({ type, title, result, config }: Entry): string {
  const hasValues = Object.values(result.values).some(({ length }) => length > 0)
  return [type, title, result.type, config?.visible !== false, config?.origin?.layerId, hasValues].join('|')
}

function drawsTheSame(a: Entry, b: Entry): boolean {
  return hasSameSeries(a.result, b.result) && settingsOf(a) === settingsOf(b)
}

function hasSameSeries(a: IndicatorResult, b: IndicatorResult): boolean {
  const names = Object.keys(a.values)
  return (
    a.type === b.type &&
    names.length === Object.keys(b.values).length &&
    names.every((name) => a.values[name] === b.values[name])
  )
}

function settingsOf({ type, title, colors, config }: Entry): string {
  return JSON.stringify([type, title, colors, config])
}
