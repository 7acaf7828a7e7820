// The frame and the sections that the settings of both scans share.
import { History, Play, Star } from 'lucide-react'
import { useId, type ComponentProps, type ReactNode } from 'react'
import type { Translate } from '#app/i18n/i18n.ts'
import { translateTimeframeLabel } from '#app/i18n/translateTimeframeLabel.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { DialogBody, DialogFooter } from '#app/kit/dialog/dialogParts.tsx'
import { TitledDialog } from '#app/kit/dialog/TitledDialog.tsx'
import { Checkbox } from '#app/kit/form/choice/Checkbox.tsx'
import { FilterChips } from '#app/kit/form/choice/Chips.tsx'
import { Input } from '#app/kit/form/field/Input.tsx'
import { InlineNotice } from '#app/kit/status/InlineNotice.tsx'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import { BACKTEST_RANGE_LABELS } from '#pine/backtest/backtestRanges.ts'
import { StrategyCatalog, useStrategyCatalog } from '#scripts/library/catalog/StrategyCatalog.ts'
import {
  hasInvalidDates,
  selectScanStrategies,
  shortTitleOf,
  withBound,
  type ScanBoundOption,
  type ScanChoices,
  type ScanStrategy,
  type ScanWindow,
} from '#scripts/scans/scanChoices.ts'
import { SCAN_SORT_KEYS, type ScanSortKey } from '#scripts/scans/scanResults.ts'
import './scanSettings.css'

/**
 * Holds translation keys, not text, so the labels follow the language at the time of rendering.
 * The Record type makes the compiler ask for a label as soon as ScanSortKey gains a member.
 */
export const SORT_LABEL_KEYS: Record<ScanSortKey, string> = {
  compositeScore: 'scriptStudio.crossScanner.score',
  totalReturnPct: 'scriptStudio.crossScanner.return',
  winRate: 'scriptStudio.crossScanner.winRate',
  sharpeRatio: 'scriptStudio.crossScanner.sharpe',
}

/**
 * A section gets the complete choices and hands back a complete new object, never a patch. Whoever
 * changes one field must therefore spread the rest, or the other sections lose their settings.
 */
interface ChoicesProps {
  choices: ScanChoices
  onChange: (choices: ScanChoices) => void
}

interface ScanSettingsDialogProps {
  title: string
  startLabel: string
  /**
   * Whether the settings allow a start. The dialog combines it with isRunning, so the caller
   * needn't count a running scan in.
   */
  canStart: boolean
  isRunning: boolean
  onStart: () => void
  /** Absent while there is no result to go back to. */
  onShowResult?: () => void
  onClose: () => void
  children: ReactNode
}

/**
 * The frame around the sections. It is open for as long as it is mounted, so closing it is up to
 * the caller: dismissing the dialog and the cancel button both end in onClose. While a scan runs,
 * the start button is disabled and shows the computing text in place of startLabel.
 */
export function ScanSettingsDialog(props: ScanSettingsDialogProps) {
  const { title, startLabel, canStart, isRunning, onStart, onShowResult, onClose, children } = props
  const { t } = useI18n()
  return (
    <TitledDialog open onOpenChange={onClose} size="md" fillsNarrowWindow title={title}>
      <DialogBody className="scan-settings">{children}</DialogBody>
      <DialogFooter>
        {onShowResult && (
          <Button variant="ghost" className="scan-settings__last" icon={<Icon icon={History} />} onClick={onShowResult}>
            {t('scriptStudio.crossScanner.lastResult')}
          </Button>
        )}
        <Button variant="secondary" onClick={onClose}>
          {t('scriptStudio.common.cancel')}
        </Button>
        <Button
          variant="primary"
          disabled={isRunning || !canStart}
          icon={!isRunning && <Icon icon={Play} size="sm" />}
          onClick={onStart}
        >
          {isRunning ? t('scriptStudio.runConfig.shared.computing') : startLabel}
        </Button>
      </DialogFooter>
    </TitledDialog>
  )
}

/**
 * A titled group within the settings. The heading names the group for screen readers through
 * labelId, and useId gives each section its own id, so several of them can stand in one dialog.
 */
export function Section(props: { label: string; hint?: ReactNode; action?: ReactNode; children: ReactNode }) {
  const labelId = useId()
  return (
    <div role="group" aria-labelledby={labelId} className="scan-settings__section">
      <div className="scan-settings__heading">
        <h3 id={labelId}>{props.label}</h3>
        {props.hint && <span>{props.hint}</span>}
        {props.action}
      </div>
      {props.children}
    </div>
  )
}

/**
 * Takes just the two fields that the choices and the options have in common, so the hint of the
 * section and its chips are worded alike.
 */
function boundLabelOf({ timeFrame, range }: Pick<ScanWindow, 'timeFrame' | 'range'>, t: Translate): string {
  return `${translateTimeframeLabel(timeFrame, t)} · ${t(BACKTEST_RANGE_LABELS[range])}`
}

/**
 * Chooses the timeframe together with the range, as one chip per allowed pair. The two date fields
 * appear for the custom range. Each limits the other: with a start of 2024-03-01 the end can't be
 * picked before that day, and without a start it goes back to minDate. Typed dates can still be
 * out of order, so hasInvalidDates is checked as well.
 */
export function BoundSection(props: ChoicesProps & { options: ScanBoundOption[]; minDate: string; maxDate: string }) {
  const { choices, onChange, options, minDate, maxDate } = props
  const { customStartDate: start, customEndDate: end } = choices
  const { t } = useI18n()
  const warningId = useId()
  const isInvalid = hasInvalidDates(choices)
  // Undefined when the pair in the choices isn't among the options. Then no option's key is passed
  // to the chips, while the hint above them still names the pair.
  const chosen = options.find(({ timeFrame, range }) => timeFrame === choices.timeFrame && range === choices.range)
  // Shared by both fields. The description points at the warning just while it is rendered, since
  // the id would otherwise lead to no element.
  const dateField = { type: 'date', fullWidth: true, 'aria-describedby': isInvalid ? warningId : undefined }
  return (
    <Section label={t('scriptStudio.runConfig.shared.levelAndRange')} hint={boundLabelOf(choices, t)}>
      <FilterChips
        size="sm"
        options={options.map((option) => ({ value: option.key, label: boundLabelOf(option, t) }))}
        value={chosen?.key ?? ''}
        onChange={(key) =>
          onChange(
            withBound(
              choices,
              options.find((option) => option.key === key)!,
            ),
          )
        }
      />
      {choices.range === 'custom' && (
        <div className="scan-settings__dates">
          <Input
            {...dateField}
            label={t('scriptStudio.runConfig.shared.startDate')}
            min={minDate}
            max={end || maxDate}
            value={start}
            onChange={(event) => onChange({ ...choices, customStartDate: event.target.value })}
          />
          <span>{t('scriptStudio.runConfig.shared.to')}</span>
          <Input
            {...dateField}
            label={t('scriptStudio.runConfig.shared.endDate')}
            min={start || minDate}
            max={maxDate}
            value={end}
            onChange={(event) => onChange({ ...choices, customEndDate: event.target.value })}
          />
        </div>
      )}
      {isInvalid && (
        <div id={warningId} role="alert">
          <InlineNotice tone="warning">{t('scriptStudio.runConfig.shared.customInvalid')}</InlineNotice>
        </div>
      )}
    </Section>
  )
}

/**
 * Chooses which strategies take part: the whole list, the favourites, or those picked by hand. The
 * cards show the size of each scope, and the last two scopes open a list below them. The
 * favourites card is disabled while there are none, and an aria-label then gives the reason in
 * place of its visible text.
 */
export function StrategyScopeSection({ choices, onChange }: ChoicesProps) {
  const { t } = useI18n()
  const scripts = useStrategyCatalog((state) => state.items)
  // Runs the scan's own selection with just the filter replaced. The numbers on the cards thus
  // follow the same rule as the scan that will use these choices, also for the scopes that aren't
  // active.
  const inScope = (strategyFilter: ScanChoices['strategyFilter']) =>
    selectScanStrategies(scripts, { ...choices, strategyFilter })
  const [strategies, favorites, picked] = [inScope('all'), inScope('favorites'), inScope('custom')]
  // Replaces the picked ids as a whole. Select all passes the ids of every listed strategy, Clear
  // passes an empty list, and a checkbox passes the set that toggled returns. The new Set leaves
  // the one in the store unchanged.
  const pick = (ids: Iterable<string>) => onChange({ ...choices, selectedStrategies: new Set(ids) })
  // The props that tie a card to its filter. They are spread into Scope, which passes them on to
  // its button.
  const scope = (strategyFilter: ScanChoices['strategyFilter']) => ({
    'aria-pressed': choices.strategyFilter === strategyFilter,
    // Changes the filter and leaves selectedStrategies as it is, so strategies picked by hand are
    // still ticked after a visit to another scope.
    onClick: () => onChange({ ...choices, strategyFilter }),
  })

  return (
    <Section label={t('scriptStudio.runConfig.shared.strategyScope')}>
      <div className="scan-settings__scopes">
        <Scope {...scope('all')} glyph="⊞" label={t('scriptStudio.runConfig.shared.allStrategies')}>
          {t('scriptStudio.runConfig.shared.totalStrategies', { count: strategies.length })}
        </Scope>
        <Scope
          {...scope('favorites')}
          glyph="★"
          label={t('scriptStudio.runConfig.shared.favoriteStrategies')}
          disabled={favorites.length === 0}
          aria-label={favorites.length === 0 ? t('scriptStudio.runConfig.shared.favoritesAriaEmpty') : undefined}
        >
          {favorites.length > 0
            ? t('scriptStudio.runConfig.shared.favCount', { count: favorites.length })
            : t('scriptStudio.runConfig.shared.favHint')}
        </Scope>
        <Scope {...scope('custom')} glyph="☰" label={t('scriptStudio.runConfig.shared.customSelect')}>
          {picked.length > 0
            ? t('scriptStudio.runConfig.shared.selectedN', { count: picked.length })
            : t('scriptStudio.runConfig.shared.manualCheck')}
        </Scope>
      </div>
      {choices.strategyFilter === 'favorites' && (
        <ul className="scan-settings__list">
          {favorites.map((strategy) => (
            <li key={strategy.id}>
              <span className="scan-settings__name">{shortTitleOf(strategy.title)}</span>
              <FavoriteStar strategy={strategy} />
            </li>
          ))}
        </ul>
      )}
      {choices.strategyFilter === 'custom' && (
        <>
          <div className="scan-settings__heading">
            <span>
              {t('scriptStudio.runConfig.shared.selectedOfTotal', { count: picked.length, total: strategies.length })}
            </span>
            <Button variant="ghost" size="xs" onClick={() => pick(strategies.map(({ id }) => id))}>
              {t('scriptStudio.common.selectAll')}
            </Button>
            <Button variant="ghost" size="xs" onClick={() => pick([])}>
              {t('scriptStudio.common.selectNone')}
            </Button>
          </div>
          <ul className="scan-settings__list">
            {strategies.map((strategy) => (
              <li key={strategy.id}>
                <Checkbox
                  label={shortTitleOf(strategy.title)}
                  checked={choices.selectedStrategies.has(strategy.id)}
                  onChange={() => pick(toggled(choices.selectedStrategies, strategy.id))}
                />
                <FavoriteStar strategy={strategy} />
              </li>
            ))}
          </ul>
        </>
      )}
    </Section>
  )
}

/**
 * The chips stand in the order of SCAN_SORT_KEYS, and SORT_LABEL_KEYS supplies their labels.
 */
export function SortSection({ value, onChange }: { value: ScanSortKey; onChange: (key: ScanSortKey) => void }) {
  const { t } = useI18n()
  const options = SCAN_SORT_KEYS.map((key) => ({ value: key, label: t(SORT_LABEL_KEYS[key]) }))
  return (
    <Section label={t('scriptStudio.runConfig.shared.sortBy')}>
      <FilterChips size="sm" options={options} value={value} onChange={onChange} />
    </Section>
  )
}

/**
 * Returns a copy with the key added if it was absent and removed if it was there. From a and b,
 * toggling b gives a alone, and toggling c gives a, b and c.
 */
export function toggled(keys: ReadonlySet<string>, key: string): Set<string> {
  // The copy matters because the given set can be the one held in a store: changed in place, it
  // would keep its identity and readers couldn't tell that it differs.
  const next = new Set(keys)
  // Set.delete returns false when the key wasn't in the set, so one call both tests and removes.
  if (!next.delete(key)) next.add(key)
  return next
}

/**
 * A card that acts as a button. The remaining props come last, so a caller's aria-pressed, onClick
 * and disabled reach the element, and a className would replace the one set here. The glyph is
 * hidden from screen readers; without an aria-label the card is named by its label and the small
 * text.
 */
function Scope({ glyph, label, children, ...button }: ComponentProps<'button'> & { glyph: string; label: string }) {
  return (
    <button type="button" className="scan-settings__scope" {...button}>
      <span aria-hidden>{glyph}</span>
      <span>{label}</span>
      <small>{children}</small>
    </button>
  )
}

/**
 * Writes straight to the catalogue and not through onChange, since a favourite belongs to the
 * strategy and not to the settings of a scan. Cancelling the dialog therefore doesn't take it
 * back. The default of false keeps aria-pressed present, so that the star counts as a toggle
 * button before its first use as well.
 */
function FavoriteStar({ strategy: { id, title, favorite = false } }: { strategy: ScanStrategy }) {
  const { t } = useI18n()
  return (
    <Tooltip content={t(favorite ? 'scriptStudio.common.cancelFavorite' : 'scriptStudio.common.favoriteStrategy')}>
      <IconButton
        size="sm"
        className="scan-settings__star"
        icon={<Icon icon={Star} size="sm" fill={favorite ? 'currentColor' : 'none'} />}
        aria-pressed={favorite}
        aria-label={t(favorite ? 'scriptStudio.common.unfavoriteTitle' : 'scriptStudio.common.favoriteTitle', {
          title,
        })}
        onClick={() => StrategyCatalog.toggleFavorite(id)}
      />
    </Tooltip>
  )
}
