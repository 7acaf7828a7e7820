/*
 * Gives each community request an object that holds its caller and applies the visibility rule
 * before a handler gets a script. A signed-in call arrives through addCommunityRoutes, which makes
 * a new visit for it and passes on whatever the handler returns. The handler picks scripts by id
 * or by a test, then turns them into replies, one at a time or as a page. The scripts and marks
 * behind this are shared by all visits, while the people looked up are kept for one request.
 */
import { toServiceUser } from '#local-services/operations/accounts/Users.ts'
import type { Api, SignedInCall } from '#local-services/operations/api/Api.ts'
import { Failure } from '#local-services/operations/api/failures.ts'
import type { Operations } from '#local-services/operations/Operations.ts'
import { COMMUNITY_ROOT } from '#packages/core/wire/community.ts'
import type { CommunityPerson, CommunityScript, ScriptPage } from '#packages/core/wire/community.ts'
import { canSee, type Community, type StoredScript } from './Community.ts'
import { envelope, pageOf } from './communityReplies.ts'

/** A script's present code, under its id. */
export const versionsKindOf = (scriptId: string) => `communityVersion/${scriptId}`
export const commentsKindOf = (scriptId: string) => `communityComment/${scriptId}`

type CommunityRoute = [method: Parameters<Api['signedIn']>[0], path: string, (visit: CommunityVisit) => unknown]

export function addCommunityRoutes(api: Api, operations: Operations, routes: readonly CommunityRoute[]): void {
  for (const [method, path, handle] of routes) {
    api.signedIn(method, `${COMMUNITY_ROOT}/${path}`, (call) => handle(new CommunityVisit(operations, call)))
  }
}

/** One request's view of the community. Routes come by scripts, code and people only through it. */
export class CommunityVisit {
  readonly userId: string
  readonly community: Community
  /**
   * Scripts in a list often share an author, so each user is looked up once per visit. The map
   * goes with the visit, so a changed name shows in the next request.
   */
  private readonly people = new Map<string, CommunityPerson>()

  constructor(
    readonly operations: Operations,
    readonly call: SignedInCall,
  ) {
    this.userId = call.session.userId
    this.community = operations.community
  }

  /** A script that the caller may not see is answered like one that doesn't exist. */
  script(id = this.call.params['id']!): StoredScript {
    const script = this.community.get(id)
    if (!script || !canSee(script, this.userId)) throw new Failure('NOT_FOUND')
    return script
  }

  /**
   * A viewer passes the check in script() and fails the second one, so a script that the caller
   * can read but doesn't own also ends in NOT_FOUND.
   */
  ownScript(): StoredScript {
    const script = this.script()
    if (script.authorId !== this.userId) throw new Failure('NOT_FOUND')
    return script
  }

  /** Returns the matching scripts, newest first. */
  scripts(matches: (script: StoredScript) => boolean): StoredScript[] {
    // Visibility is tested first, so a matcher is never given a script that the caller may not see
    // and needn't check that itself.
    return this.community.filter((script) => canSee(script, this.userId) && matches(script))
  }

  /** Undefined when the code is closed to the caller. */
  codeOf({ id, fields, authorId }: StoredScript): string | undefined {
    // Authors get their own code even when the source is closed to others.
    if (!fields.sourceVisible && authorId !== this.userId) return undefined
    return this.community.codeOf(id)
  }

  person(userId: string): CommunityPerson {
    if (!this.people.has(userId)) {
      const user = this.operations.users.get(userId)
      const { name, avatar } = toServiceUser(user)
      this.people.set(userId, { id: userId, name, username: user.username, avatar })
    }
    return this.people.get(userId)!
  }

  /**
   * This checks no rights, so pass it scripts that already went through the visibility rule. The
   * counts come from the marks in memory, which lack a mark set earlier in the same transaction.
   */
  describe({ id, fields, kind, authorId, status, version, updatedAt }: StoredScript): CommunityScript {
    const favorites = this.community.marksOf('favorite', id)
    return {
      id,
      ...fields,
      kind,
      language: 'pine',
      author: this.person(authorId),
      status,
      version: String(version),
      installs: this.community.marksOf('install', id).size,
      favoriteCount: favorites.size,
      forkCount: this.community.marksOf('fork', id).size,
      avgRating: 0,
      ratingCount: 0,
      isFavorited: favorites.has(this.userId),
      updatedAt: new Date(updatedAt).toISOString(),
    }
  }

  /** Responds with the page that the query asks for. */
  page(scripts: readonly StoredScript[]): Response {
    const { items, pagination } = pageOf(scripts, this.call.query)
    // Scripts are described after the page is cut, so a long list costs no more lookups than its
    // one page.
    return envelope({ data: items.map((script) => this.describe(script)), pagination } satisfies ScriptPage)
  }
}
