// The agent runs one of the user's saved scripts.
import { demandActionChart } from '#agent/actions/chart-ops/actionChart.ts'
import { createJournaledActionKit, type KitView } from '#agent/actions/journal/createJournaledActionKit.ts'
import { findSavedScript, hasUnsavedText, STUDIO_CHART_ID } from '#agent/actions/scripts/savedScripts.ts'
import type { ActionTurn } from '#packages/core/agent/actions/planTurn.ts'
import type { ScriptRun } from '#packages/core/agent/actions/scriptActions.ts'
import { sha256Hex } from '#packages/core/math/sha256Hex.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'

export const scriptRunKit = createJournaledActionKit<ScriptRun, undefined, null>({
  prefix: 'script-run',
  type: 'script_run',
  payload: ({ scriptRun }) => scriptRun,
  complete: (_run, { context }) => context !== null,
  confirms: ({ target }) => target === 'editor',
  undoable: () => false,

  async run({ payload: run, turn, signal, begin }) {
    const { scriptId, sourceSha256, kind, target } = run
    const saved = findSavedScript(scriptId)
    const script = saved ?? useScriptStore.getState().strategyLibrary.find(({ id }) => id === scriptId)
    if (!script) return { errorCode: 'script_not_on_device' }
    if (sha256Hex(script.code) !== sourceSha256 || script.kind !== kind) return { errorCode: 'script_changed' }
    // The studio keeps the edits of a script that is open, and would run another text than the one that was meant.
    if (target === 'editor' && saved && hasUnsavedText(saved)) return { errorCode: 'script_changed' }
    if (target === 'editor' && turn.context?.chartId !== STUDIO_CHART_ID) return { errorCode: 'editor_main_chart_only' }
    demandActionChart(turn, [{ needsInterval: true }])
    await begin(null)
    const { performPineRun } = await import('./performPineRun.ts')
    return performPineRun({
      turn,
      // The studio saves no text to an installed script, as when it is loaded from the gallery.
      script: { code: script.code, ...(saved ? { scriptId: saved.id } : { name: script.title }) },
      run,
      objectId: script.id,
      signal: signal ?? new AbortController().signal,
    })
  },

  // A run leaves nothing behind by which its outcome could be told.
  judge: async () => ({ errorCode: 'run_interrupted' }),
})

export interface ScriptRunView extends Omit<KitView<ScriptRun>, 'payload'> {
  run?: ScriptRun
}

export function inspectScriptRun(turn: ActionTurn): ScriptRunView {
  const { payload: run, ...view } = scriptRunKit.inspect(turn)
  return { ...view, ...(run && { run }) }
}
