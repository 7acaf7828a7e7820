import { isRecord } from '#packages/core/records/isRecord.ts'

export interface StateAction {
  label: string
  onClick: () => void
  disabled?: boolean
}

/** Callers write `canAdd && { … }`; a button without a name or an effect is not shown. */
export function isStateAction(action: unknown): action is StateAction {
  return (
    isRecord(action) &&
    typeof action['label'] === 'string' &&
    action['label'].trim() !== '' &&
    typeof action['onClick'] === 'function'
  )
}
