/*
 * Hands the model the data that the asking screen sent along, marked as others' words, and refuses
 * if the question brought none.
 */
import { z } from 'zod'
import { defineTool, ToolRefusal } from '#local-services/operations/agent/tools/AgentTool.ts'

export const readEntryContext = defineTool({
  purpose: 'The data that came with the question from the screen where it was asked.',
  args: z.object({}),
  gives: undefined,
  hasOthersWords: true,
  run(_args: object, { request: { entry } }) {
    if (!entry?.data) throw new ToolRefusal('no_data', 'No data came with the question.')
    return { data: { scene: entry.scene, ...entry.data } }
  },
})
