import { openAskAi } from '#agent/asking/entry/askAi.ts'
import { scriptObjectKey } from '#agent/asking/entry/entryKeys.ts'
import type { ScriptError } from '#packages/core/agent/TurnRequest.ts'
import { buildScriptErrorEntry, buildScriptRef, studioScriptHandle } from './scriptRef.ts'

/** `text` is the error as the log shows it. `onDone` takes away what would cover the agent's panel. */
export function askAboutScriptError(error: ScriptError, text: string, onDone?: () => void): void {
  const ref = studioScriptHandle()
  openAskAi({
    scene: 'script.error',
    values: { script: ref.label, error: text },
    mentions: ref.mentions,
    data: buildScriptErrorEntry({ script: ref.entry, errors: [error] }),
    object: scriptObjectKey(buildScriptRef(ref.entry).ref),
    ...(onDone && { onDone }),
  })
}
