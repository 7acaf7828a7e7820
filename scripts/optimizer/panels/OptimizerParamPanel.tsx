/*
 * Shows the script's inputs with their ranges and starts or stops the sweep over the selected
 * ones. The panel holds no ranges or selection itself: it draws them from its props, and each edit
 * goes up through a callback and comes back as new props. The selected rows are checked while the
 * user types, each range under its fields and the whole plan beside the run button.
 */
import { SlidersHorizontal } from 'lucide-react'
import type { CSSProperties } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { Checkbox } from '#app/kit/form/choice/Checkbox.tsx'
import { NumberInput } from '#app/kit/form/field/NumberInput.tsx'
import { EmptyState } from '#app/kit/status/states/EmptyState.tsx'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import type { NumericParamRow, ParamRow } from '#scripts/optimizer/inputs/paramRows.ts'
import { describeSweepPlan, findRangeProblem, planSweep } from '#scripts/optimizer/sweep/paramGrid.ts'
import type { SweepRunSummary } from '#scripts/optimizer/sweep/runParamSweep.ts'
import { NameColumnHandle, useNameColumnWidth, type NameColumn } from './NameColumnHandle.tsx'
import { OptimizerRunSummary, RunProgress } from './runStatus.tsx'
import './OptimizerParamPanel.css'

/**
 * The headings and the fields of each row are drawn from this one list, so their columns stay in
 * the same order. `as const` keeps the field names literal, which lets them index a row.
 */
const RANGE_FIELDS = [
  { field: 'min', label: 'scriptStudio.panels.optimizer.minLabel', aria: 'scriptStudio.panels.optimizer.minAria' },
  { field: 'max', label: 'scriptStudio.panels.optimizer.maxLabel', aria: 'scriptStudio.panels.optimizer.maxAria' },
  { field: 'step', label: 'scriptStudio.panels.optimizer.stepLabel', aria: 'scriptStudio.panels.optimizer.stepAria' },
] as const

/**
 * Keyed by what `findRangeProblem` returns, so a new kind of problem needs an entry here too.
 */
const PROBLEM_KEYS = {
  stepNotPositive: 'scriptStudio.panels.optimizer.stepNotPositive',
  minAboveMax: 'scriptStudio.panels.optimizer.minAboveMax',
  notWhole: 'scriptStudio.panels.optimizer.notWhole',
  belowMinval: 'scriptStudio.panels.optimizer.belowMinval',
  aboveMaxval: 'scriptStudio.panels.optimizer.aboveMaxval',
}

interface OptimizerParamPanelProps {
  /**
   * False shows the hint to parse. True with no rows means that the script was read but has
   * nothing to sweep, which gets a different hint with an example.
   */
  parsed: boolean
  paramRanges: readonly ParamRow[]
  /**
   * Titles of inputs, which also serve as the keys of the rows.
   */
  selectedParams: ReadonlySet<string>
  isOptimizing: boolean
  /**
   * In percent, and shown only while `isOptimizing` is true.
   */
  optimizationProgress: number
  runSummary: SweepRunSummary | undefined
  onParse: () => void
  onOptimize: () => void
  onToggleParam: (title: string) => void
  /**
   * Takes the complete list with the one changed row in it, not the row alone.
   */
  onRangeChange: (rows: ParamRow[]) => void
  onCancel: () => void
}

export function OptimizerParamPanel(props: OptimizerParamPanelProps) {
  const { parsed, paramRanges, onParse } = props
  const { t } = useI18n()
  return (
    <section className="optimizer-params">
      <header className="optimizer__heading">
        <h3>{t('scriptStudio.panels.optimizer.paramTitle')}</h3>
        <p>{t('scriptStudio.panels.optimizer.parseHint')}</p>
        <Button size="sm" variant="ghost" aria-label={t('scriptStudio.panels.optimizer.parseAria')} onClick={onParse}>
          {t('scriptStudio.panels.optimizer.parse')}
        </Button>
      </header>
      {!parsed ? (
        <EmptyState
          icon={<Icon icon={SlidersHorizontal} size="lg" />}
          title={t('scriptStudio.panels.optimizer.emptyParse')}
          description={t('scriptStudio.panels.optimizer.emptyHint')}
        />
      ) : paramRanges.length === 0 ? (
        <div className="optimizer-params__none">
          <p>{t('scriptStudio.panels.optimizer.noInputHint')}</p>
          <pre>{t('scriptingMeta.optimizer.codeExample')}</pre>
        </div>
      ) : (
        <>
          <ParamRows {...props} />
          <RunControls {...props} />
        </>
      )}
    </section>
  )
}

function ParamRows({ paramRanges, selectedParams, onToggleParam, onRangeChange }: OptimizerParamPanelProps) {
  const { t } = useI18n()
  // One width for all rows: each row's handle gets this same object, and the CSS variable below
  // passes the width to the heading and the rows together. A hook call per row would let them
  // drift apart.
  const column = useNameColumnWidth()
  return (
    <div style={{ '--name-width': `${column.widthPx}px` } as CSSProperties}>
      <div className="optimizer-params__row optimizer-params__head" aria-hidden>
        <span />
        {RANGE_FIELDS.map(({ field, label }) => (
          <span key={field}>{t(label)}</span>
        ))}
      </div>
      {paramRanges.map((row, index) => {
        // An unselected row stays visible and editable. It only has no part in the plan, and its
        // range isn't checked.
        const isSelected = selectedParams.has(row.title)
        return (
          <div key={row.title} className="optimizer-params__row" data-selected={isSelected}>
            <ParamName
              title={row.title}
              inputCount={row.inputCount}
              isSelected={isSelected}
              isFirst={index === 0}
              column={column}
              onToggle={onToggleParam}
            />
            {row.options ? (
              <span className="optimizer-params__options">
                {t('scriptStudio.panels.optimizer.optionsAll', {
                  count: row.options.length,
                  list: row.options.map(({ label }) => label).join(' / '),
                })}
              </span>
            ) : (
              <RangeFields
                row={row}
                isSelected={isSelected}
                onChange={(changed) => onRangeChange(paramRanges.with(index, changed))}
              />
            )}
          </div>
        )
      })}
    </div>
  )
}

interface ParamNameProps {
  title: string
  inputCount: number | undefined
  isSelected: boolean
  /**
   * Only the first row's handle can be reached with the Tab key. They all move the same column, so
   * further stops would add nothing.
   */
  isFirst: boolean
  column: NameColumn
  onToggle: (title: string) => void
}

/**
 * The checkbox and the title both toggle the input. `inputCount` is undefined for a title that
 * occurs once and at least 2 otherwise, so the note on shared titles can't render a stray 0.
 */
function ParamName({ title, inputCount, isSelected, isFirst, column, onToggle }: ParamNameProps) {
  const { t } = useI18n()
  return (
    <div className="optimizer-params__name">
      <Checkbox
        aria-label={t('scriptStudio.panels.optimizer.selectParamAria', { title })}
        checked={isSelected}
        onChange={() => onToggle(title)}
      />
      <Tooltip content={title}>
        <span className="optimizer-params__title" onClick={() => onToggle(title)}>
          {title}
          {inputCount && (
            <small className="optimizer-params__shared">
              {t('scriptStudio.panels.optimizer.sharedTitle', { count: inputCount })}
            </small>
          )}
        </span>
      </Tooltip>
      <NameColumnHandle column={column} isFocusable={isFirst} />
    </div>
  )
}

interface RangeFieldsProps {
  row: NumericParamRow
  isSelected: boolean
  onChange: (row: NumericParamRow) => void
}

/**
 * Changes are passed on even when they make the range invalid, since a half-typed number often
 * does. The problem is then shown below the fields. An emptied field counts as 0, and only the
 * step has a lower limit in the field itself: 1 for whole numbers, 0.01 otherwise.
 */
function RangeFields({ row, isSelected, onChange }: RangeFieldsProps) {
  const { t } = useI18n()
  // The message is filled with the script's own `minval` and `maxval`, not with the range typed
  // here, because those are the bounds that the user has to respect.
  const problem = isSelected && findRangeProblem(row)
  return (
    <>
      {RANGE_FIELDS.map(({ field, aria }) => (
        <NumberInput
          key={field}
          fullWidth
          step={row.isWhole ? 1 : 'any'}
          min={field === 'step' ? (row.isWhole ? 1 : 0.01) : undefined}
          aria-label={t(aria, { title: row.title })}
          value={row[field]}
          onType={(number) => onChange({ ...row, [field]: number ?? 0 })}
        />
      ))}
      {problem && (
        <p role="alert" className="optimizer-params__problem">
          {t(PROBLEM_KEYS[problem], { min: row.minval, max: row.maxval })}
        </p>
      )}
    </>
  )
}

/**
 * During a run the button shows the progress and loses its click handler, so a second click can't
 * start another sweep. The plan's text gives way to the progress with its Stop, and the summary of
 * the last run returns only afterwards.
 */
function RunControls(props: OptimizerParamPanelProps) {
  const { paramRanges, selectedParams, isOptimizing, optimizationProgress: progress, runSummary } = props
  const { t } = useI18n()
  // Computed anew at each render, so the text follows every edit. A plan that isn't ok only marks
  // the text and leaves the button active; it is `checkedSelection` in the store that refuses to
  // run such a selection and tells the user why.
  const plan = planSweep(paramRanges.filter(({ title }) => selectedParams.has(title)))
  return (
    <div className="optimizer__run">
      <Button
        variant="primary"
        // A disabled button would drop the focus.
        aria-disabled={isOptimizing}
        aria-label={isOptimizing ? t('scriptStudio.panels.optimizer.optimizingAria', { progress }) : undefined}
        onClick={isOptimizing ? undefined : props.onOptimize}
      >
        {isOptimizing
          ? t('scriptStudio.panels.optimizer.optimizing', { progress })
          : t('scriptStudio.panels.optimizer.startOptimize')}
      </Button>
      {isOptimizing ? (
        <RunProgress percent={progress} onStop={props.onCancel} />
      ) : (
        <p data-problem={!plan.ok || undefined}>{describeSweepPlan(plan)}</p>
      )}
      {!isOptimizing && runSummary && <OptimizerRunSummary summary={runSummary} />}
    </div>
  )
}
