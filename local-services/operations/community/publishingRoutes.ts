// What an author does with their own scripts. To anybody else these scripts do not exist here.
import { randomUUID } from 'node:crypto'
import { readChoice, readText, readTexts, type Body } from '#local-services/http/readRequest.ts'
import { InvalidField } from '#local-services/http/Refusal.ts'
import type { Api, SignedInCall } from '#local-services/operations/api/Api.ts'
import { answerOnce } from '#local-services/operations/api/answerOnce.ts'
import { Failure } from '#local-services/operations/api/failures.ts'
import type { Operations } from '#local-services/operations/Operations.ts'
import { normalizeAccount } from '#packages/core/accounts/accountFields.ts'
import {
  COMMUNITY_LIMITS,
  COMMUNITY_ROOT,
  LICENSES,
  PUBLISHED_STATUSES,
  VISIBILITIES,
} from '#packages/core/wire/community.ts'
import type * as Wire from '#packages/core/wire/community.ts'
import { MAX_SCRIPT_LENGTH, type ScriptKind } from '#packages/core/wire/scriptSync.ts'
import type { Mark, StoredScript } from './Community.ts'
import { CODE } from './Community.ts'
import { addCommunityRoutes, commentsKindOf, versionsKindOf, CommunityVisit } from './CommunityVisit.ts'

/**
 * Only the history is cut. Numbers go on from the script's own `version`, so they do not start
 * again when old entries are dropped.
 */
const KEPT_VERSIONS = 200
/**
 * The title has no default, so publishing without one is refused.
 */
const DEFAULT_FIELDS: Omit<Wire.PublishedFields, 'title'> = {
  description: '',
  authorContact: '',
  tags: [],
  visibility: 'public',
  sourceVisible: true,
  license: 'study-only',
}

/**
 * Code that has been parsed without syntax errors, so `kind` is known and never null.
 */
interface Source {
  code: string
  kind: ScriptKind
}

/**
 * The two routes that take code wait for it to be parsed, and the others go through
 * `addCommunityRoutes`. `withSource` does its waiting first and returns a function for the rest.
 * The visit is made in that function, so the script is looked up as it stands after the wait, not
 * as it was when the request came in.
 */
export function addPublishingRoutes(api: Api, operations: Operations): void {
  const withSource = (store: (visit: CommunityVisit, source: Source) => unknown) => async (call: SignedInCall) => {
    const source = await readSource(operations, call)
    return () => store(new CommunityVisit(operations, call), source)
  }
  // The last function describes a script from its id as it is now, and gives undefined if the
  // script has been deleted since.
  const publishOnce = (visit: CommunityVisit, source: Source) =>
    answerOnce(
      visit.call,
      () => publish(visit, source),
      (id) => {
        const script = visit.community.get(id)
        return script && visit.describe(script)
      },
    )
  api.signedInWithWait('POST', `${COMMUNITY_ROOT}/my/scripts`, withSource(publishOnce))
  api.signedInWithWait('PUT', `${COMMUNITY_ROOT}/my/scripts/:id/code`, withSource(updateCode))
  addCommunityRoutes(api, operations, [
    ['GET', 'my/scripts', listOwn],
    ['GET', 'my/scripts/stats', readStats],
    ['PUT', 'my/scripts/:id', edit],
    ['DELETE', 'my/scripts/:id', remove],
    ['GET', 'my/scripts/:id/code', (visit) => ({ code: visit.codeOf(visit.ownScript()) })],
    ['PUT', 'my/scripts/:id/unpublish', (visit) => visit.community.put({ ...visit.ownScript(), status: 'removed' })],
    ['GET', 'my/scripts/:id/viewers', (visit) => visit.ownScript().viewers.map((viewer) => toViewer(visit, viewer))],
    ['POST', 'my/scripts/:id/viewers', addViewer],
    ['DELETE', 'my/scripts/:id/viewers/:userId', removeViewer],
  ])
}

function ownScripts(visit: CommunityVisit): StoredScript[] {
  return visit.scripts(({ authorId }) => authorId === visit.userId)
}

/**
 * Fields and room are checked before `addVersion` writes, so a refused script leaves nothing
 * behind. The version starts at 0 because `addVersion` raises it, which makes the first one 1.
 */
function publish(visit: CommunityVisit, source: Source): Wire.CommunityScript {
  const fields = readFields({ ...DEFAULT_FIELDS, ...visit.call.body })
  requireRoom(ownScripts(visit), COMMUNITY_LIMITS.scriptsOfAccount)
  const [id, authorId, createdAt] = [randomUUID(), visit.userId, visit.operations.now()]
  return visit.describe(
    addVersion(visit, source, { id, authorId, fields, status: 'active', version: 0, viewers: [], createdAt }),
  )
}

/**
 * Ownership is checked before anything else. An id that belongs to another script gives undefined,
 * so its result is not taken for this one's.
 */
function updateCode(visit: CommunityVisit, source: Source): void {
  const script = visit.ownScript()
  answerOnce(
    visit.call,
    () => addVersion(visit, source, script),
    (id) => (id === script.id ? script : undefined),
  )
}

/**
 * Writes the script, its code and a history entry together, for a first version as well as a later
 * one. `before` lacks the kind and the time of the update, since both follow from the new code.
 */
function addVersion(
  visit: CommunityVisit,
  { code, kind }: Source,
  before: Omit<StoredScript, 'kind' | 'updatedAt'>,
): StoredScript {
  const { community, call, operations } = visit
  // Read before the first write, so that a changelog that is refused changes nothing.
  const changelog = readText('changelog', call.body['changelog'] ?? '', COMMUNITY_LIMITS.changelogLength).trim()
  const script = { ...before, kind, version: before.version + 1, updatedAt: operations.now() }
  const entry: Wire.CommunityScriptVersion = {
    id: randomUUID(),
    version: script.version,
    createdAt: new Date(script.updatedAt).toISOString(),
    changelog,
  }
  community.put(script)
  // The code is stored under the script's id and replaces the previous code. History entries hold
  // a number, a date and a changelog, but no code.
  community.docs.put(CODE, script.id, code)
  community.docs.put(versionsKindOf(script.id), entry.id, entry)
  // Comes after the new entry is stored, so that it counts among the 200. The 201st version pushes
  // out the first.
  community.docs.keepNewest(versionsKindOf(script.id), KEPT_VERSIONS)
  return script
}

async function readSource({ community }: Operations, { body, session }: SignedInCall): Promise<Source> {
  const code = readText('code', body['code'], MAX_SCRIPT_LENGTH)
  // Blank code gives an empty string here without being parsed, and is refused below just like
  // code with syntax errors. Trimming serves only this test, and the code is kept as it was sent.
  const kind = code.trim() && (await community.kindOf(code, session.userId))
  if (!kind) throw new InvalidField('code', 'must be a script without syntax errors')
  return { code, kind }
}

/**
 * Expects a complete set of fields, which callers get by laying the body over defaults or over the
 * stored fields. Only the fields named here are returned, so an `authorId` or a `status` in the
 * body has no effect.
 */
function readFields(body: Body): Wire.PublishedFields {
  const { titleLength, descriptionLength, contactLength, tags: maxTags, tagLength } = COMMUNITY_LIMITS
  const title = readText('title', body['title'], titleLength).trim()
  if (!title) throw new InvalidField('title', 'must not be empty')
  const { sourceVisible } = body
  // The text "false" would count as true in a condition, so only a real boolean is accepted.
  if (typeof sourceVisible !== 'boolean') throw new InvalidField('sourceVisible', 'must be true or false')
  return {
    title,
    description: readText('description', body['description'], descriptionLength),
    authorContact: readText('authorContact', body['authorContact'], contactLength),
    tags: readTexts('tags', body['tags'], maxTags).map((tag) => readText('tags', tag, tagLength)),
    visibility: readChoice('visibility', body['visibility'], VISIBILITIES),
    sourceVisible,
    license: readChoice('license', body['license'], LICENSES),
  }
}

function listOwn(visit: CommunityVisit): Response {
  const { status } = visit.call.query
  // No status, or an empty one, lists scripts of every status. An unknown one is refused.
  const wanted = status && readChoice('status', status, PUBLISHED_STATUSES)
  return visit.page(ownScripts(visit).filter((script) => !wanted || script.status === wanted))
}

function readStats(visit: CommunityVisit): Wire.PublishingStats {
  const { community, userId } = visit
  const scripts = ownScripts(visit)
  // Adds up the marks of each script, so an account that installed two of them counts as two
  // installs. Followers belong to the author and are looked up by the user's id instead.
  const countOf = (mark: Mark) => scripts.reduce((sum, { id }) => sum + community.marksOf(mark, id).size, 0)
  return {
    scripts: scripts.length,
    installs: countOf('install'),
    favorites: countOf('favorite'),
    followers: community.marksOf('follow', userId).size,
  }
}

/** A field that is left out keeps its value, so that no edit opens a closed script by the way. */
function edit(visit: CommunityVisit): void {
  const script = visit.ownScript()
  const fields = readFields({ ...script.fields, ...visit.call.body })
  // The version, the kind and the history stay as they are, because only new code makes a version.
  visit.community.put({ ...script, fields, updatedAt: visit.operations.now() })
}

function remove(visit: CommunityVisit): void {
  const { id } = visit.ownScript()
  const { community } = visit
  community.remove(id)
  community.docs.remove(CODE, id)
  // Keeping the newest 0 removes them all. Versions and comments are stored under kinds of their
  // own for each script, so removing the script alone would leave them behind.
  for (const kind of [versionsKindOf(id), commentsKindOf(id)]) community.docs.keepNewest(kind, 0)
}

function addViewer(visit: CommunityVisit): Wire.ScriptViewer {
  const script = visit.ownScript()
  const account = readText('account', visit.call.body['account'])
  const user = visit.operations.users.find(account)
  // An address or a phone number finds an account too. Accepting it would let anybody test whose it is.
  if (!user || normalizeAccount(user.username) !== normalizeAccount(account)) throw new Failure('USERNAME_NOT_FOUND')
  // Looked up before the room is checked, so adding a listed viewer again succeeds on a full list
  // and keeps the first date.
  const listed = script.viewers.find(({ userId }) => userId === user.id)
  if (listed) return toViewer(visit, listed)
  requireRoom(script.viewers, COMMUNITY_LIMITS.viewers)
  const viewer = { userId: user.id, addedAt: visit.operations.now() }
  visit.community.put({ ...script, viewers: [viewer, ...script.viewers] })
  return toViewer(visit, viewer)
}

function removeViewer(visit: CommunityVisit): void {
  const script = visit.ownScript()
  // A user who is not on the list leaves it unchanged, so removing somebody twice is no error.
  const viewers = script.viewers.filter(({ userId }) => userId !== visit.call.params['userId'])
  visit.community.put({ ...script, viewers })
}

/**
 * The list stores only an id and a date. Name and picture are looked up at each reading, and an
 * empty name gives way to the username.
 */
function toViewer(visit: CommunityVisit, { userId, addedAt }: StoredScript['viewers'][number]): Wire.ScriptViewer {
  const { name, username, avatar } = visit.person(userId)
  return { userId, displayName: name || username, avatar, addedAt: new Date(addedAt).toISOString() }
}

/**
 * To be called before adding. With a limit of 200, a list of 199 has room for one more and a list
 * of 200 is refused.
 */
function requireRoom(list: readonly unknown[], limit: number): void {
  if (list.length >= limit) throw new Failure('COMMUNITY_LIMIT_REACHED', { details: { limit } })
}
