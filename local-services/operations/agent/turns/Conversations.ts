import { Failure } from '#local-services/operations/api/failures.ts'
import type { Operations } from '#local-services/operations/Operations.ts'
import { CONVERSATION_KEPT_DAYS } from '#packages/core/agent/contract.ts'
import type { AgentProject, ConversationFilter, ConversationSummary, Page } from '#packages/core/agent/conversations.ts'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'
import { asStringList } from '#packages/core/records/readFields.ts'
import { withoutUndefined } from '#packages/core/records/withoutUndefined.ts'

const CONVERSATION = 'agentConversation'
const PROJECT = 'agentProject'
const PAGE_SIZE = 30
const MAX_PROJECTS = 100

export interface StoredConversation {
  title: string
  createdAt: string
  /** In the order of the questions. Opening a conversation reads these turns and no others. */
  turnIds: string[]
  /** When its last question came. Absent in conversations that are older than the list. */
  latestTurnAt?: string
  projectId?: string
  /** The object of another screen that it began with. */
  entryKey?: string
  /** It lies in the bin since then. */
  deletedAt?: string
}

interface StoredProject {
  title: string
  createdAt: string
  deletedAt?: string
  /** The conversations that its deletion has let go. */
  detached?: string[]
}

interface BinEntry {
  owner: string
  id: string
  turnIds: string[]
}

/** What the first question of a conversation says about it. */
export interface ConversationOrigin {
  title: string
  projectId?: string | undefined
  entryKey?: string | undefined
}

type ListName = keyof ConversationFilter | 'recent'

/** A damaged document is in no list, and would else keep the whole table from being read. */
const IS_CONVERSATION = `kind = '${CONVERSATION}' AND NOT gone AND json_valid(body)`
const field = (name: keyof StoredConversation) => `json_extract(body, '$.${name}')`
const TIME = `ifnull(${field('latestTurnAt')}, ${field('createdAt')})`

/** Each list is one condition. Only the bin holds what was deleted. */
const CONDITIONS: Record<ListName, string> = {
  recent: `${field('deletedAt')} IS NULL AND ? IS NOT NULL`,
  projectId: `${field('deletedAt')} IS NULL AND ${field('projectId')} = ?`,
  unassigned: `${field('deletedAt')} IS NULL AND ${field('projectId')} IS NULL AND ? IS NOT NULL`,
  entryKey: `${field('deletedAt')} IS NULL AND ${field('entryKey')} = ?`,
  deleted: `${field('deletedAt')} IS NOT NULL AND ? IS NOT NULL`,
}

/** A deleted project stays, so that it can be restored. */
const IS_PROJECT = `kind = '${PROJECT}' AND NOT gone AND json_valid(body) AND json_extract(body, '$.deletedAt') IS NULL`

/**
 * The indexes over the conversations' documents. With them a page of the list reads its own entries only, however many
 * there are.
 */
const INDEXES = `
  CREATE INDEX IF NOT EXISTS conversationsByTime ON docs (owner, ${TIME} DESC, key DESC) WHERE ${IS_CONVERSATION};
  CREATE INDEX IF NOT EXISTS conversationsByEntry ON docs (owner, ${field('entryKey')})
    WHERE ${IS_CONVERSATION} AND ${field('entryKey')} IS NOT NULL;
  CREATE INDEX IF NOT EXISTS conversationsInBin ON docs (${field('deletedAt')})
    WHERE ${IS_CONVERSATION} AND ${field('deletedAt')} IS NOT NULL;
  CREATE INDEX IF NOT EXISTS projectsInUse ON docs (owner) WHERE ${IS_PROJECT};`

/** The conversations and projects of all users, as documents of their owners. */
export class Conversations {
  constructor(private readonly operations: Operations) {
    operations.database.define(INDEXES)
  }

  /** One in the bin is not found, so nothing can be asked there. */
  find(owner: string, id: string): StoredConversation | undefined {
    const conversation = this.read(owner, id)
    return conversation?.deletedAt ? undefined : conversation
  }

  /** Adds a turn that was just asked. The first one makes the conversation. */
  addTurn(owner: string, id: string, turnId: string, origin: ConversationOrigin): void {
    const { projectId, ...rest } = origin
    const now = new Date(this.operations.now()).toISOString()
    const isKnownProject = projectId !== undefined && this.findProject(owner, projectId) !== undefined
    const conversation = this.read(owner, id) ?? {
      ...rest,
      ...(isKnownProject && { projectId }),
      createdAt: now,
      turnIds: [],
    }
    this.put(owner, id, { ...conversation, latestTurnAt: now, turnIds: [...conversation.turnIds, turnId] })
  }

  /** A conversation without any turn is none. */
  removeTurn(owner: string, id: string, turnId: string): void {
    const conversation = this.read(owner, id)
    if (!conversation) return
    const turnIds = conversation.turnIds.filter((other) => other !== turnId)
    if (turnIds.length === 0) this.docs(owner).remove(CONVERSATION, id)
    else this.put(owner, id, { ...conversation, turnIds })
  }

  /** The newest first. A cursor names the last entry of the page before, so new conversations double and hide none. */
  list(owner: string, filter: ConversationFilter, cursor: string | undefined): Page<ConversationSummary> {
    const [list, value] = readFilter(filter)
    const [before, id] = readCursor(cursor, list, value)
    const sql = `SELECT key, body FROM docs WHERE owner = ? AND ${IS_CONVERSATION} AND ${CONDITIONS[list]}
      AND (${TIME}, key) < (?, ?) ORDER BY ${TIME} DESC, key DESC LIMIT ?`
    const rows = this.operations.database.all<{ key: string; body: string }>(
      sql,
      owner,
      value,
      before,
      id,
      PAGE_SIZE + 1,
    )
    const items = rows
      .slice(0, PAGE_SIZE)
      .map(({ key, body }) => toSummary(key, JSON.parse(body) as StoredConversation))
    const last = items.at(-1)
    if (rows.length <= PAGE_SIZE || !last) return { items }
    return { items, nextCursor: JSON.stringify([list, value, last.latestTurnAt, last.conversationId]) }
  }

  /** A new title or another project is no new turn, so the conversation keeps its place in the list. */
  change(owner: string, id: string, changes: { title?: string; projectId?: string | null }): ConversationSummary {
    const conversation = this.find(owner, id) ?? notFound('CHART_AGENT_CONVERSATION_NOT_FOUND')
    const { title = conversation.title, projectId = conversation.projectId ?? null } = changes
    if (changes.projectId && !this.findProject(owner, changes.projectId))
      throw new Failure('CHART_AGENT_PROJECT_NOT_FOUND')
    return this.put(owner, id, { ...conversation, title, projectId: projectId ?? undefined })
  }

  delete(owner: string, id: string): ConversationSummary {
    const conversation = this.find(owner, id) ?? notFound('CHART_AGENT_CONVERSATION_NOT_FOUND')
    return this.put(owner, id, { ...conversation, deletedAt: new Date(this.operations.now()).toISOString() })
  }

  /** It goes back into its project if that still exists. One that has expired may have lost some of its turns already. */
  restore(owner: string, id: string): ConversationSummary {
    const conversation = this.read(owner, id) ?? notFound('CHART_AGENT_CONVERSATION_NOT_FOUND')
    const { projectId, deletedAt, ...rest } = conversation
    if (deletedAt && deletedAt < this.expiredBefore()) notFound('CHART_AGENT_CONVERSATION_NOT_FOUND')
    const isKnownProject = projectId !== undefined && this.findProject(owner, projectId) !== undefined
    return this.put(owner, id, { ...rest, ...(isKnownProject && { projectId }) })
  }

  /** Those that have lain in the bin for long enough. */
  listExpired(): BinEntry[] {
    return this.readBin(`${field('deletedAt')} < ?`, this.expiredBefore())
  }

  private expiredBefore(): string {
    return new Date(this.operations.now() - CONVERSATION_KEPT_DAYS * DAY_MS).toISOString()
  }

  listBin(owner: string): BinEntry[] {
    return this.readBin(`owner = ? AND ${field('deletedAt')} IS NOT NULL`, owner)
  }

  erase(owner: string, id: string): void {
    this.docs(owner).remove(CONVERSATION, id)
  }

  listProjects(owner: string): Page<AgentProject> & { unassignedConversationCount: number } {
    const sql = `SELECT ${field('projectId')} AS projectId, count(*) AS count FROM docs
      WHERE owner = ? AND ${IS_CONVERSATION} AND ${field('deletedAt')} IS NULL GROUP BY 1`
    const rows = this.operations.database.all<{ projectId: string | null; count: number }>(sql, owner)
    const counts = new Map(rows.map(({ projectId, count }) => [projectId, count]))
    const projectSql = `SELECT key, body FROM docs INDEXED BY projectsInUse
      WHERE owner = ? AND ${IS_PROJECT} ORDER BY rowid DESC`
    const projects = this.operations.database.all<{ key: string; body: string }>(projectSql, owner)
    const items = projects.map(({ key: projectId, body }) => {
      const { title } = JSON.parse(body) as StoredProject
      return { projectId, title, conversationCount: counts.get(projectId) ?? 0 }
    })
    return { items, unassignedConversationCount: counts.get(null) ?? 0 }
  }

  createProject(owner: string, title: string): AgentProject {
    this.requireRoom(owner)
    const projectId = crypto.randomUUID()
    const createdAt = new Date(this.operations.now()).toISOString()
    this.docs(owner).put<StoredProject>(PROJECT, projectId, { title, createdAt })
    return { projectId, title }
  }

  renameProject(owner: string, projectId: string, title: string): AgentProject {
    const project = this.findProject(owner, projectId) ?? notFound('CHART_AGENT_PROJECT_NOT_FOUND')
    this.docs(owner).put<StoredProject>(PROJECT, projectId, { ...project, title })
    return { projectId, title }
  }

  /** Its conversations stay, without a project. */
  deleteProject(owner: string, projectId: string): { project: AgentProject; affectedConversationCount: number } {
    const project = this.findProject(owner, projectId) ?? notFound('CHART_AGENT_PROJECT_NOT_FOUND')
    const sql = `SELECT key FROM docs WHERE owner = ? AND ${IS_CONVERSATION} AND ${field('projectId')} = ?`
    const detached = this.operations.database.all<{ key: string }>(sql, owner, projectId).map(({ key }) => key)
    const deletedAt = new Date(this.operations.now()).toISOString()
    this.moveAll(owner, detached, undefined)
    this.docs(owner).put<StoredProject>(PROJECT, projectId, { ...project, deletedAt, detached })
    return {
      project: { projectId, title: project.title },
      affectedConversationCount: this.countListed(owner, detached),
    }
  }

  /** Takes back the conversations that are still without a project. */
  restoreProject(owner: string, projectId: string): { project: AgentProject; affectedConversationCount: number } {
    const stored = this.docs(owner).get<StoredProject>(PROJECT, projectId)?.body
    const { title, createdAt, deletedAt, detached = [] } = stored ?? notFound('CHART_AGENT_PROJECT_NOT_FOUND')
    if (deletedAt) this.requireRoom(owner)
    const free = detached.filter((id) => {
      const conversation = this.read(owner, id)
      return conversation && !conversation.projectId
    })
    this.moveAll(owner, free, projectId)
    this.docs(owner).put<StoredProject>(PROJECT, projectId, { title, createdAt })
    return { project: { projectId, title }, affectedConversationCount: this.countListed(owner, free) }
  }

  /** Those in the bin move, too, but nobody sees that. */
  private countListed(owner: string, ids: readonly string[]): number {
    return ids.filter((id) => this.find(owner, id)).length
  }

  private requireRoom(owner: string): void {
    if (this.listProjects(owner).items.length < MAX_PROJECTS) return
    throw new Failure('CHART_AGENT_PROJECT_LIMIT', { details: { limit: MAX_PROJECTS } })
  }

  private moveAll(owner: string, ids: readonly string[], projectId: string | undefined): void {
    for (const id of ids) this.put(owner, id, { ...this.read(owner, id)!, projectId })
  }

  private findProject(owner: string, id: string): StoredProject | undefined {
    const project = this.docs(owner).get<StoredProject>(PROJECT, id)?.body
    return project?.deletedAt ? undefined : project
  }

  private readBin(condition: string, value: string): BinEntry[] {
    const sql = `SELECT owner, key, body FROM docs WHERE ${IS_CONVERSATION} AND ${condition} LIMIT 100`
    const rows = this.operations.database.all<{ owner: string; key: string; body: string }>(sql, value)
    return rows.map(({ owner, key, body }) => {
      return { owner, id: key, turnIds: (JSON.parse(body) as StoredConversation).turnIds }
    })
  }

  private read(owner: string, id: string): StoredConversation | undefined {
    return this.docs(owner).get<StoredConversation>(CONVERSATION, id)?.body
  }

  private put(owner: string, id: string, conversation: StoredConversation): ConversationSummary {
    this.docs(owner).put(CONVERSATION, id, withoutUndefined(conversation))
    return toSummary(id, conversation)
  }

  private docs(owner: string) {
    return this.operations.documentsOf(owner)
  }
}

function toSummary(conversationId: string, conversation: StoredConversation): ConversationSummary {
  const { title, createdAt, latestTurnAt = createdAt, projectId = null, turnIds, deletedAt } = conversation
  return withoutUndefined({ conversationId, title, projectId, latestTurnAt, turnCount: turnIds.length, deletedAt })
}

function readFilter(filter: ConversationFilter): [list: ListName, value: string] {
  const given = Object.entries(filter).filter(([, value]) => value !== undefined && value !== false)
  if (given.length > 1) throw new Failure('CHART_AGENT_INVALID_FILTER')
  const [list = 'recent', value = true] = given[0] ?? []
  return [list as ListName, String(value)]
}

/** The first page begins after everything. A cursor of another list would leave out entries without a word. */
function readCursor(cursor: string | undefined, list: ListName, value: string): [before: string, id: string] {
  if (cursor === undefined) return ['9', '']
  try {
    const [ofList, ofValue, before, id] = asStringList(JSON.parse(cursor))
    if (ofList === list && ofValue === value && before && id) return [before, id]
  } catch {
    // Not one of ours.
  }
  throw new Failure('CHART_AGENT_INVALID_CURSOR')
}

function notFound(code: 'CHART_AGENT_CONVERSATION_NOT_FOUND' | 'CHART_AGENT_PROJECT_NOT_FOUND'): never {
  throw new Failure(code)
}
