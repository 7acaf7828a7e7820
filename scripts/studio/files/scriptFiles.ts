// The editor's file commands other than saving.
import { t } from '#app/i18n/i18n.ts'
import { notify } from '#app/kit/toast/notify.ts'
import { chooseFiles } from '#app/platform/chooseFiles.ts'
import { saveFile } from '#app/platform/saveFile.ts'
import { fieldsOf } from '#packages/core/records/readFields.ts'
import { StrategyCatalog } from '#scripts/library/catalog/StrategyCatalog.ts'
import type { ScriptFields } from '#scripts/library/store/ScriptState.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import { readScriptDeclarationTitle } from '#pine/reading/declarationTitle.ts'
import { loadScriptIntoStudio } from '#scripts/studio/studioCommands.ts'
import { persistenceManager } from '#state/persistence/PersistenceManager.ts'

interface ScriptExportFile {
  name: string
  code: string
  language: 'pine'
  version: '1.0'
  exportedAt: string
  author: 'anonymous'
}

export function editorScriptTitle({ currentScriptId, currentCode }: ScriptFields): string {
  if (currentScriptId) return StrategyCatalog.getByLegacyId(currentScriptId)?.title ?? t('scriptStudio.common.unnamed')
  return readScriptDeclarationTitle(currentCode) ?? t('scriptStudio.common.unsavedScript')
}

/** The name under which the text was loaded, while it still declares the title that came with it. */
export function loadedNameOf({ loadedTemplateName, currentCode, draftBaseline }: ScriptFields): string | null {
  if (!loadedTemplateName || draftBaseline === null) return null
  const title = readScriptDeclarationTitle(currentCode)
  const isSame = title === null ? currentCode === draftBaseline : title === readScriptDeclarationTitle(draftBaseline)
  return isSame ? loadedTemplateName : null
}

/** What the studio calls the script. */
export function shownScriptName(fields: ScriptFields): string {
  return loadedNameOf(fields) ?? editorScriptTitle(fields)
}

export async function startNewScript(): Promise<void> {
  const question = { message: t('scriptStudio.fileOps.newDirtyMessage'), confirmText: t('scriptStudio.fileOps.new') }
  if (!(await loadScriptIntoStudio({ code: '' }, question))) return
  const message = () => t('scriptStudio.fileOps.newBlankLog')
  useScriptStore.getState().addOutputLog({ level: 'info', message, category: 'lifecycle' })
}

export function exportScript(): void {
  const state = useScriptStore.getState()
  const file: ScriptExportFile = {
    name: editorScriptTitle(state) || 'untitled',
    code: state.currentCode,
    language: state.currentLanguage,
    version: '1.0',
    exportedAt: new Date().toISOString(),
    author: 'anonymous',
  }
  saveFile(new Blob([JSON.stringify(file, null, 2)], { type: 'application/json' }), `${file.name}.pine`)
  notify.success(t('scriptStudio.fileOps.exportSuccess'))
}

export function pickScriptFile(): void {
  chooseFiles({ accept: '.pine,.json' }, ([file]) => file && void importScriptFile(file))
}

/** Asks about unsaved text only once the file has been read, so that the answer covers all that is replaced. */
export async function importScriptFile(file: Blob): Promise<void> {
  const context = persistenceManager.captureNamespaceContext()
  const code = await file
    .text()
    .then((text) => fieldsOf(JSON.parse(text))['code'])
    .catch(() => undefined)
  if (!persistenceManager.isCurrent(context)) return
  if (typeof code !== 'string' || !code) return void notify.error(t('scriptStudio.fileOps.importInvalidFormat'))
  const question = {
    message: t('scriptStudio.fileOps.importDirtyMessage'),
    confirmText: t('scriptStudio.fileOps.import'),
  }
  // Nothing here has saved this text, so it must not count as its own unchanged beginning.
  if (await loadScriptIntoStudio({ code }, question)) useScriptStore.getState().setDraftBaseline('')
}

/** Touches only white space that means nothing, since indentation is part of the language. */
export function formatScript(code: string): string {
  const lines = code.split('\n').map((line) => line.trimEnd())
  const text = lines
    .filter((line, index) => line !== '' || lines[index - 1] !== '')
    .join('\n')
    .trimEnd()
  return text && `${text}\n`
}
