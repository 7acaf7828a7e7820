import { create } from 'zustand'
import { t } from '#app/i18n/i18n.ts'
import { LateBoundary } from '#app/kit/loading/LateBoundary.tsx'
import { lazyWithRetry } from '#app/kit/loading/lazyWithRetry.tsx'
import { openIndicatorPicker } from '#features/indicators/indicatorScreens.ts'
import type { EditedScript } from '#scripts/editor/IndicatorScriptEditorModal.tsx'
import type { StrategyCatalogItem } from '#scripts/library/catalog/catalogItems.ts'
import { StrategyCatalog } from '#scripts/library/catalog/StrategyCatalog.ts'
import { keepForItsUser } from '#state/persistence/keepForItsUser.ts'
import type { Namespace } from '#state/persistence/namespaces.ts'
import { persistenceManager } from '#state/persistence/PersistenceManager.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { catalogIndicatorId, isFavoriteCatalogIndicator } from '#state/workspace/charts/indicatorLists.ts'
import { defaultIndicatorScriptCode } from './pickerScripts.ts'

const IndicatorScriptEditorModal = lazyWithRetry(
  () => import('#scripts/editor/IndicatorScriptEditorModal.tsx'),
  'IndicatorScriptEditorModal',
  { displayKey: 'toolbar.topbar.indicatorPanel' },
)

interface Editing {
  mode: 'create' | 'edit'
  initial: EditedScript
  owner: Namespace
  /** The window writes this with each key, and reads it only when it opens. So a change renders nothing. */
  typed: { script?: EditedScript }
  /** The stored script as the editor last knew it. A new script has none until its first save. */
  known?: { id: string; code: string }
}

/** Kept apart from the lists, so that the text survives when a resized window exchanges them. */
const useEditing = create<Editing | null>(() => null)

const close = () => useEditing.setState(null, true)

keepForItsUser<Editing>({
  read: useEditing.getState,
  show(editing) {
    useEditing.setState(editing, true)
    if (editing) openIndicatorPicker()
  },
})

function noteTyped(script: EditedScript): void {
  const editing = useEditing.getState()
  if (editing) editing.typed.script = script
}

/** Without an item, the editor opens on a new script. */
export function openScriptEditor(item?: StrategyCatalogItem): void {
  const editing: Omit<Editing, 'owner' | 'typed'> = item
    ? { mode: 'edit', initial: { title: item.title, code: item.code, favorite: isFavorite(item.id) }, known: item }
    : {
        mode: 'create',
        initial: { title: t('configUi.indicator.draftTitle'), code: defaultIndicatorScriptCode(t), favorite: true },
      }
  useEditing.setState({ ...editing, owner: persistenceManager.getNamespace(), typed: {} }, true)
}

export function ScriptEditorHost() {
  const editing = useEditing()
  if (!editing) return null
  const { title, code, favorite } = editing.initial
  return (
    <LateBoundary key={editing.owner} screen={IndicatorScriptEditorModal} onEscape={close}>
      <IndicatorScriptEditorModal
        mode={editing.mode}
        initialTitle={title}
        initialCode={code}
        initialFavorite={favorite}
        unsaved={editing.typed.script}
        onEdit={noteTyped}
        onClose={close}
        onSave={(script) => saveScript(editing, script)}
      />
    </LateBoundary>
  )
}

/** Resolves to whether the script is on disk. It goes onto the chart, where its user sees what it does. */
async function saveScript({ known }: Editing, { title, code, favorite }: EditedScript): Promise<boolean> {
  let written: Promise<unknown> | undefined
  const write = { onPersist: (promise: Promise<unknown>) => void (written = promise) }
  const stored = known && StrategyCatalog.getById(known.id)
  if (stored) StrategyCatalog.keepOtherVersion(stored.id, { known: known.code, next: code })
  const id = stored
    ? StrategyCatalog.updateScript(stored.id, { title, code }, write)
    : StrategyCatalog.addScript({ title, code, kind: 'indicator', language: 'pine' }, write)
  // After a failed write the script is in the list all the same, and a second try must not add it again.
  useEditing.setState({ known: { id, code } })
  StrategyCatalog.activate(id)
  if (favorite !== isFavorite(id)) useAppStore.getState().toggleFavoriteIndicator(catalogIndicatorId(id))
  return Promise.resolve(written).then(
    () => true,
    () => false,
  )
}

function isFavorite(id: string): boolean {
  return isFavoriteCatalogIndicator(useAppStore.getState().favoriteIndicators, id)
}
