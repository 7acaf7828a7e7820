// The script engine writes most of its messages in simplified Chinese. The Chinese catalogue of `scriptingUi.phrases`
// holds those phrases exactly as the engine writes them, with placeholders where it puts in a name or a number.
import { localeStore, t } from '#app/i18n/i18n.ts'
import chinesePhrases from '#locales/scriptingUi/phrases/zh-CN.ts'
import type { PineDiagnostic } from '#packages/core/scripts/PineScriptResult.ts'

export const SCRIPT_LANGUAGE_LABELS = { pine: 'Pine Script' } as const

const CACHE_CAPACITY = 500
const IDEOGRAPH = /[\u3400-\u9fff]/
const PLACEHOLDER = /\{(\w+)\}/g
const POSITIONS = [/at line (\d+), column (\d+)/, /at (\d+):(\d+)/, /第\s*(\d+)\s*行(?:第(\d+)列)?/]

/** Longest first, because a short phrase may be part of a longer one. */
const PHRASES = Object.entries(chinesePhrases)
  .toSorted(([, a], [, b]) => b.length - a.length)
  .map(([name, phrase]) => ({
    key: `scriptingUi.phrases.${name}`,
    pattern: new RegExp(phrase.replace(/[.*+?^$()|[\]\\]/g, '\\$&').replace(PLACEHOLDER, '(?<$1>.{1,300}?)'), 'g'),
  }))

const cache = new Map<string, string>()
localeStore.subscribe(() => cache.clear())

export function translateScriptMessage(text: string): string {
  const { locale } = localeStore.getState()
  if (locale === 'zh-CN' || !IDEOGRAPH.test(text)) return text
  const known = cache.get(text)
  if (known !== undefined) return known

  let translated = text
  for (const { key, pattern } of PHRASES) {
    translated = translated.replace(pattern, (...match) =>
      t(key, typeof match.at(-1) === 'object' ? match.at(-1) : undefined),
    )
  }
  if (locale === 'en' || locale === 'ko') translated = translated.replaceAll('）', ')')
  translated = translated.replace(/\s{2,}/g, ' ').trim()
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
