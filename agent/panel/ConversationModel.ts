// The conversation on screen, and the entry in the tab's storage by which a reload finds it again.
import type { StoreApi } from 'zustand/vanilla'
import { moveLocalScreenResults } from '#agent/screener/results/localScreenRecords.ts'
import { agentErrorCodeOf } from '#agent/service/agentErrors.ts'
import { chartAgentApi } from '#agent/service/chartAgentApi.ts'
import { tabStore } from '#app/platform/browserStores.ts'
import type { ActionTurn } from '#packages/core/agent/actions/planTurn.ts'
import type { TurnFeedback } from '#packages/core/agent/conversations.ts'
import type { Turn } from '#packages/core/agent/Turn.ts'
import { HttpError } from '#packages/core/http/HttpError.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import { isAccountScopeCurrent, type AccountScope } from '#services/auth/accountScope.ts'
import { ReturnRetry } from '#services/http/readThroughOutage.ts'
import type { ConversationState, PanelState } from './PanelState.ts'

/** In Unicode code points. */
const MAX_TITLE_LENGTH = 40

const NEW = 'new:'
const pointerKeyOf = (userId: string) => `kestrune-chart-agent-conversation:${userId}`

const NOTHING_TO_SAY = { conversationNotice: '', failedConversationId: null }

export function newConversation(projectId?: string): ConversationState {
  return { id: null, key: NEW + crypto.randomUUID(), title: '', turns: [], ...(projectId && { projectId }) }
}

/** Whether the conversation began in this page. It keeps such a key when it gets its id. */
export function hasBegunHere(key: string): boolean {
  return key.startsWith(NEW)
}

/** Resolves once the conversation that is being opened is on screen, or has failed to open. Undefined while there is none. */
export function whenConversationIsOpen({ getState, subscribe }: StoreApi<PanelState>): Promise<void> | undefined {
  if (getState().loadingConversationId === null) return undefined
  return new Promise((resolve) => {
    const release = subscribe(({ loadingConversationId }) => {
      if (loadingConversationId !== null) return
      release()
      resolve()
    })
  })
}

/** Opens conversations and adds turns to the one on screen. */
export class ConversationModel extends Owner {
  private latestOpening = 0
  private reopening: number | undefined
  private lastAccount: AccountScope | undefined
  /** The keys of the conversations that began in this page, by id. Whatever belongs to a question is kept under them. */
  private readonly keys = new Map<string, string>()
  /** The last new conversation that was left before anything was asked in it. The next new one goes on with it. */
  private unaskedKey: string | undefined
  private readonly returnRetry = this.own(new ReturnRetry(() => this.openFailed()))

  constructor(
    private readonly store: StoreApi<PanelState>,
    /** The conversation was deleted elsewhere. */
    private readonly onGone: (id: string) => void,
  ) {
    super()
  }

  startNew({ userId }: AccountScope, projectId?: string): void {
    this.latestOpening++
    this.returnRetry.reset()
    this.noteUnasked()
    const conversation = newConversation(projectId)
    if (this.unaskedKey) conversation.key = this.unaskedKey
    this.store.setState({ ...NOTHING_TO_SAY, conversation, loadingConversationId: null })
    tabStore.remove(pointerKeyOf(userId))
  }

  /** Opens the conversation that this tab showed before the page was loaded anew. */
  async reopen(account: AccountScope): Promise<void> {
    const id = tabStore.get(pointerKeyOf(account.userId))
    if (!id) return
    this.reopening = this.latestOpening + 1
    await this.open(id, account)
  }

  /** Whether `reopen` was the last to choose a conversation, and not the user. */
  get isReopening(): boolean {
    return this.reopening === this.latestOpening
  }

  /** Resolves to whether the conversation is on screen now. A later call overtakes it. */
  open(id: string, account: AccountScope): Promise<boolean> {
    this.returnRetry.reset()
    return this.load(id, account)
  }

  /**
   * The service was away, and is back. Only what a reload has taken from the screen returns unasked, and only while nothing
   * has been asked in its place.
   */
  private openFailed(): void {
    const { failedConversationId: id, conversation, isPending, unresolved } = this.store.getState()
    const account = this.lastAccount
    if (!this.isReopening || conversation.id !== null || isPending || unresolved) return
    if (id !== null && account && isAccountScopeCurrent(account)) void this.load(id, account)
  }

  private async load(id: string, account: AccountScope): Promise<boolean> {
    this.lastAccount = account
    // A further try for what the reload could not bring back is no choice of the user.
    const isReopening = this.isReopening && id === this.store.getState().failedConversationId
    const opening = ++this.latestOpening
    if (isReopening) this.reopening = opening
    const counts = () => opening === this.latestOpening && isAccountScopeCurrent(account)
    this.store.setState({ ...NOTHING_TO_SAY, loadingConversationId: id })
    try {
      const { title, turns, projectId } = await chartAgentApi.conversation(id, account.signal)
      if (!counts()) return false
      const key = this.keys.get(id) ?? id
      const conversation = { id, key, title: title || titleOf(turns[0]), turns, ...(projectId && { projectId }) }
      this.noteUnasked()
      this.returnRetry.reset()
      this.store.setState({ conversation })
      this.savePointer(id, account)
      return true
    } catch (failure) {
      if (counts()) this.noteFailure(id, account, failure)
      return false
    } finally {
      if (counts()) this.store.setState({ loadingConversationId: null })
    }
  }

  /** Takes in what was asked in another tab or browser since. A failure leaves everything as it is. */
  async refresh(account: AccountScope): Promise<void> {
    const { conversation: shown, loadingConversationId } = this.store.getState()
    if (shown.id === null || loadingConversationId !== null) return
    const stored = await chartAgentApi.conversation(shown.id, account.signal).catch(() => undefined)
    const hasNews = stored?.turns.some((turn) => !shown.turns.some(({ id }) => id === turn.id))
    // A turn that was added or changed here meanwhile is newer than what was read.
    const isAsBefore = this.store.getState().conversation === shown && isAccountScopeCurrent(account)
    if (hasNews && isAsBefore) this.store.setState({ conversation: { ...shown, turns: stored!.turns } })
  }

  /** Adds a turn, or replaces an older copy of it. The first one gives a new conversation its id and its title. */
  add(turn: Turn, account: AccountScope): void {
    const { conversation } = this.store.getState()
    const { id, title, turns } = conversation
    const isKnown = turns.some((other) => other.id === turn.id)
    this.store.setState({
      conversation: {
        ...conversation,
        id: turn.conversationId,
        title: id === null ? titleOf(turn) : title,
        turns: isKnown ? turns.map((other) => (other.id === turn.id ? turn : other)) : [...turns, turn],
      },
    })
    if (id !== null) return
    this.keys.set(turn.conversationId, conversation.key)
    if (this.unaskedKey === conversation.key) this.unaskedKey = undefined
    void moveLocalScreenResults(turn.conversationId)
    this.savePointer(turn.conversationId, account)
  }

  /** Takes over what has become of a turn's action. The answer itself never changes. */
  settle({ id, status, toolSteps, action, actions }: ActionTurn): void {
    this.amendTurn(id, { status, toolSteps, action, actions })
  }

  keepFeedback(turnId: string, feedback: TurnFeedback): void {
    this.amendTurn(turnId, { feedback })
  }

  /** A question without an answer may have given the conversation an id that the page doesn't know yet. */
  private noteUnasked(): void {
    const { conversation, unresolved } = this.store.getState()
    if (conversation.id === null) this.unaskedKey = unresolved ? undefined : conversation.key
  }

  private amendTurn(id: string, changes: Partial<Turn>): void {
    const { conversation } = this.store.getState()
    if (!conversation.turns.some((turn) => turn.id === id)) return
    const turns = conversation.turns.map((turn) => (turn.id === id ? { ...turn, ...changes } : turn))
    this.store.setState({ conversation: { ...conversation, turns } })
  }

  private savePointer(id: string, { userId }: AccountScope): void {
    if (tabStore.set(pointerKeyOf(userId), id)) return
    this.store.setState({ conversationNotice: 'chartAgent.conversationLogic.pointerNotSaved' })
  }

  private noteFailure(id: string, { userId }: AccountScope, failure: unknown): void {
    const isGone = agentErrorCodeOf(failure) === 'CHART_AGENT_CONVERSATION_NOT_FOUND'
    this.returnRetry.after(failure)
    const isMissing = failure instanceof HttpError && failure.status === 404
    const reason = isGone ? 'conversationGone' : isMissing ? 'conversationUnreadable' : 'conversationLoadFailed'
    if (isGone) this.onGone(id)
    if (isGone && tabStore.get(pointerKeyOf(userId)) === id) tabStore.remove(pointerKeyOf(userId))
    this.store.setState({
      conversationNotice: `chartAgent.conversationLogic.${reason}`,
      failedConversationId: isGone ? null : id,
    })
  }
}

function titleOf(turn: Turn | undefined): string {
  const characters = Array.from(turn?.question.trim().replaceAll(/\s+/g, ' ') ?? '')
  const isLong = characters.length > MAX_TITLE_LENGTH
  return characters.slice(0, MAX_TITLE_LENGTH).join('') + (isLong ? '…' : '')
}
