// What an answer can do with the script that it, or an earlier answer, has written. The page carries it out.
import { hash } from 'node:crypto'
import { z } from 'zod'
import {
  defineTool,
  ToolRefusal,
  type Reading,
  type TurnDraft,
} from '#local-services/operations/agent/tools/AgentTool.ts'
import type { PineRun, ScriptSave } from '#packages/core/agent/actions/scriptActions.ts'
import { kindOfDraft } from '#packages/core/agent/pineDraft.ts'
import { cutText } from '#packages/core/records/trimmedText.ts'
import { readScriptDeclarationTitle } from '#pine/reading/declarationTitle.ts'
import { quoteArg } from './chartTools.ts'
import { findOwnScript, MAX_SCRIPT_TITLE_LENGTH, scriptArg } from './scriptTools.ts'

const runArgs = z.object({
  quote: quoteArg,
  target: z.enum(['sandbox', 'editor']).default('sandbox').describe('"editor" opens the script in the studio.'),
})

/**
 * Nothing is executed here: the result is a proposal that names the script by its draft, its turn
 * and the hash of its source, without the text itself. The kind read from the draft decides the
 * mode, so a strategy becomes a backtest and any other kind a plain run.
 */
export const runPineDraft = defineTool({
  purpose:
    "Runs the script that you have written on the chart's bars, a strategy as a backtest, and shows its figures.",
  args: runArgs,
  gives: undefined,
  hasOthersWords: false,
  run({ quote, target }: z.output<typeof runArgs>, reading) {
    // This comes before the search for a draft, so a question without a chart is refused as such
    // even if no script has been written.
    if (!reading.request.context) throw new ToolRefusal('chart_unavailable', 'The question is about no chart.')
    const { turnId: draftTurnId, draft } = draftOf(reading)
    const { draftId, sourceSha256 } = draft
    const kind = kindOfDraft(draft)
    const mode = kind === 'strategy' ? 'backtest' : 'run'
    const title = declaredTitleOf(draft)
    // A script without a declared title gives '' here, and spreading '' adds no key, so the field
    // is left out rather than sent empty.
    const pineRun: PineRun = { draftTurnId, draftId, ...(title && { title }), sourceSha256, kind, target, mode }
    return { data: { proposed: { target, mode } }, proposal: { type: 'pine_run', payload: { pineRun }, quote } }
  },
})

/**
 * The title counts for a new script alone. With "overwrite" the stored script keeps its own title
 * and this one is ignored.
 */
const saveArgs = z.object({
  quote: quoteArg,
  title: z.string().trim().min(1).max(MAX_SCRIPT_TITLE_LENGTH).optional().describe('Of a new script.'),
  overwrite: scriptArg.optional().describe("The id or title of one of the user's scripts whose text it replaces."),
})

export const saveScript = defineTool({
  purpose: "Saves the script that you have written to the user's scripts, as a new one or in the place of another.",
  args: saveArgs,
  gives: undefined,
  hasOthersWords: false,
  async run({ quote, title, overwrite }: z.output<typeof saveArgs>, reading) {
    const { turnId: draftTurnId, draft } = draftOf(reading)
    const { source, sourceSha256 } = draft
    const base = { kind: kindOfDraft(draft), draftTurnId, sourceSha256 }
    let scriptSave: ScriptSave
    if (overwrite === undefined) {
      // declaredTitleOf reports a missing title as '', which ?? would let through, hence the ||
      // before the fallback.
      scriptSave = { mode: 'create', title: title ?? (declaredTitleOf(draft) || 'Script'), ...base }
    } else {
      const target = await findOwnScript(overwrite, reading)
      // The hash ties the proposal to the stored text as it was read here, the same text from
      // which the changed lines are counted.
      const seen = { targetScriptId: target.id, targetSourceSha256: hash('sha256', target.code) }
      const changedLines = countChangedLines(target.code, source)
      scriptSave = { mode: 'overwrite', title: target.title, ...base, ...seen, changedLines }
    }
    return { data: { proposed: scriptSave.mode }, proposal: { type: 'script_save', payload: { scriptSave }, quote } }
  },
})

/**
 * The declared title is cut to the limit that the schema sets for a given one, so both sources of
 * a title keep the same bound.
 */
function declaredTitleOf({ source }: TurnDraft['draft']): string {
  return cutText(readScriptDeclarationTitle(source) ?? '', MAX_SCRIPT_TITLE_LENGTH)
}

function draftOf(reading: Reading): TurnDraft {
  const found = reading.draft()
  if (found) return found
  throw new ToolRefusal('pine_draft_not_found', 'No script has been written yet. Write it with write_pine_script.')
}

/** The lines between the first and the last one that differ, in the longer text. */
function countChangedLines(before: string, after: string): number {
  const [old, now] = [before.split('\n'), after.split('\n')]
  const shorter = Math.min(old.length, now.length)
  let start = 0
  while (start < shorter && old[start] === now[start]) start++
  let end = 0
  // The bound keeps a line from being matched from both ends. When "a, a" grows to "a, a, a",
  // start is 2 and nothing is left for end, which gives 3 - 2 - 0 = 1. Bounded by the shorter
  // length alone, end would reach 2 and the result would be -1.
  while (end < shorter - start && old.at(-1 - end) === now.at(-1 - end)) end++
  return Math.max(old.length, now.length) - start - end
}
