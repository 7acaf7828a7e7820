/*
 * Shows one condition as a row: grip, field, operator, operand, timeframes, counts and tools. The
 * row keeps no copy of the condition; a control builds a whole new leaf from the present one and
 * passes it to onChange, and the row follows when that leaf comes back as a prop. The catalogue
 * entry of the field steers which controls appear, and the sample feeds the counts. Grip and
 * FieldChip are exported for use beyond this row, while the timeframe menu and the counts belong
 * to it alone.
 */
import { ChevronDown, Columns3, GripVertical, Power } from 'lucide-react'
import { useRef, useState } from 'react'
import type { Translate } from '#app/i18n/i18n.ts'
import { translateTimeframeLabel } from '#app/i18n/translateTimeframeLabel.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { CloseIcon, Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { MenuItem, MenuSeparator } from '#app/kit/menu/MenuItem.tsx'
import { MenuOrSheet } from '#app/kit/menu/MenuOrSheet.tsx'
import { useDropdown } from '#app/kit/menu/useDropdown.ts'
import { findField } from '#features/review/canvas/conditionText.ts'
import { FieldPicker } from '#features/review/canvas/editor/fields/FieldPicker.tsx'
import { FieldTags } from '#features/review/canvas/editor/fields/FieldTags.tsx'
import { conditionCountState, type ConditionCountState } from '#packages/core/canvas/conditionCountState.ts'
import {
  resetOperands,
  retargetLeaf,
  timeframesOf,
  toggleConditionTimeframe,
  type ConditionLeaf,
} from '#packages/core/canvas/conditions.ts'
import type { CatalogField, FieldCatalog } from '#packages/core/canvas/FieldCatalog.ts'
import type { FieldDistribution, SampleCond } from '#packages/core/canvas/ReviewCanvas.ts'
import { formatCount } from '#packages/core/numbers/decimals.ts'
import { conditionDrag } from './conditionDrag.ts'
import { DistributionTip } from './DistributionTip.tsx'
import { FieldArgs } from './FieldArgs.tsx'
import { OperandEditor } from './OperandEditor.tsx'
import { OperatorSelect } from './OperatorSelect.tsx'

interface ConditionRowProps {
  leaf: ConditionLeaf
  groupId: string
  index: number
  siblings: number
  catalog: FieldCatalog
  /**
   * Undefined while no sample covers this condition; conditionCountState turns that into something
   * to show.
   */
  sampled: SampleCond | undefined
  distribution: FieldDistribution | undefined
  /**
   * Takes a complete leaf, not a patch. The tree finds the node to replace by the leaf's id, so an
   * edit must keep it.
   */
  onChange: (leaf: ConditionLeaf) => void
  onRemove: () => void
  onMove: (from: number, to: number) => void
}

/** One condition, read from left to right, and how many stocks it lets through. */
export function ConditionRow(props: ConditionRowProps) {
  const { leaf, groupId, index, siblings, catalog, sampled, distribution, onChange, onRemove, onMove } = props
  const { t } = useI18n()
  // Undefined for an id the catalogue does not know. The row then shows the bare id and drops
  // tags, operand and timeframes, but it can still be given another field, switched off or
  // removed.
  const field = findField(catalog, leaf.field.id)
  const name = field?.name ?? leaf.field.id
  const drag = conditionDrag({ groupId, index, siblings, onMove })
  // A column carries no test, so operator, operand and distribution are hidden. Switching the role
  // changes nothing else in the leaf, so the operator and value are back once it is a filter
  // again. A change of operator, in contrast, lays fresh operands from resetOperands over the old
  // ones.
  const isColumn = leaf.role === 'column'
  // Both labels tell what a click will do: a disabled condition offers to be switched on, a column
  // to become a filter.
  const switchLabel = t(leaf.disabled ? 'aiCanvasEdit.cond.on' : 'aiCanvasEdit.cond.off')
  const roleLabel = t(isColumn ? 'aiCanvasEdit.cond.asFilter' : 'aiCanvasEdit.cond.asColumn')
  return (
    <li className="condition" data-off={leaf.disabled || undefined} {...drag.row}>
      <Grip {...drag.grip} index={index} siblings={siblings} />
      <span className="condition__field">
        <FieldChip
          catalog={catalog}
          name={name}
          group={field?.group}
          onPick={(next) => onChange(retargetLeaf(leaf, next, field))}
        />
        <FieldArgs field={field} value={leaf.field} onChange={(ref) => onChange({ ...leaf, field: ref })} />
        {field && <FieldTags field={field} />}
      </span>
      <span>
        {!isColumn && (
          <OperatorSelect
            field={field}
            value={leaf.op}
            label={t('aiCanvasEdit.cond.opAria', { name })}
            onChange={(op) => onChange({ ...leaf, op, ...resetOperands(field, op) })}
          />
        )}
      </span>
      <span className="condition__operand">
        {field && !isColumn && <OperandEditor {...{ leaf, field, catalog, onChange }} label={name} />}
        {field && field.timeframes.length > 0 && <TimeframeMenu {...{ leaf, field, onChange }} />}
        {distribution && !isColumn && <DistributionTip distribution={distribution} value={leaf.value} />}
      </span>
      <Counts state={conditionCountState(leaf, field, sampled)} />
      <span className="condition__tools">
        <IconButton
          size="xs"
          icon={<Icon icon={Columns3} size="sm" />}
          aria-label={roleLabel}
          title={roleLabel}
          aria-pressed={isColumn}
          onClick={() => onChange({ ...leaf, role: isColumn ? 'filter' : 'column' })}
        />
        <IconButton
          size="xs"
          icon={<Icon icon={Power} size="sm" />}
          aria-label={switchLabel}
          title={switchLabel}
          onClick={() => onChange({ ...leaf, disabled: !leaf.disabled })}
        />
        <IconButton
          size="xs"
          icon={<CloseIcon size="sm" />}
          aria-label={t('aiCanvasEdit.cond.removeAria', { name })}
          title={t('aiCanvasEdit.cond.removeTip')}
          onClick={onRemove}
        />
      </span>
    </li>
  )
}

/**
 * What conditionDrag supplies for the handle, plus the place that is read out.
 */
type GripProps = ReturnType<typeof conditionDrag>['grip'] & { index: number; siblings: number }

/**
 * The index counts from 0 but is spoken from 1: the first of three has index 0 and is announced
 * with 1 and 3. The drag props are spread last and so win over the attributes before them.
 */
export function Grip({ index, siblings, ...drag }: GripProps) {
  const { t } = useI18n()
  return (
    <button
      type="button"
      className="condition__grip"
      aria-label={t('aiCanvasEdit.cond.gripAria', { index: index + 1, n: siblings })}
      title={t('aiCanvasEdit.cond.gripTip')}
      {...drag}
    >
      <Icon icon={GripVertical} size="sm" aria-hidden />
    </button>
  )
}

interface FieldChipProps {
  catalog: FieldCatalog
  name: string
  group?: string | undefined
  /** Offers the figures of the market. */
  gate?: boolean
  /**
   * Called after the picker has been closed.
   */
  onPick: (field: CatalogField) => void
}

/** Names the field of a condition, and lets another take its place. */
export function FieldChip({ catalog, name, group, gate = false, onPick }: FieldChipProps) {
  // The picker is anchored to this button.
  const ref = useRef<HTMLButtonElement>(null)
  const [isOpen, setOpen] = useState(false)
  return (
    <>
      <button
        ref={ref}
        type="button"
        className="condition__chip"
        aria-haspopup="dialog"
        aria-expanded={isOpen}
        onClick={() => setOpen(!isOpen)}
      >
        <span>{name}</span>
        <Icon icon={ChevronDown} size="sm" aria-hidden />
      </button>
      {isOpen && (
        <FieldPicker
          anchorRef={ref}
          catalog={catalog}
          mode={gate ? 'gate' : 'field'}
          group={group}
          onPick={(field) => {
            // The chip holds the open state, so it has to take the picker away itself when a field
            // is picked.
            setOpen(false)
            onPick(field)
          }}
          onClose={() => setOpen(false)}
        />
      )}
    </>
  )
}

interface TimeframeMenuProps {
  leaf: ConditionLeaf
  field: CatalogField
  onChange: (leaf: ConditionLeaf) => void
}

/** In which timeframes the condition is read, and in how many of them it must hold. */
function TimeframeMenu({ leaf, field: { name, timeframes }, onChange }: TimeframeMenuProps) {
  const { t } = useI18n()
  const { button, dropdown } = useDropdown()
  const chosen = timeframesOf(leaf.field)
  // A leaf without a mode must hold in all its timeframes.
  const { tfMode = 'all', tfK = 1 } = leaf
  // Undefined stands for "all of them" throughout this menu, a number for "at least so many".
  const modeText = (k: number | undefined) =>
    k === undefined ? t('aiCanvasEdit.cond.tfAll') : t('aiCanvasEdit.cond.tfAtLeast', { n: k })
  // For three timeframes slice(1) leaves two entries, which gives undefined, 1 and 2. "At least 3"
  // is left out because it says the same as "all". With a single timeframe there is nothing to
  // choose, and the list stays empty.
  const counts = chosen.length > 1 ? [undefined, ...chosen.slice(1).map((_, index) => index + 1)] : []
  // In the same form as the entries of counts, so that a plain comparison finds the checked one.
  // In "all" mode tfK is ignored, and the chip shows no addition.
  const shownMode = tfMode === 'atLeast' ? tfK : undefined
  return (
    <>
      <button
        type="button"
        {...button}
        className="condition__chip canvas-muted"
        aria-haspopup="menu"
        aria-label={`${t('aiCanvasEdit.cond.tfAria', { name })}: ${labelsOf(t, chosen)}`}
      >
        <span>
          {labelsOf(t, chosen)}
          {shownMode !== undefined && ` · ${modeText(shownMode)}`}
        </span>
        <Icon icon={ChevronDown} size="sm" aria-hidden />
      </button>
      <MenuOrSheet {...dropdown} placement="bottom-start" label={t('aiCanvasEdit.cond.tfAria', { name })}>
        {timeframes.map((tf) => (
          <MenuItem
            key={tf}
            role="menuitemcheckbox"
            aria-checked={chosen.includes(tf)}
            label={translateTimeframeLabel(tf, t)}
            trailing={chosen.includes(tf) && '✓'}
            onClick={() => onChange(toggleConditionTimeframe(leaf, tf, timeframes))}
          />
        ))}
        {counts.length > 0 && <MenuSeparator />}
        {counts.length > 0 && (
          <div role="group" aria-label={t('aiCanvasEdit.cond.tfModeAria', { name })}>
            {counts.map((k) => (
              <MenuItem
                key={k ?? 'all'}
                role="menuitemradio"
                aria-checked={k === shownMode}
                label={modeText(k)}
                trailing={k === shownMode && '✓'}
                onClick={() => onChange(withTimeframeMode(leaf, k))}
              />
            ))}
          </div>
        )}
      </MenuOrSheet>
    </>
  )
}

/**
 * Keeps the order given; two timeframes read as "A + B".
 */
function labelsOf(t: Translate, timeframes: readonly string[]): string {
  return timeframes.map((tf) => translateTimeframeLabel(tf, t)).join(' + ')
}

/**
 * Mode and number are set together: choosing "all" also clears tfK, so no old number is left in
 * the leaf.
 */
function withTimeframeMode(leaf: ConditionLeaf, k: number | undefined): ConditionLeaf {
  return { ...leaf, tfMode: k === undefined ? 'all' : 'atLeast', tfK: k }
}

/**
 * Texts for the states that have no numbers to show. A further kind of state needs an entry here
 * or a case of its own in Counts, which looks up the remaining kinds in this table.
 */
const STATE_KEYS = {
  pending: 'countPending',
  off: 'countOff',
  column: 'countColumn',
  runtime: 'countRuntime',
  unavailable: 'countUnavailable',
} as const

/** How many stocks pass this condition by itself, and how many remain after it. */
function Counts({ state }: { state: ConditionCountState }) {
  const { t } = useI18n()
  switch (state.kind) {
    // Both cells are drawn even when one is blank, which keeps the two count columns in place. A
    // perSymbol state leaves the first blank, and a null cumulative the second. The test is
    // against null, so a count of 0 is still shown.
    case 'ok':
    case 'perSymbol':
      return (
        <>
          <span className="condition__count">{state.kind === 'ok' && formatCount(state.alone)}</span>
          <span className="condition__count">{state.cumulative !== null && formatCount(state.cumulative)}</span>
        </>
      )
    // The dots stand in the first cell; the second is there to hold its column.
    case 'loading':
      return (
        <>
          <span className="condition__count">…</span>
          <span className="condition__count" />
        </>
      )
    // One cell with a text takes the place of both numbers. The note appears as a tooltip for
    // unavailable conditions, and an empty note gives no title at all.
    default:
      return (
        <span
          className="condition__state canvas-muted"
          title={state.kind === 'unavailable' ? state.note || undefined : undefined}
        >
          {t(`aiCanvasEdit.cond.${STATE_KEYS[state.kind]}`)}
        </span>
      )
  }
}
