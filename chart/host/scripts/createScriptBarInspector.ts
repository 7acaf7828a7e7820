import type { Candle } from '#packages/core/bars/Candle.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { LruMap } from '#packages/core/records/LruMap.ts'

export interface InspectedScript {
  scriptId: string
  /** Changes with the script's text and inputs. */
  cacheScope: string
}

interface InspectorOptions<Script, Result> {
  /** Runs one script on the bars. Null is a failure. */
  submit: (script: Script, candles: readonly Candle[]) => Promise<Result | null>
  slowThresholdMs?: number
  slowCooldownMs?: number
  failureCooldownMs?: number
  cacheCapacity?: number
  onScriptDisabled?: (scriptId: string, reason: 'slow') => void
}

interface Inspection<Script> {
  scripts: readonly Script[]
  barIndex: number
  candles: readonly Candle[]
  seriesKey: string
}

const log = createLogger('ScriptBarInspector')

/**
 * Shows what scripts gave at an earlier bar, by running them on the bars up to it. A pointer passes many bars, so
 * results are remembered, and a script that is slow or fails is left out for a while.
 */
export function createScriptBarInspector<Script extends InspectedScript, Result>({
  submit,
  slowThresholdMs = 1500,
  slowCooldownMs = 30_000,
  failureCooldownMs = 5000,
  cacheCapacity = 64,
  onScriptDisabled,
}: InspectorOptions<Script, Result>) {
  const cache = new LruMap<string, Result>(cacheCapacity)
  const running = new Map<string, Promise<Result | null>>()
  const restsUntil = new Map<string, number>()
  let currentSeriesKey: string | undefined

  function rest(scriptId: string, durationMs: number): void {
    restsUntil.set(scriptId, Math.max(restsUntil.get(scriptId) ?? 0, Date.now() + durationMs))
  }

  async function run(script: Script, candles: readonly Candle[]): Promise<Result | null> {
    const startedAt = Date.now()
    let result: Result | null = null
    try {
      result = await submit(script, candles)
    } catch (error) {
      log.warn('A script failed on the inspected bars', script.scriptId, error)
    }
    if (result === null) rest(script.scriptId, failureCooldownMs)
    if (Date.now() - startedAt > slowThresholdMs) {
      rest(script.scriptId, slowCooldownMs)
      onScriptDisabled?.(script.scriptId, 'slow')
    }
    return result
  }

  async function resultOf(
    script: Script,
    { barIndex, candles, seriesKey }: Inspection<Script>,
  ): Promise<Result | null> {
    if (Date.now() < (restsUntil.get(script.scriptId) ?? 0)) return null
    const key = [script.scriptId, script.cacheScope, seriesKey, barIndex + 1].join('|')
    const known = cache.get(key) ?? running.get(key)
    if (known !== undefined) return known
    const started = run(script, candles.slice(0, barIndex + 1))
    running.set(key, started)
    const result = await started.finally(() => running.delete(key))
    if (result !== null && seriesKey === currentSeriesKey) cache.set(key, result)
    return result
  }

  /** Returns the results by script id. The newest bar is never inspected, because the chart shows its values already. */
  async function inspect(inspection: Inspection<Script>): Promise<Map<string, Result>> {
    const { scripts, barIndex, candles, seriesKey } = inspection
    if (barIndex < 0 || barIndex >= candles.length - 1) return new Map()
    if (seriesKey !== currentSeriesKey) cache.clear()
    currentSeriesKey = seriesKey
    const results = await Promise.all(scripts.map((script) => resultOf(script, inspection)))
    return new Map(results.flatMap((result, i) => (result === null ? [] : [[scripts[i]!.scriptId, result]])))
  }

  return { inspect }
}
