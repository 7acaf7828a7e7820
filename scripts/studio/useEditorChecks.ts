import { useEffect, useMemo, useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import { Timer } from '#packages/core/lifetime/Timer.ts'
import { analyzePineCompatibility, type PineCompatibilityReport } from '#pine/engine/analyzePineCompatibility.ts'
import { explainDiagnostic } from '#scripts/editor/translateScriptMessage.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import { checkableSourceOf, importedSource } from '#scripts/run/requests/savedLibraries.ts'
import { checkEditorScript } from './checkEditorScript.ts'

/** Both count from the last change. Checking a long script takes longer than a key press may. */
const VALIDATION_DELAY_MS = 200
const COMPATIBILITY_DELAY_MS = 800
const CHECKED_FIELDS = ['currentCode', 'savedScripts', 'strategyLibrary'] as const

/** Checks the editor's text after each change, whoever made it, and returns the findings as the editor's markers. */
export function useEditorChecks() {
  const { t } = useI18n()
  const parseErrors = useScriptStore((state) => state.parseErrors)
  const [analyzed, setAnalyzed] = useState<PineCompatibilityReport>()
  const compatibility = parseErrors.length > 0 ? undefined : analyzed

  useEffect(
    () =>
      releaseAll(
        afterTyping(VALIDATION_DELAY_MS, () => void checkEditorScript()),
        afterTyping(COMPATIBILITY_DELAY_MS, (code) =>
          setAnalyzed(analyzePineCompatibility(checkableSourceOf(code), { resolveImport: importedSource })),
        ),
      ),
    // The analysis speaks the language of its time.
    [t],
  )

  const errors = useMemo(
    () => parseErrors.map((error) => ({ ...error, message: explainDiagnostic(error) })),
    [parseErrors],
  )
  const warnings = useMemo(
    () => compatibility?.unsupported.filter(({ kind }) => kind !== 'unsupported_import'),
    [compatibility],
  )
  return { errors, warnings, compatibility }
}

/** Also runs once at the start, and when a library that the text imports may have been saved or installed. */
function afterTyping(delayMs: number, check: (code: string) => void): Release {
  const timer = new Timer()
  const schedule = () => timer.start(delayMs, () => check(useScriptStore.getState().currentCode))
  schedule()
  return releaseAll(
    useScriptStore.subscribe((state, before) => {
      if (CHECKED_FIELDS.some((field) => state[field] !== before[field])) schedule()
    }),
    () => timer.clear(),
  )
}
