import { randomUUID } from 'node:crypto'
import { Failure } from '#local-services/operations/api/failures.ts'
import { SERVICE_OWNER, type Documents } from '#local-services/operations/storage/Documents.ts'
import {
  boardNameKey,
  normalizeDrillBio,
  validateBoardName,
  validateDrillBio,
  type DrillProfile,
  type DrillProfileChanges,
} from '#packages/core/training/drillProfile.ts'

const PROFILE_KIND = 'drillProfile'
const PROFILE_KEY = 'me'
/** Whose name it is, by the name in lower case. It belongs to the service, since names are unique among all users. */
const NAME_KIND = 'drillName'

const UNNAMED: DrillProfile = { joinBoard: true, showTrades: true, showSymbols: true }

interface Caller {
  userId: string
  docs: Documents
}

/** How users are known among those who train. */
export class DrillProfiles {
  constructor(private readonly documentsOf: (owner: string) => Documents) {}

  read(docs: Documents): DrillProfile {
    return docs.get<DrillProfile>(PROFILE_KIND, PROFILE_KEY)?.body ?? UNNAMED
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
    return docs.put(PROFILE_KIND, PROFILE_KEY, profile).body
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
