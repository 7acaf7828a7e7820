import type { StoreApi } from 'zustand/vanilla'
import {
  clearPendingAgentRequest,
  isTurnOfCurrentConversation,
  loadPendingAgentRequest,
  loadPendingTurnPointer,
  savePendingTurnPointer,
} from '#agent/sending/pendingRequest.ts'
import type { Turn } from '#packages/core/agent/Turn.ts'
import type { TurnRequest } from '#packages/core/agent/TurnRequest.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import type { AccountScope } from '#services/auth/accountScope.ts'
import type { PanelState } from './PanelState.ts'
import { TurnRecovery, type RecoveryTarget } from './TurnRecovery.ts'

interface UnresolvedHost {
  onTurn(turn: Turn, request: TurnRequest): void
  /** The service says that the turn has failed. */
  onFailure(request: TurnRequest, reason: string): void
}

/**
 * The question whose outcome nobody knows yet. It is kept in the tab's storage, and its answer is looked for whenever
 * no stream brings it.
 */
export class UnresolvedTurn extends Owner {
  private account: AccountScope | undefined
  /** The keys of requests that the user has stopped. Nobody looks for their answers. */
  private readonly stoppedKeys = new Set<string>()
  /** The conversation in which each request was made, by the request's key. */
  private readonly conversationKeys = new Map<string, string>()
  /** Since when the service has said that a turn still runs, by the request's key. */
  private processing: { key: string; since: number } | undefined
  private readonly recovery: TurnRecovery

  constructor(
    private readonly store: StoreApi<PanelState>,
    host: UnresolvedHost,
  ) {
    super()
    this.recovery = this.own(
      new TurnRecovery({
        onProgress: (recovery) => store.setState({ recovery }),
        onTurn: (turn) => this.withRequest((request) => host.onTurn(turn, request)),
        onFailure: (reason) => this.withRequest((request) => host.onFailure(request, reason)),
      }),
    )
    this.own(
      store.subscribe((state, previous) => {
        const { unresolved, isPending, recoveryState, conversation } = state
        if (unresolved !== previous.unresolved || conversation !== previous.conversation) this.locate(state)
        if (
          unresolved !== previous.unresolved ||
          isPending !== previous.isPending ||
          recoveryState !== previous.recoveryState
        ) {
          this.recovery.follow(this.targetOf(state))
        }
      }),
    )
  }

  /** Returns the question that the tab has kept through a reload. */
  restore(account: AccountScope): TurnRequest | undefined {
    this.account = account
    const request = loadPendingAgentRequest(account.userId)
    if (request) this.store.setState({ unresolved: request })
    return request
  }

  /** The request has been saved, and is being sent. */
  begin(request: TurnRequest, account: AccountScope, isRecovery: boolean): void {
    this.account = account
    const { idempotencyKey } = request
    this.stoppedKeys.delete(idempotencyKey)
    if (isRecovery) return
    this.conversationKeys.clear()
    this.conversationKeys.set(idempotencyKey, this.store.getState().conversation.key)
  }

  /** The service has named the turn, so that its answer can be asked for. */
  admit({ idempotencyKey }: TurnRequest, turnId: string, startedAt: number): void {
    if (this.account) savePendingTurnPointer(this.account.userId, { idempotencyKey, turnId, startedAt })
  }

  markStopped({ idempotencyKey }: TurnRequest): void {
    this.stoppedKeys.add(idempotencyKey)
  }

  /** The stop has failed, so that the answer may still come. */
  unmarkStopped({ idempotencyKey }: TurnRequest): void {
    this.stoppedKeys.delete(idempotencyKey)
    this.recovery.follow(this.targetOf(this.store.getState()))
  }

  isStopped({ idempotencyKey }: TurnRequest): boolean {
    return this.stoppedKeys.has(idempotencyKey)
  }

  /** The outcome is known. Returns false when it was known already, or another question has taken the place. */
  resolve({ idempotencyKey }: TurnRequest): boolean {
    if (this.store.getState().unresolved?.idempotencyKey !== idempotencyKey) return false
    if (this.account) clearPendingAgentRequest(this.account.userId)
    this.store.setState({ unresolved: null, recoveryState: 'unknown' })
    return true
  }

  /** Leaves the saved request to its account, which may come back. */
  leave(): void {
    this.account = undefined
    this.stoppedKeys.clear()
    this.conversationKeys.clear()
    this.store.setState({ unresolved: null, recoveryState: 'unknown' })
  }

  belongsHere(request: TurnRequest): boolean {
    const { id, key } = this.store.getState().conversation
    return isTurnOfCurrentConversation(request, id, this.conversationKeys, key)
  }

  private locate({ unresolved, isUnresolvedHere }: PanelState): void {
    const isHere = unresolved !== null && this.belongsHere(unresolved)
    if (isHere !== isUnresolvedHere) this.store.setState({ isUnresolvedHere: isHere })
  }

  private targetOf({ unresolved, isPending, recoveryState }: PanelState): RecoveryTarget | undefined {
    if (isPending || !unresolved || !this.account || this.isStopped(unresolved)) return undefined
    // The service has told that the turn failed. Only sending the request again can bring an answer.
    if (recoveryState === 'failed_unconfirmed') return undefined
    const key = unresolved.idempotencyKey
    const pointer = loadPendingTurnPointer(this.account.userId, key)
    if (pointer) return pointer
    if (recoveryState !== 'processing') return undefined
    if (this.processing?.key !== key) this.processing = { key, since: Date.now() }
    return { request: unresolved, startedAt: this.processing.since }
  }

  private withRequest(use: (request: TurnRequest) => void): void {
    const { unresolved } = this.store.getState()
    if (unresolved) use(unresolved)
  }
}
