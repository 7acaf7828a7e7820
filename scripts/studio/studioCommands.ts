// How other screens open the studio and put a script into its editor. All of it works while the studio is closed.
import { t } from '#app/i18n/i18n.ts'
import { confirmDiscardScriptChanges } from '#scripts/editor/unsavedScriptGuard.ts'
import { parseCatalogId } from '#scripts/library/catalog/catalogIds.ts'
import type { StrategyCatalogItem } from '#scripts/library/catalog/catalogItems.ts'
import { StrategyCatalog } from '#scripts/library/catalog/StrategyCatalog.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { persistenceManager } from '#state/persistence/PersistenceManager.ts'
import { whenScriptEditorOpen } from './scriptEditorController.ts'
import { useStudioRunStore } from './run/studioRunStore.ts'

/** The studio has this long to open before its run button is pointed out. */
const FLASH_DELAY_MS = 300

export interface StudioScript {
  code: string
  /** Names a script that is not the user's own, such as a template. */
  name?: string
  /** Of a saved script. Saving then writes to it. */
  scriptId?: string
}

let clickCount = 0
let latestClickNo = 0

/** For a script that has still to be fetched: one that comes after the script of a later click is dropped. */
export function numberStudioClick(): number {
  return ++clickCount
}

export function openStudio(): void {
  useScriptStore.getState().setEditorVisible(true)
  bringChartIntoView()
}

export function closeStudio(): void {
  useScriptStore.getState().setEditorVisible(false)
}

/** A studio that is open under another page is shown, and not closed. */
export function toggleStudio(): void {
  if (!bringChartIntoView() && useScriptStore.getState().editorVisible) closeStudio()
  else openStudio()
}

/** Returns whether another page covered the chart, below which the studio stands. */
function bringChartIntoView(): boolean {
  const request: { wasCovered?: boolean } = {}
  eventBus.emit('show-chart', request)
  return request.wasCovered === true
}

/**
 * Puts a script into the editor and shows the studio. Whatever replaces the editor's script goes through here, because
 * this asks before unsaved text is lost. Resolves to false when the user kept that text.
 */
export async function loadScriptIntoStudio(
  script: StudioScript,
  question = {
    message: t('scriptStudio.fileOps.loadTemplateDirtyMessage'),
    confirmText: t('scriptStudio.fileOps.load'),
  },
  clickNo = numberStudioClick(),
): Promise<boolean> {
  if (clickNo < latestClickNo) return false
  latestClickNo = clickNo
  // The script that is open already keeps the edits that have not been saved yet.
  if (script.scriptId === undefined || script.scriptId !== useScriptStore.getState().currentScriptId) {
    const context = persistenceManager.captureNamespaceContext()
    // The account may change while the question is open, and the script belongs to the one that asked for it.
    if (!(await confirmDiscardScriptChanges(question)) || !persistenceManager.isCurrent(context)) return false
    // So may the script of a later click have come.
    if (clickNo < latestClickNo) return false
    replaceEditorScript(script)
  }
  openStudio()
  return true
}

export async function openCatalogScriptInStudio(catalogId: string): Promise<boolean> {
  const item = StrategyCatalog.getById(catalogId)
  return item !== undefined && loadScriptIntoStudio(studioScriptOf(item))
}

/** Also shows the script's text. */
export async function editCatalogScript(catalogId: string): Promise<void> {
  if (await openCatalogScriptInStudio(catalogId)) (await whenScriptEditorOpen(new AbortController().signal))?.edit()
}

/** The user's own script opens as itself, any other as an unsaved copy. */
export function studioScriptOf(item: StrategyCatalogItem): StudioScript {
  const { key } = parseCatalogId(item.id)
  const isOwn = item.source === 'custom' && useScriptStore.getState().savedScripts.some(({ id }) => id === key)
  return isOwn ? { code: item.code, scriptId: key } : { code: item.code, name: item.title }
}

export async function loadStrategy(
  { code, title }: { code: string; title: string },
  clickNo?: number,
): Promise<boolean> {
  const isLoaded = await loadScriptIntoStudio({ code, name: title }, undefined, clickNo)
  if (isLoaded) setTimeout(() => eventBus.emit('backtest:flash-run-btn'), FLASH_DELAY_MS)
  return isLoaded
}

/** Edits the script that is open, as typing would. */
export function setStudioCode(code: string): void {
  useScriptStore.getState().setCurrentCode(code)
}

function replaceEditorScript({ code, name, scriptId }: StudioScript): void {
  useScriptStore.getState().openInEditor({ code, scriptId, templateName: name })
  useStudioRunStore.setState({ hasConfirmedSettings: false, hasFailed: false })
}
