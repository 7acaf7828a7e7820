// The three parts of a search, which a host arranges as it likes around one `usePickerSearch` model.
import type { Ref } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { classNames } from '#app/kit/classNames.ts'
import { FilterChips } from '#app/kit/form/choice/Chips.tsx'
import { SearchField } from '#app/kit/form/field/SearchField.tsx'
import { PickerListPlaceholder, PickerLoading } from '#features/picker/list/PickerListPlaceholder.tsx'
import { PickerRows } from '#features/picker/list/PickerRows.tsx'
import { ALL_MARKETS, MAX_KEYWORD_LENGTH, type PickerSearchModel } from './usePickerSearch.ts'
import './PickerSearch.css'

interface PickerSearchInputProps {
  model: PickerSearchModel
  /**
   * The text as typed, not `model.keyword`, which is normalized, trimmed and cut. Showing that one
   * would swallow the space typed between two words.
   */
  value: string
  onChange: (value: string) => void
  autoFocus?: boolean
  ref?: Ref<HTMLInputElement>
}

interface PickerSearchScopeTagsProps {
  model: PickerSearchModel
  className?: string
  size?: 'xs' | 'sm'
  /**
   * The phone picker sets it when at least one category is locked.
   */
  showLoginScopeHint?: boolean
}

export function PickerSearchInput({ model, onChange, ...field }: PickerSearchInputProps) {
  const { t } = useI18n()
  // The model gives an active row only during a search that has rows, so the three attributes that
  // refer to the list appear and vanish together. The focus stays in the field, and the active row
  // is named by its id: the prefix, a hyphen and the index, so the third row ends in "-2".
  const hasRows = model.activeRowId !== undefined
  return (
    <SearchField
      {...field}
      size="lg"
      role="combobox"
      aria-label={t('chartUi.picker.searchAria')}
      aria-autocomplete="list"
      aria-expanded={hasRows}
      aria-controls={hasRows ? model.rowIdPrefix : undefined}
      aria-activedescendant={model.activeRowId}
      placeholder={t('chartUi.picker.searchPlaceholder')}
      maxLength={MAX_KEYWORD_LENGTH}
      enterKeyHint="go"
      onChange={(event) => onChange(event.target.value)}
      onKeyDown={model.handleKeyDown}
    />
  )
}

export function PickerSearchScopeTags({
  model,
  className,
  size = 'xs',
  showLoginScopeHint = false,
}: PickerSearchScopeTagsProps) {
  const { t } = useI18n()
  const { scopeTags, merged } = model
  // One incomplete scope makes the total incomplete too. If 20 merged rows come from a scope that
  // has more and 5 from one that has not, the tags read "25+", "20+" and "5".
  const hasMore = scopeTags.some((tag) => tag.hasMore)
  const all = { key: ALL_MARKETS, label: t('chartUi.picker.allMarkets'), count: merged.length, hasMore }
  const options = [all, ...scopeTags].map((tag) => ({
    value: tag.key,
    label: (
      <>
        {tag.label}
        <span className="ks-filter-chip__count">{` ${tag.count}${tag.hasMore ? '+' : ''}`}</span>
      </>
    ),
  }))
  // A false flag turns into undefined, so that React leaves the attribute out. Written as "false"
  // it would still match a selector for its mere presence.
  return (
    <div className={classNames('picker-scopes', className)} data-stale={model.stale || undefined}>
      <FilterChips
        aria-label={t('chartUi.picker.marketFilterAria')}
        size={size}
        options={options}
        value={model.effectiveScope}
        onChange={model.setActiveScope}
      />
      {model.loading && merged.length > 0 && (
        <span role="status" className="picker-scopes__waiting">
          {t('chartUi.picker.searchingMore')}
        </span>
      )}
      {showLoginScopeHint && <span>{t('chartUi.picker.loginForAllMarkets')}</span>}
    </div>
  )
}

export function PickerSearchResults({
  model,
  onUseKeyword,
}: {
  model: PickerSearchModel
  onUseKeyword: (keyword: string) => void
}) {
  const { t } = useI18n()
  const { merged, listItems, loading, keyword } = model
  const hints = { examples: model.emptyExamples, onUseExample: onUseKeyword }
  // Waiting is shown only while there is nothing else to show: rows that some scopes have already
  // delivered stay visible while others load.
  if (merged.length === 0 && loading) return <PickerLoading />
  // Checked before the empty list, so that a failed search is not reported as a keyword without
  // matches.
  if (model.failed)
    return <PickerListPlaceholder message={t('chartUi.picker.loadFailedRetry')} onRetry={model.retry} {...hints} />
  if (listItems.length === 0)
    return (
      <PickerListPlaceholder
        message={t('chartUi.picker.noSymbolMatch', { keyword })}
        description={t('chartUi.quickSearch.invented')}
        {...hints}
      />
    )
  // Stale rows belong to the keyword before, and the model ignores clicks on them. The market
  // column has a title only where all markets stand together.
  return (
    <PickerRows
      label={t('chartUi.picker.resultsAria')}
      rowIdPrefix={model.rowIdPrefix}
      items={listItems}
      isBusy={loading}
      isStale={model.stale}
      selectedIndex={model.selectedIndex}
      star={model.star}
      subColumnTitle={model.effectiveScope === ALL_MARKETS ? t('chartUi.picker.marketColumn') : undefined}
      onRowClick={model.handleRowClick}
      onSelectIndex={model.setSelectedIndex}
    />
  )
}
