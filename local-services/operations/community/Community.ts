import { WorkThread } from '#local-services/http/WorkThread.ts'
import type { Database } from '#local-services/operations/storage/Database.ts'
import type { Documents } from '#local-services/operations/storage/Documents.ts'
import { DAY_MS, HOUR_MS } from '#packages/core/markets/zones/days.ts'
import { holdsSearchText, toSearchText } from '#packages/core/records/toSearchText.ts'
import type { CommunitySort, PublishedFields, PublishedStatus } from '#packages/core/wire/community.ts'
import type { ScriptKind } from '#packages/core/wire/scriptSync.ts'
import { findScriptKind } from './findScriptKind.ts'

/** A user's id is a UUID, so no user has this one. */
export const COMMUNITY_OWNER = 'public'

const TRENDING_MS = 30 * DAY_MS
/** The longest script takes several times the 100 ms that a request may hold the services' thread. */
const MAX_CODE_PARSED_IN_PLACE = 10_000
const PARSE_DEADLINE_MS = 30_000
const SCRIPT = 'communityScript'
export const CODE = 'communityCode'
const MARK = 'communityMark'
const SCRIPT_MARKS = ['install', 'favorite', 'fork', 'report'] as const
const NO_MARKS: ReadonlyMap<string, number> = new Map()
/** A record is replaced and never changed, so its text stays right. */
const searchTexts = new WeakMap<StoredScript, string>()

/** What an account can do once to a script, or with "follow" to an author. */
export type Mark = (typeof SCRIPT_MARKS)[number] | 'follow'

/** The code is a document of its own, so that no list or search can come by it. Times are in milliseconds. */
export interface StoredScript {
  id: string
  authorId: string
  fields: PublishedFields
  kind: ScriptKind
  status: PublishedStatus
  version: number
  /** The viewers, newest first. */
  viewers: { userId: string; addedAt: number }[]
  createdAt: number
  updatedAt: number
}

interface StoredMark {
  mark: Mark
  subjectId: string
  userId: string
}

/** The one rule for who sees a script. Without a user it tells whether everybody does. */
export function canSee({ authorId, status, fields, viewers }: StoredScript, userId?: string): boolean {
  if (authorId === userId) return true
  if (status !== 'active') return false
  return fields.visibility === 'public' || viewers.some((viewer) => viewer.userId === userId)
}

/**
 * The published scripts and their marks. Both are documents, with a copy in memory, because a list must not read and
 * sort thousands of documents for one page. The copy follows a write only once its transaction is on disk, so a
 * handler does not read back what it has just written.
 */
export class Community {
  private readonly scripts = new Map<string, StoredScript>()
  /** By mark and subject, and then by user: when the mark was set. */
  private readonly marks = new Map<string, Map<string, number>>()
  /** Emptied by every write. Marks also age out of "trending", so a ranking holds for an hour at most. */
  private readonly rankings = new Map<string, { scripts: StoredScript[]; madeAt: number }>()
  private readonly parser = new WorkThread<string, ReturnType<typeof findScriptKind>>({
    name: 'scriptKind.thread',
    beside: import.meta.url,
    deadlineMs: PARSE_DEADLINE_MS,
  })

  constructor(
    readonly docs: Documents,
    private readonly database: Database,
    private readonly now: () => number,
  ) {
    for (const { body } of docs.list<StoredScript>(SCRIPT)) this.scripts.set(body.id, body)
    for (const { body, at } of docs.list<StoredMark>(MARK)) this.usersOf(body).set(body.userId, at)
  }

  dispose(): void {
    this.parser.dispose()
  }

  /** Returns the script's kind, or null for code with syntax errors. */
  async kindOf(code: string, authorId: string): Promise<ScriptKind | null> {
    const reply = code.length > MAX_CODE_PARSED_IN_PLACE ? await this.parser.run(authorId, code) : findScriptKind(code)
    if ('error' in reply) throw new Error(reply.error)
    return reply.kind
  }

  get(id: string): StoredScript | undefined {
    return this.scripts.get(id)
  }

  codeOf(id: string): string | undefined {
    return this.docs.get<string>(CODE, id)?.body
  }

  /** Returns the matching scripts, newest first. */
  filter(matches: (script: StoredScript) => boolean): StoredScript[] {
    return [...this.scripts.values()].filter(matches).reverse()
  }

  /** The scripts that everybody sees. Of two with the same score, the newer comes first. */
  ranking(sort: CommunitySort, kind?: ScriptKind): readonly StoredScript[] {
    const key = `${sort}/${kind}`
    const kept = this.rankings.get(key)
    if (kept && this.now() - kept.madeAt < HOUR_MS) return kept.scripts
    const scripts = this.filter((script) => canSee(script) && (!kind || script.kind === kind))
      .map((script) => ({ script, score: this.scoreOf(script.id, sort) }))
      .sort((first, second) => second.score - first.score)
      .map(({ script }) => script)
    this.rankings.set(key, { scripts, madeAt: this.now() })
    return scripts
  }

  /** Those of a ranking whose title, description or tags hold the text. */
  search(text: string, sort: CommunitySort, kind?: ScriptKind): readonly StoredScript[] {
    const [ranking, part] = [this.ranking(sort, kind), toSearchText(text)]
    // To look at where its words begin takes longer, and only few texts hold the part at all.
    const holds = (script: StoredScript) =>
      searchTextOf(script).includes(part) && textsOf(script).some((own) => holdsSearchText(own, part))
    return part ? ranking.filter(holds) : ranking
  }

  put(script: StoredScript): void {
    this.docs.put(SCRIPT, script.id, script)
    this.follow(() => this.scripts.set(script.id, script))
  }

  remove(id: string): void {
    this.docs.remove(SCRIPT, id)
    for (const mark of SCRIPT_MARKS) for (const userId of this.marksOf(mark, id).keys()) this.unmark(mark, id, userId)
    this.follow(() => this.scripts.delete(id))
  }

  /** Returns the time at which each user set the mark, by user id. */
  marksOf(mark: Mark, subjectId: string): ReadonlyMap<string, number> {
    return this.marks.get(`${mark}/${subjectId}`) ?? NO_MARKS
  }

  /** Returns whether the mark is new. */
  mark(mark: Mark, subjectId: string, userId: string): boolean {
    if (this.marksOf(mark, subjectId).has(userId)) return false
    const { body, at } = this.docs.put(MARK, `${mark}/${subjectId}/${userId}`, { mark, subjectId, userId })
    this.follow(() => this.usersOf(body).set(userId, at))
    return true
  }

  /** Sets or removes the user's mark: as wanted, or else the other way than it is. Returns whether it is now set. */
  toggle(mark: Mark, subjectId: string, userId: string, wanted?: boolean): boolean {
    const isSet = this.marksOf(mark, subjectId).has(userId)
    const willBeSet = wanted ?? !isSet
    if (willBeSet) this.mark(mark, subjectId, userId)
    else if (isSet) this.unmark(mark, subjectId, userId)
    return willBeSet
  }

  /** Gives an account's scripts, marks and rights to another one. Call it inside a transaction. */
  moveAll(fromId: string, toId: string): void {
    for (const script of this.scripts.values()) {
      const { authorId, viewers } = script
      const isViewer = viewers.some(({ userId }) => userId === fromId)
      if (authorId !== fromId && !isViewer) continue
      const isListed = viewers.some(({ userId }) => userId === toId)
      const others = isListed ? viewers.filter(({ userId }) => userId !== fromId) : viewers
      this.put({
        ...script,
        authorId: authorId === fromId ? toId : authorId,
        viewers: others.map((viewer) => (viewer.userId === fromId ? { ...viewer, userId: toId } : viewer)),
      })
    }
    const moved = (id: string) => (id === fromId ? toId : id)
    for (const [key, users] of this.marks) {
      const [mark, subjectId] = key.split('/') as [Mark, string]
      for (const userId of users.keys()) {
        if (userId !== fromId && subjectId !== fromId) continue
        this.unmark(mark, subjectId, userId)
        // Nobody follows themselves.
        if (moved(userId) !== moved(subjectId)) this.mark(mark, moved(subjectId), moved(userId))
      }
    }
  }

  private unmark(mark: Mark, subjectId: string, userId: string): void {
    this.docs.remove(MARK, `${mark}/${subjectId}/${userId}`)
    this.follow(() => this.usersOf({ mark, subjectId }).delete(userId))
  }

  private usersOf({ mark, subjectId }: Omit<StoredMark, 'userId'>): Map<string, number> {
    const key = `${mark}/${subjectId}`
    if (!this.marks.has(key)) this.marks.set(key, new Map())
    return this.marks.get(key)!
  }

  private scoreOf(id: string, sort: CommunitySort): number {
    if (sort === 'newest') return 0
    if (sort === 'installs') return this.marksOf('install', id).size
    const sinceMs = this.now() - TRENDING_MS
    const times = [...this.marksOf('install', id).values(), ...this.marksOf('favorite', id).values()]
    return times.filter((at) => at >= sinceMs).length
  }

  private follow(change: () => void): void {
    this.database.afterCommit(() => {
      change()
      this.rankings.clear()
    })
  }
}

function textsOf({ fields: { title, description, tags } }: StoredScript): string[] {
  return [title, description, ...tags]
}

function searchTextOf(script: StoredScript): string {
  if (!searchTexts.has(script)) searchTexts.set(script, textsOf(script).map(toSearchText).join('\n'))
  return searchTexts.get(script)!
}
