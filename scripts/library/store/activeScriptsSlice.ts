import { t } from '#app/i18n/i18n.ts'
import { AVWAP_ANCHOR_INPUT_TITLE } from '#pine/templates/templateCode.ts'
import { pushAppHistoryAction } from '#state/workspace/appHistory.ts'
import type { InputOverrideValue, ScriptFields, ScriptSlice } from './ScriptState.ts'

type Inputs = Record<string, InputOverrideValue>

/** The bar at which an average starts. An input is known by its title; under both, it survives a change of language. */
const ANCHOR_TITLES = Object.values(AVWAP_ANCHOR_INPUT_TITLE)

/** Which scripts are on the chart, and how. Every id here is an activation id. */
export function activeScriptsSlice({ get, save }: ScriptSlice) {
  const isKnown = (id: string) => [...get().savedScripts, ...get().strategyLibrary].some((script) => script.id === id)

  /** The other scripts on the chart stay as they are by then. A script that has been deleted since does not come back. */
  function pushStep(id: string, label: string, step: { undo: () => void; redo: () => void }): void {
    const wasKnown = isKnown(id)
    pushAppHistoryAction({ label, ...step, canRun: () => !wasKnown || isKnown(id) })
    step.redo()
  }

  function putOnChart(id: string, isVisible: boolean | undefined, position = Infinity): void {
    const { activeScriptIds, scriptVisibilityById } = get()
    save({
      activeScriptIds: activeScriptIds.filter((other) => other !== id).toSpliced(position, 0, id),
      scriptVisibilityById: withEye(scriptVisibilityById, id, isVisible),
    })
  }

  function takeOffChart(id: string, isVisible: boolean | undefined): void {
    const { activeScriptIds, scriptVisibilityById } = get()
    save({
      activeScriptIds: activeScriptIds.filter((other) => other !== id),
      scriptVisibilityById: withEye(scriptVisibilityById, id, isVisible),
    })
  }

  const anchorOf = (id: string) => get().scriptInputOverridesById[id]?.[ANCHOR_TITLES[0]!]

  /** Without a time, the average starts by itself again. The script's other inputs stay as they are. */
  function setScriptAnchor(id: string, barTime: InputOverrideValue | undefined): void {
    const overrides = get().scriptInputOverridesById
    if (anchorOf(id) === barTime) return
    const others = omit<InputOverrideValue>(overrides[id] ?? {}, ANCHOR_TITLES)
    const anchor: Inputs =
      barTime === undefined ? {} : Object.fromEntries(ANCHOR_TITLES.map((title) => [title, barTime]))
    save({ scriptInputOverridesById: { ...overrides, [id]: { ...others, ...anchor } } })
  }

  function setScriptVisible(id: string, isVisible: boolean): void {
    save({ scriptVisibilityById: { ...get().scriptVisibilityById, [id]: isVisible } })
  }

  return {
    activateScript(id: string): void {
      const { activeScriptIds, scriptVisibilityById: visibility } = get()
      if (activeScriptIds.includes(id)) return
      const eye = visibility[id]
      pushStep(id, t('scriptingUi.history.enableScript'), {
        undo: () => takeOffChart(id, eye),
        redo: () => putOnChart(id, eye ?? true),
      })
    },

    /** The script keeps its inputs for the next time, except for an anchor: that is a bar of what the chart showed. */
    deactivateScript(id: string): void {
      const { activeScriptIds, scriptVisibilityById: visibility } = get()
      const position = activeScriptIds.indexOf(id)
      if (position < 0 && !(id in visibility)) return
      const eye = visibility[id]
      const anchor = anchorOf(id)
      pushStep(id, t('scriptingUi.history.disableScript'), {
        undo() {
          if (position >= 0) putOnChart(id, eye, position)
          else takeOffChart(id, eye)
          setScriptAnchor(id, anchor)
        },
        redo() {
          takeOffChart(id, undefined)
          setScriptAnchor(id, undefined)
        },
      })
    },

    /** Starts the script's average at a bar, as one undoable step. */
    anchorScript(id: string, barTime: number, label: string): void {
      const before = anchorOf(id)
      pushAppHistoryAction({
        label,
        undo: () => setScriptAnchor(id, before),
        redo: () => setScriptAnchor(id, barTime),
      })
      setScriptAnchor(id, barTime)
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

/** Undefined takes the script's entry out. */
function withEye(visibility: Record<string, boolean>, id: string, isVisible: boolean | undefined) {
  return isVisible === undefined ? omit(visibility, [id]) : { ...visibility, [id]: isVisible }
}

function omit<Value>(record: Record<string, Value>, keys: readonly string[]): Record<string, Value> {
  if (!keys.some((key) => key in record)) return record
  return Object.fromEntries(Object.entries(record).filter(([key]) => !keys.includes(key)))
}
