// What the buttons of a script do with it in the studio. The code of this file loads with the first press.
import { openInStudio, openStudioController } from '#agent/actions/scripts/runs/studioRuns.ts'
import { t } from '#app/i18n/i18n.ts'
import type { AgentChartContext } from '#packages/core/agent/AgentChartContext.ts'
import { isPineDraft, type PineDraft } from '#packages/core/agent/pineDraft.ts'
import type { Turn } from '#packages/core/agent/Turn.ts'
import { sha256Hex } from '#packages/core/math/sha256Hex.ts'
import { readScriptDeclarationTitle } from '#pine/reading/declarationTitle.ts'
import type { ScriptSaveResult } from '#scripts/studio/files/ScriptSaver.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { isChartOf } from './draftOutcome.ts'

/** Puts the script into the studio's editor. Rejects with a text for the user. */
export async function importPineDraft(turn: Turn, signal: AbortSignal): Promise<PineDraft> {
  const { context, pineDraft } = turn
  if (!context) throw new Error(t('chartAgent.pineLogic.noContext'))
  if (!isPineDraft(pineDraft)) throw new Error(t('chartAgent.pineLogic.draftInvalid'))
  const { source, sourceSha256 } = pineDraft
  if (sha256Hex(source) !== sourceSha256) throw new Error(t('chartAgent.pineLogic.fingerprintMismatch'))
  assertChartShown(context)
  const name = readScriptDeclarationTitle(source)
  await openInStudio({ code: source, ...(name && { name }) }, signal)
  assertChartShown(context)
  return pineDraft
}

export async function savePineDraft(turn: Turn, signal: AbortSignal): Promise<ScriptSaveResult> {
  const { sourceSha256 } = await importPineDraft(turn, signal)
  const studio = await openStudioController(signal)
  return studio.save({ signal, expectedSourceHash: sourceSha256 })
}

/** The script was made for this chart, and checked on its bars. */
function assertChartShown(context: AgentChartContext): void {
  if (!isChartOf(context, useAppStore.getState())) throw new Error(t('chartAgent.pineLogic.chartSwitched'))
}
