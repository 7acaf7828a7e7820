// What any signed-in user can do with the scripts and authors that they see.
import { readChoice, readFlag, readText } from '#local-services/http/readRequest.ts'
import type { Api } from '#local-services/operations/api/Api.ts'
import { Failure } from '#local-services/operations/api/failures.ts'
import type { Operations } from '#local-services/operations/Operations.ts'
import { COMMUNITY_LIMITS, COMMUNITY_SORTS, REPORT_REASONS } from '#packages/core/wire/community.ts'
import type * as Wire from '#packages/core/wire/community.ts'
import { listComments } from './commentRoutes.ts'
import type { StoredScript } from './Community.ts'
import { envelope, recordReport } from './communityReplies.ts'
import { addCommunityRoutes, versionsKindOf, type CommunityVisit } from './CommunityVisit.ts'

/**
 * A handler returns either a plain object or a finished Response. The install route discards what
 * takeCode returns, so it sets the mark and sends no code, but a failure thrown there still
 * reaches the caller.
 */
export function addBrowsingRoutes(api: Api, operations: Operations): void {
  addCommunityRoutes(api, operations, [
    ['GET', 'scripts', listScripts],
    ['GET', 'scripts/:id', readDetail],
    ['GET', 'scripts/:id/user-status', readUserStatus],
    ['GET', 'scripts/:id/versions', readVersions],
    ['POST', 'scripts/:id/install', (visit) => void takeCode(visit, 'install')],
    ['POST', 'scripts/:id/fork', fork],
    ['POST', 'scripts/:id/report', report],
    ['POST', 'scripts/:id/favorite', toggleFavorite],
    ['GET', 'authors/:id', readAuthor],
    ['POST', 'authors/:id/follow', toggleFollow],
    ['GET', 'my/favorites', listFavorites],
    ['GET', 'my/shared', listShared],
  ])
}

/**
 * The search covers the scripts that everybody sees, so a private script shared with the caller is
 * not found here. A missing or empty kind means both kinds.
 */
function listScripts(visit: CommunityVisit): Response {
  const { kind, sort = 'trending', q = '' } = visit.call.query
  const found = visit.community.search(
    readText('q', q),
    readChoice('sort', sort, COMMUNITY_SORTS),
    kind ? readChoice('kind', kind, ['strategy', 'indicator'] as const) : undefined,
  )
  return visit.page(found)
}

/**
 * The order is that of the scripts, not of the times at which they became favorites. A favorite
 * that the caller can no longer see is left out, though its mark stays and brings it back once the
 * script is visible again.
 */
function listFavorites(visit: CommunityVisit): Response {
  return visit.page(visit.scripts(({ id }) => visit.community.marksOf('favorite', id).has(visit.userId)))
}

/**
 * A public script can have viewers too, but it needs no sharing to be seen, so it is left out.
 */
function listShared(visit: CommunityVisit): Response {
  const isShared = ({ fields, viewers }: StoredScript) =>
    fields.visibility === 'private' && viewers.some(({ userId }) => userId === visit.userId)
  return visit.page(visit.scripts(isShared))
}

/**
 * Closed source doesn't fail the request: the description and comments are still sent, without the
 * code.
 */
function readDetail(visit: CommunityVisit): Wire.CommunityScriptDetail {
  const script = visit.script()
  const code = visit.codeOf(script)
  return {
    ...visit.describe(script),
    script: code === undefined ? undefined : { code },
    comments: listComments(visit, script.id),
  }
}

function readUserStatus(visit: CommunityVisit): Wire.CommunityUserStatus {
  const { id } = visit.script()
  const { community, userId } = visit
  return {
    isFavorited: community.marksOf('favorite', id).has(userId),
    hasReported: community.marksOf('report', id).has(userId),
  }
}

function readVersions(visit: CommunityVisit): Wire.CommunityVersions {
  const { id, version } = visit.script()
  const stored = visit.community.docs.list<Wire.CommunityScriptVersion>(versionsKindOf(id))
  return { versions: stored.map(({ body }) => body).reverse(), currentVersion: version }
}

/**
 * Install and fork share this, as both need readable code and count each user once.
 */
function takeCode(visit: CommunityVisit, mark: 'install' | 'fork') {
  const script = visit.script()
  const code = visit.codeOf(script)
  // Thrown before the mark is set, so a refused request doesn't count.
  if (code === undefined) throw new Failure('SCRIPT_SOURCE_CLOSED')
  // The marks in memory change only after the commit, so the new size can't be read back here.
  // With 4 forks, a first fork gives 4 + 1 = 5. When the same user forks again, the size is
  // already 5 and mark() returns false, which gives 5 + 0 = 5.
  const countBefore = visit.community.marksOf(mark, script.id).size
  return { script, code, count: countBefore + Number(visit.community.mark(mark, script.id, visit.userId)) }
}

/**
 * Stores no new script. It sets the mark and hands over what a copy needs.
 */
function fork(visit: CommunityVisit): Wire.CommunityFork {
  const { script, code, count } = takeCode(visit, 'fork')
  return { code, title: script.fields.title, language: 'pine', kind: script.kind, forkCount: count }
}

function report(visit: CommunityVisit): void {
  const { community, userId, call, operations } = visit
  const { id: scriptId, fields } = visit.script()
  // Both fields are read before the mark is set. Otherwise a report refused for a bad reason would
  // use up the user's one report on this script.
  const reason = readChoice('reason', call.body['reason'], REPORT_REASONS)
  const description = readText('description', call.body['description'] ?? '', COMMUNITY_LIMITS.reportLength)
  // A second report by the same user ends here without an error, and the first record stays as it
  // was.
  if (!community.mark('report', scriptId, userId)) return
  const record = { scriptId, title: fields.title, userId, reason, description }
  recordReport(operations, `${scriptId}/${userId}`, record)
}

function toggleFavorite(visit: CommunityVisit): Response {
  const { community, userId, call } = visit
  return envelope({
    favorited: community.toggle('favorite', visit.script().id, userId, wantedState(call, 'favorited')),
  })
}

/** A request that names the state can be repeated when its answer was lost. Without one, the state changes. */
function wantedState({ body }: CommunityVisit['call'], name: string): boolean | undefined {
  // Undefined makes toggle() flip the mark. With true sent twice the mark stays set, whereas two
  // requests without the field set it and remove it again.
  return body[name] === undefined ? undefined : readFlag(name, body[name])
}

/** Only somebody of whom the caller sees a script is an author, so that an id tells nothing about other accounts. */
function scriptsOfAuthor(visit: CommunityVisit): StoredScript[] {
  // Callers who ask for their own id also get their scripts that are not active.
  const scripts = visit.scripts(({ authorId }) => authorId === visit.call.params['id'])
  if (scripts.length === 0) throw new Failure('NOT_FOUND')
  return scripts
}

/**
 * The status filter matters when authors open their own page, since others never get inactive
 * scripts. An author with nothing active thus sees an empty list instead of NOT_FOUND.
 */
function readAuthor(visit: CommunityVisit): Wire.AuthorPage {
  const scripts = scriptsOfAuthor(visit)
  const { authorId } = scripts[0]!
  const followers = visit.community.marksOf('follow', authorId)
  return {
    author: { ...visit.person(authorId), isFollowing: followers.has(visit.userId), followers: followers.size },
    scripts: scripts.filter(({ status }) => status === 'active').map((script) => visit.describe(script)),
  }
}

/**
 * The lookup throws before the mark is touched, so following and unfollowing both need a script of
 * the author that the caller sees.
 */
function toggleFollow(visit: CommunityVisit): Response {
  const { authorId } = scriptsOfAuthor(visit)[0]!
  const { community, userId, call } = visit
  return envelope({ following: community.toggle('follow', authorId, userId, wantedState(call, 'following')) })
}
