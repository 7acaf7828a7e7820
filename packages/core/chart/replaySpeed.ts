/**
 * Sets the default replay speed and accepts numbers from 0.5 to 10 inclusive.
 */
export const DEFAULT_REPLAY_SPEED = 1
export const REPLAY_SPEED_BOUNDS = { min: 0.5, max: 10 }

export function isReplaySpeed(value: unknown): value is number {
  return typeof value === 'number' && value >= REPLAY_SPEED_BOUNDS.min && value <= REPLAY_SPEED_BOUNDS.max
}
