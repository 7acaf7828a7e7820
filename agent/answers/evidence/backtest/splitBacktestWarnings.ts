import type { Translate } from '#app/i18n/i18n.ts'
import { translateScriptMessage } from '#scripts/editor/translateScriptMessage.ts'
import { BACKTEST_NOTE_PATTERNS, BACKTEST_RULES_SENTENCE } from '#packages/core/agent/evidence/backtestNotes.ts'

/**
 * The service's sentences about a backtest in the reader's language: how large its positions were, and what else there
 * is to know. The rules by which orders fill have a line of their own on every card.
 */
export function splitBacktestWarnings(
  warnings: readonly string[],
  t: Translate,
): { position: string | undefined; others: string[] } {
  let position: string | undefined
  const others: string[] = []
  for (const warning of warnings) {
    if (warning === BACKTEST_RULES_SENTENCE) continue
    const note = BACKTEST_NOTE_PATTERNS.find(({ pattern }) => pattern.test(warning))
    const [, value = ''] = note?.pattern.exec(warning) ?? []
    const text = note ? t(note.key, { [note.placeholder ?? '']: translateScriptMessage(value) }) : warning
    if (note?.role === 'position') position = text
    else others.push(text)
  }
  return { position, others }
}
