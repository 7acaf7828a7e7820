import { localeStore, t } from '#app/i18n/i18n.ts'
import { translateEngineText } from '#app/i18n/translateEngineText.ts'
import type { PineDiagnostic } from '#packages/core/scripts/PineScriptResult.ts'

export const SCRIPT_LANGUAGE_LABELS = { pine: 'Pine Script' } as const

const CACHE_CAPACITY = 500
const POSITIONS = [/at line (\d+), column (\d+)/, /at (\d+):(\d+)/, /第\s*(\d+)\s*行(?:第(\d+)列)?/]
/** The engine counts bars from 0, and names the kind of a failure that carries no more than a text. */
const FAILURE_ON_BAR = /^\[bar (\d+)\] (?:Error: )?([^]*)$/

const cache = new Map<string, string>()
localeStore.subscribe(() => cache.clear())

/** A message of the script engine in the language of the page. */
export function translateScriptMessage(text: string): string {
  const known = cache.get(text)
  if (known !== undefined) return known
  const { locale } = localeStore.getState()
  const [, bar, failure = text] = FAILURE_ON_BAR.exec(text) ?? []
  const message = translateEngineText(failure, locale, (name, values) => t(`scriptingUi.phrases.${name}`, values))
  const translated = bar ? t('scriptingUi.chart.errorOnBar', { message, bar: Number(bar) + 1 }) : message
  if (cache.size >= CACHE_CAPACITY) cache.clear()
  cache.set(text, translated)
  return translated
}

/** A syntax error names its place only in its text. */
export function locateDiagnostic<Diagnostic extends PineDiagnostic>(diagnostic: Diagnostic): Diagnostic {
  const [, line, column = 1] = POSITIONS.map((form) => form.exec(diagnostic.message)).find(Boolean) ?? []
  return line && diagnostic.line === undefined
    ? { ...diagnostic, line: Number(line), column: Number(column) }
    : diagnostic
}

/** What is wrong, and what to write instead where the engine knows that. */
export function explainDiagnostic({ message, hint }: PineDiagnostic): string {
  const told = translateScriptMessage(message)
  return hint ? t('scriptingUi.chart.withHint', { message: told, hint: translateScriptMessage(hint) }) : told
}

/** One line that also says where. */
export function describeDiagnostic(diagnostic: PineDiagnostic): string {
  const { line } = locateDiagnostic(diagnostic)
  const message = explainDiagnostic(diagnostic)
  return line === undefined ? message : t('scriptingUi.chart.errorAtLine', { line, message })
}
