/*
 * Reads scripts from two places: a member's own library, with what was installed, and the public
 * community. Without an id both search and return short descriptions, and with one they return
 * that script with its code. The code of a community script is given only if its author shows it,
 * and null stands there otherwise.
 */
import { z } from 'zod'
import { defineTool, ToolRefusal } from '#local-services/operations/agent/tools/AgentTool.ts'
import { readInstalledScripts } from '#local-services/operations/agent/tools/runStrategy.ts'
import { canSee, CODE, type Community, type StoredScript } from '#local-services/operations/community/Community.ts'
import { SCRIPT } from '#local-services/operations/workspace/scriptRoutes.ts'
import { COMMUNITY_SORTS } from '#packages/core/wire/community.ts'
import type { ScriptContent } from '#packages/core/wire/scriptSync.ts'
import { isoOrNull } from './memberData.ts'

const MAX_SCRIPTS = 100

const kind = z.enum(['strategy', 'indicator']).optional()
const text = z.string().max(100).optional().describe('Stands in the title, the description or a tag.')

const ownArgs = z.object({
  kind,
  text,
  scriptId: z.string().max(128).optional().describe('Returns this script with its code.'),
})

/** An installed script has the title that its author gave it. */
export const readScriptLibrary = defineTool({
  purpose:
    "The user's own scripts in the Pine language, the newest first, and then the installed ones; with an id, one of them with its code.",
  args: ownArgs,
  gives: undefined,
  hasOthersWords: true,
  async run({ scriptId, ...wanted }: z.output<typeof ownArgs>, { docs, turns }) {
    // Brings installed scripts into the shape of stored ones, so that isWanted and describeOwn
    // serve for both.
    const installed = readInstalledScripts(docs).map(({ id: key, ...body }) => ({ key, at: 0, body }))
    if (scriptId !== undefined) {
      // The member's own script wins if an installed one has the same id.
      const script = docs.get<ScriptContent>(SCRIPT, scriptId) ?? installed.find(({ key }) => key === scriptId)
      if (!script) throw new ToolRefusal('unknown_script', 'The user has no such script.')
      return { data: { count: 1, scripts: [{ ...describeOwn(script), code: script.body.code }] } }
    }
    const found: ReturnType<typeof describeOwn>[] = []
    // An account may have 100 MB of scripts.
    for (const id of docs.keys(SCRIPT).toReversed()) {
      // Lets others have their turn between two scripts once this one is used up. Each script is
      // loaded only when its turn comes, not all at once.
      if (turns.isOver) await turns.next()
      const script = docs.get<ScriptContent>(SCRIPT, id)
      // The ids were listed before the waits, so a script may be gone by now.
      if (script && isWanted(script.body, wanted)) found.push(describeOwn(script))
    }
    // Installed scripts come after the own ones, so they are the first to fall away at
    // MAX_SCRIPTS, though `count` still includes them.
    found.push(...installed.filter(({ body }) => isWanted(body, wanted)).map(describeOwn))
    return { data: { count: found.length, scripts: found.slice(0, MAX_SCRIPTS) } }
  },
})

function isWanted(
  { title, description, tags, kind: scriptKind }: ScriptContent,
  wanted: Pick<z.output<typeof ownArgs>, 'kind' | 'text'>,
): boolean {
  const isOfKind = !wanted.kind || scriptKind === wanted.kind
  // Both sides are compared in lower case, so "LINE" finds a script described as "A line".
  const part = wanted.text?.toLowerCase() ?? ''
  return isOfKind && [title, description, ...tags].some((own) => own.toLowerCase().includes(part))
}

/**
 * Leaves the code out and tells its number of lines instead: "a\nb" has 2. Whoever wants the code
 * adds it again.
 */
function describeOwn({ key, at, body: { code, ...content } }: { key: string; at: number; body: ScriptContent }) {
  return { scriptId: key, ...content, lines: code.split('\n').length, updatedAt: isoOrNull(at) }
}

const communityArgs = z.object({
  kind,
  text,
  sort: z.enum(COMMUNITY_SORTS).default('trending'),
  limit: z.int().min(1).max(50).default(10),
  scriptId: z.string().max(128).optional().describe('Returns this script with its code, when its author shows it.'),
})

export const readCommunityScripts = defineTool({
  purpose: 'Scripts that users have published for everybody, by their ranking; with an id, one of them with its code.',
  args: communityArgs,
  gives: undefined,
  hasOthersWords: true,
  run({ scriptId, sort, limit, ...wanted }: z.output<typeof communityArgs>, { community }) {
    if (scriptId === undefined) {
      const found = community.search(wanted.text ?? '', sort, wanted.kind)
      return { data: { count: found.length, scripts: found.slice(0, limit).map((one) => describe(one, community)) } }
    }
    const script = community.get(scriptId)
    // A script that may not be seen gets the same refusal as one that doesn't exist, so the answer
    // doesn't reveal it.
    if (!script || !canSee(script)) throw new ToolRefusal('community_script_not_found', 'There is no such script.')
    // The code is stored apart from the script's fields and isn't even loaded when the author
    // hides it.
    const code = script.fields.sourceVisible ? community.docs.get<string>(CODE, scriptId)?.body : undefined
    return { data: { count: 1, scripts: [{ ...describe(script, community), code: code ?? null }] } }
  },
})

/**
 * The installs and favorites are counted from the marks at the time of reading.
 */
function describe({ id, fields, kind: scriptKind, version, updatedAt }: StoredScript, community: Community) {
  const { title, description, tags } = fields
  return {
    scriptId: id,
    title,
    description,
    tags,
    kind: scriptKind,
    version,
    installs: community.marksOf('install', id).size,
    favorites: community.marksOf('favorite', id).size,
    updatedAt: isoOrNull(updatedAt),
  }
}
