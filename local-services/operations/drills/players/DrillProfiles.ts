import { randomUUID } from 'node:crypto'
import { Failure } from '#local-services/operations/api/failures.ts'
import { toServiceUser, type Users } from '#local-services/operations/accounts/Users.ts'
import type { Database } from '#local-services/operations/storage/Database.ts'
import { SERVICE_OWNER, type Documents } from '#local-services/operations/storage/Documents.ts'
import {
  boardNameKey,
  normalizeDrillBio,
  validateBoardName,
  validateDrillBio,
  type DrillProfile,
  type DrillProfileChanges,
} from '#packages/core/training/drillProfile.ts'
import type { FoundPlayer } from '#packages/core/wire/drillHub.ts'

const PROFILE_KIND = 'drillProfile'
const PROFILE_KEY = 'me'
/** Whose name it is, by the name in lower case. It belongs to the service, since names are unique among all users. */
const NAME_KIND = 'drillName'
/** Written whenever the user leaves the boards. */
const LEFT = ['drillBoardsLeft', 'me'] as const

const UNNAMED: DrillProfile = { joinBoard: true, showTrades: true, showSymbols: true }

interface Caller {
  userId: string
  docs: Documents
}

/** Somebody with a board name. Only `publicId` and the profile may leave the service. */
export interface Player extends DrillProfile {
  userId: string
  publicId: string
  boardName: string
}

/**
 * How users are known among those who train. Everybody with a name is also kept in memory, since boards and search go
 * through all of them. That copy follows a write once its transaction is on disk.
 */
export class DrillProfiles {
  /** Rises with every change. */
  version = 0
  private readonly players = new Map<string, Player>()
  private readonly playersByPublicId = new Map<string, Player>()

  constructor(
    private readonly documentsOf: (owner: string) => Documents,
    private readonly database: Database,
    private readonly users: Users,
  ) {
    for (const { key, body } of documentsOf(SERVICE_OWNER).list<{ userId: string }>(NAME_KIND)) {
      if (this.isNamed(body.userId, key)) this.remember(body.userId, this.read(documentsOf(body.userId)))
    }
  }

  read(docs: Documents): DrillProfile {
    return docs.get<DrillProfile>(PROFILE_KIND, PROFILE_KEY)?.body ?? UNNAMED
  }

  playerOf(userId: string): Player | undefined {
    return this.players.get(userId)
  }

  /** How a player shows to others. */
  nameOf({ userId, publicId, boardName }: Player): FoundPlayer {
    return { userId: publicId, name: boardName, avatar: toServiceUser(this.users.get(userId)).avatar ?? null }
  }

  findPlayer(publicId: string): Player | undefined {
    return this.playersByPublicId.get(publicId)
  }

  /** Those whose name holds the text. */
  search(text: string): Player[] {
    const part = boardNameKey(text)
    return [...this.players.values()].filter(({ boardName }) => boardNameKey(boardName).includes(part))
  }

  isOnBoards(userId: string): boolean {
    return this.playerOf(userId)?.joinBoard === true
  }

  /** When the user left the boards last. */
  leftBoardsAt(docs: Documents): number | undefined {
    return docs.get(...LEFT)?.at
  }

  /** Fields that are absent stay as they are. */
  update({ userId, docs }: Caller, { boardName, bio, ...switches }: DrillProfileChanges): DrillProfile {
    const before = this.read(docs)
    const profile = { ...before, ...switches }
    if (bio !== undefined) {
      const reason = validateDrillBio(bio)
      if (reason) throw new Failure('drill_bio_invalid', { reason })
      profile.bio = normalizeDrillBio(bio)
    }
    if (boardName !== undefined) {
      const reason = validateBoardName(boardName)
      if (reason) throw new Failure('drill_name_invalid', { reason })
      profile.boardName = boardName.trim()
      profile.publicId ??= randomUUID()
      this.takeName(userId, profile.boardName, before.boardName)
    }
    if (before.boardName && before.joinBoard && !profile.joinBoard) docs.put(...LEFT, true)
    this.database.afterCommit(() => this.remember(userId, profile))
    return docs.put(PROFILE_KIND, PROFILE_KEY, profile).body
  }

  /**
   * Gives a player's name and profile to another account, which keeps its own name if it has one. Call it before the
   * accounts' other documents move.
   */
  moveAll(fromId: string, toId: string): void {
    const [from, to] = [this.documentsOf(fromId), this.documentsOf(toId)]
    const moved = from.get<DrillProfile>(PROFILE_KIND, PROFILE_KEY)?.body
    if (!moved) return
    const own = to.get<DrillProfile>(PROFILE_KIND, PROFILE_KEY)?.body
    const profile = { ...moved, ...own }
    const names = this.documentsOf(SERVICE_OWNER)
    if (moved.boardName !== undefined) names.remove(NAME_KIND, boardNameKey(moved.boardName))
    if (profile.boardName !== undefined) names.put(NAME_KIND, boardNameKey(profile.boardName), { userId: toId })
    from.remove(PROFILE_KIND, PROFILE_KEY)
    to.put(PROFILE_KIND, PROFILE_KEY, profile)
    this.database.afterCommit(() => {
      this.players.delete(fromId)
      if (moved.publicId !== undefined) this.playersByPublicId.delete(moved.publicId)
      this.remember(toId, profile)
    })
  }

  private remember(userId: string, { publicId, boardName, ...profile }: DrillProfile): void {
    this.version++
    if (publicId === undefined || boardName === undefined) return
    const player = { ...profile, userId, publicId, boardName }
    this.players.set(userId, player)
    this.playersByPublicId.set(publicId, player)
  }

  private takeName(userId: string, name: string, previous: string | undefined): void {
    const names = this.documentsOf(SERVICE_OWNER)
    const key = boardNameKey(name)
    const holder = names.get<{ userId: string }>(NAME_KIND, key)?.body.userId
    if (holder !== undefined && holder !== userId && this.isNamed(holder, key)) throw new Failure('drill_name_taken')
    if (previous !== undefined && boardNameKey(previous) !== key) names.remove(NAME_KIND, boardNameKey(previous))
    names.put(NAME_KIND, key, { userId })
  }

  /** An account that has been deleted has taken its profile along, and its name is free again. */
  private isNamed(userId: string, key: string): boolean {
    const { boardName } = this.read(this.documentsOf(userId))
    return boardName !== undefined && boardNameKey(boardName) === key
  }
}
