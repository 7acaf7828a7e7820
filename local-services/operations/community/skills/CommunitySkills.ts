import type { Database } from '#local-services/operations/storage/Database.ts'
import type { Documents } from '#local-services/operations/storage/Documents.ts'
import {
  DISLIKE_REASONS,
  type CommunitySkill,
  type DislikeReason,
  type SkillTab,
  type SkillVote,
} from '#packages/core/wire/communitySkills.ts'

const SKILL = 'communitySkill'
const MARK = 'communitySkillMark'
/** So many dislikes take a skill off the lists, when they outnumber its likes. */
const DELISTING_DISLIKES = 5
const NO_MARKS: ReadonlyMap<string, SkillMark> = new Map()

export interface StoredSkill {
  id: string
  authorId: string
  name: string
  summary: string
  text: string
  /** A skill that is listed again begins another round, in which nobody has voted yet. */
  round: number
  createdAt: number
}

/** What one account has done with a skill. Each counts once. */
export interface SkillMark {
  isUsed?: true
  isSaved?: true
  isReported?: true
  vote?: { value: Exclude<SkillVote, 'none'>; round: number; reason?: DislikeReason }
}

type SkillState = Pick<CommunitySkill, 'status' | 'saves' | 'uses' | 'likes' | 'dislikes' | 'delistedReason'>

/**
 * The shared skills, with a copy in memory like the published scripts. The copy follows a write once its transaction is
 * on disk.
 */
export class CommunitySkills {
  private readonly skills = new Map<string, StoredSkill>()
  /** By skill, and then by user. */
  private readonly marks = new Map<string, Map<string, SkillMark>>()
  /** A stored skill is replaced and never changed, so only its marks make a state outdated. */
  private readonly states = new WeakMap<StoredSkill, SkillState>()

  constructor(
    private readonly docs: Documents,
    private readonly database: Database,
  ) {
    for (const { body } of docs.list<StoredSkill>(SKILL)) this.skills.set(body.id, body)
    for (const { key, body } of docs.list<SkillMark>(MARK)) {
      const [skillId, userId] = key.split('/') as [string, string]
      this.marksOf(skillId).set(userId, body)
    }
  }

  get(id: string): StoredSkill | undefined {
    return this.skills.get(id)
  }

  /** Returns the account's own skills, newest first. */
  ofAuthor(authorId: string): StoredSkill[] {
    return [...this.skills.values()].filter((skill) => skill.authorId === authorId).reverse()
  }

  list(tab: SkillTab): StoredSkill[] {
    const status = tab === 'downvoted' ? 'downvoted' : 'active'
    const listed = [...this.skills.values()].filter((skill) => this.stateOf(skill).status === status).reverse()
    if (tab !== 'popular') return listed
    const scoreOf = (skill: StoredSkill) => {
      const { uses, saves, likes, dislikes } = this.stateOf(skill)
      return uses + saves + likes - dislikes
    }
    return listed.toSorted((first, second) => scoreOf(second) - scoreOf(first))
  }

  put(skill: StoredSkill): void {
    this.docs.put(SKILL, skill.id, skill)
    this.database.afterCommit(() => this.skills.set(skill.id, skill))
  }

  remove(id: string): void {
    this.docs.remove(SKILL, id)
    for (const userId of this.marksOf(id).keys()) this.docs.remove(MARK, `${id}/${userId}`)
    this.database.afterCommit(() => {
      this.skills.delete(id)
      this.marks.delete(id)
    })
  }

  markOf(id: string, userId: string): SkillMark {
    return this.marks.get(id)?.get(userId) ?? {}
  }

  /** Returns the skill's state with the change, which the copy in memory does not know before the commit. */
  mark(skill: StoredSkill, userId: string, change: SkillMark): SkillState {
    const mark = { ...this.markOf(skill.id, userId), ...change }
    this.docs.put(MARK, `${skill.id}/${userId}`, mark)
    this.database.afterCommit(() => {
      this.marksOf(skill.id).set(userId, mark)
      this.states.delete(skill)
    })
    return stateFrom(skill, new Map(this.marks.get(skill.id)).set(userId, mark))
  }

  /** Gives an account's skills and marks to another one, which keeps the votes of its own. Call it inside a transaction. */
  moveAll(fromId: string, toId: string): void {
    for (const skill of this.skills.values()) {
      const isOwn = skill.authorId === fromId
      const after = isOwn ? { ...skill, authorId: toId } : skill
      if (isOwn) this.put(after)
      if (!this.marks.get(skill.id)?.has(fromId)) continue
      this.docs.remove(MARK, `${skill.id}/${fromId}`)
      this.database.afterCommit(() => this.marksOf(skill.id).delete(fromId))
      this.mark(after, toId, { ...this.markOf(skill.id, fromId), ...this.markOf(skill.id, toId) })
    }
  }

  stateOf(skill: StoredSkill): SkillState {
    const known = this.states.get(skill)
    if (known) return known
    const state = stateFrom(skill, this.marks.get(skill.id) ?? NO_MARKS)
    this.states.set(skill, state)
    return state
  }

  private marksOf(id: string): Map<string, SkillMark> {
    if (!this.marks.has(id)) this.marks.set(id, new Map())
    return this.marks.get(id)!
  }
}

function stateFrom({ round }: StoredSkill, marks: ReadonlyMap<string, SkillMark>): SkillState {
  const all = [...marks.values()]
  const votes = all.flatMap(({ vote }) => (vote?.round === round ? [vote] : []))
  const dislikes = votes.filter(({ value }) => value === 'down')
  const likes = votes.length - dislikes.length
  const counts = {
    saves: all.filter(({ isSaved }) => isSaved).length,
    uses: all.filter(({ isUsed }) => isUsed).length,
    likes,
    dislikes: dislikes.length,
  }
  if (dislikes.length < DELISTING_DISLIKES || dislikes.length <= likes) return { ...counts, status: 'active' }
  const countOf = (reason: DislikeReason) => dislikes.filter((vote) => vote.reason === reason).length
  const [delistedReason] = DISLIKE_REASONS.toSorted((first, second) => countOf(second) - countOf(first))
  return { ...counts, status: 'downvoted', delistedReason: delistedReason! }
}
