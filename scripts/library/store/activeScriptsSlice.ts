import { t } from '#app/i18n/i18n.ts'
import { pushAppHistoryAction } from '#state/workspace/appHistory.ts'
import type { InputOverrideValue, ScriptFields, ScriptSlice } from './ScriptState.ts'

type Activations = Pick<ScriptFields, 'activeScriptIds' | 'scriptVisibilityById' | 'scriptInputOverridesById'>

/** Which scripts are on the chart, and how. Every id here is an activation id. */
export function activeScriptsSlice({ get, save }: ScriptSlice) {
  function saveAsStep(label: string, after: Activations): void {
    const { activeScriptIds, scriptVisibilityById, scriptInputOverridesById } = get()
    pushAppHistoryAction({
      label,
      undo: () => save({ activeScriptIds, scriptVisibilityById, scriptInputOverridesById }),
      redo: () => save(after),
    })
    save(after)
  }

  function setScriptVisible(id: string, isVisible: boolean): void {
    save({ scriptVisibilityById: { ...get().scriptVisibilityById, [id]: isVisible } })
  }

  return {
    activateScript(id: string): void {
      const { activeScriptIds, scriptVisibilityById: visibility, scriptInputOverridesById } = get()
      if (activeScriptIds.includes(id)) return
      saveAsStep(t('scriptingUi.history.enableScript'), {
        activeScriptIds: [...activeScriptIds, id],
        scriptVisibilityById: id in visibility ? visibility : { ...visibility, [id]: true },
        scriptInputOverridesById,
      })
    },

    /** Forgets its inputs too: they were chosen for what the chart showed. */
    deactivateScript(id: string): void {
      const state = get()
      if (!state.activeScriptIds.includes(id) && !(id in state.scriptVisibilityById)) return
      saveAsStep(t('scriptingUi.history.disableScript'), withoutActivations(state, [id]))
    },

    setScriptVisible,

    toggleScriptVisible: (id: string): void => setScriptVisible(id, get().scriptVisibilityById[id] === false),

    setScriptInputOverride(id: string, inputTitle: string, value: InputOverrideValue): void {
      const overrides = get().scriptInputOverridesById
      save({ scriptInputOverridesById: { ...overrides, [id]: { ...overrides[id], [inputTitle]: value } } })
    },

    clearScriptInputOverrides(id: string): void {
      save({ scriptInputOverridesById: omit(get().scriptInputOverridesById, [id]) })
    },
  }
}

/** The fields that know a script by its activation id, without these scripts. A field that has none stays the same. */
export function withoutActivations(state: ScriptFields, ids: readonly string[]) {
  const active = state.activeScriptIds.filter((id) => !ids.includes(id))
  return {
    activeScriptIds: active.length < state.activeScriptIds.length ? active : state.activeScriptIds,
    scriptVisibilityById: omit(state.scriptVisibilityById, ids),
    scriptInputOverridesById: omit(state.scriptInputOverridesById, ids),
  }
}

function omit<Value>(record: Record<string, Value>, keys: readonly string[]): Record<string, Value> {
  if (!keys.some((key) => key in record)) return record
  return Object.fromEntries(Object.entries(record).filter(([key]) => !keys.includes(key)))
}
