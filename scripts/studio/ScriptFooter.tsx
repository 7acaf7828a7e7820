// The strips under the script: what the engine lacks of it, and its status.
import { useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import type { PineCompatibilityReport } from '#pine/engine/analyzePineCompatibility.ts'
import { describeDiagnostic, SCRIPT_LANGUAGE_LABELS } from '#scripts/editor/translateScriptMessage.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import './ScriptFooter.css'

/** The first row that the compatible share reaches gives the sign. */
const SIGNS = [
  { fromPercent: 80, sign: '⚡' },
  { fromPercent: 50, sign: '⚠' },
  { fromPercent: 0, sign: '✕' },
]
/** Asks for the plain glyph in place of a coloured emoji. */
const TEXT_STYLE = '\uFE0E'

/**
 * The expanded state outlives a moment without findings, since the component stays mounted while
 * it shows nothing.
 */
export function CompatibilityBanner({ report }: { report: PineCompatibilityReport | undefined }) {
  const { t } = useI18n()
  const [isExpanded, setExpanded] = useState(false)
  // Covers both a report that is not there yet and one that found nothing unsupported.
  if (!report?.unsupported.length) return null
  const { total, supported, unsupported } = report
  // Supported 7 of 12 gives 58.3, rounded to 58, and so the second sign. Rounding comes before the
  // choice of sign: 159 of 200 is 79.5, becomes 80 and gets the first. A total of 0 is set to 100,
  // because 0 / 0 is NaN, which reaches no row of `SIGNS` and would make the lookup below fail.
  const pct = total === 0 ? 100 : Math.min(100, Math.round((supported / total) * 100))
  return (
    <div className="script-compatibility">
      <button
        type="button"
        aria-description={t(isExpanded ? 'scriptStudio.panels.collapseDetails' : 'scriptStudio.panels.expandDetails')}
        aria-expanded={isExpanded}
        onClick={() => setExpanded(!isExpanded)}
      >
        <span aria-hidden>{SIGNS.find(({ fromPercent }) => pct >= fromPercent)!.sign + TEXT_STYLE}</span>
        <strong>{t('scriptStudio.panels.compatSummary', { pct, count: unsupported.length })}</strong>
        <span>{t(isExpanded ? 'scriptStudio.panels.collapse' : 'scriptStudio.panels.details')}</span>
      </button>
      {isExpanded && (
        <ul>
          {unsupported
            .toSorted((a, b) => a.line - b.line)
            .map(({ line, column, message }) => (
              <li key={`${line}:${column} ${message}`}>
                <span>{t('scriptStudio.panels.lineLabel', { line })}</span>
                <span>{message}</span>
              </li>
            ))}
        </ul>
      )}
    </div>
  )
}

/**
 * Takes the cursor from its parent and the rest from the script store, with one narrow selector
 * per value, so a change elsewhere in the store does not render it.
 */
export function ScriptStatusBar({ cursorPos }: { cursorPos: { line: number; col: number } }) {
  const { t } = useI18n()
  const isRunning = useScriptStore((state) => state.isRunning)
  const errors = useScriptStore((state) => state.parseErrors)
  // Counts the pieces between line breaks: an empty script has 1 line, and a break at the end adds
  // one.
  const lineCount = useScriptStore((state) => state.currentCode.split('\n').length)
  const language = useScriptStore((state) => state.currentLanguage)
  // A run takes precedence over errors, so the error count shows once the run has ended. The first
  // entry also becomes `data-status`.
  const [status, key] = isRunning
    ? ['running', 'scriptStudio.statusBar.running']
    : errors.length > 0
      ? ['error', 'scriptStudio.statusBar.errorCount']
      : ['idle', 'scriptStudio.statusBar.ready']
  // The count is passed for all three states, though it is meant for the error text. Of several
  // errors the first is spelled out.
  return (
    <div className="script-status" data-status={status}>
      <span className="script-status__state">{t(key, { count: errors.length })}</span>
      <span className="script-status__problem">{errors[0] && describeDiagnostic(errors[0])}</span>
      <span>{t('scriptStudio.statusBar.cursorPos', cursorPos)}</span>
      <span>{t('scriptStudio.codeModal.lineCount', { count: lineCount })}</span>
      <span>{SCRIPT_LANGUAGE_LABELS[language]}</span>
    </div>
  )
}
