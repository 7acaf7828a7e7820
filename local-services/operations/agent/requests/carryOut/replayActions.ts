// Replays the chart from an earlier bar on, and steers the replay that runs.
import { REFUSALS } from '#local-services/operations/agent/wording/refusals.ts'
import { MAX_REPLAY_STEPS } from '#packages/core/agent/actions/ChartOp.ts'
import { DEFAULT_REPLAY_SPEED, REPLAY_SPEED_BOUNDS as SPEEDS } from '#packages/core/chart/replaySpeed.ts'
import type { HandlersOf } from './ActionHandler.ts'
import { spanIn } from './chartDays.ts'
import type { ReplayAction } from '#local-services/operations/agent/requests/RequestedAction.ts'

/**
 * Translates requests about the replay into calls of one tool, control_replay. Values are brought
 * into range before they are sent, and only a start can be refused, when its day can't be found.
 */
export const REPLAY_ACTIONS: HandlersOf<ReplayAction> = {
  /** Without a day, it begins in the middle of what the chart shows. */
  async startReplay(answering, { days }) {
    const { visibleFromMs = 0, visibleToMs = 0 } = answering.reading.request.context ?? {}
    // Halfway between the two edges in milliseconds: 1000 and 3000 give 2000, sent as an ISO time.
    const middle = new Date((visibleFromMs + visibleToMs) / 2).toISOString()
    const from = days === undefined ? middle : spanIn(answering, days)?.from
    if (!from) return answering.say(REFUSALS.whichDay)
    await answering.use('control_replay', { op: 'start', from })
  },

  playReplay: (answering) => answering.use('control_replay', { op: 'play' }),
  pauseReplay: (answering) => answering.use('control_replay', { op: 'pause' }),
  exitReplay: (answering) => answering.use('control_replay', { op: 'exit' }),

  // A request for more steps than the maximum is cut down to it, not refused.
  stepReplay: (answering, { steps }) =>
    answering.use('control_replay', { op: 'step', steps: Math.min(MAX_REPLAY_STEPS, steps) }),

  async replaySpeed(answering, { speed: asked }) {
    const present = answering.reading.request.replay?.speed ?? DEFAULT_REPLAY_SPEED
    // Relative to the speed that runs now, or the default if none is known: from 2, "faster" asks
    // for 4 and "slower" for 1.
    const speed = asked === 'faster' ? present * 2 : asked === 'slower' ? present / 2 : asked
    // At a bound, the same speed is simply sent again.
    const possible = Math.min(SPEEDS.max, Math.max(SPEEDS.min, speed))
    await answering.use('control_replay', { op: 'set_speed', speed: possible })
  },
}
