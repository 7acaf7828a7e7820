/*
 * Lays out the bar above a report: range buttons, date fields for a custom range, a line about the
 * run, and tools such as notices, rules and the display mode. The bar keeps neither window nor
 * display mode itself. It shows what `slice` and the props say and hands each choice on, through
 * `handleRangeSelect`, `chooseReportWindow` or the parent's callback. Just the half-typed dates
 * live here, in CustomDates. The texts are built from the result by reportFacts.ts and listed in
 * popovers.
 */
import { ChevronDown, History, TriangleAlert } from 'lucide-react'
import { useState, type ReactNode } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { Segmented } from '#app/kit/form/choice/Segmented.tsx'
import { Input } from '#app/kit/form/field/Input.tsx'
import { DropdownPortal } from '#app/kit/menu/DropdownPortal.tsx'
import { useDropdown } from '#app/kit/menu/useDropdown.ts'
import { Spinner } from '#app/kit/status/Spinner.tsx'
import {
  BACKTEST_RANGE_LABELS,
  EARLIEST_CUSTOM_RANGE_DATE,
  isValidCustomRange,
  type WindowDates,
} from '#pine/backtest/backtestRanges.ts'
import { OptimizerButton } from '#scripts/optimizer/OptimizerButton.tsx'
import type { DisplayMode } from '#scripts/report/reportFormat.ts'
import {
  chooseReportWindow,
  handleRangeSelect,
  type BacktestViewModel,
} from '#scripts/report/window/useBacktestViewRange.ts'
import type { BacktestReport } from '#scripts/run/BacktestReport.ts'
import { buildBacktestMetaLine, buildBacktestRuleFacts, buildBacktestWarnings } from './reportFacts.ts'
import './BacktestReportBar.css'

/** Without a last date, a date field takes years of six digits. */
const LATEST_DATE = '9999-12-31'

interface BacktestReportBarProps {
  result: BacktestReport
  slice: BacktestViewModel
  isRunning: boolean
  /**
   * Its badge gives way to the spinner while a run is under way, so the two never stand side by
   * side.
   */
  isOutdated: boolean
  /**
   * Labels the absolute side of the display switch. It is trimmed for that, and a blank prefix
   * becomes '#', so the option always has something to show.
   */
  moneyPrefix: string
  displayMode: DisplayMode
  /**
   * The mode is state of BacktestReportView, because the summary, curves, trades and statistics
   * have to change along with the bar.
   */
  onDisplayModeChange: (mode: DisplayMode) => void
}

export function BacktestReportBar(props: BacktestReportBarProps) {
  const { result, slice, isRunning } = props
  const { t } = useI18n()
  const metaLine = buildBacktestMetaLine(result, t)
  // The notices depend on the chosen window, so they can change with a click on a range, while the
  // meta line above describes the run and stays the same.
  const warnings = buildBacktestWarnings(result, slice.viewSlice, t)
  return (
    <div className="report-bar">
      <div role="group" aria-label={t('scriptStudio.report.rangeAria')} className="report-bar__ranges">
        {slice.availableRanges.map((range) => (
          <Button
            key={range}
            variant="ghost"
            size="sm"
            aria-pressed={range === slice.currentRange}
            onClick={() => handleRangeSelect(result, range)}
          >
            {t(BACKTEST_RANGE_LABELS[range])}
          </Button>
        ))}
      </div>
      {/* The exact window of a ranking's row is custom, too, also on timeframes that offer no dates. */}
      {slice.currentRange === 'custom' && slice.availableRanges.includes('custom') && (
        <CustomDates stored={slice.viewDates} />
      )}
      <span className="report-bar__meta" title={metaLine}>
        {metaLine}
      </span>
      <div className="report-bar__tools">
        {isRunning && <Spinner size="sm" label={t('scriptStudio.statusBar.running')} />}
        {props.isOutdated && !isRunning && (
          <span role="status" className="report-bar__outdated" title={t('scriptStudio.report.outdatedHint')}>
            <Icon icon={History} size="sm" aria-hidden />
            {t('scriptStudio.report.outdated')}
          </span>
        )}
        {warnings.length > 0 && (
          <ReportPopoverButton
            tone="warning"
            label={t('scriptStudio.report.notices', { count: warnings.length })}
            title={t('scriptStudio.summary.warningsTitle')}
          >
            <Lines lines={warnings} />
          </ReportPopoverButton>
        )}
        <ReportPopoverButton label={t('scriptStudio.report.rules')} title={t('scriptStudio.report.rulesTitle')}>
          <Lines lines={buildBacktestRuleFacts(result, slice.viewSlice.active, t)} />
        </ReportPopoverButton>
        <OptimizerButton />
        <span role="separator" aria-orientation="vertical" className="report-bar__separator" />
        <Segmented<DisplayMode>
          aria-label={t('scriptStudio.report.displayModeAria')}
          options={[
            { value: 'percent', label: '%' },
            { value: 'absolute', label: props.moneyPrefix.trim() || '#' },
          ]}
          value={props.displayMode}
          onChange={props.onDisplayModeChange}
        />
      </div>
    </div>
  )
}

/** A year passes through 0002, 0020 and 0202 while it is typed, so dates stay a draft until they make a window. */
function CustomDates({ stored }: { stored: WindowDates }) {
  const { t } = useI18n()
  // `over` keeps the stored dates that the draft was typed on top of, which tells a live draft
  // from a stale one.
  const [draft, setDraft] = useState<{ over: WindowDates; dates: WindowDates }>()
  // The comparison is by identity. Once another window is stored, by a range button for example,
  // the draft no longer matches and the stored dates show, with no effect needed to reset it. In
  // return `stored` has to remain the same object while nothing changes: an equal copy on a new
  // render would throw away a half-typed date.
  const dates = draft?.over === stored ? draft.dates : stored

  function change(next: WindowDates): void {
    setDraft({ over: stored, dates: next })
    // A pair that fails the check lives on in the draft, so the field keeps what was typed and the
    // report keeps its last window.
    if (isValidCustomRange(next.start, next.end)) chooseReportWindow('custom', next)
  }

  // Called as a plain function and not used as a component. A component defined in here would be a
  // new type on each render, so React would remount the input and the focus would be lost while
  // typing. `min` and `max` do not stop typed dates outside them, so `change` still has to check.
  // Spreading `dates` keeps the draft of the other edge.
  const field = (edge: keyof WindowDates, labelKey: string) => (
    <Input
      type="date"
      size="sm"
      aria-label={t(labelKey)}
      min={EARLIEST_CUSTOM_RANGE_DATE}
      max={LATEST_DATE}
      value={dates[edge]}
      onChange={(event) => change({ ...dates, [edge]: event.target.value })}
    />
  )
  // The alert judges the dates in the fields, draft included, and not the stored window.
  return (
    <div className="report-bar__dates">
      {field('start', 'scriptStudio.report.startDateAria')}~{field('end', 'scriptStudio.report.endDateAria')}
      {!isValidCustomRange(dates.start, dates.end) && <span role="alert">{t('scriptStudio.report.invalidDates')}</span>}
    </div>
  )
}

interface ReportPopoverButtonProps {
  label: string
  /**
   * Heads the popover and also names the dialog for screen readers. `label` is the text on the
   * button.
   */
  title: string
  /**
   * Adds the triangle and the notice styling. Left out, the button stays plain.
   */
  tone?: 'warning'
  children: ReactNode
}

/**
 * `useDropdown` supplies two sets of props that belong together, one for the button and one for
 * the portal. They are spread first, so the props written after them win where names clash.
 */
function ReportPopoverButton({ label, title, tone, children }: ReportPopoverButtonProps) {
  const { button, dropdown } = useDropdown()
  return (
    <>
      <Button
        {...button}
        variant="ghost"
        size="sm"
        className={tone && 'report-bar__notices'}
        icon={tone && <Icon icon={TriangleAlert} size="sm" />}
        iconRight={<ChevronDown size={12} />}
        aria-haspopup="dialog"
      >
        {label}
      </Button>
      <DropdownPortal
        {...dropdown}
        placement="bottom-end"
        role="dialog"
        ariaLabel={title}
        className="ks-popover report-popover"
      >
        <h3>{title}</h3>
        {children}
      </DropdownPortal>
    </>
  )
}

/**
 * Each line is its own React key, so repeated texts are removed first. The set keeps the order of
 * first appearance: a, b, a becomes a, b.
 */
function Lines({ lines }: { lines: string[] }) {
  return (
    <ul className="report-lines">
      {[...new Set(lines)].map((line) => (
        <li key={line}>{line}</li>
      ))}
    </ul>
  )
}
