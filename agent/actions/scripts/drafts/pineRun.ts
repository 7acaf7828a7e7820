// The agent runs a script that it has written.
import { demandActionChart } from '#agent/actions/chart-ops/actionChart.ts'
import { createJournaledActionKit } from '#agent/actions/journal/createJournaledActionKit.ts'
import { STUDIO_CHART_ID } from '#agent/actions/scripts/savedScripts.ts'
import { isAbortError } from '#packages/core/lifetime/abort.ts'
import type { PineRun } from '#packages/core/agent/actions/scriptActions.ts'
import { readScriptDeclarationTitle } from '#pine/reading/declarationTitle.ts'
import { loadDraft } from './loadDraft.ts'

/**
 * Loads the draft that the payload names, turns away what cannot run, and hands the text to
 * performPineRun, whose outcome becomes the outcome of the action.
 */
export const pineRunKit = createJournaledActionKit<PineRun, undefined, null>({
  prefix: 'pine-run',
  type: 'pine_run',
  payload: ({ pineRun }) => pineRun,
  complete: (_run, { context }) => context !== null,
  // A run aimed at the editor asks for confirmation first, other targets do not.
  confirms: ({ target }) => target === 'editor',
  undoable: () => false,

  async run({ payload: run, turn, loadedTurn, signal = new AbortController().signal, assertIdentity, begin }) {
    // An abort while the draft loads ends as the outcome run_cancelled, and any other failure is
    // thrown on.
    const draft = await loadDraft(run, { loadedTurn, signal }).catch((failure: unknown) => {
      if (isAbortError(failure)) return { errorCode: 'run_cancelled' }
      throw failure
    })
    assertIdentity()
    if ('errorCode' in draft) return draft
    if (run.target === 'editor' && turn.context?.chartId !== STUDIO_CHART_ID) {
      return { errorCode: 'editor_main_chart_only' }
    }
    // This stands before begin, so a turn whose chart is not shown rejects with no run begun.
    demandActionChart(turn, [{ needsInterval: true }])
    await begin(null)
    const { performPineRun } = await import('#agent/actions/scripts/runs/performPineRun.ts')
    // Without a title in the source, the spread below leaves name out of the script altogether.
    const name = readScriptDeclarationTitle(draft.source) ?? undefined
    const script = { code: draft.source, ...(name && { name }) }
    return performPineRun({ turn, script, run, objectId: run.draftId, signal })
  },

  // A run leaves nothing behind by which its outcome could be told.
  judge: async () => ({ errorCode: 'run_interrupted' }),
})
