/*
 * Asks the agent service for a turn until it arrives, a final error code ends the search or the
 * time limit passes. `follow` sets the target and starts a chain: `schedule` arms a timer,
 * `tryOnce` asks once, and `noteFailure` ends the chain or schedules again. A second timer keeps
 * reporting phase and elapsed time to the host. Each search has its own abort controller, so a
 * reply that comes after the target has changed is dropped.
 */
import { agentErrorCodeOf, readAgentErrorIssues } from '#agent/service/agentErrors.ts'
import { chartAgentApi } from '#agent/service/chartAgentApi.ts'
import { LONGEST_TURN_MS } from '#packages/core/agent/contract.ts'
import type { Turn } from '#packages/core/agent/Turn.ts'
import type { TurnRequest } from '#packages/core/agent/TurnRequest.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import { Timer } from '#packages/core/lifetime/Timer.ts'
import type { RecoveryPhase } from './PanelState.ts'

/** The service ends every turn before, so nothing more comes after this time. */
const RECOVERY_LIMIT_MS = LONGEST_TURN_MS + 2 * 60_000
/** The last one repeats. */
const RETRY_DELAYS_MS = [1000, 2000, 3000, 5000, 10_000]
const TICK_MS = 1000

/** How a search ends that brings no answer. */
const FINAL_PHASES: Record<string, RecoveryPhase> = {
  CHART_AGENT_TURN_NOT_FOUND: 'gone',
  CHART_AGENT_RETRY_NEW_KEY: 'failed',
  CHART_AGENT_TURN_UNKNOWN: 'unconfirmed',
}

/** The turn to ask for, or the request to send again with its old key, which the service answers with its turn. */
export type RecoveryTarget = { startedAt: number } & ({ turnId: string } | { request: TurnRequest })

interface RecoveryHost {
  onProgress(progress: { phase: RecoveryPhase; elapsedMs: number }): void
  onTurn(turn: Turn): void
  /** The service says that the turn has failed. */
  onFailure(reason: string): void
}

/** Looks for the answer to a question whose stream was lost. While the page is hidden, it waits. */
export class TurnRecovery extends Owner {
  private target: RecoveryTarget | undefined
  private phase: RecoveryPhase = 'idle'
  private attempts = 0
  /**
   * Set when the retry timer fires on a hidden page, so that `catchUp` asks at once when the page
   * is shown.
   */
  private isAttemptOwed = false
  private attempt = new AbortController()
  private readonly nextAttempt = new Timer()
  private readonly clock = new Timer()

  constructor(private readonly host: RecoveryHost) {
    super()
    this.own(listen(document, 'visibilitychange', () => this.catchUp()))
    this.own(() => this.stop())
  }

  /** Begins anew only for another target. Undefined ends the search. */
  follow(target: RecoveryTarget | undefined): void {
    // An equal target leaves the retry delays as they are, and a search that ended in a final
    // phase stays ended.
    if (keyOf(target) === keyOf(this.target)) return
    this.stop()
    this.target = target
    this.attempts = 0
    this.isAttemptOwed = false
    this.attempt = new AbortController()
    this.enter(target ? 'polling' : 'idle')
    if (target) this.schedule()
  }

  private stop(): void {
    this.nextAttempt.clear()
    this.clock.clear()
    this.attempt.abort()
  }

  private enter(phase: RecoveryPhase): void {
    this.phase = phase
    this.tick()
  }

  private tick(): void {
    const { phase, target } = this
    this.host.onProgress({ phase, elapsedMs: target ? Math.max(0, Date.now() - target.startedAt) : 0 })
    if (phase === 'polling') this.clock.start(TICK_MS, () => this.tick())
    else this.clock.clear()
  }

  private schedule(): void {
    const remainingMs = this.target!.startedAt + RECOVERY_LIMIT_MS - Date.now()
    if (remainingMs <= 0) return this.enter('timed_out')
    // No attempts yet gives 1 s, three give 5 s, four or more give 10 s. With 3 s remaining, a 10
    // s delay is cut to 3 s, and `tryOnce` then finds the limit reached and times out.
    const delayMs = RETRY_DELAYS_MS[Math.min(this.attempts, RETRY_DELAYS_MS.length - 1)]!
    this.nextAttempt.start(Math.min(delayMs, remainingMs), () => void this.tryOnce())
  }

  private catchUp(): void {
    if (document.hidden || !this.isAttemptOwed) return
    this.isAttemptOwed = false
    void this.tryOnce()
  }

  private async tryOnce(): Promise<void> {
    // Both are taken before the await, because `follow` can replace the fields while the request
    // runs.
    const { target, attempt } = this
    if (!target || this.phase !== 'polling') return
    if (document.hidden) {
      this.isAttemptOwed = true
      return
    }
    // A page can stay hidden past the limit after the timer has fired.
    if (Date.now() >= target.startedAt + RECOVERY_LIMIT_MS) return this.enter('timed_out')
    this.attempts++
    try {
      const turn = await readTurn(target, attempt.signal)
      if (attempt.signal.aborted) return
      // Goes first, so that the host gets the turn when the search is already idle.
      this.follow(undefined)
      this.host.onTurn(turn)
    } catch (failure) {
      if (!attempt.signal.aborted) this.noteFailure(failure)
    }
  }

  private noteFailure(failure: unknown): void {
    const phase = FINAL_PHASES[agentErrorCodeOf(failure) ?? '']
    // A failure with no code, or one outside the table, is retried. The attempt is already
    // counted, so the delay grows up to its maximum.
    if (!phase) return this.schedule()
    this.enter(phase)
    if (phase === 'failed') this.host.onFailure(readAgentErrorIssues(failure).reason)
  }
}

function readTurn(target: RecoveryTarget, signal: AbortSignal): Promise<Turn> {
  if ('turnId' in target) return chartAgentApi.getTurn(target.turnId, signal)
  return chartAgentApi.createTurn(target.request, signal, () => {}, { answerBlocks: true })
}

function keyOf(target: RecoveryTarget | undefined): string {
  if (!target) return ''
  const subject = 'turnId' in target ? target.turnId : `key:${target.request.idempotencyKey}`
  // The start time is part of the key: `t1@5000` and `t1@6000` are different targets, and the
  // second begins a new search.
  return `${subject}@${target.startedAt}`
}
