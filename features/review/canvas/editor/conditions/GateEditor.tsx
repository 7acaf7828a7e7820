/*
 * Edits the list of gate conditions in a section that folds. A row pairs a field and its
 * parameters with an operator and an operand; what the child editors report becomes a changed
 * leaf, which replace puts back into the list. The gate belongs to the caller: edits go out
 * through onChange as a whole new array, while a newly picked field goes out through onAdd,
 * without a leaf being made here. Whether the section is open is the one state kept in this
 * component.
 */
import { ChevronDown, ChevronRight } from 'lucide-react'
import { useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { CloseIcon, Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { findField } from '#features/review/canvas/conditionText.ts'
import { AddFieldButton } from '#features/review/canvas/editor/fields/AddFieldButton.tsx'
import { resetOperands, retargetLeaf, type ConditionLeaf } from '#packages/core/canvas/conditions.ts'
import type { CatalogField, FieldCatalog } from '#packages/core/canvas/FieldCatalog.ts'
import type { SampleCond } from '#packages/core/canvas/ReviewCanvas.ts'
import { FieldChip } from './ConditionRow.tsx'
import { FieldArgs } from './FieldArgs.tsx'
import { OperandEditor } from './OperandEditor.tsx'
import { OperatorSelect } from './OperatorSelect.tsx'

interface GateEditorProps {
  gate: readonly ConditionLeaf[]
  catalog: FieldCatalog
  /**
   * Once the gate has this many conditions the row for adding goes away, while those already there
   * can still be changed or removed.
   */
  max: number
  /**
   * Keyed by leaf id; a leaf without an entry shows no note.
   */
  sampled: ReadonlyMap<string, SampleCond>
  onChange: (gate: ConditionLeaf[]) => void
  onAdd: (field: CatalogField) => void
}

/** What the market itself must fulfil before any stock passes. */
export function GateEditor({ gate, catalog, max, sampled, onChange, onAdd }: GateEditorProps) {
  const { t } = useI18n()
  // The length of the gate counts at the first render only: later additions or removals neither
  // open nor close the section.
  const [isOpen, setOpen] = useState(gate.length > 0)
  // Finds the leaf by id and not by position, so next must keep the id of the leaf it replaces;
  // otherwise the change is lost.
  const replace = (next: ConditionLeaf) => onChange(gate.map((leaf) => (leaf.id === next.id ? next : leaf)))
  const count = gate.length > 0 ? t('aiCanvasEdit.cond.gateCount', { n: gate.length }) : t('aiCanvasEdit.cond.gateNone')
  return (
    <section className="condition-gate">
      <button type="button" className="condition-gate__head" aria-expanded={isOpen} onClick={() => setOpen(!isOpen)}>
        <Icon icon={isOpen ? ChevronDown : ChevronRight} size="sm" aria-hidden />
        {t('aiCanvasEdit.cond.gateTitle')} · {count}
      </button>
      {isOpen && (
        <ul className="condition-group" data-root>
          {gate.map((leaf) => {
            // A field that the catalog lacks leaves the row usable: its id serves as the name,
            // parameters and operand are left out, and the row can still be given another field or
            // removed.
            const field = findField(catalog, leaf.field.id)
            const name = field?.name ?? leaf.field.id
            const note = sampled.get(leaf.id)?.note
            // React writes false into a data attribute as text, so undefined is needed to leave
            // data-off out for an enabled leaf.
            return (
              <li key={leaf.id} className="condition" data-off={leaf.disabled || undefined}>
                <span className="condition__field">
                  <FieldChip
                    gate
                    catalog={catalog}
                    name={name}
                    onPick={(next) => replace(retargetLeaf(leaf, next, field))}
                  />
                  <FieldArgs field={field} value={leaf.field} onChange={(ref) => replace({ ...leaf, field: ref })} />
                </span>
                <span>
                  <OperatorSelect
                    field={field}
                    value={leaf.op}
                    label={t('aiCanvasEdit.cond.opAria', { name })}
                    onChange={(op) => replace({ ...leaf, op, ...resetOperands(field, op) })}
                  />
                </span>
                <span className="condition__operand">
                  {field && <OperandEditor {...{ leaf, field, catalog }} label={name} onChange={replace} />}
                  {note && <span className="canvas-muted">{note}</span>}
                </span>
                <span className="condition__tools">
                  <IconButton
                    size="xs"
                    icon={<CloseIcon size="sm" />}
                    aria-label={t('aiCanvasEdit.cond.removeAria', { name })}
                    onClick={() => onChange(gate.filter(({ id }) => id !== leaf.id))}
                  />
                </span>
              </li>
            )
          })}
          {gate.length < max && (
            <li className="condition-group__add">
              <AddFieldButton label={t('aiCanvasEdit.cond.gateAdd')} catalog={catalog} mode="gate" onPick={onAdd} />
            </li>
          )}
        </ul>
      )}
    </section>
  )
}
