/*
 * Hands the agent its earlier Pine script with its kind and its errors, or refuses when the
 * reading has no draft.
 */
import { z } from 'zod'
import { kindOfDraft } from '#packages/core/agent/pineDraft.ts'
import { defineTool, ToolRefusal } from './AgentTool.ts'

const args = z.object({})

export const readPineDraft = defineTool({
  purpose:
    'The script that you have written before, with the errors that it has brought. Read it when the user wants it changed.',
  args,
  gives: undefined,
  hasOthersWords: false,
  run(_args: z.output<typeof args>, reading) {
    const found = reading.draft()
    if (!found) throw new ToolRefusal('pine_draft_not_found', 'No script has been written yet.')
    const { draft } = found
    // Errors that came with the request win over those of the draft's own check; without either
    // the list is empty.
    const errors = reading.request.pineFix?.errors ?? draft.check?.errors ?? []
    return { data: { kind: kindOfDraft(draft), code: draft.source, errors } }
  },
})
