import type { Database } from '#local-services/operations/storage/Database.ts'
import { SERVICE_OWNER, type Documents } from '#local-services/operations/storage/Documents.ts'

const FOLLOW_KIND = 'drillFollow'
const NOBODY: ReadonlySet<string> = new Set()

interface StoredFollow {
  userId: string
  followedId: string
}

/**
 * Who follows whom, by account. The copy in memory follows a write once its transaction is on disk, so a handler does not
 * read back what it has just written.
 */
export class Follows {
  private readonly followed = new Map<string, Set<string>>()
  private readonly followers = new Map<string, Set<string>>()
  private readonly docs: Documents

  constructor(
    documentsOf: (owner: string) => Documents,
    private readonly database: Database,
  ) {
    this.docs = documentsOf(SERVICE_OWNER)
    // A follow that begins again is written to its old row.
    const follows = this.docs.list<StoredFollow>(FOLLOW_KIND).sort((a, b) => a.at - b.at)
    for (const { body } of follows) this.link(body)
  }

  /** The one who was followed last comes last. */
  followedBy(userId: string): ReadonlySet<string> {
    return this.followed.get(userId) ?? NOBODY
  }

  followersOf(userId: string): ReadonlySet<string> {
    return this.followers.get(userId) ?? NOBODY
  }

  /** Returns how many followers there are then. A repeat changes nothing. */
  set(userId: string, followedId: string, isFollowing: boolean): number {
    const count = this.followersOf(followedId).size
    if (this.followedBy(userId).has(followedId) === isFollowing) return count
    const follow = { userId, followedId }
    const key = `${userId}/${followedId}`
    if (isFollowing) this.docs.put(FOLLOW_KIND, key, follow)
    else this.docs.remove(FOLLOW_KIND, key)
    this.database.afterCommit(() => (isFollowing ? this.link(follow) : this.unlink(follow)))
    return count + (isFollowing ? 1 : -1)
  }

  /** Lets an account follow, and be followed by, whomever another one had. Nobody follows themselves. */
  moveAll(fromId: string, toId: string): void {
    const [followed, followers] = [[...this.followedBy(fromId)], [...this.followersOf(fromId)]]
    for (const userId of followed) {
      this.set(fromId, userId, false)
      if (userId !== toId) this.set(toId, userId, true)
    }
    for (const userId of followers) {
      this.set(userId, fromId, false)
      if (userId !== toId) this.set(userId, toId, true)
    }
  }

  private link({ userId, followedId }: StoredFollow): void {
    setOf(this.followed, userId).add(followedId)
    setOf(this.followers, followedId).add(userId)
  }

  private unlink({ userId, followedId }: StoredFollow): void {
    setOf(this.followed, userId).delete(followedId)
    setOf(this.followers, followedId).delete(userId)
  }
}

function setOf(sets: Map<string, Set<string>>, key: string): Set<string> {
  const set = sets.get(key) ?? new Set()
  sets.set(key, set)
  return set
}
