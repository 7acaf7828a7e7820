// The rows of one-click chips above a list.
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { useInstrumentNames } from '#market-data/instruments/instrumentNames.ts'
import { writtenCodeText } from '#packages/core/instruments/coinVenues.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { EDITION } from '#packages/core/markets/edition.ts'
import { DEFAULT_WATCHLIST_SYMBOLS } from '#state/watchlist/watchlistItems.ts'
import './HistoryChips.css'

interface Chip {
  text: string
  /** Code and name, where the text is only one of them. */
  fullText?: string
  onClick: () => void
}

/**
 * Without onClear the row has no clear button, and clearLabel is then unused.
 */
interface ChipRowProps {
  label: string
  chips: Chip[]
  clearLabel?: string
  onClear?: () => void
}

interface HistoryChipsProps<Entry> {
  history: readonly Entry[]
  onUse: (entry: Entry) => void
  onClear?: () => void
}

interface RecentHistoryChipsProps {
  searchHistory: readonly string[]
  selectHistory: readonly StockInfo[]
  onUseKeyword: (keyword: string) => void
  onUseStock: (stock: StockInfo) => void
  onClear: () => void
}

export function SearchHistoryChips({ history, onUse, onClear }: HistoryChipsProps<string>) {
  const { t } = useI18n()
  return (
    <ChipRow
      label={t('chartUi.picker.searchHistory')}
      chips={keywordChips(history, onUse)}
      clearLabel={t('chartUi.picker.clearSearchHistoryAria')}
      onClear={onClear}
    />
  )
}

export function SelectHistoryChips({ history, onUse, onClear }: HistoryChipsProps<StockInfo>) {
  const { t } = useI18n()
  const { nameOf } = useInstrumentNames()
  // In the 'cn' edition the chip shows code and name together, elsewhere the code alone. The full
  // text stays on the chip either way, as its tooltip, its accessible name and its key.
  const chips = history.map((stock) => {
    const chip = stockChip(stock, nameOf, onUse)
    return { ...chip, text: EDITION === 'cn' ? chip.fullText : writtenCodeText(stock) }
  })
  return (
    <ChipRow
      label={t('chartUi.picker.searchChoiceHistory')}
      chips={chips}
      clearLabel={t('chartUi.picker.clearSelectHistoryAria')}
      onClear={onClear}
    />
  )
}

/** The instruments of a new watchlist serve as hot picks, since the catalogue is sure to hold them. */
export function HotPickChips({
  stocks = DEFAULT_WATCHLIST_SYMBOLS,
  onUse,
}: {
  stocks?: readonly StockInfo[]
  onUse: (stock: StockInfo) => void
}) {
  const { t } = useI18n()
  const { nameOf } = useInstrumentNames()
  // No onClear is passed, since these picks are not a history that could be emptied.
  return <ChipRow label={t('chartUi.picker.hotPicks')} chips={stocks.map((stock) => stockChip(stock, nameOf, onUse))} />
}

/**
 * Picks come before keywords, and one button clears the whole row, so onClear has to empty both
 * histories.
 */
export function RecentHistoryChips(props: RecentHistoryChipsProps) {
  const { t } = useI18n()
  const { nameOf } = useInstrumentNames()
  const stocks = props.selectHistory.map((stock) => stockChip(stock, nameOf, props.onUseStock))
  // A keyword that matches the text of a pick's chip is dropped, so the row does not show the same
  // word twice. With a pick shown as "Apple", the search "apple " is left out, because both sides
  // are lowercased and the keyword is trimmed. A typed code still appears beside a pick whose chip
  // bears its name.
  const shown = new Set(stocks.map(({ text }) => text.toLowerCase()))
  const keywords = props.searchHistory.filter((keyword) => !shown.has(keyword.trim().toLowerCase()))
  return (
    <ChipRow
      label={t('chartUi.picker.recentHistory')}
      chips={[...stocks, ...keywordChips(keywords, props.onUseKeyword)]}
      clearLabel={t('chartUi.picker.clearRecentAria')}
      onClear={props.onClear}
    />
  )
}

/**
 * Takes its examples as a history, but drops any onClear it is given, so the row cannot be
 * cleared.
 */
export function ExampleChips({ history, onUse }: HistoryChipsProps<string>) {
  const { t } = useI18n()
  return <ChipRow label={t('chartUi.picker.tryHint')} chips={keywordChips(history, onUse)} />
}

/**
 * Chips are keyed by their full text where they have one, so two instruments of the same name stay
 * apart by their codes. Chips with neither a different code nor a different name would clash.
 */
function ChipRow({ label, chips, clearLabel, onClear }: ChipRowProps) {
  const { t } = useI18n()
  // An empty row vanishes with its label and clear button, so callers can pass an empty list
  // without a check. The hook stays above this return because React needs the same hooks on every
  // render.
  if (chips.length === 0) return null
  return (
    <div className="picker-chips" role="group" aria-label={label}>
      <span aria-hidden>{label}</span>
      <div className="picker-chips__row">
        {chips.map(({ text, fullText, onClick }) => (
          <Button
            key={fullText ?? text}
            size="xs"
            variant="ghost"
            title={fullText}
            aria-label={fullText}
            onClick={onClick}
          >
            {text}
          </Button>
        ))}
      </div>
      {onClear && (
        <Button size="xs" variant="ghost" className="picker-chips__clear" aria-label={clearLabel} onClick={onClear}>
          {t('chartUi.picker.clearHistory')}
        </Button>
      )}
    </div>
  )
}

/**
 * These chips have no fullText, so the keyword itself is the React key and must be unique within
 * the row.
 */
function keywordChips(keywords: readonly string[], onUse: (keyword: string) => void): Chip[] {
  return keywords.map((text) => ({ text, onClick: () => onUse(text) }))
}

/**
 * Shows the name if there is one, otherwise the code. With the code "AAPL" and the name "Apple",
 * text is "Apple" and fullText "AAPL Apple". With an empty name both are "AAPL", as the trim
 * removes the space left at the end.
 */
function stockChip(stock: StockInfo, nameOf: (stock: StockInfo) => string, onUse: (stock: StockInfo) => void) {
  const [code, name] = [writtenCodeText(stock), nameOf(stock).trim()]
  return { text: name || code, fullText: `${code} ${name}`.trim(), onClick: () => onUse(stock) }
}
