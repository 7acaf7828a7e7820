import { drillErrorCode } from '#features/training/session/drillQueue.ts'

/** The page could not deal a question by itself. */
export class TrainingPickError extends Error {
  override readonly name = 'TrainingPickError'

  constructor(readonly reason: 'network' | 'empty') {
    super(reason)
  }
}

/** A question of the service could not be opened. */
export class TrainingStartError extends Error {
  override readonly name = 'TrainingStartError'

  constructor(
    readonly messageKey: string,
    readonly code: string,
  ) {
    super(code)
  }
}

const MESSAGES: Record<string, string> = {
  network: 'chartUi.replay.randomStartNetworkFailed',
  empty: 'chartUi.replay.randomStartEmpty',
  drill_question_unavailable: 'chartUi.replay.randomStartEmpty',
}

/** The text that tells why no question has begun. */
export function trainingStartFailureMessage(failure: unknown): string {
  if (failure instanceof TrainingStartError) return failure.messageKey
  const code = failure instanceof TrainingPickError ? failure.reason : drillErrorCode(failure)
  return MESSAGES[code] ?? 'drillSessionUi.startUnavailable'
}
