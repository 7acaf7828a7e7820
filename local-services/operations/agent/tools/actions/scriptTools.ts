// What an answer can do with the user's scripts. The page carries it out.
import { hash } from 'node:crypto'
import { z } from 'zod'
import { defineTool, ToolRefusal, type Reading } from '#local-services/operations/agent/tools/AgentTool.ts'
import { canSee, CODE } from '#local-services/operations/community/Community.ts'
import { SCRIPT } from '#local-services/operations/workspace/scriptRoutes.ts'
import { listScriptVersions, scriptVersionAt } from '#local-services/operations/workspace/scriptVersions.ts'
import type { ScriptManage, ScriptManageItem } from '#packages/core/agent/actions/scriptActions.ts'
import { lowerText } from '#packages/core/records/trimmedText.ts'
import type { ScriptContent } from '#packages/core/wire/scriptSync.ts'
import {
  readInstalledScripts,
  readOwnScripts,
  type OwnScript,
} from '#local-services/operations/agent/tools/runStrategy.ts'
import { quoteArg } from './chartTools.ts'

/**
 * Holds for new titles. A title that is used to find a script may be longer, as scriptArg shows.
 */
export const MAX_SCRIPT_TITLE_LENGTH = 50
const MAX_DELETED = 20

/**
 * Both forms share one argument, and findOwnScript tries the id first.
 */
export const scriptArg = z.string().min(1).max(500).describe("The id or the exact title of one of the user's scripts.")

const renameArgs = z.object({
  quote: quoteArg,
  script: scriptArg,
  newTitle: z.string().trim().min(1).max(MAX_SCRIPT_TITLE_LENGTH),
})

export const renameScript = defineTool({
  purpose: "Gives one of the user's scripts another title.",
  args: renameArgs,
  gives: undefined,
  hasOthersWords: false,
  async run({ quote, script, newTitle }: z.output<typeof renameArgs>, reading) {
    // No installed scripts are passed along, so a rename reaches the user's own scripts alone.
    const { id: scriptId, title } = await findOwnScript(script, reading)
    return proposeManage({ op: 'rename', items: [{ scriptId, title, newTitle }] }, quote)
  },
})

const deleteArgs = z.object({ quote: quoteArg, scripts: z.array(scriptArg).min(1).max(MAX_DELETED) })

export const deleteScripts = defineTool({
  purpose: 'Deletes scripts of the user. The user confirms it first.',
  args: deleteArgs,
  gives: undefined,
  hasOthersWords: false,
  async run({ quote, scripts }: z.output<typeof deleteArgs>, reading) {
    // One name that fits no script, or several, rejects the whole call. No part of the list is
    // then proposed.
    const found = await Promise.all(scripts.map((script) => findOwnScript(script, reading)))
    // The map is keyed by id, so a script that was named once by title and once by id appears
    // once. The hash records the text that the script had when its deletion was proposed.
    const items = new Map(
      found.map(({ id, title, code }) => [id, { scriptId: id, title, sourceSha256: hash('sha256', code) }]),
    )
    return proposeManage({ op: 'delete', items: [...items.values()] }, quote)
  },
})

const restoreArgs = z.object({
  quote: quoteArg,
  script: scriptArg,
  at: z.iso.datetime({ offset: true }).optional().describe('Brings back the text that the script had then.'),
  version: z.int().min(1).optional().describe('In place of a time: the number of a version.'),
})

/**
 * The proposal names a version by id, number and time, but does not carry its text.
 */
export const restoreScriptVersion = defineTool({
  purpose: "Brings back an earlier text of one of the user's scripts. The user confirms it first.",
  args: restoreArgs,
  gives: undefined,
  hasOthersWords: false,
  async run({ quote, script, at, version }: z.output<typeof restoreArgs>, reading) {
    const { docs } = reading
    const { id: scriptId, title } = await findOwnScript(script, reading)
    const versions = listScriptVersions(docs, scriptId)
    // A version number wins over a time, and without either the first entry of the list is taken.
    // The number is at least 1 by the schema, so testing its truth does not lose a valid one. The
    // time has to carry an offset or a Z: 10:00+08:00 is read as 02:00 UTC, wherever the service
    // runs.
    const found = version
      ? versions.find(({ number }) => number === version)
      : at
        ? scriptVersionAt(docs, scriptId, Date.parse(at))
        : versions[0]
    // The refusal lists the numbers and times that exist, so that the next call can pick one of
    // them.
    if (!found) {
      const known = versions.map(({ number, createdAt }) => `${number} of ${createdAt}`).join(', ')
      throw new ToolRefusal('version_missing', known ? `It has the versions ${known}.` : 'It has no earlier text.')
    }
    const item: ScriptManageItem = {
      scriptId,
      title,
      versionId: found.id,
      versionNumber: found.number,
      versionCreatedAt: found.createdAt,
    }
    return proposeManage({ op: 'restore_version', items: [item] }, quote)
  },
})

const runArgs = z.object({
  quote: quoteArg,
  script: scriptArg,
  target: z.enum(['sandbox', 'editor']).default('sandbox').describe('"editor" opens the script in the studio.'),
})

/**
 * Of the tools here that look a script up by title, this one alone accepts installed scripts,
 * because running leaves their text as it is.
 */
export const runScript = defineTool({
  purpose:
    "Runs one of the user's scripts, or an installed one, on the chart's bars: an indicator for its values, a strategy as a backtest.",
  args: runArgs,
  gives: undefined,
  hasOthersWords: false,
  async run({ quote, script, target }: z.output<typeof runArgs>, reading) {
    if (!reading.request.context) throw new ToolRefusal('chart_unavailable', 'The question is about no chart.')
    const installed = readInstalledScripts(reading.docs)
    // The installed scripts serve as a fallback: an own script with the same title hides them.
    const { id: scriptId, title, code, kind } = await findOwnScript(script, reading, installed)
    // Any kind other than "strategy" gets the mode "run".
    const mode = kind === 'strategy' ? 'backtest' : 'run'
    // The constant assertion keeps the values as literal types. The hash and the id go into the
    // payload, while the data that the model gets back holds title, target and mode.
    const scriptRun = { scriptId, title, sourceSha256: hash('sha256', code), kind, target, mode } as const
    return {
      data: { proposed: { title, target, mode } },
      proposal: { type: 'script_run', payload: { scriptRun }, quote },
    }
  },
})

const installArgs = z.object({ quote: quoteArg, scriptId: z.string().max(128) })

/**
 * The title and the author's name in the result were written by other users, hence hasOthersWords
 * is true here.
 */
export const installCommunityScript = defineTool({
  purpose: 'Installs a script that others have published. The user confirms it first.',
  args: installArgs,
  gives: undefined,
  hasOthersWords: true,
  run({ quote, scriptId }: z.output<typeof installArgs>, reading) {
    const { community } = reading
    // A script that does not exist and one that may not be seen get the same refusal, so the
    // answer cannot tell them apart.
    const script = community.get(scriptId)
    // A script that somebody has shared with the user alone is no affair of a model's either.
    if (!script || !canSee(script)) throw new ToolRefusal('community_script_not_found', 'There is no such script.')
    // Both conditions count: the author shows the source, and a text is stored under this id. The
    // flag alone is not enough to install anything.
    const hasCode = script.fields.sourceVisible && community.docs.get<string>(CODE, scriptId) !== undefined
    if (!hasCode) throw new ToolRefusal('script_closed', 'Its author does not show the code.')
    const author = reading.nameOfUser(script.authorId)
    const communityInstall = { scriptId, title: script.fields.title, kind: script.kind, author }
    return {
      data: { proposed: communityInstall },
      proposal: { type: 'community_install', payload: { communityInstall }, quote },
    }
  },
})

/**
 * Titles are compared without regard to case. Of several with one title, none can be meant. `others` are those that will
 * do as well, when the user has none of that name.
 */
export async function findOwnScript(
  idOrTitle: string,
  reading: Reading,
  others: readonly OwnScript[] = [],
): Promise<OwnScript> {
  // An id wins over a title, even if another script bears that text as its title. The key is
  // spread in last, so it replaces an id that the stored body may hold.
  const byId = reading.docs.get<ScriptContent>(SCRIPT, idOrTitle)
  if (byId) return { ...byId.body, id: byId.key }
  const title = lowerText(idOrTitle)
  const isNamed = (script: OwnScript) => lowerText(script.title) === title
  // The own scripts are read in full only after the lookup by id has failed.
  const own = (await readOwnScripts(reading)).filter(isNamed)
  // One own match is enough to leave the others out, so they cannot make a title ambiguous. Their
  // ids are compared here because the lookup above covers own scripts alone.
  const found = own.length > 0 ? own : others.filter((script) => script.id === idOrTitle || isNamed(script))
  // For "twin" with the scripts "Twin" and "TWIN" there are two matches, and the refusal lists
  // both ids. With none, it points to the library.
  if (found.length === 1) return found[0]!
  throw found.length === 0
    ? new ToolRefusal('unknown_script', 'The user has no such script. Read the library for its title.')
    : new ToolRefusal('script_ambiguous', `Name one by its id: ${found.map(({ id }) => id).join(', ')}.`)
}

/**
 * Shared by rename, delete and restore. The full items go to the page in the payload, while the
 * model gets the op and a count.
 */
function proposeManage(scriptManage: ScriptManage, quote: string | undefined) {
  const proposal = { type: 'script_manage', payload: { scriptManage }, quote }
  // The titles may be somebody else's, and the question has named them anyway.
  return { data: { proposed: { op: scriptManage.op, scripts: scriptManage.items.length } }, proposal }
}
