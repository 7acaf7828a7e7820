/*
 * Puts indicators on the chart by way of the script catalogue. The route from the editor checks
 * the text, makes sure that exactly this text is saved, activates it and then clears the trial
 * run's drawing. The second function does the activation alone, for a script that is already
 * saved, and reports what came of it.
 */
import { t } from '#app/i18n/i18n.ts'
import { notify } from '#app/kit/toast/notify.ts'
import { getSavedScriptCode } from '#scripts/editor/unsavedScriptGuard.ts'
import { makeCatalogId } from '#scripts/library/catalog/catalogIds.ts'
import { StrategyCatalog } from '#scripts/library/catalog/StrategyCatalog.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import { detectScriptKind } from '#pine/reading/declarationTitle.ts'
import { checkEditorScript } from '#scripts/studio/checkEditorScript.ts'
import { savedScriptOf, type ScriptSaveResult } from '#scripts/studio/files/ScriptSaver.ts'
import { clearStudioDrawing } from '#scripts/studio/run/studioRun.ts'

/** Saves the editor's indicator if it needs that, and puts it on the chart for good. */
export async function addEditorScriptToChart(requestSave: () => Promise<ScriptSaveResult>): Promise<void> {
  const errors = await checkEditorScript()
  // Read after the check, since the text may have changed while the engine was loading.
  const { currentCode, currentScriptId } = useScriptStore.getState()
  if (detectScriptKind(currentCode) !== 'indicator') return
  if (errors.length > 0) return void notify.error(t('scriptStudio.actionBar.addToChartHasErrors'))

  // An id alone is not enough: the saved text must equal the editor's. Otherwise the chart would
  // show an older version than the one on screen.
  const isSaved = savedScriptOf(currentScriptId) && getSavedScriptCode(currentScriptId) === currentCode
  const { state, scriptId } = isSaved ? { state: 'saved', scriptId: currentScriptId } : await requestSave()
  // Any other outcome of the save ends here without a further message or a change to the chart.
  if (state !== 'saved' || !scriptId) return

  const outcome = addIndicatorScriptToChart(scriptId)
  if (outcome === 'not_found') return void notify.error(t('scriptStudio.actionBar.addToChartFailed'))
  if (outcome === 'already_active') notify.info(t('scriptStudio.actionBar.addToChartAlready'))
  // The lines of a trial run would lie under the active script's own.
  clearStudioDrawing()
}

/**
 * Takes the script's own id, not the catalogue id, which it builds itself. An indicator that is
 * active but hidden is shown again and counts as "added".
 */
export function addIndicatorScriptToChart(scriptId: string): 'added' | 'already_active' | 'not_found' {
  const catalogId = makeCatalogId('custom', scriptId)
  if (StrategyCatalog.getById(catalogId)?.kind !== 'indicator') return 'not_found'
  const { scriptVisibilityById, setScriptVisible } = useScriptStore.getState()
  // Only an explicit false means hidden. A script without an entry counts as visible.
  const isHidden = scriptVisibilityById[scriptId] === false
  if (StrategyCatalog.isActive(catalogId) && !isHidden) return 'already_active'
  if (isHidden) setScriptVisible(scriptId, true)
  StrategyCatalog.activate(catalogId)
  // Asks the catalogue again instead of assuming that the activation took effect.
  return StrategyCatalog.isActive(catalogId) ? 'added' : 'not_found'
}
