import { createLogger } from '#packages/core/logging/createLogger.ts'
import type { PineDiagnostic } from '#packages/core/scripts/PineScriptResult.ts'
import { locateDiagnostic } from '#scripts/editor/translateScriptMessage.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import { checkableSourceOf } from '#scripts/run/requests/savedLibraries.ts'
import { prefetchLanguageEngine, validateScript } from '#scripts/runtime/languageEngineManager.ts'

const log = createLogger('ScriptStudio')

/**
 * Checks the text that the editor holds once the engine has loaded, and stores what it finds as the parse errors. An
 * engine that cannot be loaded finds nothing, and leaves the errors for the run to report.
 */
export async function checkEditorScript(): Promise<PineDiagnostic[]> {
  await prefetchLanguageEngine().catch((error) => log.warn('The script engine could not be loaded.', error))
  const { currentCode } = useScriptStore.getState()
  const errors = currentCode.trim() ? validateScript(checkableSourceOf(currentCode)).map(locateDiagnostic) : []
  useScriptStore.getState().setParseErrors(errors)
  return errors
}
