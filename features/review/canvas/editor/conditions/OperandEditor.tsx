/*
 * Chooses and renders the controls for what a condition compares with. OperandEditor picks a
 * component by the operator's kind in CONDITION_OPS, and comparisons branch again by operand mode
 * into a number, a rank or a right-hand side. The components here keep no operands of their own:
 * an edit spreads the current leaf, changes a part of it and calls onChange, and the controls
 * follow once the caller passes the new leaf down. Fallbacks in the number inputs are for display
 * and enter the leaf with a commit.
 */
import { useState, type ReactNode } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { ToggleChips } from '#app/kit/form/choice/Chips.tsx'
import { Segmented } from '#app/kit/form/choice/Segmented.tsx'
import { fieldName, findField } from '#features/review/canvas/conditionText.ts'
import {
  CONDITION_OPS,
  OPERAND_LIMITS,
  operandModeOf,
  RANK_UNIVERSES,
  refOf,
  rhsOfField,
  withOperandMode,
  type ConditionLeaf,
  type ConditionRhs,
  type OperandMode,
} from '#packages/core/canvas/conditions.ts'
import { comparableFields, type CatalogField, type FieldCatalog } from '#packages/core/canvas/FieldCatalog.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { CanvasNumberInput } from './CanvasNumberInput.tsx'
import { FieldArgs } from './FieldArgs.tsx'
import { KeywordInput } from './KeywordInput.tsx'
import { QuietSelect } from '#app/kit/form/field/QuietSelect.tsx'

/**
 * Limits what is drawn, not what is chosen: a chosen value past the limit stays in the leaf while
 * others are toggled.
 */
const MOST_CHIPS = 64
/**
 * Shown where the leaf has no number yet; showing one doesn't write it to the leaf.
 */
const USUAL = { days: 5, bars: 3, ownBars: 5, pct: 30, top: 20 }
/** The group of the user's own stocks. What a holding was like earlier isn't known. */
const MEMBER_GROUP = 'member'
/** In place of a field, for a crossing of a plain number. */
const NUMBER_TARGET = ''

interface OperandEditorProps {
  leaf: ConditionLeaf
  field: CatalogField
  catalog: FieldCatalog
  onChange: (leaf: ConditionLeaf) => void
  /** The field's name, for what assistive technology reads. */
  label: string
}

/** What a condition compares with, as its operator needs it. */
export function OperandEditor(props: OperandEditorProps) {
  const { leaf, label, onChange } = props
  // An array as value calls for chips whatever the operator's kind, so a comparison with the value
  // ['a', 'b'] gets ChoicesOperand. Keywords are the exception, because their value is an array
  // too but is typed as text.
  switch (Array.isArray(leaf.value) && CONDITION_OPS[leaf.op] !== 'keywords' ? 'choices' : CONDITION_OPS[leaf.op]) {
    case 'flag':
      return <FlagOperand {...props} />
    case 'range':
      return <RangeOperand {...props} />
    case 'days':
      return <DaysOperand {...props} />
    case 'keywords':
      return <KeywordInput leaf={leaf} label={label} onChange={onChange} />
    case 'choices':
    case 'states':
      return <ChoicesOperand {...props} />
    case 'cross':
      return <CrossOperand {...props} />
    case 'comparison':
      return <ComparisonOperand {...props} />
  }
}

/**
 * The answer is the operator itself, so a choice changes op and leaves value alone. An operator
 * other than 'isFalse' shows as 'isTrue'.
 */
function FlagOperand({ leaf, label, onChange }: OperandEditorProps) {
  const { t } = useI18n()
  return (
    <Segmented
      size="xs"
      aria-label={t('aiCanvasEdit.cond.boolAria', { name: label })}
      options={[
        { value: 'isTrue', label: t('aiCanvasEdit.cond.op.isTrue') },
        { value: 'isFalse', label: t('aiCanvasEdit.cond.op.isFalse') },
      ]}
      value={leaf.op === 'isFalse' ? 'isFalse' : 'isTrue'}
      onChange={(op) => onChange({ ...leaf, op })}
    />
  )
}

function RangeOperand({ leaf, field, label, onChange }: OperandEditorProps) {
  const { t } = useI18n()
  // Both bounds are written together: with no range yet, committing 8 as the upper one gives [0,
  // 8].
  const [low, high] = leaf.range ?? [0, 0]
  return (
    <>
      <CanvasNumberInput
        label={t('aiCanvasEdit.cond.rangeLo', { name: label })}
        value={low}
        onCommit={(value) => onChange({ ...leaf, range: [value, high] })}
      />
      ~
      <CanvasNumberInput
        label={t('aiCanvasEdit.cond.rangeHi', { name: label })}
        value={high}
        onCommit={(value) => onChange({ ...leaf, range: [low, value] })}
      />
      <Unit field={field} />
    </>
  )
}

function DaysOperand({ leaf, label, onChange }: OperandEditorProps) {
  const { t } = useI18n()
  // The day operators share these controls, and the direction shows in the lead word alone. A
  // value that isn't a finite number shows as 5 days.
  return (
    <>
      <Word>{t(leaf.op === 'withinPast' ? 'aiCanvasEdit.cond.pastLead' : 'aiCanvasEdit.cond.nextLead')}</Word>
      <CanvasNumberInput
        width="sm"
        step={1}
        min={1}
        max={OPERAND_LIMITS.days}
        label={t('aiCanvasEdit.cond.daysAria', { name: label })}
        value={isFiniteNumber(leaf.value) ? leaf.value : USUAL.days}
        onCommit={(value) => onChange({ ...leaf, value })}
      />
      <Word>{t('aiCanvasEdit.cond.daysUnit')}</Word>
    </>
  )
}

function ChoicesOperand({ leaf, field, label, onChange }: OperandEditorProps) {
  const { t } = useI18n()
  // 'stateIn' picks from the field's states even when it has options; other operators prefer the
  // options and take the states when there are none.
  const choices = leaf.op === 'stateIn' || field.options.length === 0 ? field.states : field.options
  if (choices.length === 0) return <Word>{t('aiCanvasEdit.cond.noChoices')}</Word>
  const chosen = Array.isArray(leaf.value) ? leaf.value : []
  // Removes a chosen value or adds a new one at the end: with ['a', 'b'], toggling 'a' gives
  // ['b'], and toggling it again gives ['b', 'a'].
  const toggle = (value: string) =>
    onChange({
      ...leaf,
      value: chosen.includes(value) ? chosen.filter((other) => other !== value) : [...chosen, value],
    })
  return (
    <ToggleChips
      aria-label={t('aiCanvasEdit.cond.choicesAria', { name: label })}
      options={choices.slice(0, MOST_CHIPS)}
      pressed={chosen}
      onToggle={toggle}
    />
  )
}

function CrossOperand({ leaf, field, catalog, label, onChange }: OperandEditorProps) {
  const { t } = useI18n()
  const others = comparableFields(catalog, field)
  // Has no value when the leaf has no right-hand field or the catalog doesn't know it; the select
  // then stands on the plain number.
  const target = leaf.rhs?.field && findField(catalog, leaf.rhs.field.id)
  // Keeps value and rhs exclusive: aiming at a field clears the number, and an id outside the
  // comparable fields means a plain number and clears rhs. The number isn't remembered, so going
  // from 20 to a field and back gives 0.
  function aimAt(id: string): void {
    const other = others.find((one) => one.id === id)
    if (other) onChange({ ...leaf, value: null, rhs: rhsOfField(other) })
    else onChange({ ...leaf, value: isFiniteNumber(leaf.value) ? leaf.value : 0, rhs: null })
  }
  return (
    <>
      <QuietSelect
        label={t('aiCanvasEdit.cond.crossTarget', { name: label })}
        value={target?.id ?? NUMBER_TARGET}
        options={[
          { value: NUMBER_TARGET, label: t('aiCanvasEdit.cond.crossConst') },
          ...others.map(({ id, name }) => ({ value: id, label: name })),
        ]}
        onChange={aimAt}
      />
      {leaf.rhs ? (
        <RhsArgs leaf={leaf} catalog={catalog} onChange={onChange} />
      ) : (
        <ValueInput {...{ leaf, label, onChange }} />
      )}
      <Word>{t('aiCanvasEdit.cond.withinLead')}</Word>
      <CanvasNumberInput
        width="sm"
        step={1}
        min={1}
        max={OPERAND_LIMITS.bars}
        label={t('aiCanvasEdit.cond.barsAria', { name: label })}
        value={leaf.seq?.n ?? USUAL.bars}
        onCommit={(n) => onChange({ ...leaf, seq: { kind: 'within', n, k: null } })}
      />
      <Word>{t('aiCanvasEdit.cond.withinTail')}</Word>
    </>
  )
}

function ComparisonOperand(props: OperandEditorProps) {
  const { leaf, field, catalog, label, onChange } = props
  const { t } = useI18n()
  const mode = operandModeOf(leaf)
  // A constant and another field are on offer whatever the field is; the rest depends on it. A
  // rankable field in the member group gets 'const', 'field', 'pct' and 'top', without the modes
  // that look at its own past.
  const modes: OperandMode[] = [
    'const',
    'field',
    ...(field.group === MEMBER_GROUP ? [] : (['selfAvg', 'selfAgo'] as const)),
    ...(field.rankable ? (['pct', 'top'] as const) : []),
  ]
  // Built once and placed by the branches below, because its position depends on the mode: after a
  // number, where it shows the unit, or after another field, but before a rank or the field's own
  // past. The first comparable field goes along as a candidate target and is undefined when there
  // is none.
  const modeSelect = (
    <QuietSelect
      label={t('aiCanvasEdit.cond.modeAria', { name: label })}
      value={mode}
      options={modes.map((value) => ({ value, label: t(`aiCanvasEdit.cond.mode.${value}`) }))}
      onChange={(next) => onChange(withOperandMode(leaf, next, comparableFields(catalog, field)[0]))}
    >
      {/* A plain number and another field say themselves what they are. */}
      {mode === 'const' ? field.unit : mode === 'field' ? '' : undefined}
    </QuietSelect>
  )
  if (mode === 'const') {
    return (
      <>
        <ValueInput {...{ leaf, label, onChange }} />
        {modeSelect}
      </>
    )
  }
  // Past the constant, rank is looked at before rhs; a leaf with neither renders nothing here.
  if (leaf.rank) {
    return (
      <>
        {modeSelect}
        <RankOperand {...props} />
      </>
    )
  }
  return leaf.rhs && <RhsOperand {...props} rhs={leaf.rhs} modeSelect={modeSelect} />
}

function RankOperand({ leaf, label, onChange }: OperandEditorProps) {
  const { t } = useI18n()
  // The assertion holds because ComparisonOperand renders this component just for a leaf with a
  // rank.
  const rank = leaf.rank!
  // A null top means a percentage. Committing either number sets the other to null, so the two
  // exclude each other and the controls don't flip while editing; switching between them goes
  // through the mode select.
  const isTop = rank.top !== null
  return (
    <>
      <QuietSelect
        label={t('aiCanvasEdit.cond.rankWithinAria', { name: label })}
        value={rank.within}
        options={RANK_UNIVERSES.map((value) => ({ value, label: t(`aiCanvasEdit.cond.within.${value}`) }))}
        onChange={(within) => onChange({ ...leaf, rank: { ...rank, within } })}
      />
      {isTop ? (
        <>
          <QuietSelect
            label={t('aiCanvasEdit.cond.rankEndAria', { name: label })}
            value={rank.isLast ? 'last' : 'top'}
            options={(['top', 'last'] as const).map((value) => ({
              value,
              label: t(`aiCanvasEdit.cond.${value}Lead`),
            }))}
            onChange={(end) => onChange({ ...leaf, rank: { ...rank, isLast: end === 'last' || undefined } })}
          />
          <CanvasNumberInput
            width="sm"
            step={1}
            min={1}
            max={OPERAND_LIMITS.top}
            label={t('aiCanvasEdit.cond.topAria', { name: label })}
            value={rank.top ?? USUAL.top}
            onCommit={(top) => onChange({ ...leaf, rank: { ...rank, top, pct: null } })}
          />
        </>
      ) : (
        <>
          <CanvasNumberInput
            width="sm"
            min={0}
            max={100}
            label={t('aiCanvasEdit.cond.pctAria', { name: label })}
            value={rank.pct ?? USUAL.pct}
            onCommit={(pct) => onChange({ ...leaf, rank: { ...rank, top: null, pct } })}
          />
          %
        </>
      )}
    </>
  )
}

interface RhsOperandProps extends OperandEditorProps {
  rhs: ConditionRhs
  modeSelect: ReactNode
}

function RhsOperand({ leaf, field, catalog, label, onChange, rhs, modeSelect }: RhsOperandProps) {
  const { t } = useI18n()
  // A factor of 1 and an offset of 0 change nothing, so their inputs stay behind a button. A scale
  // of 1.05 shows them at once, whatever isAdjusting says; after a click they stay open even when
  // the numbers go back to 1 and 0.
  const isPlain = rhs.scale === 1 && rhs.offset === 0
  const [isAdjusting, setAdjusting] = useState(false)
  // Merges into the current rhs, so a new n keeps scale and offset, and the other way round.
  const change = (part: Partial<ConditionRhs>) => onChange({ ...leaf, rhs: { ...rhs, ...part } })
  return (
    <>
      {rhs.mode === 'field' ? (
        <>
          <OtherField {...{ leaf, field, catalog, label, onChange, rhs }} />
          {modeSelect}
        </>
      ) : (
        <>
          {modeSelect}
          <Word>{t(`aiCanvasEdit.cond.${rhs.mode}Lead`)}</Word>
          <CanvasNumberInput
            width="sm"
            step={1}
            min={1}
            max={OPERAND_LIMITS.bars}
            label={t('aiCanvasEdit.cond.selfNAria', { name: label })}
            value={rhs.n ?? USUAL.ownBars}
            onCommit={(n) => change({ n })}
          />
          <Word>{t(`aiCanvasEdit.cond.${rhs.mode}Tail`)}</Word>
          {field.adjusted && <Word>{t('aiCanvasEdit.cond.qfq')}</Word>}
        </>
      )}
      {isPlain && !isAdjusting ? (
        <button
          type="button"
          className="condition__chip condition__adjust"
          aria-label={t('aiCanvasEdit.cond.adjustAria', { name: label })}
          title={t('aiCanvasEdit.cond.adjust')}
          onClick={() => setAdjusting(true)}
        >
          × ±
        </button>
      ) : (
        <span className="condition__operand">
          ×
          <CanvasNumberInput
            width="sm"
            step={0.01}
            label={t('aiCanvasEdit.cond.scaleAria', { name: label })}
            value={rhs.scale}
            onCommit={(scale) => change({ scale })}
          />
          ±
          <CanvasNumberInput
            width="sm"
            label={t('aiCanvasEdit.cond.offsetAria', { name: label })}
            value={rhs.offset}
            onCommit={(offset) => change({ offset })}
          />
          <Unit field={field} />
        </span>
      )}
    </>
  )
}

function OtherField({ leaf, field, catalog, label, onChange, rhs }: OperandEditorProps & { rhs: ConditionRhs }) {
  const { t } = useI18n()
  const others = comparableFields(catalog, field)
  return (
    <>
      <QuietSelect
        label={t('aiCanvasEdit.cond.rhsFieldAria', { name: label })}
        value={rhs.field?.id ?? ''}
        options={
          others.length > 0
            ? others.map((other) => ({ value: other.id, label: fieldName(catalog, refOf(other)) }))
            : [{ value: '', label: t('aiCanvasEdit.cond.noSameUnit') }]
        }
        onChange={(id) => {
          // With no comparable field the lookup finds nothing and the pick is ignored. A new
          // target replaces the old reference together with its arguments, while scale and offset
          // stay.
          const other = others.find((one) => one.id === id)
          if (other) onChange({ ...leaf, rhs: { ...rhs, field: refOf(other) } })
        }}
      >
        {rhs.field ? findField(catalog, rhs.field.id)?.name : undefined}
      </QuietSelect>
      <RhsArgs leaf={leaf} catalog={catalog} onChange={onChange} />
    </>
  )
}

function RhsArgs({ leaf, catalog, onChange }: Pick<OperandEditorProps, 'leaf' | 'catalog' | 'onChange'>) {
  const { rhs } = leaf
  // A right-hand side without a field has no parameters to edit.
  if (!rhs?.field) return null
  return (
    <FieldArgs
      field={findField(catalog, rhs.field.id)}
      value={rhs.field}
      onChange={(field) => onChange({ ...leaf, rhs: { ...rhs, field } })}
    />
  )
}

/**
 * Shared by comparisons and crossings. A value that isn't a finite number shows as 0, and a commit
 * replaces it without touching rhs or rank.
 */
function ValueInput({ leaf, label, onChange }: Pick<OperandEditorProps, 'leaf' | 'label' | 'onChange'>) {
  const { t } = useI18n()
  return (
    <CanvasNumberInput
      label={t('aiCanvasEdit.cond.valueAria', { name: label })}
      value={isFiniteNumber(leaf.value) ? leaf.value : 0}
      onCommit={(value) => onChange({ ...leaf, value })}
    />
  )
}

/**
 * Renders nothing for a field without a unit.
 */
function Unit({ field: { unit } }: { field: CatalogField }) {
  return unit && <Word>{unit}</Word>
}

function Word({ children }: { children: ReactNode }) {
  return <span className="canvas-muted">{children}</span>
}
