import type { ActionCommandContext } from '#agent/actions/kinds/ActionKindSpec.ts'
import { chartAgentApi } from '#agent/service/chartAgentApi.ts'
import { isPineDraft, kindOfDraft, type PineDraft } from '#packages/core/agent/pineDraft.ts'
import { HttpError } from '#packages/core/http/HttpError.ts'
import { isAbortError } from '#packages/core/lifetime/abort.ts'
import { sha256Hex } from '#packages/core/math/sha256Hex.ts'
import type { ScriptKind } from '#packages/core/wire/scriptSync.ts'

/** How an action names a script that an answer has written. */
interface NamedDraft {
  draftTurnId: string
  draftId?: string
  sourceSha256: string
  kind: ScriptKind
}

type Loading = Partial<Pick<ActionCommandContext, 'loadedTurn' | 'signal'>>

/** Returns the script that the user has seen, or why it isn't that one any more. Rejects when the service can't be asked. */
export async function loadDraft(
  { draftTurnId, draftId, sourceSha256, kind }: NamedDraft,
  { loadedTurn, signal }: Loading,
): Promise<PineDraft | { errorCode: string }> {
  let turn = loadedTurn?.(draftTurnId)
  try {
    turn ??= await chartAgentApi.getTurn(draftTurnId, signal)
  } catch (failure) {
    if (isAbortError(failure) || !(failure instanceof HttpError) || failure.status !== 404) throw failure
  }
  const draft = turn?.pineDraft
  if (!isPineDraft(draft)) return { errorCode: 'pine_draft_not_found' }
  const isSame =
    (draftId === undefined || draft.draftId === draftId) &&
    kindOfDraft(draft) === kind &&
    draft.sourceSha256 === sourceSha256 &&
    sha256Hex(draft.source) === sourceSha256
  return isSame ? draft : { errorCode: 'source_mismatch' }
}
