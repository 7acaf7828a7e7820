// How the agent works in the studio. The studio registers itself while it is open.
import type { Release } from '#packages/core/lifetime/Owner.ts'
import { delay } from '#packages/core/lifetime/abort.ts'
import type { SaveOptions, ScriptSaveResult } from './files/ScriptSaver.ts'
import type { RunOptions, RunOutcome } from './run/studioRun.ts'

export interface ScriptEditorController {
  run(options: RunOptions): Promise<RunOutcome>
  stop(): void
  /** Shows the script's text. */
  edit(): void
  /** A new script asks for its name first. */
  save(options: SaveOptions): Promise<ScriptSaveResult>
}

/** The studio's code may have to load first. */
const LONGEST_WAIT_MS = 15_000
const CHECK_MS = 50

let registered: ScriptEditorController | undefined

export function registerScriptEditorController(controller: ScriptEditorController): Release {
  registered = controller
  return () => {
    if (registered === controller) registered = undefined
  }
}

/** Waits for a studio that has just been opened. Undefined when it doesn't come. */
export async function whenScriptEditorOpen(signal: AbortSignal): Promise<ScriptEditorController | undefined> {
  const lastMs = Date.now() + LONGEST_WAIT_MS
  while (!registered && Date.now() < lastMs) await delay(CHECK_MS, signal)
  return registered
}
