import type { PineLogEntry } from '#packages/core/scripts/PineScriptResult.ts'
import { describeDiagnostic } from '#scripts/editor/translateScriptMessage.ts'

/** A missing bar magnifier has a notice of its own. */
const BAR_MAGNIFIER = /^use_bar_magnifier/

export function isScriptsOwnLine({ source }: PineLogEntry): boolean {
  return source === 'script'
}

/**
 * What the engine says of a run that is not the script which was written: unknown names, requests that it can't work
 * out, and the like. Each is told once, with its line.
 */
export function engineWarningsOf(logs: readonly PineLogEntry[]): string[] {
  const warnings = logs.filter(
    (entry) => entry.level === 'warn' && !isScriptsOwnLine(entry) && !BAR_MAGNIFIER.test(entry.message),
  )
  return [...new Set(warnings.map(({ message, line }) => describeDiagnostic({ message, line, type: 'runtime' })))]
}
