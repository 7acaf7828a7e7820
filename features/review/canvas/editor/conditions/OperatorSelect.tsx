/*
 * Offers the operators that a field allows: as a select, as plain text when there is a single one,
 * or not at all when yes and no are the whole choice.
 */
import { useI18n } from '#app/i18n/useI18n.ts'
import { operatorText } from '#features/review/canvas/conditionText.ts'
import { CONDITION_OPS, type ConditionOp } from '#packages/core/canvas/conditions.ts'
import type { CatalogField } from '#packages/core/canvas/FieldCatalog.ts'
import { QuietSelect } from '#app/kit/form/field/QuietSelect.tsx'

interface OperatorSelectProps {
  field: CatalogField | undefined
  value: ConditionOp
  onChange: (op: ConditionOp) => void
  label: string
}

/** "Yes" and "no" are chosen where other fields have their value. */
export function OperatorSelect({ field, value, onChange, label }: OperatorSelectProps) {
  const { t } = useI18n()
  const isFlag = (op: ConditionOp) => CONDITION_OPS[op] === 'flag'
  const ops = (field?.ops ?? [value]).filter((op) => !isFlag(op))
  if (ops.length <= 1 && isFlag(value)) return null
  // An operator that the field doesn't offer must still show as the current one, so it goes first.
  // The filter above made a new array, so field.ops stays unchanged.
  if (!ops.includes(value)) ops.unshift(value)
  if (ops.length === 1) return <span className="canvas-muted">{operatorText(t, value)}</span>
  return (
    <QuietSelect
      label={label}
      value={value}
      options={ops.map((op) => ({ value: op, label: operatorText(t, op) }))}
      onChange={onChange}
    />
  )
}
