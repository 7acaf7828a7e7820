// The script that an answer has written for the user.
import {
  choiceOf,
  isFilledText,
  itemsOf,
  optionalOf,
  recordOf,
  textOf,
  wholeOf,
  type Guarded,
} from '#packages/core/records/guards.ts'
import type { ScriptKind } from '#packages/core/wire/scriptSync.ts'
import { RUN_ERROR_TYPES } from './actions/scriptActions.ts'

const count = wholeOf({ minimum: 0 })
const place = optionalOf(wholeOf({ minimum: 1 }))

const isPineDraftError = recordOf({
  type: choiceOf({ enum: RUN_ERROR_TYPES }),
  message: textOf({ maxLength: 300 }),
  line: place,
  column: place,
  /** The function or variable that nothing answers to. */
  name: optionalOf(textOf({ maxLength: 100 })),
})
export type PineDraftError = Guarded<typeof isPineDraftError>

export const MAX_DRAFT_ERRORS = 5

/** What the service has found when it ran the draft. The page ignores a check that breaks this form. */
export const isValidPineDraftCheck = recordOf({
  /** How far the check has come. */
  stage: choiceOf({ enum: ['compile', 'run'] }),
  bars: count,
  plots: count,
  strategy: optionalOf(recordOf({ orders: count, closedTrades: count })),
  errors: optionalOf(itemsOf(isPineDraftError, { maxItems: MAX_DRAFT_ERRORS })),
  dataSource: optionalOf(choiceOf({ enum: ['synthetic'] })),
})
export type PineDraftCheck = Guarded<typeof isValidPineDraftCheck>

const hasDraftFields = recordOf({
  draftId: isFilledText,
  language: choiceOf({ enum: ['pine'] }),
  kind: optionalOf(choiceOf({ enum: ['indicator', 'strategy'] })),
  source: isFilledText,
  sourceSha256: textOf({ pattern: '^[a-f0-9]{64}$' }),
  validationState: choiceOf({ enum: ['compiled', 'check_failed', 'unvalidated'] }),
})
export type PineDraft = Guarded<typeof hasDraftFields> & { check?: PineDraftCheck }

/** Its check is looked at by whoever shows it. */
export function isPineDraft(value: unknown): value is PineDraft {
  return hasDraftFields(value)
}

/** The mode of a question for a script. */
export function modeOfScript(kind: ScriptKind): 'pine_strategy' | 'pine_indicator' {
  return kind === 'strategy' ? 'pine_strategy' : 'pine_indicator'
}

export function kindOfDraft({ kind = 'indicator' }: Pick<PineDraft, 'kind'>): ScriptKind {
  return kind
}
