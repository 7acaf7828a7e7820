// Checks a run's limits on the page, and copies all that the run may ask for: the caller's bars change with the next
// tick, and a worker can't call the caller's functions.
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import { NUMBERS_PER_BAR, packBars } from '#packages/core/bars/packedBars.ts'
import { MAX_AUXILIARY_BARS, MAX_FINANCIAL_DATA_POINTS, MAX_INPUT_BARS, MAX_PINE_SCRIPT_LENGTH } from '#pine/limits.ts'
import type { PineBarSeries, PineExecuteOptions } from '#pine/PineExecuteOptions.ts'
import type { ReplayProvider } from '#pine/strategy/StrategyRunConfig.ts'
import { PineParser } from '#pine/syntax/PineParser.ts'
import type { PackedSeries, PackedSubBars, ScriptWorkerConfig } from './scriptMessages.ts'

const MAX_SCRIPT_IMPORTS = 128
const MAX_IMPORTED_SOURCE_CHARS = 1_000_000
const MAX_CONFIG_ENTRIES = 100_000

const IMPORT_LINE = /^[ \t\uFEFF]*import[ \t].*/gim

export interface ScriptRunOptions extends Omit<PineExecuteOptions, 'getCrossSymbolCandles'> {
  /** All that the script may request of other symbols, by `crossSymbolKey`. One that can't be had has no bars. */
  crossSymbolCandles?: ReadonlyMap<string, PineBarSeries | undefined>
}

/** Throws for the first limit that the run exceeds. */
export function prepareScriptExecutionConfig(
  code: string,
  candles: BarColumns,
  options: ScriptRunOptions,
): ScriptWorkerConfig {
  const { resolveImport, crossSymbolCandles, replayProvider, lowerTimeframeCandles = {}, ...plain } = options
  const importedScripts = resolveScriptImports(code, resolveImport)
  checkLimit('Script length', code.length, MAX_PINE_SCRIPT_LENGTH)
  checkLimit('Input bar', candles.length, MAX_INPUT_BARS)
  if ((options.inputOverrides?.size ?? 0) > MAX_CONFIG_ENTRIES) {
    throw new Error(`Input override entry limit exceeded: ${MAX_CONFIG_ENTRIES}`)
  }

  const auxiliary = new AuxiliaryBars()
  const lowerTimeframes = Object.entries(lowerTimeframeCandles).map(
    ([period, series]) => [period, auxiliary.pack(series)] as const,
  )
  const replaySubBars = replayProvider && auxiliary.packSubBars(replayProvider, candles.length)
  // A symbol that no longer fits is passed as one without bars, and the run goes on.
  const otherSymbols =
    crossSymbolCandles &&
    Array.from(crossSymbolCandles, ([key, series]) => {
      return [key, series && auxiliary.hasRoomFor(series.bars) ? auxiliary.pack(series) : undefined] as const
    })

  const points = Object.values(options.financialData ?? {}).reduce((count, list) => count + list.length, 0)
  checkLimit('Financial data point', points, MAX_FINANCIAL_DATA_POINTS)
  return {
    ...plain,
    inputOverrides: new Map(options.inputOverrides),
    importedScripts,
    lowerTimeframeCandles: new Map(lowerTimeframes),
    crossSymbolCandles: otherSymbols && new Map(otherSymbols),
    replaySubBars,
    auxiliaryBarReservation: replaySubBars?.starts.at(-1) ?? 0,
  }
}

/** The sources of the script's libraries and of theirs, by path. */
export function resolveScriptImports(
  code: string,
  resolveImport: PineExecuteOptions['resolveImport'],
): Map<string, string> {
  const importedScripts = new Map<string, string>()
  if (!resolveImport) return importedScripts
  let totalChars = 0
  let visited = 0
  // A set's iterator also visits what is added on the way.
  const paths = new Set(importPathsOf(code))
  for (const path of paths) {
    if (++visited > MAX_SCRIPT_IMPORTS) throw new Error(`Import count limit exceeded: ${MAX_SCRIPT_IMPORTS}`)
    const source = resolveImport(path)
    if (!source) continue
    if (source.length > MAX_PINE_SCRIPT_LENGTH) {
      throw new Error(`Imported script "${path}" exceeds ${MAX_PINE_SCRIPT_LENGTH} characters`)
    }
    checkLimit('Imported source', (totalChars += source.length), MAX_IMPORTED_SOURCE_CHARS)
    importedScripts.set(path, source)
    for (const inner of importPathsOf(source)) paths.add(inner)
  }
  return importedScripts
}

/** The parser reads each import line, so that the page asks for exactly the path that the engine will. */
function importPathsOf(source: string): string[] {
  return (source.match(IMPORT_LINE) ?? []).flatMap((line) => {
    try {
      return new PineParser()
        .parse(line)
        .body.flatMap((statement) => (statement.type === 'ImportStatement' ? statement.path : []))
    } catch {
      // The engine reports the syntax error, with its real line.
      return []
    }
  })
}

function checkLimit(subject: string, count: number, limit: number): void {
  if (count > limit) throw new Error(`${subject} limit exceeded: ${count} > ${limit}`)
}

/** Packs the bars beside the chart's own, and counts them. Bars that come under several names count once. */
class AuxiliaryBars {
  private readonly packed = new Map<BarColumns, Float64Array>()
  private count = 0

  hasRoomFor(bars: BarColumns): boolean {
    return this.packed.has(bars) || this.count + bars.length <= MAX_AUXILIARY_BARS
  }

  pack(series: PineBarSeries): PackedSeries {
    const bars = this.packed.get(series.bars) ?? this.countAndPack(series.bars)
    this.packed.set(series.bars, bars)
    return { ...series, bars }
  }

  packSubBars(provider: ReplayProvider, barCount: number): PackedSubBars {
    const starts = new Uint32Array(barCount + 1)
    const pieces = Array.from({ length: barCount }, (_, barIndex) => {
      const subBars = provider.getSubBars(barIndex)
      starts[barIndex + 1] = starts[barIndex]! + (subBars?.length ?? 0)
      return subBars && this.countAndPack(subBars)
    })
    const bars = new Float64Array(starts[barCount]! * NUMBERS_PER_BAR)
    for (const [barIndex, piece] of pieces.entries()) if (piece) bars.set(piece, starts[barIndex]! * NUMBERS_PER_BAR)
    return { bars, starts }
  }

  private countAndPack(bars: BarColumns): Float64Array {
    checkLimit('Auxiliary bar', (this.count += bars.length), MAX_AUXILIARY_BARS)
    return packBars(bars)
  }
}
