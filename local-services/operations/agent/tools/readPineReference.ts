/*
 * Looks words up in the table of Pine functions and gives the matching signatures with their
 * English descriptions. Each word goes through `find`, the results are merged without repeats, and
 * `tell` turns at most 40 of them into text.
 */
import { z } from 'zod'
import { lowerText } from '#packages/core/records/trimmedText.ts'
import { findPineFunction, PINE_FUNCTIONS, type PineFunctionDoc } from '#pine/reference/functionTable.ts'
import { defineTool } from './AgentTool.ts'

const MAX_FOUND = 40

const args = z.object({
  about: z
    .array(z.string().min(1).max(60))
    .min(1)
    .max(10)
    .describe('Names such as "ta.sma", namespaces such as "strategy", or words such as "cross".'),
})

export const readPineReference = defineTool({
  purpose:
    'What the Pine language here knows: functions and variables with their parameters. Read it before you write a script with anything beyond the plainest functions, because a name that it lacks gives no value.',
  args,
  gives: undefined,
  hasOthersWords: false,
  run({ about }: z.output<typeof args>) {
    const found = [...new Set(about.flatMap(find))]
    // With 55 found, 40 are told and `left` is 15, so the cut shows.
    return { data: { found: found.slice(0, MAX_FOUND).map(tell), left: Math.max(0, found.length - MAX_FOUND) } }
  },
})

function find(wanted: string): PineFunctionDoc[] {
  const exact = findPineFunction(wanted)
  const word = lowerText(wanted)
  const ofModule = PINE_FUNCTIONS.filter(({ module }) => module === word)
  // An exact name or a whole module ends the search here. The loose search below, which also
  // matches parts of descriptions, runs when neither fits.
  if (exact ?? ofModule[0]) return [...(exact ? [exact] : []), ...ofModule]
  return PINE_FUNCTIONS.filter(({ name, description }) => `${name} ${description.en}`.toLowerCase().includes(word))
}

function tell({ signature, description }: PineFunctionDoc): string {
  return `${signature}: ${description.en}`
}
