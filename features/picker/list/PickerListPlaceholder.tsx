/*
 * Renders what stands in the place of rows: a skeleton while loading, a failure with a retry, or
 * an empty result. The last two share one component, which tells them apart by the presence of
 * onRetry alone. Below either it can offer example chips, whose keywords callers can take from a
 * fixed table by category.
 */
import { SearchX } from 'lucide-react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { SkeletonRows } from '#app/kit/status/placeholders/Skeleton.tsx'
import { EmptyState } from '#app/kit/status/states/EmptyState.tsx'
import { ErrorState } from '#app/kit/status/states/ErrorState.tsx'
import { ExampleChips } from '#features/picker/history/HistoryChips.tsx'
import './PickerRows.css'

const MAX_EXAMPLES = 5

/** Example instruments for each category. The catalogue holds all of them, in both editions. */
const EXAMPLES = new Map([
  ['a-stock', ['600519', '000001', '300001']],
  ['etf', ['510300', '159915', '518880']],
  ['index', ['000300', '399006']],
  ['hk-stock', ['00700', 'HSI', '02800']],
  ['futures', ['RB9999', 'IF9999', 'AU9999']],
  ['global', ['AAPL', 'BTC', 'XAU', 'EUR/USD']],
])
/**
 * Used for a category that has no entry in the table.
 */
const USUAL_EXAMPLES = ['600519', 'AAPL']

interface PickerListPlaceholderProps {
  message: string
  /** Stands below the message. */
  description?: string
  /**
   * Shown only as the tooltip of the whole placeholder.
   */
  errorDetail?: string
  examples?: readonly string[]
  /**
   * Its presence selects the error state, which leaves out the description.
   */
  onRetry?: () => void
  /**
   * Without it no chips appear, even if examples are given.
   */
  onUseExample?: (keyword: string) => void
}

export function PickerListPlaceholder({
  message,
  description,
  errorDetail,
  examples = [],
  onRetry,
  onUseExample,
}: PickerListPlaceholderProps) {
  return (
    <div className="picker-placeholder" title={errorDetail}>
      {onRetry ? (
        <ErrorState message={message} onRetry={onRetry} />
      ) : (
        <EmptyState icon={<Icon icon={SearchX} size="lg" />} title={message} description={description} />
      )}
      {onUseExample && <ExampleChips history={examples.slice(0, MAX_EXAMPLES)} onUse={onUseExample} />}
    </div>
  )
}

export function PickerLoading({ textKey = 'chartUi.picker.loadingText' }: { textKey?: string }) {
  const { t } = useI18n()
  return <SkeletonRows label={`${t(textKey)}…`} />
}

/**
 * Returns the table's own array, not a copy, so callers must not change it.
 */
export function examplesOfCategory(categoryKey: string): string[] {
  return EXAMPLES.get(categoryKey) ?? USUAL_EXAMPLES
}
