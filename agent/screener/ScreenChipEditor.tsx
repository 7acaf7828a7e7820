/*
 * Shows a screen's conditions as chips or, while one of them is being edited, the form for it in
 * their place. It keeps no state: the chips are derived from `spec` on each render, and what is
 * edited is held by the parent. Applying a form or removing a chip makes a new spec, which goes
 * through `change` to the parent and comes back as `spec`.
 */
import { useI18n } from '#app/i18n/useI18n.ts'
import type { ScreenCatalog } from '#packages/core/screen/ScreenAnswer.ts'
import { countConditions, SCREEN_LIMITS, type ScreenSpec } from '#packages/core/screen/ScreenSpec.ts'
import { ScreenConditionEditor } from './editor/ScreenConditionEditor.tsx'
import { initialOf } from './editor/screenForm.ts'
import { ScreenChipList } from './ScreenChipList.tsx'
import {
  applyScreenEdit,
  buildScreenChips,
  normalizeScreenSpec,
  removeChip,
  type ScreenChip,
  type UniverseKey,
} from './screenChips.ts'

interface ScreenChipEditorProps {
  spec: ScreenSpec
  catalog: ScreenCatalog
  /** The condition whose form takes the place of the chips. */
  edited: ScreenChip | 'new' | undefined
  onEdit: (chip: ScreenChip | 'new' | undefined) => void
  invalid?: ReadonlyMap<string, string> | undefined
  disabled: boolean
  onChange: (spec: ScreenSpec) => void
}

/** The conditions of a screen, each of which can be changed where it stands. */
export function ScreenChipEditor(props: ScreenChipEditorProps) {
  const { spec, catalog, edited, onEdit, invalid, disabled, onChange } = props
  const { t } = useI18n()
  const chips = buildScreenChips(spec, catalog)
  // Each change leaves by this way, so the parent gets a normalized spec that carries the
  // catalogue's market, even when it began as `{}`.
  const change = (next: ScreenSpec) => onChange(normalizeScreenSpec({ ...next, market: catalog.market }))
  if (edited) {
    // Without a target, `applyScreenEdit` has no condition to replace, and the form starts with
    // the choice of a field.
    const target = edited === 'new' ? undefined : edited.target
    // Settings of the universe can be held once each, so the picker has to know which have a chip.
    // Field conditions are left out, as a field may be used repeatedly.
    const taken = chips.flatMap((chip) => (chip.target.kind === 'universe' ? [chip.target.key] : []))
    return (
      <ScreenConditionEditor
        catalog={catalog}
        initial={target && initialOf(spec, target)}
        universeTaken={new Set<UniverseKey>(taken)}
        issue={edited === 'new' ? undefined : invalid?.get(edited.id)}
        onCancel={() => onEdit(undefined)}
        onApply={(edit) => {
          change(applyScreenEdit(spec, edit, target))
          onEdit(undefined)
        }}
      />
    )
  }
  const isFull = countConditions(spec.where) >= SCREEN_LIMITS.conditions
  return (
    <ScreenChipList
      chips={chips}
      invalid={invalid}
      disabled={disabled}
      addDisabled={isFull}
      addTitle={isFull ? t('chartAgentScreen.launcher.tooMany', { max: SCREEN_LIMITS.conditions }) : undefined}
      onEdit={onEdit}
      onRemove={(chip) => change(removeChip(spec, chip))}
      onAdd={() => onEdit('new')}
    />
  )
}
