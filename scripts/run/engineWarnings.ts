import { t, type PageText } from '#app/i18n/i18n.ts'
import { formatCount } from '#packages/core/numbers/decimals.ts'
import { isEngineWarning, type PineLogEntry } from '#packages/core/scripts/PineScriptResult.ts'
import { describeDiagnostic } from '#scripts/editor/translateScriptMessage.ts'
import type { RunLogLine } from './RunBars.ts'

/** A script may log on every bar. The console gets its newest lines. */
const MAX_SCRIPT_LINES = 200

/** What `isEngineWarning` finds. Each is told once, with its line. */
export function engineWarningsOf(logs: readonly PineLogEntry[]): PageText[] {
  return withoutRepeats(logs.filter(isEngineWarning)).map(({ message, line }) => () => {
    const text = describeDiagnostic({ message, line, type: 'runtime' })
    return line === undefined ? t('scriptingUi.backtest.engineWarning', { message: text }) : text
  })
}

/** A run's log for the studio's console. What the engine has to say all stays, and stands last, where it is seen. */
export function consoleLinesOf(logs: readonly PineLogEntry[]): RunLogLine[] {
  const toLine = ({ level, message, line }: PineLogEntry): RunLogLine => {
    if (line === undefined) return { level, message }
    return { level, message: () => describeDiagnostic({ message, line, type: 'runtime' }) }
  }
  const own = logs.filter(isScriptsOwnLine)
  const cut = () => t('scriptStudio.panels.logCut', { count: formatCount(MAX_SCRIPT_LINES) })
  return [
    ...(own.length > MAX_SCRIPT_LINES ? [{ level: 'info' as const, message: cut }] : []),
    ...own.slice(-MAX_SCRIPT_LINES).map(toLine),
    ...withoutRepeats(logs.filter((entry) => !isScriptsOwnLine(entry))).map(toLine),
  ]
}

function withoutRepeats(logs: readonly PineLogEntry[]): PineLogEntry[] {
  return [...new Map(logs.map((entry) => [`${entry.line} ${entry.message}`, entry])).values()]
}

function isScriptsOwnLine({ source }: PineLogEntry): boolean {
  return source === 'script'
}
