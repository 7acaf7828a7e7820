import { agentErrorCodeOf } from '#agent/service/agentErrors.ts'
import { chartAgentApi } from '#agent/service/chartAgentApi.ts'
import type { Turn } from '#packages/core/agent/Turn.ts'
import type { TurnRequest } from '#packages/core/agent/TurnRequest.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import { Timer } from '#packages/core/lifetime/Timer.ts'
import { isAccountScopeCurrent } from '#services/auth/accountScope.ts'
import type { StoppedDraft } from './PanelState.ts'
import type { TurnRun } from './TurnRun.ts'

/** How long a stop waits for the service to say whether the turn had begun. */
const ADMISSION_TIMEOUT_MS = 10_000
const CANCEL_ATTEMPTS = 2

/** The texts that a stop shows. They go once the turn's end is known. */
export const STOP_MESSAGES = {
  unknown: 'chartAgent.stop.admissionUnknown',
  failed: 'chartAgent.stop.cancelFailed',
  finished: 'chartAgent.stop.alreadyFinished',
} as const

/** What a stop changes in the panel. */
export interface StopHost {
  /** The text that has been written so far. */
  answerText(): string
  showStoppedDraft(draft: StoppedDraft | null): void
  showStopRequested(isRequested: boolean): void
  showStopMessage(key: string): void
  /** The service has ended the turn and kept what was written. */
  acceptStoppedTurn(turn: Turn, request: TurnRequest): void
  /** The service never began the turn. */
  takeBack(request: TurnRequest): void
  /** The turn was not stopped, so its answer is wanted after all. */
  lookForAnswer(request: TurnRequest): void
}

interface StopRequest {
  run: TurnRun
  /** The answer to the stop by the request's key: not there yet, or a failure. */
  byKey: 'pending' | 'failed'
  isTimedOut: boolean
  /** Given when the turn turns out to have begun after all. */
  turnId?: string
}

/**
 * Ends a running answer: at once for the user, and at the service too. Before the service has named the turn, only the
 * request's own key can stop it. The answer to that, the turn's first event and the time-out can come in any order, so
 * each of them first looks whether the stop is still waiting.
 */
export class TurnStop extends Owner {
  private request: StopRequest | undefined
  private readonly timer = new Timer()

  constructor(private readonly host: StopHost) {
    super()
    this.own(() => this.finish())
  }

  stop(run: TurnRun): void {
    if (this.request?.run === run) return
    const { turnId } = run
    if (turnId !== undefined) {
      this.showDraft(true)
      run.stream.abort()
      void this.cancel(run, turnId)
      return
    }
    this.finish()
    const request: StopRequest = { run, byKey: 'pending', isTimedOut: false }
    this.request = request
    this.host.showStopRequested(true)
    this.timer.start(ADMISSION_TIMEOUT_MS, () => this.timeOut(request))
    void this.stopByKey(request)
  }

  /**
   * Called when the service names the turn of a stopped run. Returns whether the event belongs to the stop, and isn't
   * to be shown.
   */
  admit(run: TurnRun, turnId: string): boolean {
    const { request } = this
    if (request?.run !== run) return false
    if (request.byKey === 'pending') request.turnId = turnId
    else this.cancelAdmitted(request, turnId)
    return true
  }

  /** Gives up waiting, as when the account changes. */
  finish(): void {
    this.timer.clear()
    if (!this.request) return
    this.request = undefined
    this.host.showStopRequested(false)
  }

  private timeOut(request: StopRequest): void {
    this.finish()
    request.isTimedOut = true
    request.run.stream.abort()
    if (!isAccountScopeCurrent(request.run.account)) return
    if (request.byKey === 'pending') this.showDraft(true, { confirming: true })
    else this.settle(request.run, STOP_MESSAGES.unknown)
  }

  private async stopByKey(request: StopRequest): Promise<void> {
    const { run } = request
    try {
      const { turn } = await chartAgentApi.stopTurnByKey(run.input.idempotencyKey)
      if (this.request === request) this.finish()
      run.stream.abort()
      if (!isAccountScopeCurrent(run.account)) return
      if (turn) this.host.acceptStoppedTurn(turn, run.input)
      else this.host.takeBack(run.input)
    } catch (failure) {
      this.noteFailedStop(request, failure)
    }
  }

  private noteFailedStop(request: StopRequest, failure: unknown): void {
    const isWaiting = this.request === request
    const isShown = request.isTimedOut && isAccountScopeCurrent(request.run.account)
    if (agentErrorCodeOf(failure) === 'CHART_AGENT_ACTION_CONFLICT') {
      // The turn was finished first. Its answer arrives by the stream, or is looked for once that has ended.
      if (isWaiting) this.finish()
      if (isShown) this.settle(request.run, STOP_MESSAGES.finished)
      else if (isAccountScopeCurrent(request.run.account)) this.host.lookForAnswer(request.run.input)
      return
    }
    request.byKey = 'failed'
    if (request.turnId !== undefined) this.cancelAdmitted(request, request.turnId)
    else if (isShown) this.settle(request.run, STOP_MESSAGES.unknown)
  }

  private cancelAdmitted(request: StopRequest, turnId: string): void {
    if (this.request === request) this.finish()
    request.run.stream.abort()
    if (!isAccountScopeCurrent(request.run.account)) return
    this.showDraft(true)
    void this.cancel(request.run, turnId)
  }

  private async cancel(run: TurnRun, turnId: string): Promise<void> {
    const { account, input } = run
    for (let attempt = 1; attempt <= CANCEL_ATTEMPTS; attempt++) {
      try {
        const turn = await chartAgentApi.cancelTurn(turnId)
        if (turn.id === turnId && isAccountScopeCurrent(account)) this.host.acceptStoppedTurn(turn, input)
        return
      } catch (failure) {
        if (!isAccountScopeCurrent(account)) return
        const code = agentErrorCodeOf(failure)
        if (code === 'CHART_AGENT_ACTION_CONFLICT') return this.settle(run, STOP_MESSAGES.finished)
        if (code === 'CHART_AGENT_IN_PROGRESS' || code === 'CHART_AGENT_TURN_NOT_FOUND') return this.settle(run)
      }
    }
    this.settle(run, STOP_MESSAGES.failed)
  }

  private showDraft(settling: boolean, more: Partial<StoppedDraft> = {}): void {
    this.host.showStoppedDraft({ text: this.host.answerText(), settling, ...more })
  }

  /** The stop has failed. A draft without text has nothing to show. */
  private settle({ input }: TurnRun, message?: string): void {
    if (this.host.answerText()) this.showDraft(false)
    else this.host.showStoppedDraft(null)
    if (message) this.host.showStopMessage(message)
    this.host.lookForAnswer(input)
  }
}
