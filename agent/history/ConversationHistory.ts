import type { StoreApi } from 'zustand/vanilla'
import { createStore } from 'zustand/vanilla'
import { describeAgentError } from '#agent/service/agentErrors.ts'
import { chartAgentApi } from '#agent/service/chartAgentApi.ts'
import type { PanelState } from '#agent/panel/PanelState.ts'
import { t } from '#app/i18n/i18n.ts'
import { MAX_TITLE_LENGTH } from '#packages/core/agent/contract.ts'
import type { AgentProject, ConversationSummary, Page } from '#packages/core/agent/conversations.ts'
import { HttpError } from '#packages/core/http/HttpError.ts'
import { isUnanswered } from '#services/http/readThroughOutage.ts'
import { captureAccountScope, isAccountScopeCurrent, type AccountScope } from '#services/auth/accountScope.ts'

/** "all" is the recent list, "unassigned" the conversations in no project. Any other group is a project, by its id. */
export type ConversationGroup = 'all' | 'unassigned' | (string & {})

export interface GroupStatus {
  state: 'idle' | 'loading' | 'ready' | 'error'
  error: string
  /** The service was away, so it is asked again when it is back. It would only repeat a refusal. */
  isOutage?: boolean
  nextCursor?: string | undefined
}

export interface HistoryState {
  /** All that have been read, the newest first. The lists are parts of it. */
  conversations: readonly ConversationSummary[]
  groups: Readonly<Partial<Record<ConversationGroup, GroupStatus>>>
  projects: readonly AgentProject[]
  projectsState: GroupStatus
  /** How many conversations are in no project. */
  unassignedCount: number
  /** A conversation or a project is being changed. */
  isBusy: boolean
  mutationError: string
  /** What was deleted last, and can be taken back with one press. */
  deletedConversation: ConversationSummary | null
  deletedProject: { project: AgentProject; affected: number } | null
}

type ConversationChange =
  | { kind: 'rename'; title: string }
  | { kind: 'move'; projectId: string | null }
  | { kind: 'delete' | 'restore' }

interface Reading<Answer> {
  ask: (account: AccountScope) => Promise<Answer>
  use: (answer: Answer) => void
  fail: (failure: unknown) => void
}

/** Takes the service's answer into the lists. */
type Applied = (() => void) | void

interface HistoryHost {
  panel: StoreApi<PanelState>
  /** An answer is being written, or a conversation opened. */
  isOccupied(): boolean
  /** The conversation on screen was deleted. */
  leaveDeleted(id: string): void
}

export const IDLE: GroupStatus = { state: 'idle', error: '' }
const NOTHING: HistoryState = {
  conversations: [],
  groups: {},
  projects: [],
  projectsState: IDLE,
  unassignedCount: 0,
  isBusy: false,
  mutationError: '',
  deletedConversation: null,
  deletedProject: null,
}

export function isValidTitle(title: string): boolean {
  const length = Array.from(title.trim()).length
  return length > 0 && length <= MAX_TITLE_LENGTH
}

/** The user's conversations and projects, as far as they have been looked at. */
export class ConversationHistory {
  readonly store = createStore(() => NOTHING)
  /** The latest reading of each list. An older one is dropped when it arrives. */
  private readonly readings = new Map<string, symbol>()
  /** Ends with the latest change, and never fails. */
  private lastChange = Promise.resolve(true)

  constructor(private readonly host: HistoryHost) {}

  reset(): void {
    this.readings.clear()
    this.store.setState(NOTHING)
    // Another account doesn't wait for what was sent for this one.
    this.lastChange = Promise.resolve(true)
  }

  /** Reads what the open history shows first. */
  async refresh(): Promise<void> {
    await Promise.all([this.loadConversationGroup('all'), this.loadProjects()])
  }

  async loadConversationGroup(group: ConversationGroup, cursor?: string): Promise<void> {
    const known = this.store.getState().groups[group] ?? IDLE
    if (known.state === 'loading') return
    this.setGroup(group, { ...known, state: 'loading', error: '' })
    await this.read(group, {
      ask: ({ signal }) => chartAgentApi.conversations(cursor, signal, filterOf(group)),
      use: (page) => {
        this.merge(group, page, cursor === undefined)
        const nextCursor = page.nextCursor === cursor ? undefined : page.nextCursor
        this.setGroup(group, { state: 'ready', error: '', nextCursor })
      },
      fail: (failure) => {
        const isMissing = failure instanceof HttpError && failure.status === 404
        const reason = isMissing ? (group === 'all' ? 'listUnsupported' : 'projectUnreadable') : 'historyFailed'
        const error = t(`chartAgent.conversationLogic.${reason}`)
        this.setGroup(group, { ...known, state: 'error', error, isOutage: isUnanswered(failure) })
      },
    })
  }

  async loadProjects(): Promise<void> {
    const known = this.store.getState().projectsState
    if (known.state === 'loading') return
    // A list that is shown stays as it is until the new one arrives.
    if (known.state !== 'ready') this.store.setState({ projectsState: { state: 'loading', error: '' } })
    await this.read('projects', {
      ask: ({ signal }) => chartAgentApi.projects(undefined, signal),
      use: ({ items, unassignedConversationCount: unassignedCount }) =>
        this.store.setState({ projects: items, unassignedCount, projectsState: { state: 'ready', error: '' } }),
      fail: (failure) => {
        const error = t('chartAgent.projectErrors.listFailed')
        this.store.setState({ projectsState: { state: 'error', error, isOutage: isUnanswered(failure) } })
      },
    })
  }

  /** Resolves to whether it was done. */
  async mutateConversation(id: string, change: ConversationChange): Promise<boolean> {
    if (this.host.isOccupied()) return false
    if (change.kind === 'rename' && !isValidTitle(change.title)) {
      this.store.setState({ mutationError: t('chartAgent.conversationLogic.titleInvalid') })
      return false
    }
    const act = async () => {
      if (change.kind === 'rename') {
        const { title = change.title.trim() } = await chartAgentApi.renameConversation(id, change.title.trim())
        return () => this.amend(id, { title })
      }
      if (change.kind === 'move') {
        const { projectId = change.projectId } = await chartAgentApi.moveConversation(id, change.projectId)
        return () => this.amend(id, { projectId })
      }
      if (change.kind === 'delete') {
        await chartAgentApi.deleteConversation(id)
        return () => this.remove(id)
      }
      const { projectId = null } = await chartAgentApi.restoreConversation(id)
      return () => {
        const { conversations, deletedConversation } = this.store.getState()
        this.store.setState({ deletedConversation: null })
        if (!deletedConversation) return
        const others = conversations.filter(({ conversationId }) => conversationId !== id)
        this.setConversations([...others, { ...deletedConversation, projectId }].toSorted(newestFirst))
      }
    }
    // One conversation after the other can be dropped on a project, faster than they move.
    return this.change('chartAgent.conversationLogic.updateFailed', act, { waits: change.kind === 'move' })
  }

  createProject(title: string): Promise<boolean> {
    return this.change('chartAgent.projectErrors.createFailed', async () => {
      await chartAgentApi.createProject(title.trim())
    })
  }

  renameProject(projectId: string, title: string): Promise<boolean> {
    return this.change('chartAgent.projectErrors.renameFailed', async () => {
      await chartAgentApi.renameProject(projectId, title.trim())
    })
  }

  /** The conversations stay, without a project. */
  removeProject(project: AgentProject): Promise<boolean> {
    const { projectId } = project
    return this.change('chartAgent.projectErrors.deleteFailed', async () => {
      const { affectedConversationCount: affected } = await chartAgentApi.deleteProject(projectId)
      return () => {
        const { conversations } = this.store.getState()
        this.setConversations(
          conversations.map((one) => (one.projectId === projectId ? { ...one, projectId: null } : one)),
        )
        this.store.setState({ deletedProject: { project, affected } })
        // One that was begun in the project, and has no question yet, is in no list.
        const { conversation } = this.host.panel.getState()
        if (conversation.projectId === projectId) this.showInProject(null)
      }
    })
  }

  restoreProject(): Promise<boolean> {
    const deleted = this.store.getState().deletedProject
    if (!deleted) return Promise.resolve(false)
    return this.change('chartAgent.projectErrors.undoFailed', async () => {
      await chartAgentApi.restoreProject(deleted.project.projectId)
      return () => {
        this.store.setState({ deletedProject: null, groups: {} })
        void this.loadConversationGroup('all')
        void this.loadConversationGroup(deleted.project.projectId)
      }
    })
  }

  /** Takes a conversation off the lists that another device has deleted. */
  forget(id: string): void {
    this.store.setState(({ conversations }) => ({
      conversations: conversations.filter(({ conversationId }) => conversationId !== id),
    }))
  }

  /** The conversation was brought back from the list of deleted ones. */
  takeInRestored(id: string): void {
    if (this.store.getState().deletedConversation?.conversationId === id) this.dismissDeleted('deletedConversation')
    void this.refresh()
  }

  dismissDeleted(kind: 'deletedConversation' | 'deletedProject'): void {
    this.store.setState({ [kind]: null })
  }

  private async read<Answer>(list: string, { ask, use, fail }: Reading<Answer>): Promise<void> {
    const account = captureAccountScope()
    const reading = Symbol(list)
    this.readings.set(list, reading)
    const counts = () => account !== undefined && isAccountScopeCurrent(account) && this.readings.get(list) === reading
    if (!account) return
    try {
      const answer = await ask(account)
      if (counts()) use(answer)
    } catch (failure) {
      if (counts()) fail(failure)
    }
  }

  /** One change at a time. During another one it is refused, unless it `waits` for its turn. */
  private async change(failureKey: string, act: () => Promise<Applied>, { waits = false } = {}): Promise<boolean> {
    const account = captureAccountScope()
    if (!account || (this.store.getState().isBusy && !waits)) return false
    return (this.lastChange = this.lastChange.then(() => this.make(account, failureKey, act)))
  }

  /**
   * What was being read meanwhile may be older than the change, and is read again. So are the projects after each change,
   * since the service alone knows how many conversations each of them holds.
   */
  private async make(account: AccountScope, failureKey: string, act: () => Promise<Applied>): Promise<boolean> {
    if (!isAccountScopeCurrent(account)) return false
    this.store.setState({ isBusy: true, mutationError: '' })
    try {
      const apply = await act()
      if (!isAccountScopeCurrent(account)) return false
      this.dropReadings()
      apply?.()
      await this.loadProjects()
      return true
    } catch (failure) {
      if (isAccountScopeCurrent(account)) {
        this.store.setState({ mutationError: describeAgentError(failure, t(failureKey)).text })
      }
      return false
    } finally {
      if (isAccountScopeCurrent(account)) this.store.setState({ isBusy: false })
    }
  }

  private dropReadings(): void {
    const { groups, projectsState } = this.store.getState()
    this.readings.clear()
    if (projectsState.state === 'loading') this.store.setState({ projectsState: IDLE })
    for (const [group, status] of Object.entries(groups)) {
      if (status?.state !== 'loading') continue
      this.setGroup(group, IDLE)
      void this.loadConversationGroup(group)
    }
  }

  /** What the first page of a project lacks has left it, unless it is older than the page's last conversation. */
  private merge(group: ConversationGroup, page: Page<ConversationSummary>, isFirst: boolean): void {
    const { conversations } = this.store.getState()
    const { items, nextCursor } = page
    const last = nextCursor === undefined ? undefined : items.at(-1)
    const isOnPage = (one: ConversationSummary) => isInGroup(one, group) && (!last || newestFirst(one, last) <= 0)
    const kept = isFirst && group !== 'all' ? conversations.filter((one) => !isOnPage(one)) : conversations
    const byId = new Map(kept.map((one) => [one.conversationId, one]))
    for (const item of items) byId.set(item.conversationId, item)
    this.setConversations([...byId.values()].toSorted(newestFirst))
  }

  private amend(id: string, changes: Partial<ConversationSummary>): void {
    const { conversations } = this.store.getState()
    this.setConversations(conversations.map((one) => (one.conversationId === id ? { ...one, ...changes } : one)))
  }

  /** The conversation on screen has the title and the project that the lists give it. */
  private setConversations(conversations: readonly ConversationSummary[]): void {
    this.store.setState({ conversations })
    const { conversation } = this.host.panel.getState()
    const listed = conversations.find(({ conversationId }) => conversationId === conversation.id)
    if (!listed) return
    if (listed.title !== conversation.title) {
      this.host.panel.setState({ conversation: { ...conversation, title: listed.title } })
    }
    this.showInProject(listed.projectId ?? null)
  }

  private showInProject(projectId: string | null): void {
    const { projectId: shown = null, ...conversation } = this.host.panel.getState().conversation
    if (shown === projectId) return
    this.host.panel.setState({ conversation: { ...conversation, ...(projectId !== null && { projectId }) } })
  }

  private remove(id: string): void {
    const { conversations } = this.store.getState()
    const deleted = conversations.find(({ conversationId }) => conversationId === id) ?? null
    this.store.setState({
      conversations: conversations.filter((one) => one !== deleted),
      deletedConversation: deleted,
    })
    if (this.host.panel.getState().conversation.id === id) this.host.leaveDeleted(id)
  }

  private setGroup(group: ConversationGroup, status: GroupStatus): void {
    this.store.setState(({ groups }) => ({ groups: { ...groups, [group]: status } }))
  }
}

export function isInGroup({ projectId }: ConversationSummary, group: ConversationGroup): boolean {
  return group === 'all' || (group === 'unassigned' ? !projectId : projectId === group)
}

function filterOf(group: ConversationGroup) {
  if (group === 'all') return {}
  return group === 'unassigned' ? { unassigned: true } : { projectId: group }
}

function newestFirst(a: ConversationSummary, b: ConversationSummary): number {
  return b.latestTurnAt.localeCompare(a.latestTurnAt) || b.conversationId.localeCompare(a.conversationId)
}
